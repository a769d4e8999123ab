import type { ReactElement } from "react";
import type { StyleProp, ViewStyle } from "react-native";
import { pressedBySpace } from "./pressed-by-space";
import { INVALID } from "./refusal";
import { TouchableRipple } from "./touchable-ripple";

export interface CheckableProps {
  role: "checkbox" | "radio";
  label: string;
  checked: boolean;
  disabled: boolean;
  /** Whether the entry was refused as it is now. */
  invalid?: boolean;
  onPress(): void;
  style: StyleProp<ViewStyle>;
  children: ReactElement;
}

/** The pressable part of a tick box or of one choice among several. */
export function Checkable({ label, checked, disabled, invalid, onPress, ...touchable }: CheckableProps) {
  return (
    <TouchableRipple
      borderless
      aria-checked={checked}
      {...(invalid && INVALID)}
      accessibilityLabel={label}
      disabled={disabled}
      onPress={onPress}
      {...pressedBySpace(onPress, disabled)}
      {...touchable}
    />
  );
}
