/*
 * Builds the commands for a driver's cash and for paying a driver back, each with a preview of the
 * balances that follow. Both share the entries and checks of a payment: date, reference, note and
 * the user's word on the evidence. A cash record for an expense also needs that expense read
 * through `related`, and takes its amount from there instead of from the form. The commands carry
 * the revision, and for an expense the version, that the checks were made on.
 */
import { expenseDate, expenseText, todayIs } from "../../money-book/checks";
import { cashDelta } from "../../money-book/folds/cash-movements";
import type { CostSourceExpense } from "../../money-book/messages/cost-source";
import { cashOnHand, NOTHING_UNCOUNTED } from "../../money-book/messages/unrecorded-money";
import type { CashAction, PaymentMethod } from "../../money-book/model/commands";
import { parsePesos, plainPesos, subtractCentavos, sumSignedCentavos } from "../../money-book/money";
import { isReference } from "../../money-book/receipts/references";
import {
  actionCheck,
  previewLine,
  sourceOf,
  type ActionFacts,
  type ActionForm,
  type PreviewLine,
} from "./action-form";

interface PaymentFields {
  date: string;
  reference: string;
  note: string;
  /** The user's word that they examined the evidence of the payment. */
  verified: boolean;
}

export interface DriverCashFields extends PaymentFields {
  action: CashAction | null;
  amount: string;
  /** The expense that was paid, for the action "expense" alone. */
  expenseId: string;
}

export interface ReimbursementFields extends PaymentFields {
  /** The total that was paid back for the expense so far, this payment included. */
  total: string;
  method: PaymentMethod | null;
}

/**
 * Spread into both empty forms, so each starts with the evidence unverified.
 */
const PAYMENT: PaymentFields = { date: "", reference: "", note: "", verified: false };

export const driverCashAction: ActionForm<"record-driver-cash", DriverCashFields> = {
  empty: { action: null, amount: "", ...PAYMENT, expenseId: "" },

  related({ action, expenseId }, { context }) {
    // Other cash actions depend on no further record.
    if (action !== "expense") return [];
    const isOffered = context.cashExpenses.some(({ id }) => id === expenseId);
    actionCheck(isOffered, "Choose a current approved company-cash expense.", "expense");
    return [{ view: "expense", sourceId: expenseId }];
  },

  build(entered, facts) {
    const { source, driver, revision } = sourceOf(facts, "cash", "driver-cash");
    const { action, date, reference, note, verified } = entered;
    actionCheck(action, "Choose the cash record.", "action");
    requirePayment(entered, facts.today);
    const expense = action === "expense" ? paidExpense(entered, facts, driver.id) : null;
    // For an expense the typed amount is ignored, which is why `paidFromCash` can leave it empty.
    const amount = expense ? expense.amountCentavos : parsePesos(entered.amount);
    // A count may find no cash at all, but a movement of zero would record nothing.
    actionCheck(action === "count" || amount > 0, "Cash movement must be greater than zero.", "amount");
    actionCheck(
      action !== "count" || date === facts.today,
      `Cash counts must be observed today. ${todayIs(facts.today)}`,
      "date",
    );

    const tracked = source.currentBalanceCentavos;
    const preview: PreviewLine[] = [
      previewLine("Current tracked cash", tracked),
      previewLine("Tracked cash after this record", sumSignedCentavos(tracked, cashDelta(action, amount))),
    ];
    if (action === "count") {
      // Suppose 50000 centavos are tracked and `cashOnHand` gives 42000. A count of 42000 shows a
      // difference of -8000, marked as explained, and a second line of 0. A count of 41000 shows
      // -9000, unexplained, and a second line of -1000.
      const onHand = cashOnHand(tracked, facts.context.uncounted ?? NOTHING_UNCOUNTED);
      const isExplained = amount === onHand;
      // Plain subtraction, because the difference is negative when cash is short.
      preview.push({ ...previewLine("Observed difference", amount - tracked), isExplained });
      if (onHand !== tracked) preview.push(previewLine("Difference once all is recorded", amount - onHand));
    }
    // Typed amounts go out as entered. An expense's amount is written out from its centavos, as
    // the form holds none.
    const command = {
      driverId: driver.id,
      expectedRevision: revision,
      action,
      amountPesos: expense ? plainPesos(amount) : entered.amount,
      occurredDate: date,
      reference,
      note,
      verified,
    };
    return {
      command: expense
        ? { ...command, expenseId: expense.id, expectedExpenseVersion: expense.version }
        : command,
      preview,
    };
  },
};

export const reimbursementAction: ActionForm<"record-reimbursement", ReimbursementFields> = {
  empty: { total: "", method: null, ...PAYMENT },

  build(entered, facts) {
    const { source, driver, revision } = sourceOf(facts, "reimbursement");
    const { method, date, reference, note, verified } = entered;
    requirePayment(entered, facts.today);
    const total = parsePesos(entered.total);
    actionCheck(method, "Choose the payment method.", "method");
    // Dates are compared as text, which relies on year-first dates of fixed width.
    // `requirePayment` has already passed the entered one through `expenseDate`.
    actionCheck(date >= source.incurredDate, "Payment cannot precede the expense date.", "date");
    // The entry is a running total, not the new payment. For an expense of 100000 centavos with
    // 30000 paid back, a total of 50000 means a payment of 20000 and leaves 50000 payable. A total
    // of 30000 is refused, while 100000 settles the expense.
    actionCheck(
      total > source.reimbursedCentavos && total <= source.amountCentavos,
      "The total must increase and stay within the approved expense.",
      "amount",
    );
    return {
      command: {
        driverId: driver.id,
        expenseId: source.id,
        expectedExpenseVersion: source.version,
        expectedRevision: revision,
        totalReimbursedPesos: entered.total,
        paidDate: date,
        method,
        reference,
        note,
        verified,
      },
      preview: [
        previewLine("New payment in this record", subtractCentavos(total, source.reimbursedCentavos)),
        previewLine("Remaining payable after this record", subtractCentavos(source.amountCentavos, total)),
      ],
    };
  },
};

/**
 * The first entries of the form that takes an approved expense off its driver's cash. The reference names the
 * driver's report, whose photos are the evidence.
 */
export function paidFromCash({
  id,
  description,
  incurredDate,
}: Pick<CostSourceExpense, "id" | "description"> & { incurredDate?: string }): Partial<DriverCashFields> {
  // An id ending in "ab12cd34" gives "Expense AB12CD34".
  const reference = `Expense ${id.slice(-8).toUpperCase()}`;
  // Spreading false adds no key, so without a known date the patch leaves the draft's date alone.
  const date = incurredDate !== undefined && { date: incurredDate };
  // `verified` is left out on purpose of the flow: the user still has to confirm the evidence
  // before `requirePayment` lets the record through.
  return { action: "expense", amount: "", expenseId: id, ...date, reference, note: description };
}

function requirePayment({ date, reference, note, verified }: PaymentFields, today: string): void {
  expenseDate(date);
  actionCheck(date <= today, `The date cannot be in the future. ${todayIs(today)}`, "date");
  actionCheck(
    isReference(reference),
    "Use a reference of 1–60 letters, numbers, spaces, /, _ or -.",
    "reference",
  );
  expenseText(note, "Verification note");
  // Checked last, so faults in the other entries are reported before the missing confirmation.
  actionCheck(verified, "Verify the actual payment or cash evidence first.", "verified");
}

/** The expense that the driver paid with the company's cash, as it stands now. */
function paidExpense(
  { expenseId, date }: DriverCashFields,
  { context, related }: ActionFacts,
  driverId: string,
): CostSourceExpense {
  // Related records of other views may have no expense, hence the optional access.
  const expense = related.find((detail) => detail.expense?.id === expenseId)?.expense;
  const offered = context.cashExpenses.find(({ id }) => id === expenseId);
  // The offer in the context and the expense record are read separately, so their version and
  // amount must agree. An expense that is no longer offered fails here too, as its missing version
  // equals none.
  actionCheck(
    expense &&
      offered?.version === expense.version &&
      offered.amountCentavos === expense.amountCentavos &&
      expense.authorId === driverId &&
      expense.status === "approved" &&
      expense.paymentClaim === "company_funds",
    "Choose a current approved company-cash expense for this driver.",
    "expense",
  );
  // Payment on the day of the expense is accepted.
  actionCheck(expense.incurredDate <= date, "Cash payment cannot precede the expense date.", "date");
  return expense;
}
