import { deepFreeze } from "../../basics/records";
import { validatedBook } from "../book/book";
import { memoryOf } from "../book/memory-book";
import type { MoneyBook } from "../book/money-book";
import { authorizeExpense } from "../checks";
import type { ActorFacts, CustomerFacts } from "../model/snapshots";
import { customerSettlement, type CustomerSettlement } from "./customer-settlement";

/** A write-off or its reversal, in one history. */
export type AdjustmentEntry =
  | (CustomerSettlement["writeOffs"][number] & { kind: "writeoff" })
  | (CustomerSettlement["writeOffReversals"][number] & { kind: "reversal" });

export interface CustomerWriteOffs extends CustomerSettlement {
  /** Newest first. */
  history: readonly AdjustmentEntry[];
}

export function customerWriteOffs(
  book: MoneyBook,
  actor: ActorFacts,
  customer: CustomerFacts,
): CustomerWriteOffs {
  authorizeExpense(actor, book.companyId, true);
  const valid = validatedBook(book, actor.companyId);
  const settlement = customerSettlement(valid, actor, customer);
  const state = memoryOf(valid);
  const placeOf = ({ id }: AdjustmentEntry) => state.event(id)!.index;
  const history: AdjustmentEntry[] = [
    ...settlement.writeOffs.map((entry) => ({ ...entry, kind: "writeoff" as const })),
    ...settlement.writeOffReversals.map((entry) => ({ ...entry, kind: "reversal" as const })),
  ];
  return deepFreeze({ ...settlement, history: history.sort((a, b) => placeOf(b) - placeOf(a)) });
}
