import { Text } from "react-native";
import { formatPesos } from "../../money-book/money";
import type { DriverPayables, PayableExpense, ReadablePayment } from "../../money-book/views/reimbursements";
import { officeStyles } from "../../ui/frames/office-styles";
import { paymentMethodLabels } from "../../ui/kit/money-words";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { useScheme } from "../../ui/theme/scheme";
import { SourceAmount, SourceCard, SourceLine, SourceNote } from "../money/source-card";
import { PagedList } from "../sample-workspace/pages";

/** What the company owes a driver for expenses that they paid themselves. */
export function ReimbursementTotals({ value }: { value: DriverPayables<ReadablePayment> }) {
  const { payable, approved, reimbursed } = value;
  return (
    <SourceCard title="Personal expense payable">
      <SourceAmount label="Remaining payable: ">{formatPesos(payable)}</SourceAmount>
      <AmountLine label="Approved personal expenses: ">{formatPesos(approved)}</AmountLine>
      <AmountLine label="Verified reimbursements: ">{formatPesos(reimbursed)}</AmountLine>
      <SourceNote>
        Only approved personal expenses count. Pending/rejected claims, company-funded expenses and unpaid
        supplier costs are excluded. This balance is separate from company cash held by the driver.
      </SourceNote>
    </SourceCard>
  );
}

/** A driver's own expenses, and every payment for them. */
export function ReimbursementHistory({ value }: { value: DriverPayables<ReadablePayment> }) {
  useScheme();
  const { expenses, entries } = value;
  return (
    <>
      <Text role="heading" style={officeStyles.section}>
        Approved personal expenses
      </Text>
      {expenses.length === 0 ? (
        <Text style={officeStyles.body}>No approved personal expenses for this driver.</Text>
      ) : (
        <PagedList rows={expenses} words={EXPENSE_PAGES} keepsOrder hidesOnlyPage>
          {(expense) => <ExpenseCard key={expense.id} expense={expense} />}
        </PagedList>
      )}
      <Text role="heading" style={officeStyles.section}>
        Reimbursement history
      </Text>
      <Text style={officeStyles.body}>{`${entries.length} verified reimbursement payments`}</Text>
      <PagedList rows={entries} words={PAYMENT_PAGES}>
        {(payment) => <PaymentCard key={payment.id} payment={payment} />}
      </PagedList>
    </>
  );
}

const EXPENSE_PAGES = { page: "Expense page", previous: "Previous expenses", next: "More expenses" };
const PAYMENT_PAGES = { page: "Payment page", previous: "Newer payments", next: "Older payments" };

function ExpenseCard({ expense }: { expense: PayableExpense }) {
  const { id, tripId, description, amountCentavos, paid, remaining } = expense;
  return (
    <SourceCard title={description}>
      <AmountLine label={`${tripId} · Approved: `}>{formatPesos(amountCentavos)}</AmountLine>
      <SourceLine>{`Reimbursed: ${formatPesos(paid)} · Remaining: ${formatPesos(remaining)}`}</SourceLine>
      <SourceNote selectable>{`Expense source: ${id}`}</SourceNote>
    </SourceCard>
  );
}

function PaymentCard({ payment }: { payment: ReadablePayment }) {
  const { id, reference, amountCentavos, paidDate, method, totalCentavos, remainingCentavos, note } = payment;
  return (
    <SourceCard title={reference}>
      <SourceAmount>{formatPesos(amountCentavos)}</SourceAmount>
      <SourceLine>{`${paidDate} · ${paymentMethodLabels[method]}`}</SourceLine>
      <AmountLine label="Expense total reimbursed after this payment: ">
        {formatPesos(totalCentavos)}
      </AmountLine>
      <AmountLine label="Remaining after this payment: ">{formatPesos(remainingCentavos)}</AmountLine>
      <SourceNote selectable>{`Expense source: ${payment.expenseId}`}</SourceNote>
      <SourceNote selectable>{`Payment source: ${id}`}</SourceNote>
      {/* Drivers never get the office's notes. */}
      {note !== undefined && <SourceLine>{note}</SourceLine>}
      <SourceNote>{`Recorded by: ${payment.by} · ${payment.at}`}</SourceNote>
    </SourceCard>
  );
}
