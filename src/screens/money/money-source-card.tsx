import type { ReactElement } from "react";
import type {
  CashSource,
  CollectionSource,
  DriverCashSource,
  LastPayment,
  MoneySourceDetail,
  ReimbursementSource,
} from "../../money-book/messages/money-source";
import { formatPesos } from "../../money-book/money";
import { cashSourceLabels, paymentMethodLabels } from "../../ui/kit/money-words";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { tripNo } from "../../ui/kit/trip-words";
import { SourceAmount, SourceCard, SourceLine, SourceNote } from "./source-card";

/** What a driver received, holds, or is owed. */
export function MoneySourceCard({ detail }: { detail: MoneySourceDetail }) {
  return <SourceCard title={detail.driver.label}>{linesOf(detail)}</SourceCard>;
}

function linesOf(detail: MoneySourceDetail): ReactElement {
  switch (detail.view) {
    case "collection":
      return <CollectionLines {...detail.source} />;
    case "cash":
      return <CashLines {...detail.source} />;
    case "driver-cash":
      return <DriverCashLines {...detail.source} />;
    default:
      return <ReimbursementLines {...detail.source} />;
  }
}

function CollectionLines(source: CollectionSource) {
  const { customer, status, tripId, receivedDate, method, reviewNote } = source;
  return (
    <>
      <SourceLine>{`${customer.label} · ${status}`}</SourceLine>
      <SourceAmount label="Reported collection: ">{formatPesos(source.amountCentavos)}</SourceAmount>
      <SourceLine>{[tripNo(tripId), receivedDate, paymentMethodLabels[method]].join(" · ")}</SourceLine>
      <SourceLine>{`Reference: ${source.reference}`}</SourceLine>
      <SourceLine>{source.note}</SourceLine>
      <SourceNote>
        {status === "approved"
          ? "Office verified this collection. It is not new revenue."
          : "This report has not created a customer receipt or driver cash."}
      </SourceNote>
      {reviewNote !== null && <SourceLine>{`Office decision: ${reviewNote}`}</SourceLine>}
    </>
  );
}

function DriverCashLines({ currentBalanceCentavos, entryCount }: DriverCashSource) {
  return (
    <>
      <SourceAmount label="Current tracked cash: ">{formatPesos(currentBalanceCentavos)}</SourceAmount>
      <SourceLine>{`${entryCount} cash records. An empty history has no recorded custody.`}</SourceLine>
      <SourceNote>
        Record actual advances, acknowledged handovers or counts. Opening this driver does not create a cash
        movement.
      </SourceNote>
    </>
  );
}

function CashLines(source: CashSource) {
  const { action, discrepancyCentavos } = source;
  return (
    <>
      <SourceLine>{cashSourceLabels[action]}</SourceLine>
      <SourceAmount label={action === "count" ? "Counted: " : "Recorded amount: "}>
        {formatPesos(source.amountCentavos)}
      </SourceAmount>
      <SourceLine>{`${source.occurredDate} · ${source.reference}`}</SourceLine>
      <SourceLine>{source.note}</SourceLine>
      <AmountLine label="Expected before this record: ">{formatPesos(source.expectedBefore)}</AmountLine>
      <AmountLine label="Balance after this record: ">{formatPesos(source.balanceAfter)}</AmountLine>
      {discrepancyCentavos !== null && (
        <>
          <AmountLine label="Difference at this count: ">{formatPesos(discrepancyCentavos)}</AmountLine>
          <SourceNote>
            A count records an observation. It does not change custody or create a payroll deduction.
          </SourceNote>
        </>
      )}
      <AmountLine label="Current tracked cash: ">{formatPesos(source.currentBalanceCentavos)}</AmountLine>
    </>
  );
}

function ReimbursementLines(source: ReimbursementSource) {
  const { tripId, incurredDate, attachmentCount, paymentCount, lastPayment } = source;
  return (
    <>
      <SourceLine>{source.description}</SourceLine>
      <SourceLine>{`${tripNo(tripId)} · ${incurredDate} · ${attachmentCount} supporting photos`}</SourceLine>
      <AmountLine label="Approved personal expense: ">{formatPesos(source.amountCentavos)}</AmountLine>
      <AmountLine label="Reimbursed to date: ">{formatPesos(source.reimbursedCentavos)}</AmountLine>
      <SourceAmount label="Remaining payable: ">{formatPesos(source.remainingCentavos)}</SourceAmount>
      <SourceNote>
        {`${paymentCount} recorded payments. Personal reimbursements do not change company cash held by the driver.`}
      </SourceNote>
      {lastPayment && <PaymentLines {...lastPayment} />}
    </>
  );
}

function PaymentLines({ amountCentavos, paidDate, method, reference, note }: LastPayment) {
  return (
    <>
      <AmountLine label="Latest payment: ">{formatPesos(amountCentavos)}</AmountLine>
      <SourceLine>{[paidDate, paymentMethodLabels[method], reference].join(" · ")}</SourceLine>
      <SourceLine>{note}</SourceLine>
    </>
  );
}
