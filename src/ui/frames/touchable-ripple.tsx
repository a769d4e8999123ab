import type { ComponentProps } from "react";
import { TouchableRipple as KitTouchable } from "react-native-paper";
import { useKeptFocus } from "../../platform/screen-reader";
import { useHeldPresses } from "./held-presses";

/** The component kit's touchable, which here takes no press for a moment after a new step (`HeldPresses`). */
export function TouchableRipple({ disabled, ...touchable }: ComponentProps<typeof KitTouchable>) {
  const isHeld = useHeldPresses();
  const isDisabled = disabled === true || isHeld;
  return <KitTouchable ref={useKeptFocus(isDisabled)} disabled={isDisabled} {...touchable} />;
}
