import { Text } from "react-native";
import { formatPesos } from "../../money-book/money";
import { statementPostingDate } from "../../money-book/views/posted-rows";
import type { StatementRow } from "../../money-book/views/statement-rows";
import type { StatementHistory as HistoryPage } from "../../money-book/views/statements";
import { officeStyles } from "../../ui/frames/office-styles";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { useRoles } from "../../ui/theme/scheme";
import { SourceAmount, SourceCard, SourceLine, SourceNote } from "../money/source-card";
import { statementKindNote, statementKindTitle } from "../money/statement-kinds";
import { TurnedPage } from "../sample-workspace/pages";

export interface StatementHistoryProps {
  value: HistoryPage;
  setPage(page: number): void;
}

/** One page of the records behind a statement. It stands in the column of its screen. */
export function StatementHistory({ value, setPage }: StatementHistoryProps) {
  useRoles();
  const { rows, page, pages, matching, total, from, to } = value;
  return (
    <TurnedPage {...{ page, pages, setPage }} words={PAGES}>
      <Text role="heading" style={officeStyles.section}>
        Activity history
      </Text>
      <Text style={officeStyles.body}>{`${matching} matching of ${total} records · Newest first`}</Text>
      <Text style={officeStyles.body}>
        {`Posted in Manila: ${from ?? "first record"} to ${to ?? "latest record"}`}
      </Text>
      {rows.length === 0 && <Text style={officeStyles.body}>No activity in this date range.</Text>}
      {rows.map((row) => (
        <RecordCard key={row.id} row={row} />
      ))}
    </TurnedPage>
  );
}

const PAGES = { page: "Page", previous: "Newer records", next: "Older records" };

function RecordCard({ row }: { row: StatementRow }) {
  const { due } = useRoles();
  const { kind, reason, method, businessDate, cashDelta, cashBalanceAfter, countDifference } = row;
  const note = statementKindNote(kind);
  return (
    <SourceCard title={statementKindTitle(kind)}>
      <SourceAmount>{formatPesos(row.amountCentavos)}</SourceAmount>
      <SourceLine>{row.reference}</SourceLine>
      <SourceLine>{`Posted: ${statementPostingDate(row.at)} · Manila`}</SourceLine>
      {reason !== undefined && <SourceLine>{reason}</SourceLine>}
      {method !== undefined && <SourceLine>{METHODS[method]}</SourceLine>}
      {businessDate !== undefined && <SourceLine>{`Business date: ${businessDate}`}</SourceLine>}
      {note !== undefined && <SourceNote>{note}</SourceNote>}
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
      <SourceNote selectable>{`Source: ${row.sourceId}`}</SourceNote>
      {row.relatedIds.length > 0 && (
        <SourceNote selectable>{`Linked records: ${row.relatedIds.join(" · ")}`}</SourceNote>
      )}
      <SourceNote>{`Recorded by: ${row.by}`}</SourceNote>
    </SourceCard>
  );
}

/** How money came or went, as far as the book knows. */
const METHODS: Readonly<Record<NonNullable<StatementRow["method"]>, string>> = {
  historical: "Origin: Historical cash deposit; original payment method not asserted",
  noncash: "Origin: Noncash credit; not refundable",
  cash: "Method: Cash",
  bank_transfer: "Method: Bank transfer",
};
