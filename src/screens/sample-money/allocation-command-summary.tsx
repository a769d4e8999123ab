/*
 * Puts a payment application into words, for a request under review as well as for a retained one.
 * The amount and the note come straight from the command, while the book serves to name the
 * receipt and the charge.
 */
import type { MoneyBook } from "../../money-book/book/money-book";
import type { AllocateReceipt } from "../../money-book/model/commands";
import { receiptSettlement } from "../../money-book/views/settlement";
import { Line, Note } from "../../ui/frames/words";
import { KnownLine } from "../../ui/kit/known-records";
import { chargeName } from "../../ui/kit/money/allocation-form";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { referenceOf } from "./settlement-summary";

export interface AllocationCommandSummaryProps {
  /** The book that the command was made for. */
  book: MoneyBook;
  command: AllocateReceipt;
}

/** How much of a customer's payment settles which charge, as it was entered. */
export function AllocationCommandSummary({ book, command }: AllocationCommandSummaryProps) {
  // The total includes what was applied before: with ₱300 applied already, a command for 500 reads
  // "PHP 500" though ₱200 of it is new.
  const { receiptId, chargeId, totalAppliedPesos, note } = command;
  // The command holds only the charge's id. If the book has no such charge, the trip line says so
  // and the other lines still appear.
  const charge = receiptSettlement(book).charges.get(chargeId);
  return (
    <>
      <Line>{`Receipt: ${referenceOf(book, receiptId)}`}</Line>
      <KnownLine label="Trip: ">{charge ? chargeName(charge) : "Unavailable trip"}</KnownLine>
      <AmountLine weight="heading" label="Total applied to this charge: ">
        {`PHP ${totalAppliedPesos}`}
      </AmountLine>
      <Line>{`Application note: ${note}`}</Line>
      <Note>Uses existing cash or noncash balance only. No new collection, revenue or refund.</Note>
    </>
  );
}
