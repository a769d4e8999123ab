import { hasExactKeys } from "../../basics/records";
import { isWhole } from "../../basics/whole-numbers";
import type { ExpenseRecord } from "../model/records";
import type { Centavos } from "../money";

/** What the office has approved of a driver's money, and still has to record: an approval alone moves none of it. */
export interface UnrecordedMoney {
  driverId: string;
  /** On approved expenses, from the company's cash that they hold. It still counts as theirs. */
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
 * What a driver's tracked cash doesn't know yet. Whoever counts that cash without it misses money that went
 * into the company's own fuel.
 */
export interface UncountedCash {
  /** On approved expenses. Until each is recorded as paid, it stays in the tracked cash. */
  spent: Centavos;
  /** On expenses that wait for the office's decision. */
  reportedSpent: Centavos;
  /** In collections that wait for it. */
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

/** What the driver has on them if every report is right: the only number to count their cash against. */
export function cashOnHand(tracked: Centavos, uncounted: UncountedCash): Centavos {
  return tracked - uncounted.spent - uncounted.reportedSpent + uncounted.reportedCollected;
}
