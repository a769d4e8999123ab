import { Platform } from "react-native";

/**
 * Tells a screen reader which of several buttons is the chosen one; nothing for a button that is no choice.
 * Phones call it selected. To a browser a selected button means nothing, a pressed one does.
 */
export function selectedState(selected: boolean | undefined): { "aria-selected"?: boolean } {
  if (selected === undefined) return {};
  const state = Platform.OS === "web" ? { "aria-pressed": selected } : { "aria-selected": selected };
  return state;
}
