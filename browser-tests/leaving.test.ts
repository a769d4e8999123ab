import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openApp, press } from "../test-support/browser/browser";

/** Presses the browser's Back. When the app holds it back, no page is loaded, and `goBack` would wait for one. */
const pressBack = (page: Page) => page.goBack({ timeout: 1000 }).catch(() => null);

test("the browser's Back closes an open list, and asks before entries are lost, as a reload does", async () => {
  const { page, consoleMessages } = await openApp("/money");
  const path = () => new URL(page.url()).pathname;
  await press(page, "Customer receipts");
  await press(page, "Payment method: Choose payment method");
  await pressBack(page);
  await page.getByRole("button", { name: "Close choices" }).waitFor({ state: "detached" });
  expect(path()).toBe("/customer-receipts-preview");

  const amount = page.getByLabel("Received amount (PHP)");
  await amount.fill("4000.25");
  await page.getByRole("checkbox").click();
  await pressBack(page);
  await press(page, "Keep editing");
  expect(await amount.inputValue()).toBe("4000.25");
  const question = page.waitForEvent("dialog");
  const reload = page.reload({ timeout: 1000 }).catch(() => null);
  await (await question).dismiss();
  await reload;
  expect(await amount.inputValue()).toBe("4000.25");
  await pressBack(page);
  await press(page, "Leave workspace");
  await page.getByRole("tab", { name: "Money", selected: true }).waitFor();
  expect(path()).toBe("/money");

  // Nothing is asked where nothing is lost.
  await press(page, "Customer receipts");
  await amount.waitFor();
  await page.goBack();
  await page.getByRole("tab", { name: "Money", selected: true }).waitFor();
  expect(consoleMessages).toEqual([]);
});
