import { use, type ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import type { FinancialReadPage, FinancialReadRow } from "../../money-book/messages/financial-read";
import { formatPesos } from "../../money-book/money";
import { statementPostingDate } from "../../money-book/views/posted-rows";
import { Card } from "../../ui/frames/card";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { useIntoView } from "../../ui/frames/scrolling-page";
import { Heading, Line, Note, Words } from "../../ui/frames/words";
import { KnownLine, KnownRecordsContext } from "../../ui/kit/known-records";
import { MoneyFigure } from "../../ui/kit/money-figure";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { tripNo } from "../../ui/kit/trip-words";
import { useRoles } from "../../ui/theme/scheme";
import { space } from "../../ui/theme/tokens";
import {
  financialMetrics,
  financialViewNotes,
  marginStatus,
  NOT_AVAILABLE,
  type FinancialMetric,
} from "./financial-metrics";
import { SourceAmount } from "./source-amount";
import { statementKindNote, statementKindTitle } from "./statement-kinds";

/** The buttons of one record. They work only while the page that it came with is shown. */
export type RowActions = (row: FinancialReadRow, page: FinancialReadPage) => ReactNode;

export interface FinancialReadContentProps {
  data: FinancialReadPage;
  changePage(page: number): void;
  rowActions?: RowActions | undefined;
  /** A driver's report comes into the company's book only when the office opens it to decide on it. */
  countsOpenedOnly?: boolean;
}

/** The totals of one view of the company's money, and a page of the records behind them. */
export function FinancialReadContent(props: FinancialReadContentProps) {
  const { data, rowActions, countsOpenedOnly = false } = props;
  return (
    <>
      <Totals data={data} canPay={rowActions !== undefined} countsOpenedOnly={countsOpenedOnly} />
      {data.view !== "trip" && <History {...props} />}
    </>
  );
}

interface TotalsProps {
  data: FinancialReadPage;
  /** Whether the user can also record payments. */
  canPay: boolean;
  countsOpenedOnly: boolean;
}

function Totals({ data, canPay, countsOpenedOnly }: TotalsProps) {
  const { liveText } = useRoles();
  const status = marginStatus(data);
  const isPaidElsewhere = canPay && data.view === "reimbursements" && data.summary.payable > 0;
  return (
    <Card title="Current · All records">
      {status !== undefined && (
        <Line strong color={liveText}>
          {status}
        </Line>
      )}
      {financialMetrics(data).map(({ key, ...metric }, place) => (
        <Total key={key} {...metric} isFirst={place === 0}>
          {isPaidElsewhere && place === 0 && <Note>{WHERE_PAID}</Note>}
          {countsOpenedOnly && PENDING_REPORTS.includes(key) && <Note>{UNOPENED}</Note>}
        </Total>
      ))}
      <Words>{financialViewNotes[data.view]}</Words>
    </Card>
  );
}

/** The history below holds payments alone: an expense that none was made for yet isn't in it. */
const WHERE_PAID = "To pay it, open Expense history and press Review reimbursement at the expense.";

const PENDING_REPORTS: readonly string[] = ["pending", "pendingCount"];
const UNOPENED = "Reports that the Office hasn't opened yet aren't counted.";

interface TotalProps extends Omit<FinancialMetric, "key"> {
  isFirst: boolean;
  children: ReactNode;
}

function Total({ label, value, isFirst, children }: TotalProps) {
  return (
    <View style={!isFirst && styles.total}>
      <Words style={!isFirst && styles.label}>{label}</Words>
      {value === NOT_AVAILABLE ? (
        <Words>{value}</Words>
      ) : (
        <MoneyFigure size={isFirst ? 32 : 18}>{value}</MoneyFigure>
      )}
      {children}
    </View>
  );
}

function History({ data, changePage, rowActions }: FinancialReadContentProps) {
  const { matching, total, page, pages, rows } = data;
  // After turning the page, the user reads on from its beginning, which is below all the totals.
  const find = useIntoView(page > 0);
  return (
    <>
      <View onLayout={find} style={styles.head}>
        <Heading>Activity history</Heading>
        <Words>{`${matching} matching records · ${total} total`}</Words>
        <Words>{`Page ${page + 1} of ${pages} · Newest first`}</Words>
      </View>
      {rows.length === 0 && <Words>No activity in this date range.</Words>}
      {rows.map((row) => (
        <Record key={row.id} row={row} page={data} actions={rowActions?.(row, data)} />
      ))}
      <ReceiptAction quiet={page === 0} disabled={page === 0} onPress={() => changePage(page - 1)}>
        Newer records
      </ReceiptAction>
      <ReceiptAction
        quiet={page + 1 >= pages}
        disabled={page + 1 >= pages}
        onPress={() => changePage(page + 1)}
      >
        Older records
      </ReceiptAction>
    </>
  );
}

interface RecordProps {
  row: FinancialReadRow;
  page: FinancialReadPage;
  actions: ReactNode;
}

function Record({ row, page, actions }: RecordProps) {
  const { kind, label, reference, businessDate, status, method, sourceId, relatedIds } = row;
  const note = statementKindNote(kind);
  return (
    <Card title={titleOf(row, page)}>
      {label !== kind && <Line>{label}</Line>}
      <Subjects row={row} page={page} />
      <SourceAmount>{formatPesos(row.amountCentavos)}</SourceAmount>
      {note !== undefined && <Note>{note}</Note>}
      <KnownLine label="Reference: ">{reference}</KnownLine>
      <Line>{`Posted: ${statementPostingDate(row.at)} · Manila`}</Line>
      {businessDate !== null && <Line>{`Business date: ${businessDate}`}</Line>}
      {status !== null && <Line>{`Status: ${status}`}</Line>}
      {method !== null && <Line>{`Method: ${method.replaceAll("_", " ")}`}</Line>}
      <CashAmount label="Cash change: " amount={row.cashDelta} />
      <CashAmount label="Tracked balance after record: " amount={row.cashBalanceAfter} />
      <CashAmount label="Count difference: " amount={row.countDifference} />
      <Note selectable>{`Source: ${sourceId}`}</Note>
      {actions}
      {relatedIds.length > 0 && <Note selectable>{`Linked records: ${relatedIds.join(" · ")}`}</Note>}
    </Card>
  );
}

/** Whose record it is, of which trip, and which payment it used: many are of the same kind and amount. */
function Subjects({ row, page: { subjectId } }: Omit<RecordProps, "actions">) {
  const records = use(KnownRecordsContext);
  const { label, actorId, relatedIds } = row;
  // In all other views, it may be who wrote the record down.
  const reporter = subjectId === null ? records.get(actorId)?.name : undefined;
  const related = relatedIds.flatMap((id) => {
    const record = records.get(id);
    return record ? [record.of, record.name === tripNo(id) ? `Trip ${record.name}` : record.name] : [];
  });
  const names = new Set([reporter, ...related].filter((name) => name !== undefined && name !== label));
  return names.size > 0 && <Line strong>{[...names].join(" · ")}</Line>;
}

function titleOf({ kind }: FinancialReadRow, { view }: FinancialReadPage): string {
  switch (view) {
    case "expenses":
      return `${kind.replaceAll("_", " ")} expense report`;
    case "collections":
      return "Collection report";
    case "reimbursements":
      return "Personal expense reimbursement";
    default:
      return statementKindTitle(kind);
  }
}

function CashAmount({ label, amount }: { label: string; amount: number | null }) {
  return amount === null ? null : <AmountLine label={label}>{formatPesos(amount)}</AmountLine>;
}

const styles = StyleSheet.create({
  total: { flexDirection: "row", flexWrap: "wrap", alignItems: "baseline", columnGap: space.md },
  // Long words leave the amount its place at the end of the line.
  label: { flexGrow: 1, flexShrink: 1, flexBasis: "40%" },
  head: { gap: space.xs },
});
