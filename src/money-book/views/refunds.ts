/*
 * Takes a customer's settlement and adds to each fund the reference, date and origin that a refund
 * is shown with. The book is validated once, and both the settlement and the receipt lookup use
 * that validated book.
 */
import { deepFreeze } from "../../basics/records";
import { validatedBook } from "../book/book";
import { memoryOf } from "../book/memory-book";
import type { MoneyBook } from "../book/money-book";
import { authorizeExpense } from "../checks";
import type { ActorFacts, CustomerFacts } from "../model/snapshots";
import { customerSettlement, type CustomerSettlement, type SettledFund } from "./customer-settlement";

/** Money that may be refunded, with the reference and date of its receipt. */
export interface RefundableFund extends SettledFund {
  reference: string;
  receivedDate: string;
  origin: "cash" | "noncash";
}

/**
 * The settlement as it is, except that its funds carry the added fields.
 */
export type CustomerRefunds = Omit<CustomerSettlement, "receipts"> & { receipts: readonly RefundableFund[] };

export function customerRefunds(
  book: MoneyBook,
  actor: ActorFacts,
  customer: CustomerFacts,
): CustomerRefunds {
  authorizeExpense(actor, book.companyId, true);
  const valid = validatedBook(book, actor.companyId);
  const settlement = customerSettlement(valid, actor, customer);
  const state = memoryOf(valid);
  const receipts = settlement.receipts.map((fund): RefundableFund => {
    // A fund with no receipt entity under its id is read for its own reference and date instead.
    const { reference = "", receivedDate = "" } = state.entity("receipt", fund.id)?.command ?? fund;
    return { ...fund, reference, receivedDate, origin: fund.method === "noncash" ? "noncash" : "cash" };
  });
  return deepFreeze({ ...settlement, receipts });
}
