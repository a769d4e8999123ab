import { View } from "react-native";
import { LiveText } from "../../../ui/frames/live-text";
import { TextField } from "../../../ui/frames/text-field";
import { Heading } from "../../../ui/frames/words";
import { useRoles } from "../../../ui/theme/scheme";
import { space, type } from "../../../ui/theme/tokens";

/** Its form alone. Whether there is such a day, and whether work can be planned for it, is for the server to say. */
export const WORK_DATE_FORMAT = /^\d{4}-\d{2}-\d{2}$/;

export interface WorkDateInputProps {
  value: string;
  onChange(value: string): void;
  busy: boolean;
  label?: string;
}

/** The day for which a trip is planned. */
export function WorkDateInput({
  value,
  onChange,
  busy,
  label = "Work date (YYYY-MM-DD)",
}: WorkDateInputProps) {
  const { due, muted } = useRoles();
  const date = value.trim();
  const isWrong = date !== "" && !WORK_DATE_FORMAT.test(date);
  return (
    <>
      <Heading>Planned work date</Heading>
      <View style={{ gap: space.xs }}>
        <TextField
          label={label}
          value={value}
          onChangeText={onChange}
          editable={!busy}
          error={isWrong}
          maxLength={10}
          autoCorrect={false}
        />
        <LiveText style={[type.small, { color: isWrong ? due : muted }]}>
          {isWrong
            ? "Use YYYY-MM-DD, within a year of today (Manila)."
            : "Manila date for daily queues. Leave blank for Unscheduled. Planning only; amounts are unchanged."}
        </LiveText>
      </View>
    </>
  );
}
