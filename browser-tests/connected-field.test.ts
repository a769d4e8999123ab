/*
 * Takes one delivery from a new driver's account to the office's approval and back to the driver,
 * with driver and owner on separate connected pages. The journey runs twice: straight against the
 * backend, and through field servers of which one restarts along the way. Setup and trip plans are
 * made outside the pages, and the rest goes through the screens.
 */
import { expect, test } from "vitest";
import { openSetup } from "../backend/companies";
import { postgresPrograms } from "../backend/postgres-server";
import { SAMPLE_PASSWORD } from "../backend/sample-company";
import { startFieldServers } from "../postgres-tests/field-servers";
import { fill, openConnected, openReport, press } from "../test-support/browser/browser";
import { firstPlans } from "../test-support/records/first-plans";
import { enterOffice, openCompany } from "./hosted-office";

test.skipIf(!postgresPrograms()).for(["the backend", "two field servers, one of which is restarted"])(
  "over %s, a new driver reports a delivery with its photo, the owner approves it, and the driver sees that",
  async (servers) => {
    const company = await openCompany();
    const { backend } = company;
    // The plain backend gets a `restartOne` that does nothing, so that the journey can call it in
    // both runs.
    const host =
      servers === "the backend" ? { ...backend, restartOne() {} } : await startFieldServers(company);
    const phoneNumber = "+639171234567";
    const { code } = openSetup(company.company, phoneNumber, "Ben Reyes", Date.now());
    // The setup was opened on the company object itself, so it is saved before the driver's page
    // uses the code.
    await backend.save();

    const driver = await openConnected(host);
    await driver.page.getByRole("radio", { name: "Driver" }).click();
    await press(driver.page, "I have a setup code");
    await fill(driver.page, "Mobile number", phoneNumber);
    await fill(driver.page, "Setup code", code);
    await fill(driver.page, "New password", SAMPLE_PASSWORD);
    await fill(driver.page, "Confirm new password", SAMPLE_PASSWORD);
    await press(driver.page, "Set up account");
    await driver.page.getByText("Account ready. Sign in with your phone number and password.").waitFor();

    const { dispatch } = await company.phoneOf(company.office);
    // The account exists only once the driver has finished the setup on the page, so the lookup
    // must come after "Account ready". It takes the place of the driver that `company` may bring
    // along.
    const plans = firstPlans({ ...company, driver: backend.accounts.byContact(phoneNumber)! });
    for (const plan of plans) await dispatch.send(plan, "post");

    await fill(driver.page, "Password", SAMPLE_PASSWORD);
    await press(driver.page, "Sign in");
    await press(driver.page, "Skip");
    await driver.page.getByRole("button", { name: /^Report delivery/ }).click();
    await driver.page.getByLabel("Receiver name").fill("J. Santos");
    // The wait starts before the press, as the event could otherwise pass unnoticed. It is awaited
    // only afterwards, since nothing opens the chooser until then.
    const chooser = driver.page.waitForEvent("filechooser");
    await press(driver.page, "Choose photo");
    await (await chooser).setFiles("assets/samples/delivery-receipt.jpg");
    // Another program was in front.
    await press(driver.page, "Unlock");
    await press(driver.page, "Send report");
    await press(driver.page, "Save and send");
    // The restart falls between saving the report and seeing it uploaded, so the upload has to get
    // through in spite of it.
    host.restartOne();
    await driver.page.getByRole("tab", { name: "Report" }).click();
    await driver.page.getByText("Uploaded · Needs review").waitFor();

    const owner = await openConnected(host);
    await enterOffice(owner.page, company, "owner");
    await openReport(owner.page, "1 delivery to review", /^Review delivery/);
    await press(owner.page, "Open delivery proof 1");
    await owner.page.getByText("Photo opened · File integrity checked").waitFor();
    await press(owner.page, "Close photo");
    await press(owner.page, "Approve delivery");
    await press(owner.page, "Confirm approval");
    await owner.page.getByText(/^Office delivery review confirmed/).waitFor();

    await driver.page.getByRole("tab", { name: "My trips" }).click();
    // The approval was made on the owner's page, and the driver's page asks for it with this sync.
    await press(driver.page, "Sync saved reports and review results");
    await driver.page.getByRole("tab", { name: "Report" }).click();
    await driver.page.getByText("Uploaded · Office approved").waitFor();
    expect([driver.consoleMessages, owner.consoleMessages]).toEqual([[], []]);
  },
);
