/*
 * Draws one page of statement records, headed by the counts and the range of dates that it was
 * selected by. Filtering, ordering and cutting into pages are done before the value gets here.
 * Turning a page only calls `setPage`, so the caller keeps the page number and has to pass in the
 * next value. Each row becomes a card whose optional lines depend on which fields the record has.
 */
import { formatPesos } from "../../money-book/money";
import { statementPostingDate } from "../../money-book/views/posted-rows";
import type { StatementRow } from "../../money-book/views/statement-rows";
import type { StatementHistory as HistoryPage } from "../../money-book/views/statements";
import { Card } from "../../ui/frames/card";
import { Heading, Line, Note, Words } from "../../ui/frames/words";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { useRoles } from "../../ui/theme/scheme";
import { SourceAmount } from "../money/source-amount";
import { statementKindNote, statementKindTitle } from "../money/statement-kinds";
import { TurnedPage } from "../sample-workspace/pages";

export interface StatementHistoryProps {
  value: HistoryPage;
  setPage(page: number): void;
}

/** One page of the records behind a statement. Put it directly into the column of its screen. */
export function StatementHistory({ value, setPage }: StatementHistoryProps) {
  // `matching` counts the records in the date range over all pages, and `total` counts them
  // without the range, as in "15 matching of 45". A missing `from` or `to` leaves that end of the
  // range open.
  const { rows, page, pages, matching, total, from, to } = value;
  return (
    <TurnedPage {...{ page, pages, setPage }} words={PAGES}>
      <Heading>Activity history</Heading>
      <Words>{`${matching} matching of ${total} records · Newest first`}</Words>
      <Words>{`Posted in Manila: ${from ?? "first record"} to ${to ?? "latest record"}`}</Words>
      {rows.length === 0 && <Words>No activity in this date range.</Words>}
      {rows.map((row) => (
        <RecordCard key={row.id} row={row} />
      ))}
    </TurnedPage>
  );
}

/**
 * The first page holds the newest records, so the previous page is the newer one.
 */
const PAGES = { page: "Page", previous: "Newer records", next: "Older records" };

function RecordCard({ row }: { row: StatementRow }) {
  // A count that differs from the tracked cash gets the colour for amounts due. A difference of
  // zero keeps the normal colour.
  const { due } = useRoles();
  // The optional fields are compared with `undefined` and not tested for truth. A cash change,
  // balance or count difference of 0 is a real figure, and has to appear as ₱0.00.
  const { kind, reason, method, businessDate, cashDelta, cashBalanceAfter, countDifference } = row;
  // Not every kind of record has a note, and one without it gets no line.
  const note = statementKindNote(kind);
  return (
    <Card title={statementKindTitle(kind)}>
      <SourceAmount>{formatPesos(row.amountCentavos)}</SourceAmount>
      <Line>{row.reference}</Line>
      <Line>{`Posted: ${statementPostingDate(row.at)} · Manila`}</Line>
      {reason !== undefined && <Line>{reason}</Line>}
      {method !== undefined && <Line>{METHODS[method]}</Line>}
      {businessDate !== undefined && <Line>{`Business date: ${businessDate}`}</Line>}
      {note !== undefined && <Note>{note}</Note>}
      {cashDelta !== undefined && <AmountLine label="Cash change: ">{formatPesos(cashDelta)}</AmountLine>}
      {cashBalanceAfter !== undefined && (
        <AmountLine label="Tracked balance after this record: ">{formatPesos(cashBalanceAfter)}</AmountLine>
      )}
      {countDifference !== undefined && (
        <AmountLine
          label="Count difference: "
          after=" · No balance adjustment"
          color={countDifference === 0 ? undefined : due}
        >
          {formatPesos(countDifference)}
        </AmountLine>
      )}
      <Note selectable>{`Source: ${row.sourceId}`}</Note>
      {row.relatedIds.length > 0 && <Note selectable>{`Linked records: ${row.relatedIds.join(" · ")}`}</Note>}
      <Note>{`Recorded by: ${row.by}`}</Note>
    </Card>
  );
}

/** How money came or went, as far as the book knows. */
const METHODS: Readonly<Record<NonNullable<StatementRow["method"]>, string>> = {
  historical: "Origin: Historical cash deposit; original payment method not asserted",
  noncash: "Origin: Noncash credit; not refundable",
  cash: "Method: Cash",
  bank_transfer: "Method: Bank transfer",
};
