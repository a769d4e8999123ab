import type { BillingContext } from "../../../field-protocol/billing-context";
import type { BillingPreview } from "../../../field-protocol/billing-reads";
import type { SavedBilling } from "../../../field/office/billing-action";
import type { FinancialSummaries } from "../../../money-book/messages/financial-read";
import type { FinancialKind } from "../../../money-book/messages/financial-request";
import type { CommandTypes } from "../../../money-book/model/commands";
import { formatPesos, parsePesos, plainPesos, sumCentavos, type Centavos } from "../../../money-book/money";
import type { PreviewLine } from "../../../requests/source-actions/action-form";
import {
  applyReceipt,
  CHARGE_FIRST,
  chargeTrip,
  correctTrip,
  isUncharged,
  WAITS_FOR_CHARGE,
  type NextStep,
  type ReadBalances,
  type ReadTrips,
  type SavedMoney,
  type StepOf,
  type Way,
} from "./next-step";

type WorkOf<Kind extends FinancialKind> = SavedBilling & { command: CommandTypes[Kind] };

/** What a customer's money needs after each kind of billing. */
export const AFTER_BILLING: { readonly [Kind in FinancialKind]: StepOf<WorkOf<Kind>> } = {
  "record-charges": {
    saved: movedMoney("charges"),
    async next(work, readTrips) {
      const { context, preview } = work;
      const receipts = context.settlement?.receipts ?? [];
      const charge = { id: work.command.requestId, due: movedBy(preview, "charges") };
      const waiting = toApply(work, receipts, [charge]);
      if (waiting.way) return waiting;
      const trip = (await readTrips()).find(isUncharged);
      if (trip) return { way: chargeTrip(trip.id) };
      return {
        way: { label: "Customer account", to: { kind: "billing", customerId: context.customer?.id } },
      };
    },
  },
  "correct-charges": { saved: movedMoney("charges"), next: (work) => toRefund(work) ?? toApply(work) },
  "record-customer-receipt": {
    saved: movedMoney("received"),
    async next(work, readTrips) {
      const { command, context } = work;
      const receipt = { id: command.requestId, unapplied: parsePesos(command.amountPesos) };
      const owed = toApply(work, [receipt], context.settlement?.charges);
      if (owed.way) return { ...owed, words: "They owe less once you apply it." };
      const way = chargeOf(context, await readTrips());
      return way ? { words: CHARGE_FIRST, way } : { words: WAITS_FOR_CHARGE };
    },
  },
  "allocate-receipt": { saved: movedMoney("applied"), next: (work) => toApply(work) },
  "record-refund": { saved: movedMoney("refunded"), next: afterRefund },
  "record-opening": {
    saved: movedMoney(null),
    async next(work, readTrips) {
      const way = chargeOf(work.context, await readTrips());
      return way ? { way } : toApply(work);
    },
  },
  "record-writeoff": { saved: movedMoney("writtenOff"), next: (work) => toApply(work) },
  "reverse-writeoff": { saved: movedMoney("writtenOff"), next: (work) => toApply(work) },
};

/** The customer's first trip that has no charge yet. The list of trips tells customers by their names, without ids. */
function chargeOf({ customer }: BillingContext, trips: Awaited<ReturnType<ReadTrips>>): Way | undefined {
  const trip = trips.find((each) => isUncharged(each) && each.label === `${each.id} · ${customer?.label}`);
  return trip && chargeTrip(trip.id);
}

/** A charge is corrected to nothing to free what was applied to it: a payment that bounced, or was another's. */
function toRefund({ context: { settlement, charge }, preview }: SavedBilling): NextStep | null {
  const before = settlement?.charges.find(({ id }) => id === charge?.id)?.total;
  if (!settlement || before === undefined || before + movedBy(preview, "charges") !== 0) return null;
  const applied = settlement.applications.filter(
    ({ chargeId, activeCentavos }) => chargeId === charge?.id && activeCentavos > 0,
  );
  const paidBy = settlement.receipts.filter(
    ({ id, method }) => method !== "noncash" && applied.some(({ receiptId }) => receiptId === id),
  );
  const [receipt, ...others] = paidBy;
  if (!receipt) return null;
  if (others.length > 0) {
    // Only the user knows which of the payments it was. The account lists them all.
    return {
      words: "Did a payment bounce, or was it another customer's? Refund that one now.",
      way: { label: "Customer account", to: { kind: "billing", customerId: receipt.customerId } },
    };
  }
  const ofReceipt = applied.filter(({ receiptId }) => receiptId === receipt.id);
  const freed = sumCentavos(ofReceipt.map(({ activeCentavos }) => activeCentavos));
  return {
    words: "Did the payment bounce, or was it another customer's? Refund it now.",
    way: {
      label: "Record refund",
      to: {
        kind: "billing",
        customerId: receipt.customerId,
        intent: { kind: "record-refund", sourceId: receipt.id },
        known: { total: plainPesos(sumCentavos([receipt.refunded, receipt.unapplied, freed])) },
      },
    },
  };
}

/** Asks what only the user knows of a refund: each answer has a record of its own to follow. */
async function afterRefund(
  work: WorkOf<"record-refund">,
  _readTrips: ReadTrips,
  readBalances: ReadBalances,
): Promise<NextStep> {
  const { command, context, preview } = work;
  const { receipt, settlement } = context;
  const isWhole = !receipt?.opening && parsePesos(command.totalRefundedPesos) === receipt?.amount;
  // The last charge that was taken back may only have been corrected to nothing to make this refund possible.
  const freed = settlement?.releases.findLast(({ receiptId }) => receiptId === receipt?.id);
  const charge = settlement?.charges.find(({ id, total }) => total === 0 && id === freed?.chargeId);
  const mayBeDrivers =
    command.method === "cash" &&
    (await readBalances()).rows.some(
      (row) => row.kind === "driver" && row.cash >= movedBy(preview, "refunded"),
    );
  const words = [
    charge && "Is the trip still to be paid? Charge it again.",
    isWhole && "Was it another customer's payment? Enter it for them, with a new reference.",
    mayBeDrivers && "Did a Driver pay it from company cash? Record it as handed over, too.",
  ]
    .filter(Boolean)
    .join("\n");
  if (charge) return { words, way: correctTrip({ ...charge, chargeId: charge.id }) };
  return { words, ...(!isWhole && toApply(work)) };
}

/**
 * Leads to the form that applies a customer's payment to a charge, if they have both. A receipt or a charge that is the
 * only one is filled in already.
 */
function toApply(
  { context: { customer }, preview }: SavedBilling,
  receipts: readonly { id: string; unapplied: Centavos }[] = [],
  charges: readonly { id: string; due: Centavos }[] = [],
): NextStep {
  if (preview.view !== "customer" || !customer) return {};
  const { outstanding, unapplied } = preview.after;
  if (outstanding <= 0 || unapplied <= 0) return {};
  const [receipt, ...otherReceipts] = receipts.filter((each) => each.unapplied > 0);
  const [charge, ...otherCharges] = charges.filter(({ due }) => due > 0);
  const receiptId = otherReceipts.length === 0 ? receipt?.id : undefined;
  const chargeId = otherCharges.length === 0 ? charge?.id : undefined;
  const total = receiptId && chargeId ? plainPesos(Math.min(receipt!.unapplied, charge!.due)) : "";
  return { way: applyReceipt(customer.id, { receiptId: receiptId ?? "", chargeId: chargeId ?? "", total }) };
}

type Balance = keyof FinancialSummaries["customer"] | keyof FinancialSummaries["driver"];
type Balances = Readonly<Partial<Record<Balance, Centavos>>>;

/** The balances that are shown after a save. */
const TOLD = {
  outstanding: "Owes",
  unapplied: "Paid, not yet applied",
  balance: "Cash held",
} satisfies Partial<Record<Balance, string>>;

function movedMoney(moved: keyof FinancialSummaries["customer"] | null) {
  return ({ preview }: SavedBilling): SavedMoney => ({
    name: preview.label,
    ...(moved && { amount: movedBy(preview, moved) }),
    balances: Object.entries(TOLD).flatMap(([name, label]) => balanceLine(preview, name as Balance, label)),
  });
}

function movedBy({ before, after }: BillingPreview, name: Balance): Centavos {
  return ((after as Balances)[name] ?? 0) - ((before as Balances)[name] ?? 0);
}

/** Leaves out a balance that the server doesn't tell, and one that was and is nothing. */
function balanceLine({ before, after }: BillingPreview, name: Balance, label: string): PreviewLine[] {
  const [was, is] = [(before as Balances)[name], (after as Balances)[name]];
  if (was === undefined || is === undefined || (was === 0 && is === 0)) return [];
  return [{ label, value: was === is ? formatPesos(is) : `${formatPesos(was)} → ${formatPesos(is)}` }];
}
