import type { ComponentType } from "react";
import type { FieldClaimKind } from "../../../field-protocol/claim";
import { Words } from "../../../ui/frames/words";
import { optionsOf } from "../../../ui/kit/choices/options";
import { expenseCategory } from "../../../ui/kit/trip-words";
import { ActualQuantity } from "./actual-quantity";
import { ReportChoice, ReportText, useDraftPart, type ReportPartProps } from "./report-entry";
import { deliveryOutcome, paidWith, receivedAs } from "./report-words";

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
  return (
    <>
      <AmountAndDate {...report} />
      <ReportText {...report} entry="description" label="Expense description" {...NOTE} />
      <ReportChoice {...report} entry="category" options={CATEGORIES} />
      <ReportChoice {...report} entry="paymentClaim" options={PAYMENT_CLAIMS} />
    </>
  );
}

const METHODS = optionsOf(receivedAs);

function CollectionEntries(report: ReportPartProps) {
  return (
    <>
      <AmountAndDate {...report} />
      <ReportText {...report} entry="description" label="Collection note" {...NOTE} />
      <ReportChoice {...report} entry="method" options={METHODS} />
      <ReportText {...report} entry="reference" label="Collection reference" refusedAs="reference" />
    </>
  );
}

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
  </>
);
