import type { Text } from "react-native";

/** Has screen readers and the keyboard go on from this text, unless the user is typing. Nothing is scrolled. */
export function goOnFrom(text: Text) {
  if (!isTyping(document.activeElement)) (text as unknown as HTMLElement).focus({ preventScroll: true });
}

/** The same, where what they were at is gone. */
export function goOnWhereLost(text: Text) {
  const { activeElement, body } = document;
  if (!activeElement || activeElement === body) goOnFrom(text);
}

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
