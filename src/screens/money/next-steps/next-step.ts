import type { BillingIntent } from "../../../field-protocol/billing-context";
import type { BillingPatch } from "../../../field-protocol/billing-draft";
import type { BillingDirectory } from "../../../field-protocol/billing-reads";
import type { CostSourceExpense } from "../../../money-book/messages/cost-source";
import type { ActionIntent } from "../../../money-book/messages/source-actions";
import type { UnrecordedMoney } from "../../../money-book/messages/unrecorded-money";
import { plainPesos, type Centavos } from "../../../money-book/money";
import type { FollowUpRow } from "../../../money-book/views/follow-up";
import type { ActionPatch } from "../../../requests/source-actions/action-draft";
import type { PreviewLine } from "../../../requests/source-actions/action-form";
import { paidFromCash, type DriverCashFields } from "../../../requests/source-actions/payments";
import { tripNo } from "../../../ui/kit/trip-words";
import { uiManilaToday } from "../../../ui/kit/work-dates";

/** A form of the company's money, and the entries that are filled in already. */
export type MoneyPlace = BillingPlace | { kind: "decision"; intent: ActionIntent; known?: ActionPatch };

export interface BillingPlace {
  kind: "billing";
  /** The customer over whose account the form is opened. Without one, the list of all customers is. */
  customerId?: string | undefined;
  /** The form to open. Without it, only the account or the list is. */
  intent?: BillingIntent;
  known?: BillingPatch;
}

/** What was saved, in the user's words. */
export interface SavedMoney {
  /** The customer, driver or trip whose money it is, or what it was paid for. */
  name: string;
  amount?: Centavos;
  balances?: readonly PreviewLine[];
}

/**
 * What has to be done with the money now. Without a `way` that is nothing, and the user goes back to where they came
 * from.
 */
export interface NextStep {
  /** Why, in one short sentence, or what only the user knows, one question a line. */
  words?: string;
  way?: Way;
  /** Leads to something that may have happened at the same time, and has a record of its own. */
  besides?: Way;
}

export interface Way {
  label: string;
  to: MoneyPlace;
}

/** The company's confirmed trips, as they are now. */
export type ReadTrips = () => Promise<BillingDirectory["trips"]>;

/**
 * What each customer owes and each driver holds now, by the records, and what isn't recorded yet. Those who have nothing
 * open aren't listed.
 */
export type ReadBalances = () => Promise<{
  rows: readonly FollowUpRow[];
  unrecorded: readonly UnrecordedMoney[];
}>;

/** For one kind of action: what the user reads after the save, and where it leads. */
export interface StepOf<Work> {
  saved(work: Work): SavedMoney;
  next?(work: Work, readTrips: ReadTrips, readBalances: ReadBalances): NextStep | Promise<NextStep>;
}

export const isUncharged = ({ billable, chargeId }: BillingDirectory["trips"][number]) =>
  billable && chargeId === null;

export const chargeTrip = (tripId: string): Way => ({
  label: `Record charges · Trip ${tripNo(tripId)}`,
  to: { kind: "billing", intent: { kind: "record-charges", sourceId: tripId } },
});

interface ChargedTrip {
  chargeId: string;
  tripId: string;
  customerId: string;
}

export const correctTrip = ({ chargeId, tripId, customerId }: ChargedTrip): Way => ({
  label: `Correct charges · Trip ${tripNo(tripId)}`,
  to: { kind: "billing", customerId, intent: { kind: "correct-charges", sourceId: chargeId } },
});

export const applyReceipt = (customerId: string, known: BillingPatch): Way => ({
  label: "Apply existing receipt",
  to: { kind: "billing", customerId, intent: { kind: "allocate-receipt", sourceId: customerId }, known },
});

/** Leads to the form that records what happened to a driver's cash. */
export const cashOf = (driverId: string, known: Partial<DriverCashFields> = {}): MoneyPlace => ({
  kind: "decision",
  intent: { view: "driver-cash", sourceId: driverId, action: "record-driver-cash" },
  known: { date: today(), ...known },
});

/**
 * Leads to recording an approved expense as paid from the company's cash: until then it counts as cash that the driver
 * holds.
 */
export const recordAsPaid = (driverId: string, expense: Parameters<typeof paidFromCash>[0]): Way => ({
  label: "Record it as paid",
  to: cashOf(driverId, paidFromCash(expense)),
});

export const recordReimbursement = ({
  id,
  description: note,
  amountCentavos,
}: Pick<CostSourceExpense, "id" | "description" | "amountCentavos">): Way => ({
  label: "Record reimbursement",
  to: {
    kind: "decision",
    intent: { view: "reimbursement", sourceId: id, action: "record-reimbursement" },
    known: { total: plainPesos(amountCentavos), date: today(), note },
  },
});

/** The form begins with today: money is mostly recorded on the day on which it moved. */
const today = () => uiManilaToday(Date.now());

/** Money that came before its charge can't be applied yet. */
export const CHARGE_FIRST = "To apply it, charge the trip first.";
export const WAITS_FOR_CHARGE = "It waits for their next charge.";
