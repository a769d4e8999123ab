import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { changeToOwner, openMyTrips, openReport, openWorkOf, press } from "../test-support/browser/browser";

/** Has the driver report money, and wait until the company has it. */
async function report(page: Page, kind: "expense" | "collection", fill: Readonly<Record<string, string>>) {
  await press(page, `Report ${kind} · FIELD-001`);
  for (const [label, text] of Object.entries(fill)) await page.getByLabel(label).fill(text);
  if (kind === "expense") {
    await press(page, "Attach a made-up proof card");
    await page.getByRole("button", { name: "Open saved photo 1" }).waitFor();
  }
  await press(page, "Send report");
  await press(page, "Save and send");
  await page.getByText("All reports uploaded").waitFor();
}

/** Enters the approval, up to the question whether it is right. */
async function approve(page: Page, kind: "expense" | "collection") {
  await press(page, `Approve ${kind}`);
  await page.getByLabel(/review note$/).fill("Checked with the driver");
  if (kind === "collection") await page.getByRole("checkbox").click();
  await press(page, `Review ${kind} decision`);
  await press(page, "Confirm financial action");
}

test("what a driver paid and collected is approved once, and both find it in their records", async () => {
  const { page, consoleMessages } = await openMyTrips();
  await report(page, "expense", { "Amount (PHP)": "250.50", "Expense description": "Skyway toll" });
  await report(page, "collection", {
    "Amount (PHP)": "900",
    "Collection note": "Paid at the gate",
    "Collection reference": "CR 7",
  });
  await changeToOwner(page);
  await openReport(page, "2 expenses and collections to decide", "Review expense · FIELD-001");
  await press(page, "Open expense proof 1");
  await page.getByText("Photo opened · File integrity checked").waitFor();
  await press(page, "Close photo");
  await approve(page, "expense");
  await page.getByText(/^Original action confirmed/).waitFor();
  await press(page, "Back to source records");

  // The second decision never reaches the company's server.
  await page.getByRole("tab", { name: "Money" }).click();
  await press(page, "Money records");
  await press(page, "Interrupt next financial save before posting");
  await page.getByRole("tab", { name: "Today" }).click();
  await openReport(page, "1 expense or collection to decide", "Review collection · FIELD-001");
  await press(page, "They owed nothing");
  await approve(page, "collection");
  await page.getByText(/^Save outcome needs checking/).waitFor();
  await page.getByRole("tab", { name: "Money" }).click();
  await press(page, "Check an unconfirmed money save");
  await press(page, "Check local result");
  await press(page, "Review original retry");
  await press(page, "Retry original request");
  await page.getByText("Original request confirmed", { exact: true }).waitFor();
  await press(page, "Back to source record");

  await page.getByText("₱900.00 paid, not yet applied").waitFor();
  await press(page, "Money records");
  await press(page, "Cash statement · Sample Driver");
  await page.getByText("1 matching records · 1 total").waitFor();

  await press(page, "Account and company");
  await press(page, "Sign out");
  await openWorkOf(page, "Sample Driver");
  await page.getByRole("tab", { name: "My cash" }).click();
  // Not the amount of the last report, which stands there at once.
  await page
    .locator("div")
    .filter({ hasText: /^₱900\.00$/ })
    .waitFor();
  await page.getByText("Personal expenses still payable: ₱250.50").waitFor();
  await press(page, "Your financial history");
  await press(page, "Expense history");
  await page.getByText("Status: approved").waitFor();
  await press(page, "Back to financial history");
  await press(page, "Your cash statement");
  await page.getByRole("heading", { name: "Verified cash collection" }).waitFor();
  expect(consoleMessages).toEqual([]);
});
