import { expect, test } from "vitest";
import { downloaded } from "../../../../test-support/phone/field-phone";
import { collectionClaim, deliveryClaim, receiptOf, sealed } from "../../../../test-support/records/field";
import type { TripSince } from "../../../field-protocol/changed-reports";
import type { FieldClaim } from "../../../field-protocol/claim";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import type { ReviewState } from "../../../field-protocol/receipt";
import { deliverersOf, isSettled } from "../drivers-reports/changed-reports";
import { nextStep } from "./changed-report-steps";

const download = downloaded(1);
const { tripId } = download;

function row(claim: FieldClaim, review: ReviewState, changes: Partial<FieldInboxRow> = {}): FieldInboxRow {
  const wire = sealed(claim);
  const receipt = { ...receiptOf(wire), review };
  return { wire, claim, receipt, authorId: "ben", download, currentWorkDate: null, ...changes };
}
const late = (claim: FieldClaim, tripSince: TripSince) => row(claim, "assignment_changed", { tripSince });
const delivery = deliveryClaim(download, 1);
const collection = collectionClaim(download, 2);
const today = { ...download, workDate: "2027-03-01" };
const another = { ...today, tripId: "trip-2" };
/** Reported after it, by the same driver. */
const since = (on: typeof download) => row(deliveryClaim(on, 4), "needs_review", { download: on });
const again = (authorId: string) => row(deliveryClaim(download, 3), "needs_review", { authorId });

const ELSEWHERE = `Have Ben report this money again, from another trip of ${download.customerName}.`;
test.each<[string, FieldInboxRow, FieldInboxRow[], words: RegExp | string, place?: object]>([
  ["a cancelled trip", late(delivery, "cancelled"), [], /plan it again/, { kind: "new-trip", like: tripId }],
  [
    "one taken back",
    late(delivery, "unassigned"),
    [],
    /assign it to them again/,
    { kind: "trip", id: tripId },
  ],
  [
    "one given away",
    late(delivery, "given-to-another"),
    [],
    /assign it to them again/,
    { kind: "trip", id: tripId },
  ],
  [
    "one that its new driver has reported",
    late(delivery, "given-to-another"),
    [again("jun")],
    /^The other Driver has reported it, too/,
    { kind: "new-trip", like: tripId },
  ],
  [
    "one that was planned again and reported there",
    { ...late(delivery, "cancelled"), download: today },
    [since(another)],
    /^Ben has reported trip \S+ since/,
    { kind: "new-trip", like: tripId },
  ],
  [
    "money whose amount its driver has reported since",
    late(collection, "cancelled"),
    [
      row(
        { ...collectionClaim(another, 2), capturedAt: deliveryClaim(another, 4).capturedAt },
        "needs_review",
        { download: another },
      ),
    ],
    /^Ben has reported the same amount on trip \S+ since/,
  ],
  [
    "one whose driver has been elsewhere since",
    { ...late(delivery, "cancelled"), download: today },
    [since({ ...another, siteName: "Elsewhere" })],
    /plan it again/,
    { kind: "new-trip", like: tripId },
  ],
  ["one assigned anew", late(delivery, "assigned-anew"), [], "Have Ben report it again."],
  // The driver who reports money has it in their hands, so the trip's new driver never reports it.
  ["money of a cancelled trip", late(collection, "cancelled"), [], ELSEWHERE],
  ["money of one given away", late(collection, "given-to-another"), [again("jun")], ELSEWHERE],
  [
    "money of one assigned anew",
    late(collection, "assigned-anew"),
    [],
    "Have Ben report this money again, from this trip.",
  ],
])("the office is led on from the report of %s", (_, report, others, words, place) => {
  const step = nextStep(report, deliverersOf([report, ...others]), "Ben", others);
  expect(step).toMatchObject({ words: typeof words === "string" ? words : expect.stringMatching(words) });
  expect(step?.place).toEqual(place);
});

test("a delivery that its driver reported again is seen to, and money only once somebody says so", () => {
  const reports = [late(delivery, "assigned-anew"), late(collection, "assigned-anew")];
  const areSeenTo = (...others: FieldInboxRow[]) =>
    reports.map((report) => isSettled(report, deliverersOf([...reports, ...others])));
  expect(areSeenTo()).toEqual([false, false]);
  expect(areSeenTo(again("jun"))).toEqual([false, false]);
  expect(areSeenTo(again("ben"))).toEqual([true, false]);
  expect(isSettled({ ...reports[1]!, seenToAt: download.downloadedAt }, new Map())).toBe(true);
});
