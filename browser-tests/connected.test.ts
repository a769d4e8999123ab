/*
 * Runs the account screens against one backend with one sample company, both made before the first
 * test and used by all of them. Each test opens its own page, and the owner's journeys mostly
 * begin with `openCompany`, which signs in with password and authenticator code and enters the
 * company. Because accounts and records live on between tests, what one test changes is there for
 * the next, and their order matters. Faults are set on the backend just before the request they
 * should hit, and the console messages at the end must match exactly those faults.
 */
import type { Locator } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { authenticatorCode } from "../backend/authenticator";
import { startBackend, type Backend } from "../backend/backend";
import { openSetup } from "../backend/companies";
import { addSampleCompany, SAMPLE_CONTACTS, SAMPLE_PASSWORD } from "../backend/sample-company";
import { fill, openConnected, press } from "../test-support/browser/browser";

let backend: Backend;
/**
 * Holds the accounts whose factors yield the codes, and the company whose records the tests read
 * directly.
 */
let sample: Awaited<ReturnType<typeof addSampleCompany>>;
beforeAll(async () => {
  backend = await startBackend();
  sample = await addSampleCompany(backend);
});
afterAll(() => backend.close());

/** The owner's account, in which the sample company was chosen. */
async function openCompany() {
  const app = await openConnected(backend, "/account");
  const { page } = app;
  await fill(page, "Email address", SAMPLE_CONTACTS.owner);
  await fill(page, "Password", SAMPLE_PASSWORD);
  await press(page, "Sign in");
  // Filled in after the password was accepted, with a code made at that moment, since it holds
  // only for a short time.
  await fill(
    page,
    "Six-digit authenticator code",
    authenticatorCode(sample.owner.factors[0]!.secret, Date.now()),
  );
  await press(page, "Verify code");
  await press(page, "Open Sample Hauling Company");
  // Callers start from a company that is fully open, not from a page still on its way there.
  await page.getByText("Owner access", { exact: true }).waitFor();
  return app;
}

test("an owner signs in with the authenticator, opens the company, and signs out", async () => {
  const { page, consoleMessages } = await openCompany();
  await press(page, "Sign out");
  await page.getByLabel("Email address", { exact: true }).waitFor();
  // Zero means that signing out left nothing for `endAll` to end. This holds because no earlier
  // test has left the owner signed in; a journey that ends without signing out, placed before this
  // one, could change the count.
  expect(backend.accounts.endAll(sample.owner)).toBe(0);
  expect(consoleMessages).toEqual([]);
});

test("a mistyped code is entered anew, and only one whose answer was lost asks for a check", async () => {
  const { page, consoleMessages } = await openConnected(backend, "/account");
  const enterCode = async (code: string) => {
    await fill(page, "Six-digit authenticator code", code);
    await press(page, "Verify code");
  };
  // A function and not a value, because time passes between the two entries and the code may have
  // changed by then.
  const codeNow = () => authenticatorCode(sample.owner.factors[0]!.secret, Date.now());
  await fill(page, "Email address", SAMPLE_CONTACTS.owner);
  await fill(page, "Password", SAMPLE_PASSWORD);
  await press(page, "Sign in");
  await enterCode("000000");
  await expectInView(
    page.getByText("That code was not accepted. Check the authenticator and try the new code."),
  );
  // Set after the mistyped code, so that it hits the request with the right one.
  backend.failNext("lost-reply", "/verify");
  await enterCode(codeNow());
  await page.getByText("Your last account request got no answer").waitFor();
  await press(page, "Check session");
  // The check leads back to the code field, so a code is entered once more before the company can
  // be opened.
  await enterCode(codeNow());
  await press(page, "Open Sample Hauling Company");
  await page.getByText("Owner access", { exact: true }).waitFor();
  // One message for each failure, in the order of the journey: the refused code was answered with
  // 422, and the request that lost its reply counts as failed in the browser.
  expect(consoleMessages).toEqual([
    expect.stringContaining("422 (Unprocessable Entity)"),
    expect.stringContaining("net::ERR_FAILED"),
  ]);
});

test("an owner brings people in, hands each a code, and helps them back in", async () => {
  const { page, consoleMessages } = await openCompany();
  await press(page, "Manage team and Drivers");
  await fill(page, "Driver name", "Lito Ramos");
  // Typed the local way; the page then names the same number +639181234567, with +63 in place of
  // the leading 0.
  await fill(page, "Driver mobile number", "0918 123 4567");
  await press(page, "Add Driver");
  const code = page.getByLabel(/^Setup code/);
  await expectInView(code);
  const first = await code.textContent();
  await press(page, "Replace setup for +639181234567");
  // The new code arrives some time after the press, so the text is read again until it differs
  // from the first. The locator looks the element up anew at each reading.
  await expect.poll(() => code.textContent()).not.toBe(first);

  await fill(page, "Office member name", "Ana Cruz");
  await fill(page, "Office member email", "ana@hauling.example");
  await press(page, "Add Office member");
  await page.getByText("Setup code for ana@hauling.example").waitFor();
  await press(page, "Revoke setup for ana@hauling.example");
  await page.getByText("Revoked", { exact: true }).waitFor();
  // After the revocation no setup code may be left on the page, neither this one nor the driver's
  // from before.
  expect(await code.count()).toBe(0);

  await page.getByRole("button", { name: /^Rename Office account/ }).click();
  await page.getByLabel(/^New name for Office account/).fill("Lea Santos");
  await press(page, "Save name");
  await press(page, "Reset authenticator for Lea Santos");
  await press(page, "Reset authenticator now");
  await expectInView(page.getByText(/^Authenticator reset for Lea Santos\./).last());
  // The office account has no factor from here on, so a later test in this file cannot make a code
  // for it.
  expect(sample.office.factors).toEqual([]);
  await press(page, "Back to your account");
  await page.getByText("Owner access", { exact: true }).waitFor();
  expect(consoleMessages).toEqual([]);
});

test("an owner keeps the company's records: one is refused and corrected, one loses its answer", async () => {
  const { page, consoleMessages } = await openCompany();
  const name = "Name (required)";
  await press(page, "Open company records");
  await press(page, "New customer");
  await fill(page, name, "Santos Builders");
  await press(page, "Save customer");
  await press(page, "Back to company records");

  await press(page, "Add delivery site for Santos Builders");
  await fill(page, name, "Taguig tower");
  // Only the answer for the site is to be lost; the customer was saved before this was set.
  backend.failNext("lost-reply", "/catalogue");
  await press(page, "Save site");
  await expectInView(page.getByRole("button", { name: "Check previous save" }));
  // The site is not entered again. The check alone must find out what became of the save.
  await press(page, "Check previous save");
  await press(page, "Back to company records");
  await page.getByRole("heading", { name: "Taguig tower" }).waitFor();

  await press(page, "Customers");
  await press(page, "Edit Santos Builders");
  const archived = page.getByRole("checkbox", { name: "Archived · keep its history" });
  await archived.click();
  await press(page, "Save customer");
  await expectInView(page.getByText("Record changed. Check the latest record before editing again."));
  // Takes the refused change back, as a second click clears the checkbox, so that the next save
  // carries only the new name.
  await archived.click();
  await fill(page, name, "Santos & Sons");
  await press(page, "Save customer");
  await press(page, "Back to company records");
  await page.getByRole("heading", { name: "Santos & Sons" }).waitFor();
  const records = Array.from(sample.company.catalogue.values(), ({ label, version }) => [label, version]);
  // The versions count the saves that took effect: the customer was made as 1 and renamed as 2,
  // with nothing added by the refused archiving, and the site stayed at 1 although its answer was
  // lost. The whole catalogue is compared, so a record left by another test would break this.
  expect(records).toEqual([
    ["Santos & Sons", 2],
    ["Taguig tower", 1],
  ]);
  // The browser itself tells of both requests that this journey lets fail.
  expect(consoleMessages).toEqual([
    expect.stringContaining("net::ERR_FAILED"),
    expect.stringContaining("409 (Conflict)"),
  ]);
});

/** Waits until the element is within the part of the page that the user sees. */
async function expectInView(element: Locator) {
  await element.waitFor();
  // Scrolling may still be under way once the element exists, so its place is measured until it
  // fits. In a window 800 pixels high, a lower edge at 790 passes and one at 810 is measured
  // again.
  await expect
    .poll(() => element.evaluate((shown) => shown.getBoundingClientRect().bottom < window.innerHeight))
    .toBe(true);
}

test("a driver makes an account with the code from the owner, and finds the company", async () => {
  // The setup is opened directly on the company, without an owner's page; the code it returns is
  // what the driver would be handed.
  const { code } = openSetup(sample.company, "+639171234567", "Ben Reyes", Date.now());
  const { page, consoleMessages } = await openConnected(backend, "/account");
  await page.getByRole("radio", { name: "Driver" }).click();
  await press(page, "I have a setup code");
  // The same number as in the setup, written the local way. The account is found only if both
  // forms are taken as one.
  await fill(page, "Mobile number", "0917 123 4567");
  await fill(page, "Setup code", code);
  await fill(page, "New password", "long password");
  await fill(page, "Confirm new password", "long password");
  await press(page, "Set up account");
  await page.getByText("Account ready. Sign in with your phone number and password.").waitFor();
  await fill(page, "Password", "long password");
  await press(page, "Sign in");
  await press(page, "Open Sample Hauling Company");
  await page.getByText("Driver access", { exact: true }).waitFor();
  expect(consoleMessages).toEqual([]);
});

test("a driver who comes back opens the kept sign-in with the device's lock alone", async () => {
  const { page, consoleMessages } = await openConnected(backend, "/account");
  await page.getByRole("radio", { name: "Driver" }).click();
  await fill(page, "Phone number or email", SAMPLE_CONTACTS.driver);
  await fill(page, "Password", SAMPLE_PASSWORD);
  await press(page, "Sign in");
  await press(page, "Open Sample Hauling Company");
  await page.getByText("Driver access", { exact: true }).waitFor();

  await page.reload();
  // Buttons are looked up within the dialog, because the page behind it has an "Unlock" of its
  // own.
  const lock = page.getByRole("alertdialog", { name: "Unlock Pantrova" });
  // Cancelling must leave a way on: the page's own button brings the dialog up a second time. No
  // password is entered after the reload.
  await lock.getByRole("button", { name: "Cancel" }).click();
  await press(page, "Unlock");
  await lock.getByRole("button", { name: "Unlock" }).click();
  await page.getByRole("button", { name: "Open Sample Hauling Company" }).waitFor();
  expect(consoleMessages).toEqual([]);
});
