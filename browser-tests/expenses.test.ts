import { expect, test } from "vitest";
import { openApp, press } from "../test-support/browser";
import { pngFile } from "../test-support/pictures";

test("a driver's fuel is approved with its photo, split among trips, and one line of it taken back", async () => {
  const { page, consoleMessages } = await openApp("/expenses-preview");
  const pick = async (field: string, option: string) => {
    await press(page, field);
    await press(page, option);
  };
  const fill = (label: string, text: string) => page.getByLabel(label, { exact: true }).fill(text);
  const openRoute = (path: string) => page.goto(new URL(path, page.url()).href);

  await pick("Sample trip: Choose assigned trip", "LAB-001 · Sample Builders");
  await pick("Category: Choose expense category", "Fuel");
  await pick("Payment source: Choose payment source", "Company funds");
  await fill("Expense amount in pesos", "1000");
  await fill("Expense description", "Diesel");
  const chooser = page.waitForEvent("filechooser");
  await press(page, "Choose sample photo");
  const receipt = { name: "receipt.png", mimeType: "image/png", buffer: pngFile(4, 4) };
  await (await chooser).setFiles(receipt);
  await page.getByRole("heading", { name: "Photo 1" }).waitFor();
  await press(page, "Submit sample expense");
  await page.getByText("Expense saved locally · Pending sample office review.").waitFor();

  await page.getByRole("radio", { name: "Office review" }).click();
  await page.getByRole("button", { name: /^Review expense / }).click();
  await press(page, "Open supporting photo 1");
  await page.getByText("Photo opened · File integrity checked").waitFor();
  await press(page, "Close photo");
  await fill("Expense review note", "Receipt checked");
  await press(page, "Approve sample");
  await press(page, "Confirm approval");
  await page.getByText(/^Sample decision saved: approved/).waitFor();

  await openRoute("/fuel-preview");
  await pick("Approved fuel source: Choose saved expense", "LAB-001 · ₱1,000.00 · Diesel");
  await pick("Allocation trip 1: Choose trip", "LAB-001 · Sample Builders");
  await fill("Fuel amount 1 in pesos", "600");
  await press(page, "Add another trip");
  await pick("Allocation trip 2: Choose trip", "LAB-002 · Example Construction");
  await fill("Fuel amount 2 in pesos", "300");
  await fill("Fuel allocation note", "Shared tank");
  await press(page, "Review fuel allocation");
  await press(page, "Confirm fuel allocation");
  await page.getByText(/^Fuel allocation saved locally/).waitFor();

  await openRoute("/fuel-corrections-preview");
  await pick("Correction fuel source: Choose allocated expense", "LAB-001 · ₱1,000.00 · Diesel");
  await pick("Original allocation: Choose active allocation", "LAB-002 · ₱300.00");
  await fill("Fuel correction reason", "Wrong trip");
  await press(page, "Review fuel correction");
  await press(page, "Confirm fuel reversal");
  await page.getByText("Reversed · Original kept in history").waitFor();

  await openRoute("/expenses-preview");
  await page.getByRole("radio", { name: "Office review" }).click();
  await press(page, "Show trip expense totals");
  await page.getByRole("img", { name: "Approved costs recorded: ₱600.00, 1 claim" }).waitFor();
  expect(consoleMessages).toEqual([]);
});
