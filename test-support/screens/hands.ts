import { screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect } from "vitest";

/** What a person does on a screen, and sees there. Each action waits until its button or entry is there. */

type Words = string | RegExp;

export const button = (name: Words) => screen.findByRole<HTMLButtonElement>("button", { name });
export const heading = (name: Words) => screen.findByRole("heading", { name });
export const press = async (name: Words) => pressOn(await button(name));
/** Presses any element, not only buttons. Waits while it is too new to be pressed. */
export async function pressOn(pressed: HTMLElement) {
  await waitFor(() => expect(pressed.getAttribute("aria-disabled")).not.toBe("true"));
  await userEvent.click(pressed);
}
export const enter = async (label: Words, text: string) =>
  userEvent.type(await screen.findByLabelText(label), text);
export const tick = async () => pressOn(await screen.findByRole("checkbox"));
/** The phone's back button, which is Escape in a browser. */
export const pressBack = () => userEvent.keyboard("{Escape}");

export const isEnabled = (name: Words) => !screen.getByRole<HTMLButtonElement>("button", { name }).disabled;
export const isTicked = () => screen.getByRole("checkbox").getAttribute("aria-checked") === "true";
/** The entries that are marked as refused. */
export const refused = () =>
  Array.from(document.querySelectorAll("[aria-invalid=true]"), (entry) => entry.getAttribute("aria-label"));
export const entered = (label: Words) => screen.getByLabelText<HTMLInputElement>(label).value;
/** The words of all buttons that are there now. */
export const buttons = () => screen.queryAllByRole("button").map(({ textContent }) => textContent);
/** All words of the card with this heading. */
export const cardOf = (name: Words) => screen.getByRole("heading", { name }).parentElement!.textContent;
/** The element with these words, even if an amount or an id among them is an element of its own. */
export const line = (words: Words) =>
  screen.findByText(
    (_own, element) =>
      isMatch(words, element) && !Array.from(element!.children).some((part) => isMatch(words, part)),
  );

const isMatch = (words: Words, element: Element | null) => {
  const text = element?.textContent ?? "";
  return typeof words === "string" ? text === words : words.test(text);
};
