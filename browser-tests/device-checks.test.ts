/*
 * Runs the storage checks from their page in the browser, compares the whole result, and follows
 * the link back to Today.
 */
import { expect, test } from "vitest";
import { openApp } from "../test-support/browser/browser";

test("this device's storage passes its own checks, and Back leads into the app", async () => {
  const { page, consoleMessages } = await openApp("/checks");
  await page.getByRole("button", { name: "Run local checks" }).click();
  const result = page.getByText("Wrong key rejected");
  await result.waitFor();
  // The lines must match in number and order. Only the first is loose: it needs a digit somewhere
  // after the name, so another version of the library still passes.
  expect((await result.innerText()).split("\n")).toEqual([
    expect.stringMatching(/^SQLCipher: .*\d/),
    "Wrong key rejected: PASS",
    "Device lock: configured",
    "Migration preserves queued bytes: PASS",
    "Payload hash + photo presence: 0/0 — no saved reports to check",
    "Authenticator MFA: UNRUN (no provider connected)",
  ]);

  await page.getByRole("link", { name: /back/ }).click();
  await page.getByRole("heading", { name: "Today", exact: true }).waitFor();
  expect(consoleMessages).toEqual([]);
});
