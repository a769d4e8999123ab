/*
 * Shows what a refund would do to its receipt before it is saved, by applying the event to the
 * book and reading the outcome. The refund's figures come from the resulting book, and the
 * receipt's reference and amount from the book as it stands. Both are worked out together, so if
 * either fails, a request to review again replaces the whole summary.
 */
import { useMemo } from "react";
import type { MoneyBook } from "../../money-book/book/money-book";
import type { RecordRefund } from "../../money-book/model/commands";
import type { MoneyEvent } from "../../money-book/model/events";
import type { Refund } from "../../money-book/model/records";
import { formatPesos } from "../../money-book/money";
import { customerRefunds } from "../../money-book/views/refunds";
import { Line, Note } from "../../ui/frames/words";
import { paymentMethodLabels } from "../../ui/kit/money-words";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { SourceAmount } from "../money/source-amount";
import { bookAfter } from "../sample-workspace/book-after";
import { workedOut } from "../sample-workspace/use-sample-book";

/**
 * The book must be the one without this refund, since the preview adds the event itself.
 */
export interface RefundConfirmationProps {
  book: MoneyBook;
  event: MoneyEvent<RecordRefund>;
}

/** What one refund takes from its receipt. */
export function RefundConfirmation({ book, event }: RefundConfirmationProps) {
  // Applying an event recomputes the customer's refunds, so the result is kept until the book or
  // the event changes.
  const { figures } = useMemo(
    () => workedOut(() => ({ refund: refundPreview(book, event), receipt: receiptOf(book, event) })),
    [book, event],
  );
  // The book can refuse an event it accepted earlier, for instance after other records were saved.
  // No amounts are shown then, as they would describe a refund that can't be recorded.
  if (!figures) return <Line>Records changed. Review the refund again before saving.</Line>;
  const { refund, receipt } = figures;
  return (
    <>
      <Line strong>{event.receiptCustomer!.label}</Line>
      <AmountLine label={`Original receipt: ${receipt.reference} · `}>
        {formatPesos(receipt.amount)}
      </AmountLine>
      <SourceAmount label="New refund: ">{formatPesos(refund.amountCentavos)}</SourceAmount>
      <AmountLine label="Total refunded after: ">{formatPesos(refund.totalCentavos)}</AmountLine>
      <AmountLine label="Receipt available after: ">{formatPesos(refund.remainingCentavos)}</AmountLine>
      <Line>{`${refund.paidDate} · ${paymentMethodLabels[refund.method]} · ${refund.reference}`}</Line>
      <Line>{refund.reason}</Line>
      <Note>
        Records an externally verified refund only. No money transfer, charge reduction, new cost or driver
        company-cash movement. Original receipt and allocation history remain.
      </Note>
    </>
  );
}

/** The refund that the event would record. Fails with the book's refusal. */
export function refundPreview(book: MoneyBook, event: MoneyEvent<RecordRefund>): Refund {
  // The recorded refund carries the request id of its command, which is how it is found again.
  // With ₱1,000 received, ₱400 refunded and a command total of ₱600, it holds ₱200 new, ₱600 in
  // total and ₱400 remaining.
  const { refunds } = customerRefunds(bookAfter(book, event), event.actor, event.receiptCustomer!);
  return refunds.find(({ id }) => id === event.command.requestId)!;
}

/**
 * Looks the receipt up by the id in the command, among the receipts of the event's own customer.
 */
function receiptOf(book: MoneyBook, { actor, receiptCustomer, command }: MoneyEvent<RecordRefund>) {
  const { receipts } = customerRefunds(book, actor, receiptCustomer!);
  return receipts.find(({ id }) => id === command.receiptId)!;
}
