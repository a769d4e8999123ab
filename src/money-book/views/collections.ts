import type { MoneyBook } from "../book/money-book";
import { authorizeExpense } from "../checks";
import type { CollectionRecord } from "../model/records";
import type { ActorFacts } from "../model/snapshots";

/** The collection claims that a member may see: drivers their own, the office all of them. */
export function collectionReports(book: MoneyBook, actor: ActorFacts): readonly CollectionRecord[] {
  authorizeExpense(actor, book.companyId);
  const claims = book.collections ?? [];
  return actor.role === "driver" ? claims.filter((claim) => claim.driverId === actor.userId) : claims;
}
