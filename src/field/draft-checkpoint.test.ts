/*
 * Tests that a checkpoint keeps a draft whole and that a draft which could not be opened again is
 * refused. Each case starts from a valid new draft and changes a few members, so a refusal can be
 * traced to that change.
 */
import { expect, test } from "vitest";
import { photo } from "../../test-support/records/field";
import { at, driver } from "../../test-support/records/money";
import { assignedTrip } from "../../test-support/records/trips";
import { downloadFromTrip } from "../field-protocol/download";
import { newFieldDraft, type FieldDraft } from "./draft";
import { checkpointDraft, parseDraftCheckpoint } from "./draft-checkpoint";

const download = downloadFromTrip(assignedTrip(), driver, "receipt-1", at(1), 1, null);
/**
 * The counter starts anew for each draft, giving "id-1" as source and "id-2" as request. The
 * changes are typed as a plain object and spread last, so that they can also hold values that a
 * draft's type forbids.
 */
const draftWith = (kind: FieldDraft["kind"], changes: object = {}): FieldDraft => {
  let ids = 0;
  const newId = () => `id-${(ids += 1)}`;
  return { ...newFieldDraft(driver, download, kind, newId, Date.parse(at(1)), "lease-1"), ...changes };
};
const photos = (count: number) => Array.from({ length: count }, (_, n) => photo(n));

test("a checkpoint holds all of the draft but the unlock that it was edited under", () => {
  // Three photos and 500 characters are the most that an expense may have; the table below goes
  // one beyond each.
  const draft = draftWith("expense", { photos: photos(3), description: "x".repeat(500) });
  const { interactionId: _interactionId, ...kept } = draft;
  const checkpoint = checkpointDraft(draft, "attempt-1", 1, "pending");
  expect(checkpoint).toEqual({
    protocol: 1,
    revision: 1,
    attemptId: "attempt-1",
    phase: "pending",
    draft: kept,
  });
  // The same checkpoint is refused for another driver, then with the unlock put back as a surplus
  // member, then under another protocol number.
  expect(() => parseDraftCheckpoint(checkpoint, { ...driver, userId: "driver-2" })).toThrow("forbidden");
  expect(() => parseDraftCheckpoint({ ...checkpoint, draft }, driver)).toThrow("invalid");
  expect(() => parseDraftCheckpoint({ ...checkpoint, protocol: 2 }, driver)).toThrow("unavailable");
});

// The last column is the expected refusal, which tells the checks apart: a bad checksum and a bad
// id have their own, the others share "unavailable".
test.each<[string, FieldDraft["kind"], object, string]>([
  ["a fourth photo of an expense", "expense", { photos: photos(4) }, "unavailable"],
  ["a photo of a collection", "collection", { photos: photos(1) }, "unavailable"],
  ["the same photo twice", "delivery", { photos: [photo(1), photo(1)] }, "unavailable"],
  ["a photo without its checksum", "delivery", { photos: [{ ...photo(1), sha256: "" }] }, "checksum"],
  ["one quantity too few", "delivery", { actual: ["1"] }, "unavailable"],
  ["a text that is too long", "expense", { description: "x".repeat(501) }, "unavailable"],
  ["a choice that its kind does not offer", "delivery", { category: "driver" }, "unavailable"],
  ["an id with a space", "delivery", { sourceId: "report 1" }, "Invalid ID"],
])("refuses %s", (_case, kind, changes, refusal) => {
  expect(() => checkpointDraft(draftWith(kind, changes), "attempt-1", 1, "ready")).toThrow(refusal);
});
