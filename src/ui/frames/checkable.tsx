import type { ReactElement } from "react";
import type { StyleProp, ViewStyle } from "react-native";
import { pressedBySpace } from "./pressed-by-space";
import { TouchableRipple } from "./touchable-ripple";

export interface CheckableProps {
  role: "checkbox" | "radio";
  label: string;
  checked: boolean;
  disabled: boolean;
  onPress(): void;
  style: StyleProp<ViewStyle>;
  children: ReactElement;
}

/** What is ticked or chosen by pressing it. */
export function Checkable({ label, checked, disabled, onPress, ...touchable }: CheckableProps) {
  return (
    <TouchableRipple
      borderless
      aria-checked={checked}
      accessibilityLabel={label}
      disabled={disabled}
      onPress={onPress}
      {...pressedBySpace(onPress, disabled)}
      {...touchable}
    />
  );
}
