import { expect, test } from "vitest";
import { downloaded } from "../../../../test-support/phone/field-phone";
import { collectionClaim, deliveryClaim, expenseClaim, queued } from "../../../../test-support/records/field";
import type { DriverFinancialOutcomes, FinancialOutcome } from "../../../field-protocol/outcomes";
import type { FieldQueueRecord } from "../../../field-protocol/queue";
import type { ReviewState } from "../../../field-protocol/receipt";
import {
  bookedReferences,
  changedAssignments,
  isReferenceUsed,
  queueLabel,
  queueStamp,
  referenceOf,
  refusedAssignments,
  reportedDeliveries,
  unsettledDeliveries,
} from "./saved-reports";

const trip = downloaded(1);
const delivery = (transfer: FieldQueueRecord["transfer"]) => queued(deliveryClaim(trip), trip, transfer);
const expense = queued(expenseClaim(trip, 1), trip, "uploaded");
const reviewed = (record: FieldQueueRecord, review: ReviewState): FieldQueueRecord => ({
  ...record,
  receipt: { ...record.receipt!, review },
});
const known: FieldQueueRecord = { ...delivery("blocked"), alreadyReported: true };
const unread: FieldQueueRecord = { ...delivery("blocked"), blockedReason: "unsupported" };

test.each<[FieldQueueRecord, stamp: string, label: string]>([
  [unread, "due Needs attention", "Blocked · Unsupported version · Original kept"],
  [delivery("blocked"), "due Needs attention", "Needs attention · conflict · Original kept"],
  [known, "due Needs attention", "Needs attention · already reported · Original kept"],
  [delivery("saved"), "wait On phone", "Saved on phone · Not uploaded"],
  [delivery("uncertain"), "due Check", "Upload uncertain · Original result check required"],
  [delivery("uploaded"), "info Sent", "Uploaded · Needs review"],
  [reviewed(delivery("uploaded"), "approved"), "ok Approved", "Uploaded · Office approved"],
  [
    reviewed(delivery("uploaded"), "assignment_changed"),
    "info Sent",
    "Uploaded · Assignment changed · Needs Office attention",
  ],
  [
    reviewed(expense, "assignment_changed"),
    "info Sent",
    "Uploaded · Assignment changed · Needs Office attention",
  ],
  [expense, "info Sent", "Uploaded · Financial review not checked"],
])("report %# is stamped %s and reads %s", (record, stamp, label) => {
  const { tone, word } = queueStamp(record);
  expect([`${tone} ${word}`, queueLabel(record)]).toEqual([stamp, label]);
});

test("a trip that the last reading no longer brought is not the driver's, whatever became of its reports", () => {
  const listing = (...listed: string[]) =>
    changedAssignments({ listed, seen: [], gone: [] }, refusedAssignments([expense], null));
  expect([listing()(trip), listing("receipt-2")(trip), listing("receipt-1")(trip)]).toEqual([
    true,
    true,
    false,
  ]);
});

test("the office's answer to the money counts for its own report alone", () => {
  const { sha256, requestId, sourceId } = expense.receipt!;
  const answer: FinancialOutcome = {
    sha256,
    requestId,
    sourceId,
    kind: "expense",
    bookId: null,
    status: "needs_review",
    version: 0,
    at: null,
  };
  expect(queueLabel(expense, answer)).toBe("Uploaded");
  expect(queueLabel(expense, { ...answer, sourceId: "report-2" })).toBe(
    "Uploaded · Financial review not checked",
  );
});

test("a payment uses its reference up, unless the book will never have it", () => {
  const payment = queued(collectionClaim(trip, 1), trip, "uploaded");
  const { sha256, requestId, sourceId } = payment.receipt!;
  const answered = (status: FinancialOutcome["status"], bookId: string | null) => {
    const row = { sha256, requestId, sourceId, kind: "collection", bookId, status, version: 0, at: null };
    return { rows: [row] } as unknown as DriverFinancialOutcomes;
  };
  const changed = answered("assignment_changed", null);
  expect([null, changed].map((outcomes) => isReferenceUsed(" cr  1", [payment], outcomes))).toEqual([
    true,
    false,
  ]);
  expect(isReferenceUsed("CR 2", [payment], null)).toBe(false);
  expect(isReferenceUsed("CR 1", [queued(collectionClaim(trip, 1), trip, "blocked")], null)).toBe(false);

  const sizes = [answered("needs_review", null), answered("pending", "field_1")].map(
    (outcomes) => bookedReferences([payment, expense], outcomes).size,
  );
  expect([...sizes, referenceOf(payment)]).toEqual([0, 1, "CR 1"]);
});

test("a delivery that was reported in vain is unsettled until one like it is reported", () => {
  const onDay = (n: number, changes: object = {}) => ({
    ...downloaded(n),
    workDate: "2027-03-01",
    ...changes,
  });
  const reportOf = (n: number, changes?: object) =>
    queued(deliveryClaim(onDay(n, changes), n), onDay(n, changes), "uploaded");
  const vain = reviewed(reportOf(1), "assignment_changed");
  expect(unsettledDeliveries([vain, reportOf(2)])).toEqual([]);
  // One before it, on another day or with another truck was another load.
  const others = [reportOf(3, { workDate: "2027-03-02" }), reportOf(4, { truckName: "Another" })];
  expect(unsettledDeliveries([reportOf(2), vain, ...others])).toEqual([vain]);
});

test("a delivery stays reported under every new receipt of the same assignment", () => {
  const isReported = reportedDeliveries([
    delivery("uncertain"),
    queued(expenseClaim(downloaded(2), 2), downloaded(2)),
    queued(deliveryClaim(downloaded(3), 3), downloaded(3), "blocked"),
    { ...queued(deliveryClaim(downloaded(4), 4), downloaded(4), "blocked"), alreadyReported: true },
  ]);
  const again = { ...trip, receiptId: "receipt-again" };
  const assignedAnew = { ...again, assignmentVersion: 2 };
  expect([trip, again, assignedAnew, ...[2, 3, 4].map((n) => downloaded(n))].map(isReported)).toEqual([
    true,
    true,
    false,
    false,
    false,
    true,
  ]);
});
