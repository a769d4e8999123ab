import { hasExactKeys } from "../../basics/records";
import { isWhole } from "../../basics/whole-numbers";
import type { ExpenseRecord } from "../model/records";
import type { Centavos } from "../money";

/** What the office has approved of a driver's money, and still has to record: an approval alone moves none of it. */
export interface UnrecordedMoney {
  driverId: string;
  /**
   * Company cash that the driver spent on approved expenses. Until it is recorded, it counts as cash that
   * they hold.
   */
  spent: Centavos;
  /** The first of those expenses that can be recorded as paid. */
  toRecord: UnrecordedExpense | null;
  /** The first expense out of their own pocket that can be paid back. */
  toRepay: UnrecordedExpense | null;
  /** In collections that wait for a decision. Told only where their cash is below zero: this can be why. */
  collected: Centavos;
}

export type UnrecordedExpense = Pick<ExpenseRecord, "id" | "description" | "incurredDate" | "amountCentavos">;

/**
 * What a driver's tracked cash doesn't show yet. Without it, cash that the driver spent on the company's fuel
 * would look missing in a count.
 */
export interface UncountedCash {
  /** Spent on approved expenses that aren't recorded as paid yet. */
  spent: Centavos;
  /** Spent on expenses that the office hasn't reviewed yet. */
  reportedSpent: Centavos;
  /** Received in collections that the office hasn't reviewed yet. */
  reportedCollected: Centavos;
}

export const NOTHING_UNCOUNTED: UncountedCash = Object.freeze({
  spent: 0,
  reportedSpent: 0,
  reportedCollected: 0,
});

export function isUncountedCash(value: unknown): value is UncountedCash {
  const names = Object.keys(NOTHING_UNCOUNTED);
  return hasExactKeys(value, names) && Object.values(value).every((amount) => isWhole(amount, 0));
}

/** The cash that the driver has on them if every report is right. A count is compared with this. */
export function cashOnHand(tracked: Centavos, uncounted: UncountedCash): Centavos {
  return tracked - uncounted.spent - uncounted.reportedSpent + uncounted.reportedCollected;
}
