import type { MoneyBook } from "../../money-book/book/money-book";
import type { AllocateReceipt } from "../../money-book/model/commands";
import { receiptSettlement } from "../../money-book/views/settlement";
import { chargeName } from "../../ui/kit/money/allocation-form";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { SourceLine, SourceNote } from "../money/source-card";
import { referenceOf } from "./settlement-summary";

export interface AllocationCommandSummaryProps {
  /** The book that the command was made for. */
  book: MoneyBook;
  command: AllocateReceipt;
}

/** What of a customer's money pays which of their charges, as it was entered. */
export function AllocationCommandSummary({ book, command }: AllocationCommandSummaryProps) {
  const { receiptId, chargeId, totalAppliedPesos, note } = command;
  const charge = receiptSettlement(book).charges.get(chargeId);
  return (
    <>
      <SourceLine>{`Receipt: ${referenceOf(book, receiptId)}`}</SourceLine>
      <SourceLine>{`Trip: ${charge ? chargeName(charge) : "Unavailable trip"}`}</SourceLine>
      <AmountLine weight="heading" label="Total applied to this charge: PHP ">
        {totalAppliedPesos}
      </AmountLine>
      <SourceLine>{`Application note: ${note}`}</SourceLine>
      <SourceNote>
        Uses existing cash or noncash balance only. No new collection, revenue or refund.
      </SourceNote>
    </>
  );
}
