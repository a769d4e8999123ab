/*
 * Spells out a finished cash command, so that the user can read it before it is recorded. The
 * command carries an expense's id alone, and the words for that expense come from the book passed
 * beside it. The closing sentence depends on whether the cash was counted or moved.
 */
import { StyleSheet, View } from "react-native";
import type { MoneyBook } from "../../../money-book/book/money-book";
import type { RecordDriverCash } from "../../../money-book/model/commands";
import type { DriverFacts } from "../../../money-book/model/snapshots";
import { Line, Words } from "../../frames/words";
import { KnownLine } from "../known-records";
import { AmountLine } from "./amount-line";
import { cashLabels } from "./cash-labels";

export interface CashCommandSummaryProps {
  command: RecordDriverCash;
  driver: DriverFacts;
  /** The book that the command was made for. */
  book: MoneyBook;
}

/** What the user is about to record of a driver's cash. */
export function CashCommandSummary({ command, driver, book }: CashCommandSummaryProps) {
  // `amountPesos` is the text of the command and is shown as it stands: 960.5 reads "PHP 960.5",
  // not "₱960.50".
  const { action, amountPesos, occurredDate, reference, note, expenseId } = command;
  // Other actions skip the search. An id that the book doesn't hold leaves out the expense line,
  // and the rest is still shown.
  const expense = action === "expense" ? book.records.find(({ id }) => id === expenseId) : undefined;
  return (
    <View style={styles.lines}>
      <Line strong>{`${cashLabels[action]} · ${driver.label}`}</Line>
      {expense && (
        <KnownLine label="Expense: ">
          {`${expense.tripId} · ${expense.description} · ${expense.incurredDate}`}
        </KnownLine>
      )}
      <AmountLine label="Amount: ">{`PHP ${amountPesos}`}</AmountLine>
      <Words>{`Cash date: ${occurredDate}`}</Words>
      <Words>{`Reference: ${reference}`}</Words>
      <Words>{`Verification: ${note}`}</Words>
      <Words>
        {action === "count"
          ? "Observation only. This will not adjust cash or resolve earlier differences."
          : "Records actual cash evidence only. No new expense, customer collection, revenue or transfer."}
      </Words>
    </View>
  );
}

const styles = StyleSheet.create({ lines: { gap: 10 } });
