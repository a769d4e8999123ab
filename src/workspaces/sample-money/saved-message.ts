import type { CommandKind } from "../../money-book/model/commands";
import type { MoneyEvent } from "../../money-book/model/events";

/** What a save has changed, and what it has not. */
export function savedMessage({ command }: MoneyEvent): string {
  switch (command.kind) {
    case "review":
      return `Sample decision saved: ${command.decision}. No payment or financial posting.`;
    case "review-collection":
      return `Collection ${command.decision} locally. Original report retained; trip revenue unchanged.`;
    default:
      return SAVED[command.kind];
  }
}

const ADJUSTED = "Adjustment approved locally. Receivable updated; collections, costs and cash unchanged.";

const SAVED: Readonly<Record<Exclude<CommandKind, "review" | "review-collection">, string>> = {
  submit: "Expense saved locally · Pending sample office review.",
  "allocate-fuel": "Fuel allocation saved locally. No payment or financial posting.",
  "reverse-fuel": "Fuel correction saved locally. Balance restored; no cash moved.",
  "set-coverage": "Cost checklist saved locally. No financial close or cash movement.",
  "record-charges": "Trip charges saved locally. No collection or cash movement.",
  "correct-charges": "Charge correction saved locally. Original review preserved; no cash moved.",
  "record-customer-receipt": "Customer receipt saved locally. Fully unapplied; trip revenue unchanged.",
  "allocate-receipt": "Payment application saved locally. No new collection or revenue.",
  "record-driver-cash": "Driver cash record saved locally. No new expense or customer collection.",
  "submit-collection":
    "Collection saved locally · Pending sample office review. No receipt or cash posting yet.",
  "record-reimbursement":
    "Reimbursement recorded locally. Personal payable updated; costs and company cash unchanged.",
  "record-refund":
    "Refund recorded locally. Available customer money updated; charges and driver cash unchanged.",
  "record-opening": "Opening balances approved locally. No new revenue, collection or expense.",
  "record-writeoff": ADJUSTED,
  "reverse-writeoff": ADJUSTED,
};
