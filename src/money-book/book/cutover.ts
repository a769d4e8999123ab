import { manilaDate } from "../../basics/dates";
import { requireAfterCutover } from "../commands/openings";
import { ruleOf } from "../commands/registry";
import type { MoneyEvent } from "../model/events";
import { cutoverSubjects } from "./activity";
import { ownerBefore, placeOf, type BookState } from "./book-state";

/**
 * Refuses money from before the cutover date for a customer or driver who has an opening balance, because
 * that balance counts it already.
 */
export function validateAfterCutoverOn(state: BookState, event: MoneyEvent): void {
  const { cutover } = state.head();
  const { kind, requestId } = event.command;
  if (!cutover || kind === "record-opening") return;
  // Only an opening from before this event counts: a driver may have been reimbursed earlier, and a repeat of
  // that payment must not be refused.
  const { index } = placeOf(state, requestId);
  if (!cutoverSubjects(event).some((subject) => ownerBefore(state, "opening-of", subject, index))) return;

  const rule = ruleOf(kind);
  const date = rule?.transactionDate ? rule.transactionDate(state, event) : manilaDate(event.at);
  if (date !== null) requireAfterCutover(date, cutover.date, rule?.dateIsMendedBy);
}
