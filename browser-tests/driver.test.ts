import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openApp } from "../test-support/browser";

const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();

test("a driver reports a delivery with its photo, and the company has it", async () => {
  const { page, consoleMessages } = await openApp("/field-workspace-preview");
  await press(page, "Open local field workspace");
  await press(page, "Sample Driver");
  await press(page, "Use sample code");
  await press(page, "Open Zedur Ozadezu · Sample");
  await press(page, "Open field work");
  await press(page, "Skip");

  await press(page, "Report delivery · FIELD-001");
  const receiver = page.getByLabel("Receiver name");
  await receiver.pressSequentially("J. Stos");
  for (const key of ["ArrowLeft", "ArrowLeft", "ArrowLeft", "a", "n"]) await receiver.press(key);
  expect(await receiver.inputValue()).toBe("J. Santos");

  await press(page, "Attach a made-up proof card");
  await press(page, "Open saved photo 1");
  await page.getByText("Photo opened · File integrity checked").waitFor();
  await press(page, "Close photo");
  await press(page, "Send report");
  await press(page, "Save and send");
  await page.getByRole("tab", { name: "Report" }).click();
  await page.getByText("Uploaded · Needs review").waitFor();
  expect(consoleMessages).toEqual([]);
});
