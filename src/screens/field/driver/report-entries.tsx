import type { ComponentType } from "react";
import type { FieldClaimKind } from "../../../field-protocol/claim";
import type { FieldQueueRecord } from "../../../field-protocol/queue";
import { Words } from "../../../ui/frames/words";
import { optionsOf } from "../../../ui/kit/choices/options";
import { expenseCategory, tripNo } from "../../../ui/kit/trip-words";
import { useManilaToday } from "../../../ui/use-manila-today";
import { useSnapshotPart } from "../../../ui/use-snapshot";
import { deliveryOutcome, paidWith, receivedAs, whoseMoney } from "../drivers-reports/report-words";
import { ActualQuantity } from "./actual-quantity";
import { ReportChoice, ReportText, useDraftPart, type ReportPartProps } from "./report-entry";
import { claimOf } from "./saved-reports";
import { workDay } from "./work-day";

const LONGEST_NOTE = 500;
const NOTE = { multiline: true, numberOfLines: 3, maxLength: LONGEST_NOTE, refusedAs: "note" } as const;

/** What a driver enters for each kind of report. */
export const reportEntries: Readonly<Record<FieldClaimKind, ComponentType<ReportPartProps>>> = {
  delivery: DeliveryEntries,
  expense: ExpenseEntries,
  collection: CollectionEntries,
};

const OUTCOMES = optionsOf(deliveryOutcome);

function DeliveryEntries(report: ReportPartProps) {
  const isFailed = useDraftPart(report, ({ outcome }) => outcome === "failed");
  return (
    <>
      <ReportChoice {...report} entry="outcome" options={OUTCOMES} />
      {isFailed && (
        <Words>
          If a part arrived, choose Delivered and enter how much. A failed delivery is not billed.
        </Words>
      )}
      <ReportText {...report} entry="receiver" label="Received by" accessibilityLabel="Receiver name" />
      <ReportText {...report} entry="reason" label="Delivery reason or note" {...NOTE} />
      {report.draft.download.lines.map((line, place) => (
        <ActualQuantity {...report} key={line.id} line={line} place={place} />
      ))}
    </>
  );
}

const CATEGORIES = optionsOf(expenseCategory);
const PAYMENT_CLAIMS = optionsOf(paidWith);

function ExpenseEntries(report: ReportPartProps) {
  const money = useDraftPart(report, ({ paymentClaim }) => whoseMoney[paymentClaim]);
  return (
    <>
      <AmountAndDate {...report} />
      <ReportText {...report} entry="description" label="Expense description" {...NOTE} />
      <ReportChoice {...report} entry="category" options={CATEGORIES} />
      <ReportChoice {...report} entry="paymentClaim" options={PAYMENT_CLAIMS} />
      <Words>{money}</Words>
    </>
  );
}

const METHODS = optionsOf(receivedAs);

function CollectionEntries(report: ReportPartProps) {
  const { tripId } = report.draft.download;
  const earlier = useSnapshotPart(report.field, ({ queue }) => collectionsOf(tripId, queue));
  return (
    <>
      <AmountAndDate {...report} />
      <ReportText {...report} entry="description" label="Collection note" {...NOTE} />
      <ReportChoice {...report} entry="method" options={METHODS} />
      <ReportText {...report} entry="reference" label="Collection reference" refusedAs="reference" />
      <Words>{`The receipt's own number, or ${tripNo(tripId)}-${earlier + 1} if there is none.`}</Words>
    </>
  );
}

const collectionsOf = (tripId: string, queue: readonly FieldQueueRecord[]) =>
  queue.filter((record) => record.download.tripId === tripId && claimOf(record)?.kind === "collection")
    .length;

const AmountAndDate = (report: ReportPartProps) => (
  <>
    <ReportText
      {...report}
      entry="amount"
      label="Amount (PHP)"
      keyboardType="decimal-pad"
      refusedAs="amount"
    />
    <ReportText {...report} entry="date" label="Business date (YYYY-MM-DD)" refusedAs="date" />
    <DayChoice {...report} />
  </>
);

/**
 * The form proposes today. Money of an earlier trip that is reported the next morning was mostly paid on the trip's
 * day, and with another day the office isn't warned of a report that was sent twice.
 */
function DayChoice(report: ReportPartProps) {
  const { download } = report.draft;
  const { workDate } = download;
  const today = useManilaToday([download]);
  if (!workDate || workDate >= today) return null;
  const days = [workDate, today].map((day) => ({ value: day, label: workDay({ workDate: day }, today) }));
  return <ReportChoice {...report} entry="date" options={days} />;
}
