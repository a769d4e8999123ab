import { companyOf, type BookState } from "../book/book-state";
import type { PaymentClaim } from "../model/commands";
import { isEventOf } from "../model/events";
import type { ExpenseRecord } from "../model/records";
import { parsePesos } from "../money";

/**
 * The driver's approved expense that was paid in this way. Null when the expense differs from what the driver
 * claimed.
 */
export function approvedDriverExpense(
  state: BookState,
  expenseId: string,
  driverId: string,
  paymentClaim: PaymentClaim,
): ExpenseRecord | null {
  const companyId = companyOf(state);
  const claim = state.event(expenseId)?.event;
  const expense = state.entity("expense", expenseId);
  if (!claim || !isEventOf(claim, "submit") || !expense) return null;

  const { actor, command } = claim;
  const isApprovedClaim =
    actor.role === "driver" &&
    actor.userId === driverId &&
    actor.companyId === companyId &&
    expense.authorId === driverId &&
    expense.companyId === companyId &&
    expense.tripId === command.tripId &&
    expense.incurredDate === command.incurredDate &&
    expense.amountCentavos === parsePesos(command.amountPesos) &&
    expense.paymentClaim === paymentClaim &&
    command.paymentClaim === paymentClaim &&
    expense.status === "approved" &&
    expense.decision?.status === "approved";
  return isApprovedClaim ? expense : null;
}

/** The version that an expense had just before this place in the journal. */
export function expenseVersionBefore(state: BookState, expenseId: string, index: number): number {
  const touches = state.entity("expense-touches", expenseId) ?? [];
  return 1 + touches.filter((touch) => touch < index).length;
}
