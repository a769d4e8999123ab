import { bytesOf } from "../../basics/bytes";
import type { Entry } from "./entry-form";

/** What the account forms ask for: a field without the text in it. */
type Asked = Omit<Entry, "value" | "onChangeText">;

export const EMAIL_ADDRESS: Asked = {
  label: "Email address",
  keyboardType: "email-address",
  autoComplete: "email",
  maxLength: 254,
};

export const NEW_PASSWORD: Asked = {
  label: "New password",
  isPassword: true,
  autoComplete: "new-password",
};

export const REPEATED_PASSWORD: Asked = { ...NEW_PASSWORD, label: "Confirm new password" };

/** A code that a person reads out to another. */
export const TOLD_CODE: Omit<Asked, "label"> = { inCapitals: true, autoComplete: "off", maxLength: 20 };

/** The address as accounts have it, or undefined for a text that is none. */
export function emailAddress(text: string): string | undefined {
  const address = text.trim().toLowerCase();
  return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(address) ? address : undefined;
}

/** What to tell the user about the new password; undefined when it can be taken. */
export function newPasswordProblem(password: string, repeated: string): string | undefined {
  // The sign-in service reads 72 bytes and no more: letters beyond them would protect nothing.
  if (password.length < 8 || bytesOf(password).length > 72) return "Choose a password of 8 to 72 characters.";
  return password === repeated ? undefined : "The passwords don't match.";
}
