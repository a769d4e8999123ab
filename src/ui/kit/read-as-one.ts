import { Platform } from "react-native";

/**
 * Makes a view one element to a screen reader, which says these words in place of what is drawn in it.
 * A browser reads a label only where there is a role, and this one hides what lies within.
 */
export function readAsOne(words: string): { accessible: true; accessibilityLabel: string; role?: "img" } {
  const element = { accessible: true, accessibilityLabel: words } as const;
  return Platform.OS === "web" ? { ...element, role: "img" } : element;
}
