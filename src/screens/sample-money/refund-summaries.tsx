import { Text } from "react-native";
import type { Refund } from "../../money-book/model/records";
import { formatPesos } from "../../money-book/money";
import type { CustomerRefunds } from "../../money-book/views/refunds";
import { officeStyles } from "../../ui/frames/office-styles";
import { manilaTime } from "../../ui/kit/manila-time";
import { paymentMethodLabels } from "../../ui/kit/money-words";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { useScheme } from "../../ui/theme/scheme";
import { SourceAmount, SourceCard, SourceLine, SourceNote } from "../money/source-card";
import { PagedList } from "../sample-workspace/pages";

/** What a customer paid, and what became of it. */
export function RefundTotals({ value }: { value: CustomerRefunds }) {
  return (
    <SourceCard title="Customer money">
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
      <SourceNote>
        Only verified money received can be refunded. Applied amounts and earlier refunds are excluded.
        Outstanding charges remain separate; no automatic offset.
      </SourceNote>
    </SourceCard>
  );
}

/** Every refund of one customer. */
export function RefundHistory({ value: { refunds } }: { value: CustomerRefunds }) {
  useScheme();
  return (
    <>
      <Text role="heading" style={officeStyles.section}>
        Refund history
      </Text>
      <Text style={officeStyles.body}>{`${refunds.length} verified customer refunds`}</Text>
      <PagedList rows={refunds} words={PAGES}>
        {(refund) => <RefundCard key={refund.id} refund={refund} />}
      </PagedList>
    </>
  );
}

const PAGES = { page: "Refund page", previous: "Newer refunds", next: "Older refunds" };

function RefundCard({ refund }: { refund: Refund }) {
  const { id, reference, amountCentavos, paidDate, method, totalCentavos, remainingCentavos } = refund;
  return (
    <SourceCard title={reference}>
      <SourceAmount>{formatPesos(amountCentavos)}</SourceAmount>
      <SourceLine>{`${paidDate} · ${paymentMethodLabels[method]}`}</SourceLine>
      <AmountLine label="Receipt total refunded after: ">{formatPesos(totalCentavos)}</AmountLine>
      <AmountLine label="Receipt available after this refund: ">{formatPesos(remainingCentavos)}</AmountLine>
      <SourceLine>{refund.reason}</SourceLine>
      <SourceNote selectable>{`Original receipt source: ${refund.receiptId}`}</SourceNote>
      <SourceNote selectable>{`Refund source: ${id}`}</SourceNote>
      <SourceNote>{`Recorded by: ${refund.by} · ${manilaTime(refund.at)}`}</SourceNote>
    </SourceCard>
  );
}
