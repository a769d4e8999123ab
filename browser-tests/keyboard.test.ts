import { expect, test } from "vitest";
import { postgresPrograms } from "../backend/postgres-server";
import { SAMPLE_CONTACTS, SAMPLE_PASSWORD } from "../backend/sample-company";
import { openConnected, showsNextStep } from "../test-support/browser/browser";
import { createKeyboard } from "../test-support/browser/keyboard";
import { firstPlans } from "../test-support/records/first-plans";
import { openCompany } from "./hosted-office";

test.skipIf(!postgresPrograms())(
  "with the keyboard alone a driver signs in and reports a delivery",
  async () => {
    const company = await openCompany();
    const { backend, companyId } = company;
    const office = await company.phoneOf(company.office);
    for (const plan of firstPlans(company)) await office.dispatch.send(plan, "post");

    const { page, consoleMessages } = await openConnected(backend);
    const { press, fill } = createKeyboard(page);
    await press("Driver", "radio");
    await fill("Phone number or email", SAMPLE_CONTACTS.driver);
    await fill("Password", SAMPLE_PASSWORD);
    await press("Sign in");
    await press("Skip");
    await page.getByRole("heading", { name: "My trips" }).waitFor();
    expect(await showsNextStep(page)).toBe(true);
    await press(/^Report delivery/);
    await fill("Receiver name", "J. Santos");
    await press("Send report");
    await press("Save and send");
    await page.getByLabel("Status: Reported").waitFor();
    await page.getByText("All reports uploaded").waitFor();

    const reports = await office.intake.inbox(companyId, office.token);
    expect(reports).toMatchObject([{ claim: { payload: { receiver: "J. Santos" } } }]);
    expect(consoleMessages).toEqual([]);
  },
);
