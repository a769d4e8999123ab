import { AccessibilityInfo, type Text } from "react-native";

/** Has the phone's screen reader go on from this text. Without one, nothing happens. */
export function goOnFrom(text: Text) {
  AccessibilityInfo.sendAccessibilityEvent(text, "focus");
}
