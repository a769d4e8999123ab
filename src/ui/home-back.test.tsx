/*
 * Tests the back button and the guarded moves of the home in a real router with a dialog host.
 * Small components stand in for a workspace: one offers a way back, one raises a flag, one is a
 * tab that asks the guard first. Whatever is allowed to run adds its name to `handled`, so that
 * list shows both what happened and in which order. An empty list means that the press was held
 * back or found nothing to do.
 */
import { act, cleanup, screen } from "@testing-library/react";
import { router, Stack } from "expo-router";
import { useState, type ReactNode } from "react";
import { Button, PaperProvider } from "react-native-paper";
import { SafeAreaProvider } from "react-native-safe-area-context";
import { afterEach, beforeEach, expect, test } from "vitest";
import { press, pressBack } from "../../test-support/screens/hands";
import { renderRoutes } from "../../test-support/screens/router";
import { DialogHost } from "../platform/dialogs";
import {
  BUSY_NOTICE,
  HomeBackProvider,
  useHomeBack,
  useHomeBusy,
  useHomeFlag,
  useHomeGuard,
  type HomeFlagKind,
} from "./home-back";

let handled: string[] = [];
beforeEach(() => void (handled = []));
afterEach(cleanup);

function Step({ name, depth, offers = true }: { name: string; depth: number; offers?: boolean }) {
  // With `offers` false the step is still registered but gives null, which is how a view without a
  // way back lets a shallower one have the press.
  useHomeBack(depth, () => (offers ? () => void handled.push(name) : null));
  return null;
}

function Flag({ kind }: { kind: HomeFlagKind }) {
  useHomeFlag(kind, true);
  return null;
}

function Tab() {
  // The guard asks about unsaved entries only. Being busy shows in the label and does not stop the
  // press.
  const guard = useHomeGuard();
  return (
    <Button onPress={() => guard(() => void handled.push("tab"))}>{useHomeBusy() ? "Busy" : "Tab"}</Button>
  );
}

function openHome(content: ReactNode) {
  const Layout = () => (
    <SafeAreaProvider>
      <PaperProvider>
        <Stack />
        <DialogHost />
      </PaperProvider>
    </SafeAreaProvider>
  );
  const Home = () => <HomeBackProvider>{content}</HomeBackProvider>;
  // The empty `access` route is there to be opened above the home.
  renderRoutes({ _layout: Layout, index: Home, access: () => null });
}

// Equal depths keep the order in which they were registered, because the sort is stable. In the
// last case an entry is unsaved but no step is offered, so there is nothing to guard and no
// question.
test.for([
  ["the deepest", [<Step key="0" name="tab" depth={0} />, <Step key="1" name="form" depth={1} />], ["form"]],
  [
    "the next where the deepest offers nothing",
    [<Step key="1" name="form" depth={1} offers={false} />, <Step key="0" name="tab" depth={0} />],
    ["tab"],
  ],
  [
    "the first among equals",
    [<Step key="1" name="first" depth={1} />, <Step key="2" name="second" depth={1} />],
    ["first"],
  ],
  ["none where none is offered", <Flag key="0" kind="unsaved" />, []],
] as const)("back takes one step: %s", async ([, content, expected]) => {
  openHome(content);
  await pressBack();
  expect(handled).toEqual(expected);
  expect(screen.queryByRole("alertdialog")).toBeNull();
});

test("entries are discarded only when the user says so, by the back button and by a tab", async () => {
  openHome([<Step key="0" name="form" depth={0} />, <Flag key="1" kind="unsaved" />, <Tab key="2" />]);
  // "Keep editing" has no action of its own, so both ways of leaving end with nothing handled.
  for (const leave of [pressBack, () => press("Tab")]) {
    await leave();
    await press("Keep editing");
  }
  expect(handled).toEqual([]);
  // The flag is never lowered here, so the question comes again for each way of leaving.
  for (const leave of [pressBack, () => press("Tab")]) {
    await leave();
    await press("Discard");
  }
  expect(handled).toEqual(["form", "tab"]);
});

test("nothing moves while something is saved, until its component has gone", async () => {
  function Form() {
    // Starts as saving. "Answer" unmounts the busy flag, and it is this unmounting that lowers it,
    // while the unsaved flag stays up.
    const [isSaving, setSaving] = useState(true);
    return (
      <>
        <Step name="form" depth={0} />
        <Flag kind="unsaved" />
        {isSaving && <Flag kind="busy" />}
        <Button onPress={() => setSaving(false)}>Answer</Button>
      </>
    );
  }
  openHome([<Form key="0" />, <Tab key="1" />]);
  screen.getByRole("button", { name: "Busy" });
  await pressBack();
  screen.getByText(BUSY_NOTICE);
  // Busy is looked at before any step, so the notice takes the place of the question although an
  // entry is unsaved too.
  expect(screen.queryByRole("alertdialog")).toBeNull();

  await press("Answer");
  screen.getByRole("button", { name: "Tab" });
  await pressBack();
  await press("Discard");
  expect(handled).toEqual(["form"]);
});

test("a screen above the home has the back button to itself", async () => {
  openHome(<Step name="tab" depth={0} />);
  // The back listener lasts only while the home has focus, so the pushed screen takes it away and
  // going back restores it.
  act(() => router.push("/access"));
  await pressBack();
  expect(handled).toEqual([]);
  act(() => router.back());
  await pressBack();
  expect(handled).toEqual(["tab"]);
});

test("outside a home nothing is held back", async () => {
  // Without a provider the guard runs its action at once and busy is always false, so this route
  // needs no dialog host.
  renderRoutes({ index: Tab });
  await press("Tab");
  expect(handled).toEqual(["tab"]);
});
