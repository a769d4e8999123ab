import { useLayoutEffect, useRef } from "react";
import type { Text, View } from "react-native";

/** Has screen readers and the keyboard go on from this text, unless the user is typing. Nothing is scrolled. */
export function goOnFrom(text: Text) {
  if (!isTyping(document.activeElement)) (text as unknown as HTMLElement).focus({ preventScroll: true });
}

/** The same, where what they were at is gone. */
export function goOnWhereLost(text: Text) {
  if (isLost()) goOnFrom(text);
}

/** Gives the focus back to a button that had it, and took no press for a moment: a browser takes it away then. */
export function useKeptFocus(isDisabled: boolean) {
  const button = useRef<View>(null);
  const hadFocus = useRef(false);
  useLayoutEffect(() => {
    const element = button.current as unknown as HTMLElement | null;
    if (isDisabled) hadFocus.current = element !== null && element === document.activeElement;
    else if (hadFocus.current && isLost()) element?.focus({ preventScroll: true });
  }, [isDisabled]);
  return button;
}

const isLost = () => !document.activeElement || document.activeElement === document.body;

/** Calls the listener before Tab moves the focus. */
export function onTab(listener: () => void) {
  const press = ({ key }: KeyboardEvent) => key === "Tab" && listener();
  document.addEventListener("keydown", press);
  return () => document.removeEventListener("keydown", press);
}

/** Not in a field of a page that is covered by now. */
function isTyping(element: Element | null) {
  const isField = element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement;
  return isField && !element.disabled && !element.readOnly && element.checkVisibility();
}
