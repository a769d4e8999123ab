import { screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";

/** What a person does on a screen, and sees there. What is done to something waits until it is there. */

type Words = string | RegExp;

export const button = (name: Words) => screen.findByRole<HTMLButtonElement>("button", { name });
export const heading = (name: Words) => screen.findByRole("heading", { name });
export const press = async (name: Words) => userEvent.click(await button(name));
export const enter = async (label: Words, text: string) =>
  userEvent.type(await screen.findByLabelText(label), text);
export const tick = async () => userEvent.click(await screen.findByRole("checkbox"));
/** The phone's back button, which is Escape in a browser. */
export const pressBack = () => userEvent.keyboard("{Escape}");

export const isEnabled = (name: Words) => !screen.getByRole<HTMLButtonElement>("button", { name }).disabled;
export const isTicked = () => screen.getByRole("checkbox").getAttribute("aria-checked") === "true";
export const entered = (label: Words) => screen.getByLabelText<HTMLInputElement>(label).value;
/** The words of all buttons that are there now. */
export const buttons = () => screen.queryAllByRole("button").map(({ textContent }) => textContent);
/** All words of the card with this heading. */
export const cardOf = (name: Words) => screen.getByRole("heading", { name }).parentElement!.textContent;
