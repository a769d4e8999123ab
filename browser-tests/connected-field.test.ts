import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { authenticatorCode } from "../backend/authenticator";
import { openHostedDatabase } from "../backend/postgres";
import { postgresPrograms, startPostgres } from "../backend/postgres-server";
import { SAMPLE_CONTACTS, SAMPLE_PASSWORD } from "../backend/sample-company";
import { firstPlans, openHostedCompany } from "../postgres-tests/hosted-company";
import { openConnected, press } from "../test-support/browser";

async function signIn(page: Page, name: string, contact: string) {
  await page.getByLabel(name, { exact: true }).fill(contact);
  await page.getByLabel("Password", { exact: true }).fill(SAMPLE_PASSWORD);
  await press(page, "Sign in");
}

test.skipIf(!postgresPrograms())(
  "a driver's photo travels through the company's server, and the owner approves the delivery",
  async () => {
    const postgres = await startPostgres();
    onTestFinished(postgres.stop);
    const company = await openHostedCompany({
      database: await openHostedDatabase(postgres.folder, "postgres"),
      now: Date.now,
    });
    const { dispatch } = await company.phoneOf(company.office);
    for (const plan of firstPlans(company)) await dispatch.send(plan, "post");

    const driver = await openConnected(company.backend);
    await driver.page.getByRole("radio", { name: "Driver" }).click();
    await signIn(driver.page, "Phone number or email", SAMPLE_CONTACTS.driver);
    await press(driver.page, "Skip");
    await driver.page.getByRole("button", { name: /^Report delivery/ }).click();
    await driver.page.getByLabel("Receiver name").fill("J. Santos");
    const chooser = driver.page.waitForEvent("filechooser");
    await press(driver.page, "Choose photo");
    await (await chooser).setFiles("assets/samples/delivery-receipt.jpg");
    // Another program was in front.
    await press(driver.page, "Unlock");
    await press(driver.page, "Send report");
    await press(driver.page, "Save and send");
    await driver.page.getByRole("tab", { name: "Report" }).click();
    await driver.page.getByText("Uploaded · Needs review").waitFor();

    const owner = await openConnected(company.backend);
    await signIn(owner.page, "Email address", SAMPLE_CONTACTS.owner);
    const code = authenticatorCode(company.owner.factors[0]!.secret, Date.now());
    await owner.page.getByLabel("Six-digit authenticator code", { exact: true }).fill(code);
    await press(owner.page, "Verify code");
    await press(owner.page, "Skip");
    await press(owner.page, "1 delivery to review. Open");
    await owner.page.getByRole("button", { name: /^Review delivery/ }).click();
    await press(owner.page, "Open delivery proof 1");
    await owner.page.getByText("Photo opened · File integrity checked").waitFor();
    await press(owner.page, "Close photo");
    await press(owner.page, "Approve delivery");
    await press(owner.page, "Confirm approval");
    await owner.page.getByText(/^Office delivery review confirmed/).waitFor();
    expect([driver.consoleMessages, owner.consoleMessages]).toEqual([[], []]);
  },
);
