import { manilaDate } from "../../basics/dates";
import { requireAfterCutover } from "../commands/openings";
import { ruleOf } from "../commands/registry";
import type { MoneyEvent } from "../model/events";
import { cutoverSubjects } from "./activity";
import { ownerBefore, placeOf, type BookState } from "./book-state";

/**
 * Once a company has its opening balances, whoever has one takes no transaction from before the
 * cutover date: the opening already speaks for that time.
 */
export function validateAfterCutoverOn(state: BookState, event: MoneyEvent): void {
  const { cutover } = state.head();
  const { kind, requestId } = event.command;
  if (!cutover || kind === "record-opening") return;
  // A driver may be reimbursed before their opening is approved. Asked for again, that payment stands.
  const { index } = placeOf(state, requestId);
  if (!cutoverSubjects(event).some((subject) => ownerBefore(state, "opening-of", subject, index))) return;

  const rule = ruleOf(kind);
  const date = rule?.transactionDate ? rule.transactionDate(state, event) : manilaDate(event.at);
  if (date !== null) requireAfterCutover(date, cutover.date, rule?.dateIsMendedBy);
}
