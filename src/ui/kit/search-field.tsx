import { TextInput } from "react-native-paper";
import { fieldButton, TextField, type TextFieldProps } from "../frames/text-field";

export interface SearchFieldProps extends Omit<TextFieldProps, "value" | "onChangeText" | "left" | "right"> {
  value: string;
  onChangeText(text: string): void;
  /** Offers a button that empties the field, in words for a screen reader. */
  clearLabel?: string;
}

/** Narrows a list while it is typed into. */
export function SearchField({ clearLabel, ...field }: SearchFieldProps) {
  const { value, onChangeText } = field;
  return (
    <TextField
      // The component kit makes every icon a button. This one does nothing, so screen readers and the Tab key skip it.
      left={<TextInput.Icon icon="magnify" aria-hidden tabIndex={-1} />}
      right={
        clearLabel !== undefined &&
        value !== "" &&
        fieldButton({ icon: "close", label: clearLabel, onPress: () => onChangeText("") })
      }
      {...field}
    />
  );
}
