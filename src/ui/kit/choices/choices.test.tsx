/*
 * Tests picking from a list, from the field that opens it to the choice that fills it again. A
 * small form, `Checklist`, stands in for a screen: the field hands over a request, the request is
 * shown as a page, and choosing sets the value and closes the page. The double tap test drives its
 * own clock, and the motion test changes a setting that outlives its render. The last test covers
 * the buttons and chips that offer their choices without a page.
 */
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useState } from "react";
import { AccessibilityInfo } from "react-native";
import { SafeAreaProvider } from "react-native-safe-area-context";
import { afterEach, expect, test, vi } from "vitest";
import { createClock } from "../../../../test-support/clock";
import { press } from "../../../../test-support/screens/hands";
import type { CoverageState } from "../../../money-book/model/commands";
import { DetailScreen } from "../../frames/detail-screen";
import { PressTimers } from "../../frames/held-presses";
import { ReceiptAction } from "../../frames/receipt-action";
import { followMotionWish } from "../../less-motion";
import { coverageLabels } from "../money-words";
import { ExpenseChoices, type ChoiceRequest } from "./expense-choices";
import { FilterChips } from "./filter-chips";
import { OptionButtons } from "./option-buttons";
import { optionsOf } from "./options";
import { SelectionField } from "./selection-field";

afterEach(cleanup);

function Checklist({ disabled = false }) {
  const [coverage, setCoverage] = useState<CoverageState>();
  // The open list is the request itself, and null means closed. So the list can't be open without
  // something to choose from.
  const [choice, setChoice] = useState<ChoiceRequest | null>(null);
  const choices = {
    title: "Are all fuel costs there?",
    options: optionsOf(coverageLabels),
    // Only sets the value. `ExpenseChoices` calls `close` by itself after `choose`.
    choose: (value: CoverageState) => setCoverage(value),
  };
  return (
    <>
      <SelectionField
        label="Fuel"
        value={coverage && coverageLabels[coverage]}
        placeholder="Choose coverage"
        icon="gas-station"
        disabled={disabled}
        onPress={() => setChoice(choices)}
      />
      {choice && <ExpenseChoices choice={choice} close={() => setChoice(null)} />}
    </>
  );
}

/** Ends the sliding first: before that, the list doesn't hear the back button. */
function pressBack() {
  // The `Modal` is drawn into an element of its own at the end of the body, and the child of that
  // element is what slides. So the list must be open when this is called.
  fireEvent.animationEnd(document.body.lastElementChild!.firstElementChild!);
  return userEvent.keyboard("{Escape}");
}

test("a field takes its value from a list, which can be closed without a choice", async () => {
  render(<Checklist />, { wrapper: SafeAreaProvider });
  // Neither way of closing may set a value: the second round, and the press after the loop, find
  // the field by its placeholder again.
  for (const close of [() => press("Close choices"), pressBack]) {
    await press("Fuel: Choose coverage");
    expect(screen.getByRole("heading").textContent).toBe("Are all fuel costs there?");
    await close();
    expect(screen.queryByRole("heading")).toBeNull();
  }
  await press("Fuel: Choose coverage");
  await press("Not applicable");
  // This press is also the check, as the field has this name only once the choice was stored.
  await press("Fuel: Not applicable");
});

test("the second tap on a choice presses nothing of the form below, and the field has the focus again", async () => {
  const clock = createClock();
  const clear = vi.fn();
  render(
    <PressTimers value={clock}>
      <DetailScreen title="Coverage">
        <Checklist />
        <ReceiptAction onPress={clear}>Clear</ReceiptAction>
      </DetailScreen>
    </PressTimers>,
    { wrapper: SafeAreaProvider },
  );
  // Sends the click at once and leaves the clock where it is, so two taps in a row fall at the
  // same moment.
  const tap = (name: string) => fireEvent.click(screen.getByRole("button", { name }));
  // Kept as an element, since its name changes with the choice. The focus is later compared with
  // this very button.
  const field = screen.getByRole("button", { name: "Fuel: Choose coverage" });
  field.focus();
  tap("Fuel: Choose coverage");
  // The second tap of a double tap on the field must not choose what the list shows there.
  tap("Not applicable");
  // Throws if the list is gone, which would mean that the tap above did choose.
  screen.getByRole("button", { name: "Close choices" });
  // From here on the list takes presses. The next tap chooses and closes it, and the tap on
  // "Clear" right after that must find the form held in turn.
  act(() => clock.advance(500));
  tap("Not applicable");
  tap("Clear");
  expect(clear).not.toHaveBeenCalled();
  act(() => clock.advance(500));
  expect(document.activeElement).toBe(field);
  // The hold has to end as well: the same button, pressed 500 ms later, works once.
  tap("Clear");
  expect(clear).toHaveBeenCalledTimes(1);
});

test("a list with nothing in it says so", () => {
  const nothing = { title: "Choose receipt", options: [], choose() {} };
  render(<ExpenseChoices choice={nothing} close={() => {}} />, { wrapper: SafeAreaProvider });
  screen.getByText("There is nothing to choose yet.");
});

test("the list doesn't slide for who wants less motion", async () => {
  const wish = vi.spyOn(AccessibilityInfo, "isReduceMotionEnabled").mockResolvedValue(true);
  // The mocked answer must be in place before this call asks for it. It comes through a promise,
  // which settles while the press below is awaited.
  followMotionWish()();
  render(<Checklist />, { wrapper: SafeAreaProvider });
  await press("Fuel: Choose coverage");
  // A list that doesn't slide hears the back button at once.
  await userEvent.keyboard("{Escape}");
  expect(screen.queryByRole("heading")).toBeNull();

  // The wish is followed outside the form, so unmounting the form doesn't undo it. It is asked for
  // once more with the answer false, before the spy goes, or later tests would run without
  // sliding.
  wish.mockResolvedValue(false);
  await act(async () => followMotionWish()());
  wish.mockRestore();
});

test("a disabled field opens nothing", async () => {
  render(<Checklist disabled />, { wrapper: SafeAreaProvider });
  // user-event refuses to click an element whose style has `pointer-events: none`. With 0 it skips
  // that check, so that the test is about the field and not about its style.
  await userEvent.click(screen.getByRole("button", { name: "Fuel: Choose coverage" }), {
    pointerEventsCheck: 0,
  });
  expect(screen.queryByRole("heading")).toBeNull();
});

test("buttons and chips tell which choice holds", async () => {
  const onChange = vi.fn();
  const filters = [
    { value: "all", label: "All trips  12", accessibilityLabel: "Company All trips 12" },
    { value: "draft", label: "Planned  3" },
  ] as const;
  render(
    <>
      <OptionButtons
        options={optionsOf({ cash: "Received cash", bank: "Bank transfer" })}
        value="cash"
        onChange={onChange}
      />
      <FilterChips options={filters} value="all" onChange={onChange} />
    </>,
  );
  // They come in the order of the document, the buttons before the chips, with one pressed in each
  // group.
  const chosen = screen.getAllByRole("button", { pressed: true });
  expect(chosen.map((button) => button.textContent)).toEqual(["Received cash", "All trips  12"]);
  await press("Bank transfer");
  // The label has two spaces, but an accessible name has each run of spaces folded into one.
  // `textContent` above keeps both.
  await press("Planned 3");
  await press("Company All trips 12");
  // "all" was selected already and is reported all the same: a chip leaves it to its owner to
  // ignore a choice that changes nothing.
  expect(onChange.mock.calls).toEqual([["bank"], ["draft"], ["all"]]);
});
