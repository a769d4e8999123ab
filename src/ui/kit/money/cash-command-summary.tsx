import { StyleSheet, Text, View } from "react-native";
import type { MoneyBook } from "../../../money-book/book/money-book";
import type { RecordDriverCash } from "../../../money-book/model/commands";
import type { DriverFacts } from "../../../money-book/model/snapshots";
import { useRoles } from "../../theme/scheme";
import { type } from "../../theme/tokens";
import { tripNo } from "../trip-words";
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
  const { ink, muted } = useRoles();
  const { action, amountPesos, occurredDate, reference, note, expenseId } = command;
  const expense = action === "expense" ? book.records.find(({ id }) => id === expenseId) : undefined;
  const line = [type.body, { color: muted }];
  return (
    <View style={styles.lines}>
      <Text style={[type.bodyStrong, { color: ink }]}>{`${cashLabels[action]} · ${driver.label}`}</Text>
      {expense && (
        <Text style={line}>
          {`Expense: ${tripNo(expense.tripId)} · ${expense.description} · ${expense.incurredDate}`}
        </Text>
      )}
      <AmountLine label="Amount: PHP ">{amountPesos}</AmountLine>
      <Text style={line}>{`Cash date: ${occurredDate}`}</Text>
      <Text style={line}>{`Reference: ${reference}`}</Text>
      <Text style={line}>{`Verification: ${note}`}</Text>
      <Text style={line}>
        {action === "count"
          ? "Observation only. This will not adjust cash or resolve earlier differences."
          : "Records actual cash evidence only. No new expense, customer collection, revenue or transfer."}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({ lines: { gap: 10 } });
