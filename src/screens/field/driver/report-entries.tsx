import type { ComponentType } from "react";
import type { FieldClaimKind } from "../../../field-protocol/claim";
import type { FieldDraft } from "../../../field/draft";
import { optionsOf, type Option } from "../../../ui/kit/options";
import { expenseCategory } from "../../../ui/kit/trip-words";
import { ActualQuantity } from "./actual-quantity";
import { EntryChoice, EntryText, type ReportPartProps } from "./report-entry";

const LONGEST_NOTE = 500;
const NOTE = { multiline: true, numberOfLines: 3, maxLength: LONGEST_NOTE } as const;

/** What a driver enters for each kind of report. */
export const reportEntries: Readonly<Record<FieldClaimKind, ComponentType<ReportPartProps>>> = {
  delivery: DeliveryEntries,
  expense: ExpenseEntries,
  collection: CollectionEntries,
};

const OUTCOMES = optionsOf<FieldDraft["outcome"]>({ delivered: "Delivered", failed: "Delivery failed" });

function DeliveryEntries(report: ReportPartProps) {
  return (
    <>
      <EntryChoice {...report} entry="outcome" options={OUTCOMES} />
      <EntryText {...report} entry="receiver" label="Received by" accessibilityLabel="Receiver name" />
      <EntryText {...report} entry="reason" label="Delivery reason or note" {...NOTE} />
      {report.draft.download.lines.map((line, place) => (
        <ActualQuantity {...report} key={line.id} line={line} place={place} />
      ))}
    </>
  );
}

const CATEGORIES = optionsOf(expenseCategory) as Option<FieldDraft["category"]>[];
const PAYMENT_CLAIMS = optionsOf<FieldDraft["paymentClaim"]>({
  personal_funds: "Paid with personal funds",
  company_funds: "Paid with company funds",
});

function ExpenseEntries(report: ReportPartProps) {
  return (
    <>
      <AmountAndDate {...report} />
      <EntryText {...report} entry="description" label="Expense description" {...NOTE} />
      <EntryChoice {...report} entry="category" options={CATEGORIES} />
      <EntryChoice {...report} entry="paymentClaim" options={PAYMENT_CLAIMS} />
    </>
  );
}

const METHODS = optionsOf<FieldDraft["method"]>({
  cash: "Received cash",
  bank_transfer: "Reported bank transfer",
});

function CollectionEntries(report: ReportPartProps) {
  return (
    <>
      <AmountAndDate {...report} />
      <EntryText {...report} entry="description" label="Collection note" {...NOTE} />
      <EntryChoice {...report} entry="method" options={METHODS} />
      <EntryText {...report} entry="reference" label="Collection reference" />
    </>
  );
}

const AmountAndDate = (report: ReportPartProps) => (
  <>
    <EntryText {...report} entry="amount" label="Amount (PHP)" keyboardType="decimal-pad" />
    <EntryText {...report} entry="date" label="Business date (YYYY-MM-DD)" />
  </>
);
