import { useEffect, useLayoutEffect, useRef } from "react";
import type { Text, View } from "react-native";

/** Has screen readers and the keyboard go on from this text, unless the user is typing. Nothing is scrolled. */
export function goOnFrom(text: Text) {
  if (!isTyping(document.activeElement)) focus(text);
}

/** Does the same only if the element that had the focus is gone. */
export function goOnWhereLost(text: Text) {
  if (isLost()) goOnFrom(text);
}

let lastButton: View | null = null;

/** Gives the focus back to a button that was disabled for a moment, during which browsers take it away. */
export function useKeptFocus(isDisabled: boolean) {
  const button = useRef<View>(null);
  useEffect(() => {
    const element = button.current as unknown as HTMLElement | null;
    const remember = () => void (lastButton = button.current);
    element?.addEventListener("focus", remember);
    return () => element?.removeEventListener("focus", remember);
  }, []);
  useLayoutEffect(() => {
    const isLast = button.current !== null && button.current === lastButton;
    if (!isDisabled && isLast && isLost()) focus(button.current);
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

const focus = (element: unknown) => (element as HTMLElement).focus({ preventScroll: true });

/** Whether the user is in a field that can be seen: one on a covered page doesn't count. */
function isTyping(element: Element | null) {
  const isField = element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement;
  return isField && !element.disabled && !element.readOnly && element.checkVisibility();
}
