import { CostError } from "../cost-error";
import type { BookLimits } from "./limits";

/** What the users of a hosted company call the entries that each limit counts. */
const ENTRIES: Readonly<Record<keyof BookLimits, string>> = {
  expenses: "expenses",
  remainder: "expenses and decisions on them",
  allocations: "fuel splits",
  reversals: "fuel splits taken back",
  coverage: "checklist entries",
  charges: "delivery charges",
  corrections: "corrections of charges",
  receipts: "customer payments",
  applications: "payments applied to charges",
  cashPerAction: "cash entries of this kind",
  cashEvents: "cash entries",
  collectionClaims: "reported collections",
  collectionEvents: "reported collections and decisions on them",
  reimbursements: "reimbursements",
  refunds: "refunds",
  openings: "opening balances",
  writeOffs: "write-offs",
};

/** Refuses a command because the book has reached the limit for its kind. */
export class BookFull extends CostError {
  constructor(message: string, limit: keyof BookLimits, most: number) {
    super(message, `Your company’s records hold ${most} ${ENTRIES[limit]}, and take no more.`);
  }
}

export function requireRoom(
  count: number,
  limits: BookLimits,
  limit: keyof BookLimits,
  message: string,
): void {
  if (count >= limits[limit]) throw new BookFull(message, limit, limits[limit]);
}
