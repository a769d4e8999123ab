import type { ComponentProps } from "react";
import { TouchableRipple as KitTouchable } from "react-native-paper";
import { useHeldPresses } from "./held-presses";

/** The component kit's own, which takes no press while a new step is not read yet. */
export function TouchableRipple({ disabled, ...touchable }: ComponentProps<typeof KitTouchable>) {
  const isHeld = useHeldPresses();
  return <KitTouchable disabled={disabled === true || isHeld} {...touchable} />;
}
