import { cleanup, screen, within } from "@testing-library/react";
import { Stack, useRouter } from "expo-router";
import { Pressable, Text } from "react-native";
import { afterEach, expect, test } from "vitest";
import { press } from "../../test-support/screens/hands";
import { renderRoutes } from "../../test-support/screens/router";
import { DialogHost } from "../platform/dialogs";
import { useLeaveGuard, type LeaveGuard } from "./use-leave-guard";

afterEach(cleanup);

const question = { title: "Leave refunds?", text: "Unsaved details will be lost." };

/** A form that was opened from the home screen, with a Back of its own beside the router's. */
async function openForm(guard: LeaveGuard) {
  function Form() {
    const router = useRouter();
    const leave = useLeaveGuard(guard);
    return (
      <>
        <Pressable role="button" onPress={() => router.back()}>
          <Text>Phone's back</Text>
        </Pressable>
        <Pressable role="button" onPress={() => leave(() => router.back())}>
          <Text>Back to records</Text>
        </Pressable>
      </>
    );
  }
  function Home() {
    const router = useRouter();
    return (
      <Pressable role="button" onPress={() => router.push("/access")}>
        <Text>Open form</Text>
      </Pressable>
    );
  }
  const Layout = () => (
    <>
      <Stack />
      <DialogHost />
    </>
  );
  renderRoutes({ _layout: Layout, index: Home, access: Form });
  await press("Open form");
}

const isHome = () => screen.queryByRole("button", { name: "Open form" }) !== null;

test.for(["Phone's back", "Back to records"])("%s leaves at once while nothing can be lost", async (back) => {
  await openForm({ ...question, unsaved: false });
  await press(back);
  expect(isHome()).toBe(true);
});

test.for(["Phone's back", "Back to records"])(
  "%s asks before entries are lost, and asks once",
  async (back) => {
    await openForm({ ...question, unsaved: true });
    await press(back);
    expect(
      within(screen.getByRole("alertdialog", { name: "Leave refunds?" })).getByText(question.text),
    ).toBeTruthy();
    await press("Keep editing");
    expect(isHome()).toBe(false);

    await press(back);
    await press("Leave workspace");
    expect(isHome()).toBe(true);
    expect(screen.queryByRole("alertdialog")).toBeNull();
  },
);

test("nobody leaves while a result is awaited", async () => {
  await openForm({
    ...question,
    unsaved: true,
    busy: true,
    busyText: "Wait for the original refund result.",
  });
  await press("Phone's back");
  expect(screen.getByRole("alertdialog", { name: "Please wait" }).textContent).toContain(
    "original refund result",
  );
  await press("OK");
  expect(isHome()).toBe(false);
});

test("entries are given up before the screen is left, and it stays where that fails", async () => {
  let isGivenUp = false;
  await openForm({ ...question, unsaved: true, discard: (leave) => isGivenUp && leave() });
  for (const expected of [false, true]) {
    isGivenUp = expected;
    await press("Phone's back");
    await press("Leave workspace");
    expect(isHome()).toBe(expected);
  }
});

test.for(["Phone's back", "Back to records"])(
  "%s gives up what nothing was entered in without a question",
  async (back) => {
    let isGivenUp = false;
    const discard = (leave: () => void) => {
      isGivenUp = true;
      leave();
    };
    await openForm({ ...question, unsaved: false, discard });
    await press(back);
    expect([isGivenUp, isHome()]).toEqual([true, true]);
  },
);
