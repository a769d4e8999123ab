import { createContext, use, useEffect, useRef, useState, type ReactNode } from "react";
import type { Text } from "react-native";
import { goOnFrom } from "../../platform/screen-reader";

let isTaken = false;

/** When several titles and headings appear at once, the first one gets the focus: it stands above the others. */
export function takeFocus(text: Text | null) {
  if (!text || isTaken) return;
  isTaken = true;
  queueMicrotask(giveFocusUp);
  goOnFrom(text);
}

/** Lets the next heading take the focus although another has just had it: that one has left the screen. */
export const giveFocusUp = () => void (isTaken = false);

/**
 * Goes around what replaces a form or is the next step, on a page that keeps its title: the first heading in it takes
 * the focus. Give each step a `key` of its own.
 */
export function TakesOver({ children }: { children: ReactNode }) {
  const [lead] = useState(createLead);
  return <Lead value={lead}>{children}</Lead>;
}

/** Gives the focus to the first heading that is handed in, and ignores the others. */
function createLead() {
  let isLed = false;
  return (heading: Text | null) => {
    if (!isLed) takeFocus(heading);
    isLed = true;
  };
}

/** For a heading, or a line that stands in for one: it takes the focus if it is the first within `TakesOver`. */
export function useLeading() {
  const lead = use(Lead);
  const heading = useRef<Text>(null);
  useEffect(() => lead?.(heading.current), [lead]);
  return lead && { ref: heading, ...REACHABLE };
}

/** Called with each heading when it has appeared, from the top of the page. */
export const Lead = createContext<((heading: Text | null) => void) | undefined>(undefined);

/** Lets the app focus a text that the Tab key skips. Phones need no such property, and their types have none. */
export const REACHABLE = { tabIndex: -1 };

/** Text that has the focus but can't be pressed shows no ring. */
export const UNRINGED = { outlineStyle: "solid", outlineWidth: 0 } as const;
