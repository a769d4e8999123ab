import type { CommandKind } from "../money-book/model/commands";

/** The record that a route parameter names, or undefined when it can't be the id of one. */
export function sourceRouteId(parameter: unknown): string | undefined {
  return typeof parameter === "string" && /^[\w-]{1,100}$/.test(parameter) ? parameter : undefined;
}

/** The screen on which a retained money request of this kind is settled. */
export function pendingCostPath(kind: string) {
  return Object.hasOwn(HOME_OF_KIND, kind) ? HOME_OF_KIND[kind as CommandKind] : undefined;
}

const HOME_OF_KIND = {
  submit: "/expenses-preview",
  review: "/expenses-preview",
  "allocate-fuel": "/fuel-preview",
  "reverse-fuel": "/fuel-corrections-preview",
  "set-coverage": "/cost-checklist-preview",
  "record-charges": "/trip-charges-preview",
  "correct-charges": "/charge-corrections-preview",
  "record-customer-receipt": "/customer-receipts-preview",
  "allocate-receipt": "/payment-allocation-preview",
  "submit-collection": "/collections-preview",
  "review-collection": "/collection-review-preview",
  "record-driver-cash": "/cash-review-preview",
  "record-reimbursement": "/reimbursements-preview",
  "record-refund": "/refunds-preview",
  "record-opening": "/opening-balances-preview",
  "record-writeoff": "/writeoffs-preview",
  "reverse-writeoff": "/writeoffs-preview",
} as const satisfies Record<CommandKind, `/${string}`>;
