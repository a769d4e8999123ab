import { AccessibilityInfo, TextInput, type Text } from "react-native";

/** Has the phone's screen reader go on from this text, unless the user is typing. Without one, nothing happens. */
export function goOnFrom(text: Text) {
  if (TextInput.State.currentlyFocusedInput()) return;
  AccessibilityInfo.sendAccessibilityEvent(text, "focus");
}

/** In browsers alone: a phone's screen reader finds its next place by itself. */
export function goOnWhereLost(_text: Text) {}

/** In browsers alone: a button keeps the focus through a moment in which it takes no press. */
export const useKeptFocus = (_isDisabled: boolean) => undefined;

/** In browsers alone: calls the listener before Tab moves the focus. */
export const onTab = (_listener: () => void) => () => {};
