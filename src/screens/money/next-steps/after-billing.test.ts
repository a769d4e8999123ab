import { expect, test } from "vitest";
import { AFTER_BILLING } from "./after-billing";
import type { ReadBalances } from "./next-step";

test.each([
  ["whose charge was taken back last", ["corrected", "free"], "Correct charges · Trip trip-1"],
  ["but none that was free before", ["free", "corrected"], undefined],
])("after a refund the trip can be charged again, %s", async (_, chargeIds, label) => {
  const receipt = { id: "receipt-1", amount: 1000_00 };
  const charges = [
    { id: "free", tripId: "trip-1", customerId: "customer-1", total: 0 },
    { id: "corrected", tripId: "trip-2", customerId: "customer-1", total: 500_00 },
  ];
  const releases = chargeIds.map((chargeId) => ({ receiptId: receipt.id, chargeId }));
  const work = {
    command: { kind: "record-refund", totalRefundedPesos: "500" },
    context: { customer: null, receipt, settlement: { charges, releases } },
    preview: { view: "customer" },
  } as unknown as Parameters<NonNullable<(typeof AFTER_BILLING)["record-refund"]["next"]>>[0];
  const next = await AFTER_BILLING["record-refund"].next!(
    work,
    async () => [],
    async () => ({ rows: [], unrecorded: [] }),
  );
  expect(next.way?.label).toBe(label);
  expect(next.words).toBe(label ? "Is the trip still to be paid? Charge it again." : "");
});

test.each([
  ["a driver who holds that much may have paid it", "cash", 300_00, true],
  ["no driver holds that much", "cash", 299_00, false],
  ["it was paid by bank", "bank_transfer", 300_00, false],
])("after a refund, %s", async (_, method, cash, isAsked) => {
  const work = {
    command: { kind: "record-refund", totalRefundedPesos: "500", method },
    context: { customer: null, receipt: { id: "receipt-1", amount: 1000_00 } },
    preview: { view: "customer", before: { refunded: 200_00 }, after: { refunded: 500_00 } },
  } as unknown as Parameters<NonNullable<(typeof AFTER_BILLING)["record-refund"]["next"]>>[0];
  const rows = [{ kind: "driver", cash }] as unknown as Awaited<ReturnType<ReadBalances>>["rows"];
  const next = await AFTER_BILLING["record-refund"].next!(
    work,
    async () => [],
    async () => ({ rows, unrecorded: [] }),
  );
  expect(/Did a Driver pay it/.test(next.words ?? "")).toBe(isAsked);
});
