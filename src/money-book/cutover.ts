import type { BookState } from "./book-state";
import { ruleOf } from "./commands/registry";
import { requireCost } from "./cost-error";
import { manilaDate } from "./dates";
import type { MoneyEvent } from "./model/events";

/**
 * Once a company has its opening balances, whoever has one takes no transaction from before the
 * cutover date: the opening already speaks for that time.
 */
export function validateAfterCutoverOn(state: BookState, event: MoneyEvent): void {
  const { cutover } = state.head();
  if (!cutover || event.command.kind === "record-opening") return;
  const customers = [
    event.receiptCustomer?.id,
    event.chargeTrip?.customer?.id,
    event.collectionTrip?.customerId,
  ];
  const opened =
    customers.some((id) => state.key("opening-of", `customer/${id}`)) ||
    state.key("opening-of", `driver/${event.cashDriver?.id}`);
  if (!opened) return;

  const rule = ruleOf(event.command.kind);
  const date = rule?.transactionDate ? rule.transactionDate(state, event) : manilaDate(event.at);
  requireCost(
    typeof date === "string" && date >= cutover.date,
    "Transaction date precedes the approved cutover",
  );
}
