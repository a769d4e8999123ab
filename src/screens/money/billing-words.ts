import type { FinancialSummaries } from "../../money-book/messages/financial-read";
import type { FinancialKind } from "../../money-book/messages/financial-request";

/** What each kind of billing is called. */
export const billingLabels: Readonly<Record<FinancialKind, string>> = {
  "record-charges": "Record trip charges",
  "correct-charges": "Correct trip charges",
  "record-customer-receipt": "Record customer receipt",
  "allocate-receipt": "Apply receipt to charges",
  "record-refund": "Record verified refund",
  "record-opening": "Record opening balances",
  "record-writeoff": "Record receivable write-off",
  "reverse-writeoff": "Reverse original write-off",
};

/** What the members of a request are called on the screen. Those that are missing here are for the server alone. */
export const billingFieldLabels: Readonly<Record<string, string>> = {
  tripId: "Trip",
  chargeId: "Charge",
  customerId: "Customer",
  driverId: "Driver",
  receiptId: "Receipt",
  writeOffId: "Original write-off",
  target: "Opening target",
  haulingMode: "Hauling treatment",
  haulingPesos: "Hauling (PHP)",
  amountPesos: "Received amount (PHP)",
  receivedDate: "Received date",
  method: "Method",
  reference: "Reference",
  note: "Note",
  reason: "Reason",
  totalAppliedPesos: "Total applied to this charge (PHP)",
  totalRefundedPesos: "Total refunded to date (PHP)",
  paidDate: "Paid date",
  cutoverDate: "Agreed cutover date",
  debtPesos: "Opening debt (PHP)",
  depositPesos: "Historical cash deposit (PHP)",
  creditPesos: "Noncash credit (PHP)",
  custodyPesos: "Opening Driver custody (PHP)",
  totalWrittenOffPesos: "Total active write-off (PHP)",
};

type Summary = FinancialSummaries["customer"] & FinancialSummaries["driver"];

/** The balances of a customer or a driver. */
export const balanceLabels: Readonly<Record<keyof Summary, string>> = {
  writtenOff: "Active receivable write-off",
  openingDebt: "Opening debt",
  openingDeposit: "Historical cash deposit",
  openingCredit: "Noncash opening credit",
  creditAvailable: "Available noncash credit",
  cashAvailable: "Available cash-origin funds",
  charges: "Recorded charges",
  received: "Recorded receipts",
  applied: "Applied to charges",
  outstanding: "Outstanding receivable",
  unapplied: "Unapplied funds",
  refunded: "Recorded refunds",
  opening: "Opening custody",
  balance: "Tracked Driver custody",
  advances: "Recorded advances",
  collections: "Approved cash collections",
  expenses: "Acknowledged company expenses",
  handovers: "Acknowledged handovers",
  unresolvedCounts: "Unresolved counts",
  unverifiedExpenses: "Unacknowledged expenses",
};
