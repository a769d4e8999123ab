import { Text, View } from "react-native";
import type { MoneyBook } from "../../../money-book/book/money-book";
import type { CashEntry } from "../../../money-book/model/records";
import { formatPesos } from "../../../money-book/money";
import type { DriverCashPosition } from "../../../money-book/views/driver-cash";
import { AlertText } from "../../frames/alert-text";
import { officeStyles } from "../../frames/office-styles";
import { Heading, Words } from "../../frames/words";
import { useRoles, useScheme } from "../../theme/scheme";
import { type } from "../../theme/tokens";
import { latestOf } from "../latest";
import { manilaTime } from "../manila-time";
import { MoneyFigure } from "../money-figure";
import { tripNo } from "../trip-words";
import { AmountLine } from "./amount-line";
import { cashLabels } from "./cash-labels";

export interface CashSummaryProps {
  value: DriverCashPosition;
  book: MoneyBook;
}

/** The company's cash with a driver, how its counts came out, and its latest records. */
export function CashSummary({ value, book }: CashSummaryProps) {
  const { ink } = useRoles();
  const { entries, unverifiedExpenses } = value;
  const { latest, shown } = latestOf(entries, "cash records. Earlier history retained.");
  return (
    <>
      <TrackedCash value={value} />
      <CashCounts value={value} />
      {unverifiedExpenses.length > 0 && (
        <Text style={[type.bodyStrong, { color: ink }]}>
          {`${unverifiedExpenses.length} approved company-funds expense(s) still need cash-payment verification.`}
        </Text>
      )}
      <Heading>Cash history</Heading>
      {latest.map((entry) => (
        <CashRecord key={entry.id} entry={entry} book={book} />
      ))}
      <Words>{shown}</Words>
    </>
  );
}

function TrackedCash({ value }: { value: DriverCashPosition }) {
  const { due } = useRoles();
  const { balance, collections, advances, expenses, handovers, opening } = value;
  return (
    <View style={officeStyles.card}>
      <Heading>Tracked sample cash</Heading>
      <MoneyFigure size={32} color={balance < 0 ? due : undefined}>
        {formatPesos(balance)}
      </MoneyFigure>
      <AmountLine label="Verified cash collections: ">{formatPesos(collections)}</AmountLine>
      <AmountLine label="Advances: ">{formatPesos(advances)}</AmountLine>
      <AmountLine label="Verified company-cash expenses: ">{formatPesos(expenses)}</AmountLine>
      <AmountLine label="Acknowledged handovers: ">{formatPesos(handovers)}</AmountLine>
      {balance < 0 && (
        <AlertText>Negative recorded balance · Needs review. No deduction or automatic adjustment.</AlertText>
      )}
      <Words>
        {`Opening custody: ${formatPesos(opening)}. Historical custody is separate from new advances and collections. This is a local sample, not a live cash statement.`}
      </Words>
    </View>
  );
}

function CashCounts({ value: { counts, discrepancies } }: { value: DriverCashPosition }) {
  const { ink, due } = useRoles();
  return (
    <View style={officeStyles.card}>
      <Heading>Cash-count reconciliation</Heading>
      <Text style={[type.body, { color: ink }]}>
        {counts.length > 0
          ? `${counts.length} recorded cash count(s)`
          : "No cash count recorded. Balance is not independently reconciled."}
      </Text>
      <Text style={[type.body, { color: ink }]}>
        {`Unresolved count differences: ${discrepancies.length}`}
      </Text>
      {discrepancies.map(({ id, reference, discrepancyCentavos }) => (
        <AmountLine
          key={id}
          weight="strong"
          color={due}
          label={`${reference} · Difference: `}
          after=" · Needs review"
        >
          {formatPesos(discrepancyCentavos ?? 0)}
        </AmountLine>
      ))}
      <Words>
        Later activity or a matching count does not erase earlier differences. No payroll deduction or
        automatic write-off.
      </Words>
    </View>
  );
}

function CashRecord({ entry, book }: { entry: CashEntry; book: MoneyBook }) {
  useScheme();
  const { action, amountCentavos, reference, collectionId, expenseId, note, occurredDate, by, at } = entry;
  const expense = expenseId === undefined ? undefined : book.records.find(({ id }) => id === expenseId);
  const line = officeStyles.body;
  return (
    <View style={officeStyles.card}>
      <AmountLine
        weight="strong"
        label={`${action === "opening" ? "Opening custody" : cashLabels[action]} · `}
      >
        {formatPesos(amountCentavos)}
      </AmountLine>
      <Text style={line}>{`Reference: ${reference}`}</Text>
      {collectionId !== undefined && <Text style={line}>{`Collection report: ${collectionId}`}</Text>}
      {expense && <Text style={line}>{`Expense: ${tripNo(expense.tripId)} · ${expense.description}`}</Text>}
      {action === "count" ? (
        <>
          <AmountLine label="Expected at count: ">{formatPesos(entry.expectedBefore)}</AmountLine>
          <AmountLine label="Count difference: ">{formatPesos(entry.discrepancyCentavos ?? 0)}</AmountLine>
        </>
      ) : (
        <AmountLine label="Tracked balance after: ">{formatPesos(entry.balanceAfter)}</AmountLine>
      )}
      <Text style={line}>{`${note} · ${occurredDate}`}</Text>
      <Text style={line}>{`Recorded by ${by} · ${manilaTime(at)}`}</Text>
    </View>
  );
}
