import { StyleSheet, View } from "react-native";
import { MAX_FUEL_TARGETS } from "../../../money-book/book/limits";
import type { FuelSplitFields } from "../../../requests/source-actions/fuel";
import { useMovedButtons } from "../../frames/held-presses";
import { officeColors } from "../../frames/office-styles";
import { ReceiptAction } from "../../frames/receipt-action";
import { TextField } from "../../frames/text-field";
import { Words } from "../../frames/words";
import { useScheme } from "../../theme/scheme";
import { useSnapshotPart } from "../../use-snapshot";
import type { ChoiceRequest } from "../choices/expense-choices";
import type { Option } from "../choices/options";
import { SelectionField } from "../choices/selection-field";
import type { Entries } from "../entries";
import { EntryText } from "../entry-fields";
import { FormCard } from "../form-card";
import { AMOUNT, NOTE } from "./entry-kinds";

export interface FuelFormProps {
  entries: Entries<FuelSplitFields>;
  /** The trips that have no share of this expense yet. */
  trips: readonly Option[];
  /** How many trips have a share already. */
  allocated: number;
  disabled?: boolean;
  choose(request: ChoiceRequest): void;
  review(): void;
}

/** Splits an approved fuel expense across trips. */
export function FuelForm(props: FuelFormProps) {
  const { entries, trips, allocated, disabled = false, choose, review } = props;
  const count = useSnapshotPart(entries, ({ lines }) => lines.length);
  // A row that is added or removed moves another row's button below the finger.
  useMovedButtons(count);
  const change = (next: (lines: FuelLines) => FuelLines) =>
    entries.change({ lines: next(entries.getSnapshot().lines) });

  /** A trip has one row at the most. */
  function chooseTrip(row: number) {
    const others = entries.getSnapshot().lines.filter((_, other) => other !== row);
    choose({
      title: "Choose allocation trip",
      options: trips.filter(({ value }) => !others.some(({ tripId }) => tripId === value)),
      choose: (tripId) =>
        change((lines) => lines.map((line, other) => (other === row ? { ...line, tripId } : line))),
    });
  }
  return (
    <FormCard title="Allocate to trips">
      <Words>
        Enter the amount for each trip. A trip can receive only one allocation from this source. Saved amounts
        cannot be edited here.
      </Words>
      {Array.from({ length: count }, (_, row) => (
        <FuelRow
          // Rows have no ids: when one is removed, the entries of the rows below move up.
          key={row}
          entries={entries}
          row={row}
          isOnly={count === 1}
          disabled={disabled}
          choose={() => chooseTrip(row)}
          change={change}
        />
      ))}
      <ReceiptAction
        disabled={disabled || count >= Math.min(trips.length, MAX_FUEL_TARGETS - allocated)}
        onPress={() => change((lines) => [...lines, { tripId: "", amountPesos: "" }])}
      >
        Add another trip
      </ReceiptAction>
      <EntryText
        entries={entries}
        entry="note"
        label="Allocation note"
        accessibilityLabel="Fuel allocation note"
        disabled={disabled}
        {...NOTE}
      />
      <ReceiptAction primary disabled={disabled} onPress={review}>
        Review fuel allocation
      </ReceiptAction>
    </FormCard>
  );
}

type FuelLines = FuelSplitFields["lines"];

interface FuelRowProps {
  entries: Entries<FuelSplitFields>;
  row: number;
  isOnly: boolean;
  disabled: boolean;
  choose(): void;
  change(next: (lines: FuelLines) => FuelLines): void;
}

function FuelRow({ entries, row, isOnly, disabled, choose, change }: FuelRowProps) {
  useScheme();
  const tripId = useSnapshotPart(entries, ({ lines }) => lines[row]?.tripId ?? "");
  const amountPesos = useSnapshotPart(entries, ({ lines }) => lines[row]?.amountPesos ?? "");
  const place = row + 1;

  const enter = (text: string) =>
    change((lines) => lines.map((line, other) => (other === row ? { ...line, amountPesos: text } : line)));
  const remove = () => change((lines) => lines.filter((_, other) => other !== row));
  return (
    <View style={[styles.row, { borderTopColor: officeColors.line }]}>
      <SelectionField
        label={`Allocation trip ${place}`}
        value={tripId || undefined}
        placeholder="Choose trip"
        icon="truck-outline"
        refusedAs={`trip ${row}`}
        disabled={disabled}
        onPress={choose}
      />
      <TextField
        label={`Amount for trip ${place} (PHP)`}
        accessibilityLabel={`Fuel amount ${place} in pesos`}
        value={amountPesos}
        onChangeText={enter}
        editable={!disabled}
        {...AMOUNT}
        refusedAs={`amount ${row}`}
        maxLength={LONGEST_FUEL_AMOUNT}
      />
      {!isOnly && (
        <ReceiptAction
          quiet
          accessibilityLabel={`Remove allocation row ${place}`}
          disabled={disabled}
          onPress={remove}
        >
          Remove row
        </ReceiptAction>
      )}
    </View>
  );
}

const LONGEST_FUEL_AMOUNT = 17;

const styles = StyleSheet.create({
  row: { gap: 12, borderTopWidth: StyleSheet.hairlineWidth, paddingTop: 16 },
});
