import { createContext, use, useEffect, useRef, useState, type ReactNode } from "react";
import type { Text } from "react-native";
import { goOnFrom } from "../../platform/screen-reader";

let isTaken = false;

/** Where several come at once, the first has the focus: it stands above the others. */
export function takeFocus(text: Text | null) {
  if (!text || isTaken) return;
  isTaken = true;
  queueMicrotask(giveFocusUp);
  goOnFrom(text);
}

/** For what goes while something else comes. */
export const giveFocusUp = () => void (isTaken = false);

/**
 * What takes the place of a form, or is the next step, on a page that keeps its title: its first heading takes
 * the focus when it comes. Another step has another key.
 */
export function TakesOver({ children }: { children: ReactNode }) {
  const [lead] = useState(createLead);
  return <Lead value={lead}>{children}</Lead>;
}

/** Takes the focus for the first heading that asks. */
function createLead() {
  let isLed = false;
  return (heading: Text | null) => {
    if (!isLed) takeFocus(heading);
    isLed = true;
  };
}

/** For a heading, or a line that can stand in for one: it may be the one that leads what has taken over. */
export function useLeading() {
  const lead = use(Lead);
  const heading = useRef<Text>(null);
  useEffect(() => lead?.(heading.current), [lead]);
  return lead && { ref: heading, ...REACHABLE };
}

/** Hears of each heading that has come, from the top. */
export const Lead = createContext<((heading: Text | null) => void) | undefined>(undefined);

/** By the app alone: the keyboard passes it by. Phones need no word for that, and their types have none. */
export const REACHABLE = { tabIndex: -1 };

/** What can't be pressed has no ring around it. */
export const UNRINGED = { outlineStyle: "solid", outlineWidth: 0 } as const;
