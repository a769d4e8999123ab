/*
 * Lays out reimbursement figures that were worked out beforehand: a card of totals, then lists of
 * approved expenses and of the payments for them. Both exported components take the same
 * `DriverPayables` value, and amounts in centavos only become text here, through `formatPesos`.
 * The history hands its rows to `PagedList`, which calls back with a row for each card to draw.
 * Nothing here reads or writes a book.
 */
import { formatPesos } from "../../money-book/money";
import type { DriverPayables, PayableExpense, ReadablePayment } from "../../money-book/views/reimbursements";
import { Card } from "../../ui/frames/card";
import { Heading, Line, Note, Words } from "../../ui/frames/words";
import { paymentMethodLabels } from "../../ui/kit/money-words";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { SourceAmount } from "../money/source-amount";
import { PagedList } from "../sample-workspace/pages";

/** What the company owes a driver for expenses that they paid themselves. */
export function ReimbursementTotals({ value }: { value: DriverPayables<ReadablePayment> }) {
  const { payable, approved, reimbursed } = value;
  return (
    <Card title="Personal expense payable">
      <SourceAmount label="Remaining payable: ">{formatPesos(payable)}</SourceAmount>
      <AmountLine label="Approved personal expenses: ">{formatPesos(approved)}</AmountLine>
      <AmountLine label="Verified reimbursements: ">{formatPesos(reimbursed)}</AmountLine>
      <Note>
        Only approved personal expenses count. Pending/rejected claims, company-funded expenses and unpaid
        supplier costs are excluded. This balance is separate from company cash held by the driver.
      </Note>
    </Card>
  );
}

/** A driver's own expenses, and every payment for them. */
export function ReimbursementHistory({ value }: { value: DriverPayables<ReadablePayment> }) {
  // Expenses are paged in the order given, because of `keepsOrder`. Payments go without it, and
  // start with the newest. With no expenses a sentence takes the place of the list, while an empty
  // payment list is still drawn, with a count of 0.
  const { expenses, entries } = value;
  return (
    <>
      <Heading>Approved personal expenses</Heading>
      {expenses.length === 0 ? (
        <Words>No approved personal expenses for this driver.</Words>
      ) : (
        <PagedList rows={expenses} words={EXPENSE_PAGES} keepsOrder hidesOnlyPage>
          {(expense) => <ExpenseCard key={expense.id} expense={expense} />}
        </PagedList>
      )}
      <Heading>Reimbursement history</Heading>
      <Words>{`${entries.length} verified reimbursement payments`}</Words>
      <PagedList rows={entries} words={PAYMENT_PAGES}>
        {(payment) => <PaymentCard key={payment.id} payment={payment} />}
      </PagedList>
    </>
  );
}

/**
 * Paging starts at the newest payment, so for payments the "previous" page is the newer one. Of 21
 * payments, the first that was recorded is found on page 2.
 */
const EXPENSE_PAGES = { page: "Expense page", previous: "Previous expenses", next: "More expenses" };
const PAYMENT_PAGES = { page: "Payment page", previous: "Newer payments", next: "Older payments" };

function ExpenseCard({ expense }: { expense: PayableExpense }) {
  // These are the figures as they stand now: ₱1,000.00 approved with ₱400.00 paid back leaves
  // ₱600.00 remaining.
  const { id, tripId, description, amountCentavos, paid, remaining } = expense;
  return (
    <Card title={description}>
      <AmountLine label={`${tripId} · Approved: `}>{formatPesos(amountCentavos)}</AmountLine>
      <Line>{`Reimbursed: ${formatPesos(paid)} · Remaining: ${formatPesos(remaining)}`}</Line>
      <Note selectable>{`Expense source: ${id}`}</Note>
    </Card>
  );
}

function PaymentCard({ payment }: { payment: ReadablePayment }) {
  // The total and the remainder are those right after this payment, not today's. A payment that
  // takes ₱400.00 to ₱1,000.00 of a ₱1,000.00 expense shows ₱600.00, then ₱1,000.00 and ₱0.00.
  const { id, reference, amountCentavos, paidDate, method, totalCentavos, remainingCentavos, note } = payment;
  return (
    <Card title={reference}>
      <SourceAmount>{formatPesos(amountCentavos)}</SourceAmount>
      <Line>{`${paidDate} · ${paymentMethodLabels[method]}`}</Line>
      <AmountLine label="Expense total reimbursed after this payment: ">
        {formatPesos(totalCentavos)}
      </AmountLine>
      <AmountLine label="Remaining after this payment: ">{formatPesos(remainingCentavos)}</AmountLine>
      <Note selectable>{`Expense source: ${payment.expenseId}`}</Note>
      <Note selectable>{`Payment source: ${id}`}</Note>
      {/* Drivers never get the office's notes. */}
      {note !== undefined && <Line>{note}</Line>}
      <Note>{`Recorded by: ${payment.by} · ${payment.at}`}</Note>
    </Card>
  );
}
