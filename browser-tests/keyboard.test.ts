import { expect, test } from "vitest";
import { postgresPrograms } from "../backend/postgres-server";
import { SAMPLE_CONTACTS, SAMPLE_PASSWORD } from "../backend/sample-company";
import { manilaDate } from "../src/basics/dates";
import { openConnected, showsNextStep } from "../test-support/browser/browser";
import { createKeyboard } from "../test-support/browser/keyboard";
import { enterOffice, openCompany } from "./hosted-office";

test.skipIf(!postgresPrograms())(
  "with the keyboard alone a driver signs in and reports a delivery",
  async () => {
    const company = await openCompany();
    const { backend, companyId } = company;
    await company.planFirstTrip();
    const office = await company.phoneOf(company.office);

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

test.skipIf(!postgresPrograms())(
  "with the keyboard alone an owner records what a customer has paid",
  async () => {
    const company = await openCompany();
    await company.planFirstTrip();
    const { page, consoleMessages } = await openConnected(company.backend);
    await enterOffice(page, company, "owner");

    const { press, fill } = createKeyboard(page);
    const focus = () => page.evaluate(() => document.activeElement?.textContent);
    await press("Money", "tab");
    await press("Customer billing");
    await press("Customer account · Santos Builders");
    await press("Record verified office receipt");
    await fill("Received amount (PHP)", "1250.50");
    await fill("Received date (YYYY-MM-DD)", manilaDate(Date.now()));
    await press("Payment method: Choose payment method");
    await press("Cash received");
    // The list gives the focus back to its field.
    expect(await focus()).toContain("Cash received");
    await fill("Company receipt reference", "OR 1024");
    await fill("Payment verification note", "Counted");
    await press("I checked the customer, amount and payment evidence", "checkbox");
    await press("Review customer receipt");
    await page.getByRole("heading", { name: /^Balance changes/ }).waitFor();
    expect(await focus()).toBe("Record customer receipt");
    await press("Confirm billing action");
    await page.getByText(/^Confirmed original: /).waitFor();
    await press("Back to customer billing");
    await page.getByText("₱1,250.50").first().waitFor();
    expect(consoleMessages).toEqual([]);
  },
);
