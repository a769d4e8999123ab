/*
 * Shows a driver's cash position in three parts: the tracked balance with the sums beside it, the
 * counts with their differences, and the latest records. The figures arrive ready in `value`, and
 * nothing is added up here. The book serves to find the expense behind a record, which knows it by
 * id. Negative balances and count differences are marked for review, and the texts say that
 * nothing is corrected by itself.
 */
import type { MoneyBook } from "../../../money-book/book/money-book";
import type { CashEntry } from "../../../money-book/model/records";
import { formatPesos } from "../../../money-book/money";
import type { DriverCashPosition } from "../../../money-book/views/driver-cash";
import { AlertText } from "../../frames/alert-text";
import { Card } from "../../frames/card";
import { Heading, Line, Words } from "../../frames/words";
import { useRoles } from "../../theme/scheme";
import { latestOf } from "../latest";
import { manilaTime } from "../manila-time";
import { MoneyFigure } from "../money-figure";
import { AmountLine } from "./amount-line";
import { cashLabels } from "./cash-labels";

export interface CashSummaryProps {
  value: DriverCashPosition;
  book: MoneyBook;
}

/** The company's cash with a driver, how its counts came out, and its latest records. */
export function CashSummary({ value, book }: CashSummaryProps) {
  const { entries, unverifiedExpenses } = value;
  // The records and the sentence about them come from one call, so they can't disagree. Of 12
  // records the latest 10 are shown, newest first, above "Showing latest 10 of 12".
  const { latest, shown } = latestOf(entries, "cash records. Earlier history retained.");
  return (
    <>
      <TrackedCash value={value} />
      <CashCounts value={value} />
      {unverifiedExpenses.length > 0 && (
        <Line strong>
          {`${unverifiedExpenses.length} approved company-funds expense(s) still need cash-payment verification.`}
        </Line>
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
  // The balance is signed. Advances of ₱1,090.00 and a verified expense of ₱1,500.00, with nothing
  // else, give -₱410.00, which takes the `due` color and adds the alert. A balance of zero or more
  // passes no color.
  const { balance, collections, advances, expenses, handovers, opening } = value;
  return (
    <Card title="Tracked sample cash">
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
    </Card>
  );
}

/**
 * `counts` holds the cash counts and `discrepancies` those that came out wrong. Each difference
 * gets a line here, however old, whereas its record may have dropped out of the short history
 * below. The sign is kept: -₱50.00 means that less was found than expected.
 */
function CashCounts({ value: { counts, discrepancies } }: { value: DriverCashPosition }) {
  const { due } = useRoles();
  return (
    <Card title="Cash-count reconciliation">
      <Line>
        {counts.length > 0
          ? `${counts.length} recorded cash count(s)`
          : "No cash count recorded. Balance is not independently reconciled."}
      </Line>
      <Line>{`Unresolved count differences: ${discrepancies.length}`}</Line>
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
    </Card>
  );
}

/**
 * A count shows what was expected and how far off it was, because it leaves the tracked balance as
 * it is. With ₱1,010.00 expected and ₱960.00 counted, the difference is -₱50.00. The other actions
 * show the balance that they led to.
 */
function CashRecord({ entry, book }: { entry: CashEntry; book: MoneyBook }) {
  const { action, amountCentavos, reference, collectionId, expenseId, note, occurredDate, by, at } = entry;
  // A record without an expense skips the search. If the book doesn't have the expense, its line
  // is left out and the rest of the record stays.
  const expense = expenseId === undefined ? undefined : book.records.find(({ id }) => id === expenseId);
  return (
    <Card>
      <AmountLine
        weight="strong"
        label={`${action === "opening" ? "Opening custody" : cashLabels[action]} · `}
      >
        {formatPesos(amountCentavos)}
      </AmountLine>
      <Words>{`Reference: ${reference}`}</Words>
      {collectionId !== undefined && <Words>{`Collection report: ${collectionId}`}</Words>}
      {expense && <Words>{`Expense: ${expense.tripId} · ${expense.description}`}</Words>}
      {action === "count" ? (
        <>
          <AmountLine label="Expected at count: ">{formatPesos(entry.expectedBefore)}</AmountLine>
          <AmountLine label="Count difference: ">{formatPesos(entry.discrepancyCentavos ?? 0)}</AmountLine>
        </>
      ) : (
        <AmountLine label="Tracked balance after: ">{formatPesos(entry.balanceAfter)}</AmountLine>
      )}
      <Words>{`${note} · ${occurredDate}`}</Words>
      <Words>{`Recorded by ${by} · ${manilaTime(at)}`}</Words>
    </Card>
  );
}
