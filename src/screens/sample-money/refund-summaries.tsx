/*
 * Presents a customer's refund figures as a card of totals and a paged history. Both parts take
 * the same computed value and only format it, so a wrong amount has to be traced to the view that
 * produced it. The history passes its refunds to the paged list in the order received, and each
 * one becomes a card that also names its receipt and its own id.
 */
import type { Refund } from "../../money-book/model/records";
import { formatPesos } from "../../money-book/money";
import type { CustomerRefunds } from "../../money-book/views/refunds";
import { Card } from "../../ui/frames/card";
import { Heading, Line, Note, Words } from "../../ui/frames/words";
import { manilaTime } from "../../ui/kit/manila-time";
import { paymentMethodLabels } from "../../ui/kit/money-words";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { SourceAmount } from "../money/source-amount";
import { PagedList } from "../sample-workspace/pages";

/** What a customer paid, and what became of it. */
export function RefundTotals({ value }: { value: CustomerRefunds }) {
  // Opening deposits and noncash credit get a line only when above zero, so most of the card stays
  // the same for customers without an opening balance. The other amounts are printed even at zero,
  // which tells the reader that nothing was applied or refunded.
  return (
    <Card title="Customer money">
      <SourceAmount label="Available unapplied: ">{formatPesos(value.cashAvailable)}</SourceAmount>
      {value.openingDeposit > 0 && (
        <AmountLine label="Historical cash deposits: ">{formatPesos(value.openingDeposit)}</AmountLine>
      )}
      {value.creditAvailable > 0 && (
        <AmountLine label="Noncash credit excluded: ">{formatPesos(value.creditAvailable)}</AmountLine>
      )}
      <AmountLine label="Original receipts: ">{formatPesos(value.received)}</AmountLine>
      <AmountLine label="Applied to charges: ">{formatPesos(value.applied)}</AmountLine>
      <AmountLine label="Verified refunds: ">{formatPesos(value.refunded)}</AmountLine>
      <AmountLine label="Active written-off: ">{formatPesos(value.writtenOff)}</AmountLine>
      <AmountLine label="Outstanding charges: ">{formatPesos(value.outstanding)}</AmountLine>
      <Note>
        Only verified money received can be refunded. Applied amounts and earlier refunds are excluded.
        Outstanding charges remain separate; no automatic offset.
      </Note>
    </Card>
  );
}

/** Every refund of one customer. */
export function RefundHistory({ value: { refunds } }: { value: CustomerRefunds }) {
  // The count covers all refunds, not the page in view: with 21 refunds it says 21 although they
  // spread over two pages.
  return (
    <>
      <Heading>Refund history</Heading>
      <Words>{`${refunds.length} verified customer refunds`}</Words>
      <PagedList rows={refunds} words={PAGES}>
        {(refund) => <RefundCard key={refund.id} refund={refund} />}
      </PagedList>
    </>
  );
}

/**
 * Going to the next page leads to older refunds, which fits a list that starts with the newest.
 */
const PAGES = { page: "Refund page", previous: "Newer refunds", next: "Older refunds" };

function RefundCard({ refund }: { refund: Refund }) {
  // The total and the remainder are those right after this refund, not today's. If ₱1,000 was
  // refunded by ₱400 and then ₱200, the first card keeps ₱400 and ₱600, and the second shows ₱600
  // and ₱400.
  const { id, reference, amountCentavos, paidDate, method, totalCentavos, remainingCentavos } = refund;
  return (
    <Card title={reference}>
      <SourceAmount>{formatPesos(amountCentavos)}</SourceAmount>
      <Line>{`${paidDate} · ${paymentMethodLabels[method]}`}</Line>
      <AmountLine label="Receipt total refunded after: ">{formatPesos(totalCentavos)}</AmountLine>
      <AmountLine label="Receipt available after this refund: ">{formatPesos(remainingCentavos)}</AmountLine>
      <Line>{refund.reason}</Line>
      <Note selectable>{`Original receipt source: ${refund.receiptId}`}</Note>
      <Note selectable>{`Refund source: ${id}`}</Note>
      <Note>{`Recorded by: ${refund.by} · ${manilaTime(refund.at)}`}</Note>
    </Card>
  );
}
