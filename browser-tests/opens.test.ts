/*
 * Opens the start page, waits for one of its texts, then expects an empty console.
 */
import { expect, test } from "vitest";
import { openApp } from "../test-support/browser";

test("the app opens without a word in the console", async () => {
  const { page, consoleMessages } = await openApp("/");
  await page.getByText("Local samples only · Upload unavailable").waitFor();
  expect(consoleMessages).toEqual([]);
});
