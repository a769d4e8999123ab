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
import { Card } from "../../ui/frames/card";
import { Line, Note } from "../../ui/frames/words";
import { KnownLine } from "../../ui/kit/known-records";
import { cashSourceLabels, paymentMethodLabels } from "../../ui/kit/money-words";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { SourceAmount } from "./source-amount";

/** What a driver received, holds, or is owed. */
export function MoneySourceCard({ detail }: { detail: MoneySourceDetail }) {
  return <Card title={detail.driver.label}>{linesOf(detail)}</Card>;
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
      <Line>{`${customer.label} · ${status}`}</Line>
      <SourceAmount label="Reported collection: ">{formatPesos(source.amountCentavos)}</SourceAmount>
      <KnownLine>{[tripId, receivedDate, paymentMethodLabels[method]].join(" · ")}</KnownLine>
      <Line>{`Reference: ${source.reference}`}</Line>
      <Line>{source.note}</Line>
      <Note>
        {status === "approved"
          ? "Office verified this collection. It is not new revenue."
          : "This report has not created a customer receipt or driver cash."}
      </Note>
      {reviewNote !== null && <Line>{`Office decision: ${reviewNote}`}</Line>}
    </>
  );
}

function DriverCashLines({ currentBalanceCentavos, entryCount }: DriverCashSource) {
  return (
    <>
      <SourceAmount label="Current tracked cash: ">{formatPesos(currentBalanceCentavos)}</SourceAmount>
      <Line>{`${entryCount} cash records. An empty history has no recorded custody.`}</Line>
      <Note>
        Record actual advances, acknowledged handovers or counts. Opening this driver does not create a cash
        movement.
      </Note>
    </>
  );
}

function CashLines(source: CashSource) {
  const { action, discrepancyCentavos } = source;
  return (
    <>
      <Line>{cashSourceLabels[action]}</Line>
      <SourceAmount label={action === "count" ? "Counted: " : "Recorded amount: "}>
        {formatPesos(source.amountCentavos)}
      </SourceAmount>
      <Line>{`${source.occurredDate} · ${source.reference}`}</Line>
      <Line>{source.note}</Line>
      <AmountLine label="Expected before this record: ">{formatPesos(source.expectedBefore)}</AmountLine>
      <AmountLine label="Balance after this record: ">{formatPesos(source.balanceAfter)}</AmountLine>
      {discrepancyCentavos !== null && (
        <>
          <AmountLine label="Difference at this count: ">{formatPesos(discrepancyCentavos)}</AmountLine>
          <Note>
            A count records an observation. It does not change custody or create a payroll deduction.
          </Note>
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
      <Line>{source.description}</Line>
      <KnownLine>{`${tripId} · ${incurredDate} · ${attachmentCount} supporting photos`}</KnownLine>
      <AmountLine label="Approved personal expense: ">{formatPesos(source.amountCentavos)}</AmountLine>
      <AmountLine label="Reimbursed to date: ">{formatPesos(source.reimbursedCentavos)}</AmountLine>
      <SourceAmount label="Remaining payable: ">{formatPesos(source.remainingCentavos)}</SourceAmount>
      <Note>
        {`${paymentCount} recorded payments. Personal reimbursements do not change company cash held by the driver.`}
      </Note>
      {lastPayment && <PaymentLines {...lastPayment} />}
    </>
  );
}

function PaymentLines({ amountCentavos, paidDate, method, reference, note }: LastPayment) {
  return (
    <>
      <AmountLine label="Latest payment: ">{formatPesos(amountCentavos)}</AmountLine>
      <Line>{[paidDate, paymentMethodLabels[method], reference].join(" · ")}</Line>
      <Line>{note}</Line>
    </>
  );
}
