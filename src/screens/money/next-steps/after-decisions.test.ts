import { expect, test } from "vitest";
import { AFTER_DECISIONS } from "./after-decisions";
import type { ReadBalances } from "./next-step";

type Balances = Awaited<ReturnType<ReadBalances>>;
type Work<Action extends keyof typeof AFTER_DECISIONS> = Parameters<
  NonNullable<(typeof AFTER_DECISIONS)[Action]["next"]>
>[0];

test.each([
  [
    "is to be recorded as paid",
    { id: "expense-1", description: "Toll", amountCentavos: 200_00 },
    "Record it as paid",
  ],
  ["is done with if it was spent before the driver's opening balance", null, undefined],
])("an approved expense from company cash %s", async (_, toRecord, label) => {
  const expense = { authorId: "driver-1", paymentClaim: "company_funds" };
  const work = {
    command: { kind: "review", decision: "approved" },
    bundle: { detail: { view: "expense", expense } },
  } as unknown as Work<"review">;
  // Others that were approved before are still to be recorded.
  const unrecorded = [{ driverId: "driver-1", spent: 900_00, toRecord }] as unknown as Balances["unrecorded"];
  const next = await AFTER_DECISIONS.review.next!(
    work,
    async () => [],
    async () => ({ rows: [], unrecorded }),
  );
  expect(next.way?.label).toBe(label);
});

test.each([
  ["cash that nobody knows of, a collection may lack", -800_00, /^They brought more/, undefined],
  ["change of cash that nobody knows of, an advance may lack", -5000_00, /an advance/, "Record cash advance"],
])("after a driver brought %s", async (_, cash, words, label) => {
  const command = {
    kind: "record-driver-cash",
    driverId: "driver-1",
    action: "handover",
    amountPesos: "800",
  };
  const rows = [{ kind: "driver", id: "driver-1", cash }] as unknown as Balances["rows"];
  const next = await AFTER_DECISIONS["record-driver-cash"].next!(
    { command } as unknown as Work<"record-driver-cash">,
    async () => [],
    async () => ({ rows, unrecorded: [] }),
  );
  expect(next.words).toMatch(words);
  expect(next.way?.label).toBe(label);
});
