import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openApp, press } from "../test-support/browser/browser";

const finish = (page: Page) => press(page, "Finish checking and refresh trips");

test("a company trip is drafted, assigned, and cancelled once although the answer was lost", async () => {
  const { page, consoleMessages } = await openApp("/trip-controls-preview");
  await press(page, "New company trip draft");
  for (const name of [
    "Customer: Choose customer",
    "Sample North Builder",
    "Delivery site: Choose site",
    "Sample North Site",
    "Truck: Choose truck",
    "Sample Truck 01 (owned)",
    "Material 1: Choose material",
    "Sample sand (m3)",
  ])
    await press(page, name);
  await page.getByLabel("Quantity 1").fill("2.5");
  await press(page, "Save company trip draft");
  await finish(page);

  await press(page, "Choose driver for Sample North Builder at Sample North Site");
  await page.getByRole("radio", { name: "Sample Driver 02" }).click();
  await press(page, "Confirm driver assignment");
  await finish(page);
  await page.getByText("Named driver assigned").waitFor();

  await press(page, "Test lost reply on next sample save");
  await press(page, "Cancel trip for Sample North Builder at Sample North Site");
  await page.getByLabel("Reason for cancellation").fill("The site is flooded");
  await press(page, "Confirm trip cancellation");
  await page.getByText("Save result is uncertain. Check the saved result before another action.").waitFor();
  await page.reload();
  await press(page, "Check previous trip save");
  await finish(page);
  await page.getByText("cancelled · Revision 3").waitFor();
  await page.getByText("Cancellation: The site is flooded").waitFor();
  expect(consoleMessages).toEqual([]);
});
