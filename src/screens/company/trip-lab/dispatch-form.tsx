/*
 * Draws the entry form of a new trip: customer, site and truck, then a card for each material
 * line, then the buttons that add a line and save. The form holds no state. A choice or a
 * keystroke makes a new draft from the one given and hands it up through onChange, and the next
 * render shows the result. Entries are not checked here: the parent does that on submit and gives
 * the refusal back as error.
 */
import { StyleSheet, View } from "react-native";
import { LONGEST_QUANTITY } from "../../../trips/checks";
import { MOST_LINES } from "../../../trips/rules";
import { AlertText } from "../../../ui/frames/alert-text";
import { Card } from "../../../ui/frames/card";
import { useMovedButtons } from "../../../ui/frames/held-presses";
import { officeStyles } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { TextField } from "../../../ui/frames/text-field";
import { Heading, Note, Words } from "../../../ui/frames/words";
import { space } from "../../../ui/theme/tokens";
import { dispatchSamples } from "../../../workspaces/lab/dispatch-samples";
import { BLANK_LINE, materialOf, sitesOf, type DispatchDraft, type DraftLine } from "./dispatch-draft";

export interface DispatchFormProps {
  draft: DispatchDraft;
  /** Given the whole new draft. */
  onChange(draft: DispatchDraft): void;
  disabled: boolean;
  onSubmit(): void;
  /** Why the last attempt was refused. */
  error: string;
}

/** A new trip of the lab. */
export function DispatchForm({ draft, onChange, disabled, onSubmit, error }: DispatchFormProps) {
  const { customerId, siteId, truckId, lines } = draft;
  // A line that is added or removed moves another line's button below the finger.
  useMovedButtons(lines.length);
  // Merges into the draft of this render, not into the latest one. Two calls in one press would
  // lose the first, which is why a new customer and the emptied site go up in a single call.
  const change = (changes: Partial<DispatchDraft>) => onChange({ ...draft, ...changes });
  // A site belongs to one customer, so choosing a customer empties the site, even when the same
  // customer is pressed again. The list keeps between 1 and MOST_LINES lines: the add button stops
  // at the upper bound, and the only line gets no way to remove it.
  return (
    <>
      <Heading>New sample trip</Heading>
      <Choices
        label="Customer"
        value={customerId}
        options={dispatchSamples.customers}
        onChoose={(chosen) => change({ customerId: chosen, siteId: "" })}
        disabled={disabled}
      />
      <Choices
        label="Delivery site"
        value={siteId}
        options={sitesOf(customerId)}
        onChoose={(chosen) => change({ siteId: chosen })}
        disabled={disabled}
      />
      <Choices
        label="Truck"
        value={truckId}
        options={dispatchSamples.trucks}
        onChoose={(chosen) => change({ truckId: chosen })}
        disabled={disabled}
      />
      {lines.map((line, place) => (
        <MaterialLine
          key={place}
          line={line}
          number={place + 1}
          disabled={disabled}
          onChange={(changed) => change({ lines: lines.map((old, at) => (at === place ? changed : old)) })}
          onRemove={
            lines.length > 1 ? () => change({ lines: lines.filter((_, at) => at !== place) }) : undefined
          }
        />
      ))}
      <ReceiptAction
        quiet
        icon="plus"
        disabled={disabled || lines.length >= MOST_LINES}
        onPress={() => change({ lines: [...lines, BLANK_LINE] })}
      >
        Add material line
      </ReceiptAction>
      <AlertText>{error}</AlertText>
      <ReceiptAction primary disabled={disabled} onPress={onSubmit}>
        Save sample trip
      </ReceiptAction>
      <Words>
        Unsubmitted entries clear when you leave or lock the app. Submitted requests are kept for checking.
      </Words>
    </>
  );
}

/**
 * Built once, when the module loads. The unit is part of the label because the quantity below it
 * is entered in that unit and nothing is converted.
 */
const MATERIALS = dispatchSamples.materials.map(({ id, label, unit }) => ({
  id,
  label: `${label} (${unit})`,
}));

interface MaterialLineProps {
  line: DraftLine;
  number: number;
  disabled: boolean;
  /**
   * Given the whole line with one field changed. The form puts it back at the same place.
   */
  onChange(line: DraftLine): void;
  /** Absent on the only line. */
  onRemove: (() => void) | undefined;
}

function MaterialLine({ line, number, disabled, onChange, onRemove }: MaterialLineProps) {
  // Decides only which hint is shown. Before a material is chosen nothing is found, so the hint
  // for decimals stands. A quantity such as "2.5" for pieces can still be typed, and is refused on
  // submit.
  const isInPieces = materialOf(line.materialId)?.unit === "piece";
  return (
    <Card>
      <Choices
        label={`Material ${number}`}
        value={line.materialId}
        options={MATERIALS}
        onChoose={(materialId) => onChange({ ...line, materialId })}
        disabled={disabled}
      />
      <TextField
        label={`Quantity ${number}`}
        value={line.quantity}
        onChangeText={(quantity) => onChange({ ...line, quantity })}
        keyboardType="decimal-pad"
        maxLength={LONGEST_QUANTITY}
        editable={!disabled}
      />
      <Note>{isInPieces ? "Whole pieces only." : "Use up to three decimal places. No unit conversion."}</Note>
      {onRemove && (
        <ReceiptAction quiet disabled={disabled} onPress={onRemove}>
          {`Remove line ${number}`}
        </ReceiptAction>
      )}
    </Card>
  );
}

interface ChoicesProps {
  label: string;
  /** Empty while nothing is chosen. */
  value: string;
  /**
   * An empty list shows a prompt for the customer in place of buttons. That suits the sites, which
   * are filtered by customer.
   */
  options: readonly { readonly id: string; readonly label: string }[];
  onChoose(id: string): void;
  disabled: boolean;
}

/**
 * One button for each option, of which the one whose id equals value is selected. The spoken label
 * has the group's name in front, as in "Truck: Sample Truck 02", so that options of different
 * groups can be told apart without seeing the heading.
 */
function Choices({ label, value, options, onChoose, disabled }: ChoicesProps) {
  return (
    <View style={styles.choices}>
      <Heading small>{label}</Heading>
      {options.length === 0 ? (
        <Words>Choose the customer first.</Words>
      ) : (
        <View style={officeStyles.row}>
          {options.map((option) => (
            <ReceiptAction
              key={option.id}
              accessibilityLabel={`${label}: ${option.label}`}
              selected={option.id === value}
              disabled={disabled}
              onPress={() => onChoose(option.id)}
            >
              {option.label}
            </ReceiptAction>
          ))}
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({ choices: { gap: space.sm } });
