import type { BookState } from "../money-book/book/book-state";
import { memoryOf } from "../money-book/book/memory-book";
import { effectiveChargeReview, type EffectiveChargeReview } from "../money-book/charges/effective-charge";
import type { ChargeRecord } from "../money-book/model/records";
import type { ActorFacts, CustomerFacts } from "../money-book/model/snapshots";
import { customerSettlement, type CustomerSettlement } from "../money-book/views/customer-settlement";
import type { FieldMoneyPort } from "./ports";

/** As much of the book as the context of one billing intent is read from. */
export interface ContextBook {
  /** Knows the charges, receipts and openings that the intent or the settlement names. */
  state: Pick<BookState, "head" | "entity">;
  settlement(reader: ActorFacts, customer: CustomerFacts): Promise<CustomerSettlement>;
  /** The charge as its corrections leave it. */
  current(charge: ChargeRecord): Promise<EffectiveChargeReview>;
}

export async function contextBook(money: FieldMoneyPort): Promise<ContextBook> {
  const book = await money.whole();
  return {
    state: memoryOf(book),
    settlement: async (reader, customer) => customerSettlement(book, reader, customer),
    current: async (charge) => effectiveChargeReview(book, charge),
  };
}
