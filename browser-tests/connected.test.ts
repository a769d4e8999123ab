import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { authenticatorCode } from "../backend/authenticator";
import { startBackend, type Backend } from "../backend/backend";
import { openSetup } from "../backend/companies";
import { addSampleCompany, SAMPLE_CONTACTS, SAMPLE_PASSWORD } from "../backend/sample-company";
import session from "../backend/session.json";
import { newContext, openApp, press } from "../test-support/browser";

let backend: Backend;
let sample: Awaited<ReturnType<typeof addSampleCompany>>;
beforeAll(async () => {
  backend = await startBackend();
  sample = await addSampleCompany(backend);
});
afterAll(() => backend.close());

/** The connected build as it is released. The browser leads the hosted service's name to this machine. */
async function openConnected(path: string) {
  const context = await newContext();
  await context.route(`${session.apiOrigin}/**`, async (route) => {
    const url = route.request().url().replace(session.apiOrigin, backend.address);
    await route.fetch({ url }).then(
      (response) => route.fulfill({ response }),
      () => route.abort(),
    );
  });
  return openApp(path, context, "dist/connected");
}
const fill = (page: Page, label: string, text: string) => page.getByLabel(label, { exact: true }).fill(text);

test("an owner signs in with the authenticator, opens the company, and signs out", async () => {
  const { page, consoleMessages } = await openConnected("/account");
  await fill(page, "Email address", SAMPLE_CONTACTS.owner);
  await fill(page, "Password", SAMPLE_PASSWORD);
  await press(page, "Sign in");
  await fill(
    page,
    "Six-digit authenticator code",
    authenticatorCode(sample.owner.factors[0]!.secret, Date.now()),
  );
  await press(page, "Verify code");
  await press(page, "Open Sample Hauling Company");
  await page.getByText("Owner access", { exact: true }).waitFor();
  await press(page, "Sign out");
  await page.getByLabel("Email address", { exact: true }).waitFor();
  expect(backend.accounts.endAll(sample.owner)).toBe(0);
  expect(consoleMessages).toEqual([]);
});

test("a driver makes an account with the code from the owner, and finds the company", async () => {
  const { code } = openSetup(sample.company, "+639171234567", "Ben Reyes", Date.now());
  const { page, consoleMessages } = await openConnected("/account");
  await page.getByRole("radio", { name: "Driver" }).click();
  await press(page, "I have a setup code");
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
  const { page, consoleMessages } = await openConnected("/account");
  await page.getByRole("radio", { name: "Driver" }).click();
  await fill(page, "Phone number or email", SAMPLE_CONTACTS.driver);
  await fill(page, "Password", SAMPLE_PASSWORD);
  await press(page, "Sign in");
  await press(page, "Open Sample Hauling Company");
  await page.getByText("Driver access", { exact: true }).waitFor();

  await page.reload();
  const lock = page.getByRole("alertdialog", { name: "Unlock Pantrova" });
  await lock.getByRole("button", { name: "Cancel" }).click();
  await press(page, "Unlock");
  await lock.getByRole("button", { name: "Unlock" }).click();
  await page.getByRole("button", { name: "Open Sample Hauling Company" }).waitFor();
  expect(consoleMessages).toEqual([]);
});
