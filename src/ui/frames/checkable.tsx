import type { ReactElement } from "react";
import { Platform, type StyleProp, type ViewStyle } from "react-native";
import { TouchableRipple } from "react-native-paper";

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
      {...(Platform.OS === "web" && !disabled && pressedBySpace(onPress))}
      {...touchable}
    />
  );
}

/** In a browser only Enter would press it, and Space would scroll the page. */
function pressedBySpace(onPress: () => void) {
  return {
    onKeyDown(event: KeyboardEvent) {
      if (event.key !== " ") return;
      event.preventDefault();
      if (!event.repeat) onPress();
    },
  };
}
