import { View } from "react-native";
import { LiveText } from "../../../ui/frames/live-text";
import { TextField } from "../../../ui/frames/text-field";
import { Heading } from "../../../ui/frames/words";
import { useRoles } from "../../../ui/theme/scheme";
import { space, type } from "../../../ui/theme/tokens";

/** Only the form of a date. Whether the day exists, and whether work can be planned for it, the server decides. */
export const WORK_DATE_FORMAT = /^\d{4}-\d{2}-\d{2}$/;

interface DateEntry {
  value: string;
  onChange(value: string): void;
}

export interface WorkDateInputProps extends DateEntry {
  busy: boolean;
  label?: string;
}

/** The day for which a trip is planned. */
export function WorkDateInput({ busy, label = "Work date (YYYY-MM-DD)", ...entry }: WorkDateInputProps) {
  return (
    <>
      <Heading>Planned work date</Heading>
      <DateField
        {...entry}
        label={label}
        editable={!busy}
        hint="Manila date for daily queues. Leave blank for Unscheduled. Planning only; amounts are unchanged."
        wrong="Use YYYY-MM-DD, within a year of today (Manila)."
      />
    </>
  );
}

export interface DateFieldProps extends DateEntry {
  label: string;
  editable?: boolean;
  hint: string;
  /** Shown in place of the hint while the text doesn't have the form of a date. */
  wrong: string;
}

export function DateField({ value, onChange, hint, wrong, ...field }: DateFieldProps) {
  const { due, muted } = useRoles();
  const date = value.trim();
  const isWrong = date !== "" && !WORK_DATE_FORMAT.test(date);
  return (
    <View style={{ gap: space.xs }}>
      <TextField
        {...field}
        value={value}
        onChangeText={onChange}
        error={isWrong}
        maxLength={10}
        autoCorrect={false}
      />
      <LiveText style={[type.small, { color: isWrong ? due : muted }]}>{isWrong ? wrong : hint}</LiveText>
    </View>
  );
}
