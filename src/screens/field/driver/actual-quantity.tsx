import { StyleSheet } from "react-native";
import { Icon } from "react-native-paper";
import type { FieldDownloadLine } from "../../../field-protocol/download";
import { TextField } from "../../../ui/frames/text-field";
import { TouchableRipple } from "../../../ui/frames/touchable-ripple";
import { useRoles } from "../../../ui/theme/scheme";
import { radius } from "../../../ui/theme/tokens";
import { draftNow, LONGEST_LINE, useDraftPart, type ReportPartProps } from "./report-entry";

export interface ActualQuantityProps extends ReportPartProps {
  line: FieldDownloadLine;
  /** The line's place in the trip, counted from 0. */
  place: number;
}

/** What was unloaded of one line. Mostly it is the plan, or a load more or less. */
export function ActualQuantity({ line, place, ...report }: ActualQuantityProps) {
  const { field, disabled } = report;
  const quantity = useDraftPart(report, ({ actual }) => actual[place] ?? "");

  function change(next: (quantity: string) => string) {
    // The report is read as it is now, not as it was drawn: so two quick presses count twice.
    const draft = draftNow(report);
    const actual = draft.actual.map((text, other) => (other === place ? next(text) : text));
    field.edit(draft, { actual });
  }
  const step = (by: number) => change((text) => steppedQuantity(text, by));

  return (
    <TextField
      label={`Actual ${line.label} (${line.unit})`}
      value={quantity}
      onChangeText={(text) => change(() => text)}
      editable={!disabled}
      maxLength={LONGEST_LINE}
      keyboardType="decimal-pad"
      refusedAs={`amount ${place}`}
      before={
        <StepButton icon="minus" label={`Less ${line.label}`} disabled={disabled} onPress={() => step(-1)} />
      }
      after={
        <StepButton icon="plus" label={`More ${line.label}`} disabled={disabled} onPress={() => step(1)} />
      }
    />
  );
}

/** The result is never below 0. A text that is no number stays as it was typed. */
export function steppedQuantity(text: string, by: number): string {
  const quantity = Number(text);
  if (!Number.isFinite(quantity)) return text;
  return String(Math.max(0, Math.round((quantity + by) * 1000) / 1000));
}

interface StepButtonProps {
  icon: string;
  label: string;
  disabled: boolean;
  onPress(): void;
}

function StepButton({ icon, label, disabled, onPress }: StepButtonProps) {
  const { surface, surface2, line, ink, muted } = useRoles();
  return (
    <TouchableRipple
      borderless
      role="button"
      accessibilityLabel={label}
      disabled={disabled}
      onPress={onPress}
      style={[styles.button, { borderColor: line, backgroundColor: disabled ? surface2 : surface }]}
    >
      <Icon source={icon} size={26} color={disabled ? muted : ink} />
    </TouchableRipple>
  );
}

/** As high as the field between the buttons. */
const HEIGHT = 56;

const styles = StyleSheet.create({
  button: {
    width: HEIGHT,
    height: HEIGHT,
    alignItems: "center",
    justifyContent: "center",
    borderWidth: 1,
    borderRadius: radius.control,
  },
});
