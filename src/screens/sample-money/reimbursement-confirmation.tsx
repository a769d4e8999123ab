/*
 * Previews a reimbursement by applying its event to the book and reading the payment that results.
 * The payment leads to its expense, so the driver's claim and what remains payable stand side by
 * side before anything is saved. Any gap on that path, from a refused event to an expense that
 * isn't found, ends in the same request to review again.
 */
import { useMemo } from "react";
import type { MoneyBook } from "../../money-book/book/money-book";
import type { RecordReimbursement } from "../../money-book/model/commands";
import type { MoneyEvent } from "../../money-book/model/events";
import type { ReimbursementPayment } from "../../money-book/model/records";
import { formatPesos } from "../../money-book/money";
import { reimbursementLedger } from "../../money-book/views/reimbursements";
import { Line, Note } from "../../ui/frames/words";
import { KnownLine } from "../../ui/kit/known-records";
import { paymentMethodLabels } from "../../ui/kit/money-words";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { SourceAmount } from "../money/source-amount";
import { bookAfter } from "../sample-workspace/book-after";
import { workedOut } from "../sample-workspace/use-sample-book";

/**
 * The book must not contain this payment yet, because the preview adds the event itself.
 */
export interface ReimbursementConfirmationProps {
  book: MoneyBook;
  event: MoneyEvent<RecordReimbursement>;
}

/** What one payment leaves to be paid back for its expense. */
export function ReimbursementConfirmation({ book, event }: ReimbursementConfirmationProps) {
  // Keeps the outcome until the book or the event changes, and turns a refusal into absent figures
  // instead of an error while rendering.
  const { figures: payment } = useMemo(
    () => workedOut(() => reimbursementPreview(book, event)),
    [book, event],
  );
  // The expense is read from the book before the payment, since its approved amount doesn't depend
  // on what is being paid.
  const expense = payment && book.records.find(({ id }) => id === payment.expenseId);
  // This one check covers a missing payment as well, because no expense is looked up without one.
  if (!expense) {
    return <Line>Records changed. Review the reimbursement again before saving.</Line>;
  }
  return (
    <>
      <Line strong>{event.cashDriver!.label}</Line>
      <KnownLine>{`${expense.tripId} · ${expense.description}`}</KnownLine>
      <AmountLine label="Approved personal expense: ">{formatPesos(expense.amountCentavos)}</AmountLine>
      <SourceAmount label="New payment: ">{formatPesos(payment.amountCentavos)}</SourceAmount>
      <AmountLine label="Total reimbursed after: ">{formatPesos(payment.totalCentavos)}</AmountLine>
      <AmountLine label="Remaining payable after: ">{formatPesos(payment.remainingCentavos)}</AmountLine>
      <Line>{`${payment.paidDate} · ${paymentMethodLabels[payment.method]} · ${payment.reference}`}</Line>
      <Line>{payment.note}</Line>
      <Note>
        Records an externally verified payment only. No money transfer, new expense, customer balance change
        or driver company-cash movement.
      </Note>
    </>
  );
}

/** The payment that the event would record. Fails with the book's refusal. */
export function reimbursementPreview(
  book: MoneyBook,
  event: MoneyEvent<RecordReimbursement>,
): ReimbursementPayment {
  // The ledger is taken from the book after the event, so the total and the remainder already
  // include this payment. An expense of ₱500 with ₱200 paid and ₱100 new would show ₱300
  // reimbursed and ₱200 payable.
  const { entries } = reimbursementLedger(bookAfter(book, event));
  // The payment is recorded under the request id of its command, which singles it out among the
  // ledger's entries.
  return entries.find(({ id }) => id === event.command.requestId)!;
}
