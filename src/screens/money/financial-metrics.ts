import type {
  FinancialReadPage,
  FinancialSummaries,
  FinancialView,
} from "../../money-book/messages/financial-read";
import { formatPesos } from "../../money-book/money";

export const financialViewTitles: Readonly<Record<FinancialView, string>> = {
  customer: "Customer statement",
  driver: "Driver cash statement",
  trip: "Trip costs & margin",
  expenses: "Expense reports",
  collections: "Collection reports",
  reimbursements: "Personal expense reimbursements",
};

/** How the totals of each view are to be read. */
export const financialViewNotes: Readonly<Record<FinancialView, string>> = {
  customer:
    "Outstanding and unapplied balances are separate. No automatic offset is made. Collections are not trip revenue.",
  driver:
    "Cash counts observe money; they do not adjust the tracked balance. Pending collections and unverified payments are excluded.",
  trip: "Margin uses verified charges and approved costs. Pending or missing costs keep the margin provisional. Collections are separate.",
  expenses: "These counts describe reports. Approval and verified payment are separate steps.",
  collections:
    "A submitted collection is a report. Only office-verified collections affect tracked balances.",
  reimbursements:
    "Personal expenses are owed to the driver. Reimbursements do not reduce company cash held by the driver.",
};

/** In place of a total that nobody knows yet. */
export const NOT_AVAILABLE = "Not available";

export interface FinancialMetric {
  readonly key: string;
  readonly label: string;
  readonly value: string;
}

type MetricKey<View extends FinancialView> = Exclude<keyof FinancialSummaries[View], "completeness">;
type Metrics = { readonly [View in FinancialView]: Readonly<Record<MetricKey<View>, string>> };

const REPORTS = { pending: "Pending reports", approved: "Approved reports", rejected: "Rejected reports" };

/** The totals of each view, the most important one first. */
const METRICS: Metrics = {
  customer: {
    outstanding: "Outstanding",
    unapplied: "Unapplied balance",
    charges: "Charges",
    received: "Received",
    applied: "Currently applied",
    writtenOff: "Active written-off",
    refunded: "Verified refunds",
    openingDebt: "Opening debt",
    openingDeposit: "Historical deposit",
    openingCredit: "Opening noncash credit",
    creditAvailable: "Available noncash credit",
    cashAvailable: "Available customer cash",
  },
  driver: {
    balance: "Tracked cash",
    opening: "Opening custody",
    advances: "Advances",
    collections: "Verified collections",
    expenses: "Verified expense payments",
    handovers: "Cash handovers",
    unresolvedCounts: "Unresolved count differences",
    unverifiedExpenses: "Expenses awaiting payment verification",
  },
  trip: {
    marginCentavos: "Trip margin",
    chargesCentavos: "Verified charges",
    approvedCentavos: "Approved costs",
    pendingCentavos: "Pending costs",
    rejectedCentavos: "Rejected costs",
    pendingCount: "Pending expense reports",
    missingCategories: "Categories awaiting review",
  },
  expenses: REPORTS,
  collections: REPORTS,
  reimbursements: {
    payable: "Remaining reimbursement",
    approved: "Approved personal expenses",
    reimbursed: "Verified reimbursements",
  },
};

/** Numbers of things, where every other total is money. The same name can be either in another view. */
const COUNTS: Readonly<Partial<Record<FinancialView, readonly string[]>>> = {
  driver: ["unresolvedCounts", "unverifiedExpenses"],
  trip: ["pendingCount", "missingCategories"],
  expenses: Object.keys(REPORTS),
  collections: Object.keys(REPORTS),
};

export function financialMetrics({ view, summary }: FinancialReadPage): FinancialMetric[] {
  const totals: Readonly<Record<string, unknown>> = { ...summary };
  return Object.entries(METRICS[view]).map(([key, label]) => {
    const total = totals[key];
    const isCount = COUNTS[view]?.includes(key);
    if (typeof total !== "number") return { key, label, value: NOT_AVAILABLE };
    return { key, label, value: isCount ? String(total) : formatPesos(total) };
  });
}

/** How far a trip's margin can be relied on; nothing for any other view. */
export function marginStatus(page: FinancialReadPage): string | undefined {
  if (page.view !== "trip") return undefined;
  return MARGIN_STATUS[page.summary.completeness];
}

const MARGIN_STATUS = {
  costs_checked: "Costs checked",
  provisional: "Provisional margin",
  unpriced: "Charges not verified",
};
