/*
 * Turns statement rows, expenses, collections and reimbursements into one flat row shape, and
 * counts records by status. Each converter is a pure mapping that fills in the same fields, with
 * null where a kind of record has no such value.
 */
import type { FinancialReadRow } from "../messages/financial-read";
import type { CollectionRecord, ExpenseRecord } from "../model/records";
import type { ReadablePayment } from "../views/reimbursements";
import type { StatementRow } from "../views/statement-rows";

/** How each kind of record reads in the one form that the server's answers have. */

const NO_CASH = { cashDelta: null, cashBalanceAfter: null, countDifference: null };

/**
 * Optional values become null through `??`, which keeps a real zero: a `cashDelta` of 0 stays 0. A
 * row without a reason takes its kind as the label.
 */
export function statementRow(row: StatementRow): FinancialReadRow {
  const { id, kind, sourceId, relatedIds, amountCentavos, at, reference } = row;
  return {
    id,
    kind,
    sourceId,
    relatedIds,
    amountCentavos,
    at,
    reference,
    label: row.reason ?? kind,
    status: null,
    method: row.method ?? null,
    businessDate: row.businessDate ?? null,
    actorId: row.by,
    cashDelta: row.cashDelta ?? null,
    cashBalanceAfter: row.cashBalanceAfter ?? null,
    countDifference: row.countDifference ?? null,
  };
}

/**
 * The expense's own id also serves as its reference and source.
 */
export function expenseReadRow(expense: ExpenseRecord): FinancialReadRow {
  const { id, tripId, amountCentavos, status } = expense;
  return {
    id,
    kind: expense.category,
    sourceId: id,
    relatedIds: [tripId],
    amountCentavos,
    at: expense.submittedAt,
    reference: id,
    label: expense.description,
    status,
    method: expense.paymentClaim,
    businessDate: expense.incurredDate,
    actorId: expense.authorId,
    ...NO_CASH,
  };
}

/**
 * The actor is the driver who reported the money, also after the office has reviewed the claim.
 */
export function collectionReadRow(collection: CollectionRecord): FinancialReadRow {
  const { id, tripId, amountCentavos, status, command } = collection;
  return {
    id,
    kind: "collection-claim",
    sourceId: id,
    relatedIds: [tripId],
    amountCentavos,
    at: collection.submittedAt,
    reference: command.reference,
    label: collection.customer.label,
    status,
    method: command.method,
    businessDate: command.receivedDate,
    actorId: collection.driverId,
    ...NO_CASH,
  };
}

/**
 * `relatedIds` puts the expense before the trip, and `sourceId` is the payment itself, not the
 * expense.
 */
export function reimbursementReadRow(payment: ReadablePayment): FinancialReadRow {
  const { id, expenseId, tripId, amountCentavos, at, reference, method } = payment;
  return {
    id,
    kind: "reimbursement",
    sourceId: id,
    relatedIds: [expenseId, tripId],
    amountCentavos,
    at,
    reference,
    label: "Personal expense reimbursement",
    status: null,
    method,
    businessDate: payment.paidDate,
    actorId: payment.by,
    ...NO_CASH,
  };
}

/** How many of these expenses, collections or rows have each status. */
export function statusCounts(records: readonly { status: string | null }[]) {
  // A record with a null status is counted nowhere, so the three counts can add up to less than
  // the list. Two pending, one approved and one null give 2, 1 and 0.
  const countOf = (status: ExpenseRecord["status"]) =>
    records.filter((record) => record.status === status).length;
  return { pending: countOf("pending"), approved: countOf("approved"), rejected: countOf("rejected") };
}
