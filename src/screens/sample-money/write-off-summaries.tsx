/*
 * Shows write-offs in two ways: what one event would change, and the list of adjustments already
 * saved. The confirmation works on a book that includes the event and reads the customer's
 * balances and the event's own entry from it, so the amounts follow the book's rules and aren't
 * calculated here. If the book refuses the event, an alert replaces the preview. The history takes
 * a finished customer view and pages through its entries.
 */
import { useMemo } from "react";
import type { MoneyBook } from "../../money-book/book/money-book";
import type { WriteOffCommand } from "../../money-book/commands/write-offs";
import type { MoneyEvent } from "../../money-book/model/events";
import { formatPesos } from "../../money-book/money";
import {
  customerWriteOffs,
  type AdjustmentEntry,
  type CustomerWriteOffs,
} from "../../money-book/views/write-offs";
import { AlertText } from "../../ui/frames/alert-text";
import { Card } from "../../ui/frames/card";
import { officeStyles } from "../../ui/frames/office-styles";
import { Heading, Line, Note, Words } from "../../ui/frames/words";
import { chargeName } from "../../ui/kit/money/allocation-form";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { useScheme } from "../../ui/theme/scheme";
import { SourceAmount } from "../money/source-amount";
import { bookAfter } from "../sample-workspace/book-after";
import { PagedList } from "../sample-workspace/pages";
import { workedOut } from "../sample-workspace/use-sample-book";

/**
 * The event may be one just reviewed or an original request that is still unresolved; both are
 * previewed the same way.
 */
export interface WriteOffConfirmationProps {
  book: MoneyBook;
  event: MoneyEvent<WriteOffCommand>;
}

/** What a write-off or its reversal would change for the customer. */
export function WriteOffConfirmation({ book, event }: WriteOffConfirmationProps) {
  // Both hooks must stay above the early return, since React needs them in the same order on every
  // render.
  useScheme();
  const { figures } = useMemo(() => workedOut(() => adjustmentPreview(book, event)), [book, event]);
  // A book that has changed since the event was made can refuse it. The figures are then missing
  // and no amount is shown.
  if (!figures) {
    return (
      <AlertText style={officeStyles.body}>
        Original adjustment could not be verified. Preserve it and read local records.
      </AlertText>
    );
  }
  const { after, row } = figures;
  // The charge is taken from the book after the event. Its name is left out if no charge matches,
  // while the id from the entry is still shown below.
  const charge = after.charges.find(({ id }) => id === row.chargeId);
  return (
    <>
      <Heading>{row.kind === "reversal" ? "Linked write-off reversal" : "New receivable write-off"}</Heading>
      <Line strong>{event.receiptCustomer!.label}</Line>
      {charge && <Line strong>{chargeName(charge)}</Line>}
      <SourceAmount label="Adjustment amount: ">{formatPesos(row.amountCentavos)}</SourceAmount>
      <AmountLine label="Active written-off after: ">{formatPesos(after.writtenOff)}</AmountLine>
      <AmountLine label="Customer outstanding after: ">{formatPesos(after.outstanding)}</AmountLine>
      <Line>{`Reference: ${row.reference}`}</Line>
      <Line>{row.reason}</Line>
      <Note selectable>{`Original charge: ${row.chargeId}`}</Note>
      {row.kind === "reversal" && <Note selectable>{`Reverses: ${row.writeOffId}`}</Note>}
      <Note>
        No collection, refund, expense or cash movement. Trip charges and recorded margin stay unchanged.
      </Note>
    </>
  );
}

/** The customer's balances with the event in the book, and its own entry. Fails with the book's refusal. */
export function adjustmentPreview(book: MoneyBook, event: MoneyEvent<WriteOffCommand>) {
  // Read with the event's own actor, so the preview is subject to the same reader as the
  // adjustment. The event must carry a receiptCustomer; the assertion doesn't check it.
  const after = customerWriteOffs(bookAfter(book, event), event.actor, event.receiptCustomer!);
  // An entry's id is the id of the request that made it. The entry holds the increase, not the
  // entered total: with ₱1,000 already written off, a command for a total of ₱8,000 gives an entry
  // of ₱7,000.
  return { after, row: after.history.find(({ id }) => id === event.command.requestId)! };
}

/** All that was given up of one customer's charges, and taken back. */
export function WriteOffHistory({ value: { history } }: { value: CustomerWriteOffs }) {
  // The rows keep the order of the view, newest first. With ten to a page, 11 adjustments make two
  // pages and the oldest stands alone on the second.
  return (
    <>
      <Heading>Adjustment history</Heading>
      <Words>{`${history.length} preserved adjustments`}</Words>
      <PagedList rows={history} words={PAGES} keepsOrder pageRows={10}>
        {(entry) => <AdjustmentCard key={entry.id} entry={entry} />}
      </PagedList>
    </>
  );
}

/**
 * Previous leads to newer entries because the list begins with the newest.
 */
const PAGES = { page: "Adjustment page", previous: "Newer adjustments", next: "Older adjustments" };

/**
 * A reversal names the write-off it takes back, while a write-off shows how much of it is still
 * active. One of ₱7,000 that was reversed keeps that amount on its card but shows ₱0.00 active.
 */
function AdjustmentCard({ entry }: { entry: AdjustmentEntry }) {
  const { kind, amountCentavos, reference, reason, chargeId, by, at } = entry;
  return (
    <Card title={kind === "reversal" ? "Write-off reversal" : "Receivable write-off"}>
      <SourceAmount>{formatPesos(amountCentavos)}</SourceAmount>
      <Line>{reference}</Line>
      <Line>{reason}</Line>
      {kind === "reversal" ? (
        <Line>{`Original write-off: ${entry.writeOffId}`}</Line>
      ) : (
        <AmountLine label="Active from this entry: ">{formatPesos(entry.activeCentavos)}</AmountLine>
      )}
      <Note selectable>{`Charge: ${chargeId}`}</Note>
      <Note>{`Approved by: ${by} · ${at}`}</Note>
      <Note>Receivable adjustment only. Not a collection or expense.</Note>
    </Card>
  );
}
