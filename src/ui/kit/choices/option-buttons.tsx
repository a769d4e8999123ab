import { View } from "react-native";
import { officeStyles } from "../../frames/office-styles";
import { ReceiptAction } from "../../frames/receipt-action";
import type { Option } from "./options";

export interface OptionButtonsProps<Value extends string> {
  options: readonly Option<Value>[];
  /** The option with this value is selected; null selects none. */
  value: Value | null;
  onChange(value: Value): void;
  disabled?: boolean;
  /** How all labels begin: muted, so that the difference is read first. */
  sharedWords?: string;
}

/** A few choices as large buttons, the one that holds marked. */
export function OptionButtons<Value extends string>(props: OptionButtonsProps<Value>) {
  const { options, value, onChange, disabled = false, sharedWords } = props;
  return (
    <View style={officeStyles.row}>
      {options.map((option) => (
        <ReceiptAction
          key={option.value}
          selected={option.value === value}
          disabled={disabled}
          sharedWords={sharedWords}
          onPress={() => onChange(option.value)}
        >
          {option.label}
        </ReceiptAction>
      ))}
    </View>
  );
}
