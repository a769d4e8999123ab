import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import { press } from "../../../test-support/screens/hands";
import type { AccountSetup } from "../../session/account-setup";
import type { PasswordReset } from "../../session/password-reset";
import { SETUP_REFUSED } from "./driver-setup-form";
import { RESET_REFUSED, RESET_UNCONFIRMED } from "./password-reset-form";
import { RESET_DONE, SETUP_DONE, SignInForm, type SignInFormProps } from "./sign-in-form";

afterEach(cleanup);

function show(props: Partial<SignInFormProps> = {}) {
  const signin = vi.fn<SignInFormProps["signin"]>(async () => {});
  render(<SignInForm preview={false} busy={false} signin={signin} {...props} />);
  return signin;
}

const choose = (name: string) => userEvent.click(screen.getByRole("radio", { name }));
const field = (label: string) => screen.getByLabelText<HTMLInputElement>(label);
async function fill(texts: Record<string, string>) {
  for (const [label, text] of Object.entries(texts)) {
    await userEvent.clear(field(label));
    await userEvent.type(field(label), text);
  }
}
const texts = (...labels: string[]) => labels.map((label) => field(label).value);

test("drivers sign in with their number or their address, and the password leaves the screen at once", async () => {
  const signin = show();
  await choose("Driver");
  await fill({ "Phone number or email": "+639171234567", Password: "secret" });
  await press("Show password");
  await press("Sign in");
  expect([field("Password").value, field("Password").type]).toEqual(["", "password"]);

  await fill({ "Phone number or email": "0917 123 4567", Password: "secret{Enter}" });
  await fill({ "Phone number or email": "ben@trucks.ph", Password: "secret{Enter}" });
  expect(signin.mock.calls).toEqual([
    ["phone", "+639171234567", "secret"],
    ["phone", "+639171234567", "secret"],
    ["email", "ben@trucks.ph", "secret"],
  ]);
});

test("a driver's setup code becomes an account that is ready to sign in", async () => {
  const setup = vi.fn<AccountSetup>();
  show({ setup, google: async () => "" });
  await press("I have a setup code");
  await press("I have a Driver setup code");
  const secrets = { "Setup code": "abcd-1", "New password": "12345678", "Confirm new password": "12345678" };

  await fill({ "Mobile number": "0817 123 4567", ...secrets });
  await press("Set up account");
  screen.getByText(/^Enter your Philippine mobile number, like 09\d\d \d{3} \d{4}\.$/);
  await fill({ "Mobile number": "(0917) 123-4567", "Confirm new password": "12345679" });
  const shownAs = () => [field("New password").type, field("Confirm new password").type];
  expect(shownAs()).toEqual(["password", "password"]);
  await userEvent.click(screen.getAllByRole("button", { name: "Show password" })[0]!);
  expect(shownAs()).toEqual(["text", "text"]);
  await press("Set up account");
  expect(shownAs()).toEqual(["password", "password"]);
  screen.getByText("The passwords don't match.");
  expect(field("New password").getAttribute("aria-invalid")).toBe("true");
  expect(setup).not.toHaveBeenCalled();

  for (const [result, notice] of [
    ["refused", SETUP_REFUSED],
    ["unavailable", /^Account setup could not be confirmed\./],
    ["no_signal", /^No signal, so nothing was sent\./],
    ["created", SETUP_DONE],
  ] as const) {
    setup.mockResolvedValueOnce(result);
    await fill(secrets);
    await press("Set up account");
    await screen.findByText(notice);
  }
  expect(setup).toHaveBeenLastCalledWith("+639171234567", "ABCD-1", "12345678");
  expect(screen.getByRole("radio", { checked: true }).textContent).toBe("Driver");
  expect(texts("Phone number or email", "Password")).toEqual(["+639171234567", ""]);
});

test("a driver gets in with a setup code also by the tab that is open at first", async () => {
  const setup = vi.fn<AccountSetup>().mockResolvedValue("created");
  show({ setup });
  await press("I have a setup code");
  const secrets = { "Setup code": "abcd-1", "New password": "12345678", "Confirm new password": "12345678" };
  await fill({ "Email address": "0917 123 4567", ...secrets });
  await press("Set up account");
  await screen.findByText(SETUP_DONE);
  expect(setup).toHaveBeenLastCalledWith("+639171234567", "ABCD-1", "12345678");
  expect(texts("Phone number or email", "Password")).toEqual(["+639171234567", ""]);
});

test("a password reset keeps the address alone, until it is done", async () => {
  const reset = vi.fn<PasswordReset>();
  show({ reset });
  await fill({ "Email address": " Ana@office.ph" });
  await press("Forgot password?");
  const secrets = {
    "Reset code from support": "r1",
    "Authenticator code or backup code": "271828",
    "New password": "12345678",
    "Confirm new password": "12345678",
  };
  for (const [result, notice] of [
    ["unconfirmed", RESET_UNCONFIRMED],
    ["refused", RESET_REFUSED],
    ["unavailable", RESET_UNCONFIRMED],
  ] as const) {
    reset.mockResolvedValueOnce(result);
    await fill(secrets);
    await press("Change password");
    await screen.findByText(notice);
    expect(texts("Email address", ...Object.keys(secrets))).toEqual(["Ana@office.ph", "", "", "", ""]);
  }
  reset.mockResolvedValueOnce("reset");
  await fill(secrets);
  await press("Change password");
  await screen.findByText(RESET_DONE);
  expect(reset).toHaveBeenLastCalledWith("ana@office.ph", "R1", "271828", "12345678");
  expect(texts("Email address", "Password")).toEqual(["ana@office.ph", ""]);
});
