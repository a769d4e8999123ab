/*
 * Follows a driver's delivery report from the first typed letter to its upload, with a photo that
 * is opened again before sending.
 */
import { expect, test } from "vitest";
import { openMyTrips, press, showsNextStep } from "../test-support/browser/browser";

test("a driver reports a delivery with its photo, and the company has it", async () => {
  const { page, consoleMessages } = await openMyTrips();
  expect(await showsNextStep(page)).toBe(true);
  await press(page, "Report delivery · FIELD-001");
  const receiver = page.getByLabel("Receiver name");
  await receiver.pressSequentially("J. Stos");
  // Three steps left from the end of "J. Stos" put the cursor before "tos", so "a" and "n" make
  // "J. Santos". A field that moved the cursor to its end after the first letter would spoil the
  // name.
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
