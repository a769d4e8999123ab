import { Platform } from "react-native";

/**
 * Lets the space bar press what is ticked, chosen or a tab. In a browser only Enter would, and Space
 * would scroll the page.
 */
export function pressedBySpace(onPress: () => void, disabled: boolean) {
  if (Platform.OS !== "web" || disabled) return {};
  return {
    onKeyDown(event: KeyboardEvent) {
      if (event.key !== " ") return;
      event.preventDefault();
      if (!event.repeat) onPress();
    },
  };
}
