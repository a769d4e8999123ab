/*
 * Tests how a form reads its draft through `Entries`: which fields a change draws again, and what
 * is shown once the controller's draft is gone. Both tests use the real receipt form.
 */
import { act, cleanup } from "@testing-library/react";
import { PaperProvider } from "react-native-paper";
import { afterEach, expect, test } from "vitest";
import { showForm } from "../../../test-support/screens/forms";
import { enter, entered } from "../../../test-support/screens/hands";
import { createObservable } from "../../basics/observable";
import { createEntries, entriesOf } from "./entries";
import { emptyReceiptDraft, ReceiptForm } from "./money/receipt-form";

afterEach(cleanup);

const nothing = () => {};

test("a keystroke draws its own field alone", async () => {
  let iconsDrawn = 0;
  // Paper calls this for each icon it draws, which makes the count a measure of how much of the
  // form was drawn.
  const icon = () => {
    iconsDrawn += 1;
    return null;
  };
  const entries = createEntries(emptyReceiptDraft());
  showForm((choose) => (
    <PaperProvider settings={{ icon }}>
      <ReceiptForm entries={entries} choose={choose} review={nothing} />
    </PaperProvider>
  ));
  const before = iconsDrawn;
  expect(before).toBeGreaterThan(0);
  await enter("Received amount (PHP)", "1500");
  // The entry has changed, yet no icon was drawn again: the fields with icons were left alone.
  expect([entries.getSnapshot().amount, iconsDrawn]).toEqual(["1500", before]);
});

test("a form still shows for a moment what its controller has let go", () => {
  const draft = { ...emptyReceiptDraft(), amount: "1500" };
  const state = createObservable<{ draft: object | null }>({ draft });
  const controller = { getSnapshot: state.get, subscribe: state.subscribe, change: nothing };
  showForm((choose) => (
    <ReceiptForm entries={entriesOf(controller, draft)} choose={choose} review={nothing} />
  ));
  // With null in the controller, `entriesOf` falls back to the draft it was given, so the amount
  // stays.
  act(() => state.set({ draft: null }));
  expect(entered("Received amount (PHP)")).toBe("1500");
});
