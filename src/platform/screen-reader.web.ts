import type { Text } from "react-native";

/** Has screen readers and the keyboard go on from this text, wherever the page is scrolled to. */
export function goOnFrom(text: Text) {
  (text as unknown as HTMLElement).focus({ preventScroll: true });
}
