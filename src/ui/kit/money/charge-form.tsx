import { StyleSheet, View } from "react-native";
import { emptyBillingEntries, type ChargeFields } from "../../../field-protocol/billing-draft";
import type { EffectiveChargeReview } from "../../../money-book/charges/effective-charge";
import type { ChargeCalculation } from "../../../money-book/model/records";
import type { ChargeSource, ChargeSourceLine } from "../../../money-book/model/snapshots";
import { formatPesos } from "../../../money-book/money";
import { isSessionPreview } from "../../../session/settings";
import { fieldCopy } from "../../../session/wording";
import { quantityLabel } from "../../../trips/quantity-label";
import { AlertText } from "../../frames/alert-text";
import { ReceiptAction } from "../../frames/receipt-action";
import { TextField } from "../../frames/text-field";
import { Line, Words } from "../../frames/words";
import { space } from "../../theme/tokens";
import { useSnapshotPart } from "../../use-snapshot";
import type { ChoiceRequest } from "../choices/expense-choices";
import { optionsOf } from "../choices/options";
import { resetting, type Entries } from "../entries";
import { EntryCheck, EntrySelection, EntryText } from "../entry-fields";
import { FormCard } from "../form-card";
import { AmountLine } from "./amount-line";
import { AMOUNT, NOTE } from "./entry-kinds";
import { haulingLabels } from "./hauling-labels";

export type ChargeDraft = Readonly<ChargeFields>;

export const emptyChargeDraft = (): ChargeDraft => emptyBillingEntries("record-charges");

const HAULING = optionsOf(haulingLabels);

export interface ChargeFormProps {
  /** The delivery that is charged. */
  source: ChargeSource;
  entries: Entries<ChargeDraft>;
  /** What it is charged now: a correction enters all rates anew, also those that stay. */
  current?: Pick<EffectiveChargeReview, "amounts" | "command"> | null | undefined;
  noteLabel?: string;
  reviewLabel?: string;
  disabled?: boolean;
  /** Why the entries were refused; empty for no reason. */
  error?: string;
  choose(request: ChoiceRequest): void;
  review(): void;
}

/** Says what the customer is charged for a confirmed delivery: a rate for each of its lines, and the hauling. */
export function ChargeForm(props: ChargeFormProps) {
  const { source, current, disabled = false, error = "", choose, review } = props;
  const { noteLabel = "Charge review note", reviewLabel = "Review trip charges" } = props;
  const entries = resetting(props.entries, { reviewed: false });
  const mode = useSnapshotPart(entries, (draft) => draft.mode);
  const isReviewed = useSnapshotPart(entries, ({ reviewed }) => reviewed);
  const missing = useSnapshotPart(entries, missingIn);
  const field = { entries, disabled };
  return (
    <FormCard title="Agreed material rates">
      {source.lines.map((line, place) => (
        <MaterialRate key={line.id} {...field} line={line} place={place + 1} now={current?.amounts} />
      ))}
      {current && (
        <AmountLine label={`Now: ${haulingLabels[current.command.haulingMode]} · `}>
          {formatPesos(current.amounts.haulingCentavos)}
        </AmountLine>
      )}
      <EntrySelection
        {...field}
        entry="mode"
        label="Hauling treatment"
        placeholder="Choose hauling treatment"
        icon="truck-outline"
        title="How is hauling charged?"
        options={HAULING}
        choose={choose}
      />
      {mode === "separate" && (
        <EntryText
          {...field}
          entry="hauling"
          label="Separate hauling fee (PHP)"
          accessibilityLabel="Hauling fee in pesos"
          {...AMOUNT}
          refusedAs="hauling"
        />
      )}
      {mode === "included" && (
        <Words>Hauling adds zero here because it is already included in the material rates.</Words>
      )}
      <EntryText {...field} entry="note" label={noteLabel} {...NOTE} />
      <EntryCheck {...field} entry="reviewed" label="I reviewed all material rates and hauling" />
      <AlertText>{error || (isReviewed ? missing : "")}</AlertText>
      <ReceiptAction primary disabled={disabled || !isReviewed || missing !== ""} onPress={review}>
        {reviewLabel}
      </ReceiptAction>
    </FormCard>
  );
}

/** What has to be entered before the tick, which every later entry takes away. */
function missingIn({ mode, note }: ChargeDraft): string {
  if (mode === null) return "Choose the hauling treatment, then tick again.";
  return note.trim() === "" ? "Fill in the note, then tick again." : "";
}

interface MaterialRateProps {
  entries: Entries<ChargeDraft>;
  line: ChargeSourceLine;
  /** The number of the line in the delivery, from 1. */
  place: number;
  now: ChargeCalculation | undefined;
  disabled: boolean;
}

function MaterialRate({ entries, line, place, now, disabled }: MaterialRateProps) {
  const { id, label, unit, quantityMilli } = line;
  const { confirmedQuantity } = fieldCopy(!isSessionPreview);
  const rate = useSnapshotPart(entries, ({ rates }) => (Object.hasOwn(rates, id) ? rates[id] : undefined));
  const charged = now?.lines.find(({ sourceLineId }) => sourceLineId === id);
  return (
    <View style={styles.line}>
      <Line strong>{`${label} · ${quantityLabel(quantityMilli)} ${unit} · ${confirmedQuantity}`}</Line>
      <TextField
        label={`Rate per ${unit} (PHP)`}
        facts={charged && <AmountLine label="Now: ">{formatPesos(charged.rateCentavos)}</AmountLine>}
        accessibilityLabel={`Material rate ${place} in pesos`}
        value={rate ?? ""}
        onChangeText={(text) => entries.change({ rates: { ...entries.getSnapshot().rates, [id]: text } })}
        editable={!disabled}
        {...AMOUNT}
        refusedAs={`rate ${id}`}
      />
    </View>
  );
}

const styles = StyleSheet.create({ line: { gap: space.sm } });
