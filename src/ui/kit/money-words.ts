import type { SourceAction } from "../../money-book/messages/source-actions";
import type { CashAction, CoverageState, PaymentMethod } from "../../money-book/model/commands";
import type { CostCategory } from "../../money-book/money";

/** What happened to a driver's cash, in the words of its records. The form has words of its own. */
export const cashSourceLabels: Readonly<Record<"opening" | "collection" | CashAction, string>> = {
  opening: "Opening custody",
  collection: "Verified cash collection",
  advance: "Cash advance",
  handover: "Cash handover",
  expense: "Company-cash expense",
  count: "Cash count",
};

/** The button that leads to what a record allows. */
export const sourceActionLabels: Readonly<Record<SourceAction, string>> = {
  review: "Open expense review",
  "allocate-fuel": "Open fuel allocation",
  "reverse-fuel": "Open fuel correction",
  "set-coverage": "Open cost checklist",
  "review-collection": "Open collection review",
  "record-driver-cash": "Open driver cash workspace",
  "record-reimbursement": "Open reimbursement workspace",
};

/** Whether the costs of a category are all there. */
export const coverageLabels: Readonly<Record<CoverageState, string>> = {
  unknown: "Missing",
  complete: "Complete",
  not_applicable: "Not applicable",
};

/** What a trip's costs are for. */
export const costCategoryLabels: Readonly<Record<CostCategory, string>> = {
  material: "Material",
  fuel: "Fuel",
  driver: "Driver",
  hired_truck: "Hired truck",
  toll: "Toll",
  loading: "Loading",
  other: "Other direct costs",
};

/** How the company pays somebody back. */
export const paymentMethodLabels: Readonly<Record<PaymentMethod, string>> = {
  cash: "Cash",
  bank_transfer: "Bank transfer",
};
