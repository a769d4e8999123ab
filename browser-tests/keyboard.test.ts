import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { postgresPrograms } from "../backend/postgres-server";
import { SAMPLE_CONTACTS, SAMPLE_PASSWORD } from "../backend/sample-company";
import { openConnected, showsNextStep } from "../test-support/browser/browser";
import { firstPlans } from "../test-support/records/first-plans";
import { openCompany } from "./hosted-office";

/** More than any of these screens has places to stop at. */
const MOST_STOPS = 20;

test.skipIf(!postgresPrograms())(
  "with the keyboard alone a driver signs in and reports a delivery",
  async () => {
    const company = await openCompany();
    const { backend, companyId } = company;
    const office = await company.phoneOf(company.office);
    for (const plan of firstPlans(company)) await office.dispatch.send(plan, "post");

    const { page, consoleMessages } = await openConnected(backend);
    await goTo(page, "radio", "Driver");
    await page.keyboard.press("Space");
    await goTo(page, "textbox", "Phone number or email");
    await page.keyboard.type(SAMPLE_CONTACTS.driver);
    await goTo(page, "textbox", "Password");
    await page.keyboard.type(SAMPLE_PASSWORD);
    await press(page, "Sign in");
    await press(page, "Skip");
    await page.getByRole("heading", { name: "My trips" }).waitFor();
    expect(await showsNextStep(page)).toBe(true);
    await press(page, /^Report delivery/);
    await goTo(page, "textbox", "Receiver name");
    await page.keyboard.type("J. Santos");
    await press(page, "Send report");
    await press(page, "Save and send");
    await page.getByLabel("Status: Reported").waitFor();
    await page.getByText("All reports uploaded").waitFor();

    const reports = await office.intake.inbox(companyId, office.token);
    expect(reports).toMatchObject([{ claim: { payload: { receiver: "J. Santos" } } }]);
    expect(consoleMessages).toEqual([]);
  },
);

async function press(page: Page, name: string | RegExp) {
  await goTo(page, "button", name);
  await page.keyboard.press("Enter");
}

/** From wherever the focus is, with the Tab key, once the control is there and takes presses. */
async function goTo(page: Page, role: "button" | "radio" | "textbox", name: string | RegExp) {
  const control = page.getByRole(role, { name, exact: true, disabled: false });
  await control.waitFor();
  const hasFocus = () => control.evaluate((element) => element === document.activeElement);
  let stops = 0;
  while (!(await hasFocus())) {
    stops += 1;
    expect(stops, `stops on the way to ${name}`).toBeLessThanOrEqual(MOST_STOPS);
    await page.keyboard.press("Tab");
  }
}
