import { useMemo } from "react";
import { Text } from "react-native";
import type { MoneyBook } from "../../money-book/book/money-book";
import type { WriteOffCommand } from "../../money-book/commands/write-offs";
import type { MoneyEvent } from "../../money-book/model/events";
import { formatPesos } from "../../money-book/money";
import {
  customerWriteOffs,
  type AdjustmentEntry,
  type CustomerWriteOffs,
} from "../../money-book/views/write-offs";
import { officeStyles } from "../../ui/frames/office-styles";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { useScheme } from "../../ui/theme/scheme";
import { SourceAmount, SourceCard, SourceLine, SourceNote } from "../money/source-card";
import { bookAfter } from "../sample-workspace/book-after";
import { PagedList } from "../sample-workspace/pages";
import { workedOut } from "../sample-workspace/use-sample-book";

export interface WriteOffConfirmationProps {
  book: MoneyBook;
  event: MoneyEvent<WriteOffCommand>;
}

/** What a write-off or its reversal would change for the customer. */
export function WriteOffConfirmation({ book, event }: WriteOffConfirmationProps) {
  useScheme();
  const { figures } = useMemo(() => workedOut(() => adjustmentPreview(book, event)), [book, event]);
  if (!figures) {
    return (
      <Text role="alert" style={officeStyles.body}>
        Original adjustment could not be verified. Preserve it and read local records.
      </Text>
    );
  }
  const { after, row } = figures;
  return (
    <>
      <Text role="heading" style={officeStyles.section}>
        {row.kind === "reversal" ? "Linked write-off reversal" : "New receivable write-off"}
      </Text>
      <SourceLine strong>{event.receiptCustomer!.label}</SourceLine>
      <SourceAmount label="Adjustment amount: ">{formatPesos(row.amountCentavos)}</SourceAmount>
      <AmountLine label="Active written-off after: ">{formatPesos(after.writtenOff)}</AmountLine>
      <AmountLine label="Customer outstanding after: ">{formatPesos(after.outstanding)}</AmountLine>
      <SourceLine>{`Reference: ${row.reference}`}</SourceLine>
      <SourceLine>{row.reason}</SourceLine>
      <SourceNote selectable>{`Original charge: ${row.chargeId}`}</SourceNote>
      {row.kind === "reversal" && <SourceNote selectable>{`Reverses: ${row.writeOffId}`}</SourceNote>}
      <SourceNote>
        No collection, refund, expense or cash movement. Trip charges and recorded margin stay unchanged.
      </SourceNote>
    </>
  );
}

/** The customer's balances with the event in the book, and its own entry. Fails with the book's refusal. */
export function adjustmentPreview(book: MoneyBook, event: MoneyEvent<WriteOffCommand>) {
  const after = customerWriteOffs(bookAfter(book, event), event.actor, event.receiptCustomer!);
  return { after, row: after.history.find(({ id }) => id === event.command.requestId)! };
}

/** All that was given up of one customer's charges, and taken back. */
export function WriteOffHistory({ value: { history } }: { value: CustomerWriteOffs }) {
  useScheme();
  return (
    <>
      <Text role="heading" style={officeStyles.section}>
        Adjustment history
      </Text>
      <Text style={officeStyles.body}>{`${history.length} preserved adjustments`}</Text>
      <PagedList rows={history} words={PAGES} keepsOrder pageRows={10}>
        {(entry) => <AdjustmentCard key={entry.id} entry={entry} />}
      </PagedList>
    </>
  );
}

const PAGES = { page: "Adjustment page", previous: "Newer adjustments", next: "Older adjustments" };

function AdjustmentCard({ entry }: { entry: AdjustmentEntry }) {
  const { kind, amountCentavos, reference, reason, chargeId, by, at } = entry;
  return (
    <SourceCard title={kind === "reversal" ? "Write-off reversal" : "Receivable write-off"}>
      <SourceAmount>{formatPesos(amountCentavos)}</SourceAmount>
      <SourceLine>{reference}</SourceLine>
      <SourceLine>{reason}</SourceLine>
      {kind === "reversal" ? (
        <SourceLine>{`Original write-off: ${entry.writeOffId}`}</SourceLine>
      ) : (
        <AmountLine label="Active from this entry: ">{formatPesos(entry.activeCentavos)}</AmountLine>
      )}
      <SourceNote selectable>{`Charge: ${chargeId}`}</SourceNote>
      <SourceNote>{`Approved by: ${by} · ${at}`}</SourceNote>
      <SourceNote>Receivable adjustment only. Not a collection or expense.</SourceNote>
    </SourceCard>
  );
}
