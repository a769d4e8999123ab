/*
 * Pins what an edit of a draft may contain and how the verified mark behaves. Table rows pair an
 * accepted size with the first refused one, so a changed limit shows up here: 20 lines pass and 21
 * fail, 100 characters of trip id pass and 101 fail.
 */
import { expect, test } from "vitest";
import type { SourceAction } from "../../money-book/messages/source-actions";
import { changeActionDraft, emptyActionDraft, type ActionPatch } from "./action-draft";

/**
 * The default row fills both texts to their longest accepted length, so the 20-row case tests all
 * three upper bounds at once.
 */
const rows = (count: number, row: object = { tripId: "t".repeat(100), amountPesos: "1".repeat(18) }) => ({
  lines: Array.from({ length: count }, () => row),
});

test.each<[SourceAction, object, boolean]>([
  ["allocate-fuel", rows(20), true],
  ["allocate-fuel", rows(21), false],
  ["allocate-fuel", rows(0), false],
  ["allocate-fuel", rows(1, { tripId: "t".repeat(101), amountPesos: "" }), false],
  ["allocate-fuel", rows(1, { tripId: "", amountPesos: "1".repeat(19) }), false],
  ["allocate-fuel", rows(1, { tripId: "", amountPesos: "", note: "" }), false],
  ["allocate-fuel", { lines: "trip-1" }, false],
  ["review", { decision: null, note: "x".repeat(240) }, true],
  ["review", { note: "x".repeat(241) }, false],
  ["review", { decision: "x".repeat(41) }, false],
  ["review", { verified: true }, false],
  ["review", { kind: "review" }, false],
  ["review", [], false],
])("an edit of %s to %j is taken: %s", (kind, patch, isTaken) => {
  const empty = emptyActionDraft(kind);
  const change = () => changeActionDraft(empty, patch as ActionPatch);
  if (isTaken) expect(change()).toEqual({ ...empty, ...patch });
  else expect(change).toThrow("invalid_request");
});

test("the user's word on the evidence holds until the next edit", () => {
  const hasty = changeActionDraft(emptyActionDraft("record-driver-cash"), { amount: "5", verified: true });
  expect(hasty.verified).toBe(false);
  const checked = changeActionDraft(hasty, { verified: true });
  expect(checked).toMatchObject({ amount: "5", verified: true });
  // Entering the same "5" again still counts as an edit and clears the mark.
  expect(changeActionDraft(checked, { amount: "5" }).verified).toBe(false);
  // Every plain object inherits "constructor", so this fails if kinds are looked up without an
  // own-key check.
  expect(emptyActionDraft("constructor")).toBeUndefined();
});
