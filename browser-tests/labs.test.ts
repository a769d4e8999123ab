import { expect, test } from "vitest";
import { openApp, press } from "../test-support/browser/browser";

test("a sample trip whose save lost its reply is settled after a new start, then given to a driver", async () => {
  const { page, context, consoleMessages } = await openApp("/trip-dispatch");
  await press(page, "Customer: Sample North Builder");
  await press(page, "Delivery site: Sample North Site");
  await press(page, "Truck: Sample Truck 01");
  await press(page, "Material 1: Sample sand (m3)");
  await page.getByLabel("Quantity 1").fill("2.5");
  await page.getByRole("checkbox", { name: /^Test recovery/ }).click();
  await press(page, "Save sample trip");
  await page.getByText(/^Save result is uncertain/).waitFor();
  await page.close();

  const next = await openApp("/trips", context);
  await press(next.page, "Draft 1");
  await next.page.getByRole("button", { name: /^Sample North Builder, Draft/ }).click();
  const chooseDriver = next.page.getByRole("button", { name: "Choose driver" });
  expect(await chooseDriver.isDisabled()).toBe(true);
  await press(next.page, "Open dispatch & recovery");
  await press(next.page, "Check saved result");
  await next.page.getByText("Saved result confirmed without repeating the save.").waitFor();
  await press(next.page, "Continue to next action");
  await next.page.getByText("Saved sample trips (1)").waitFor();
  await next.page.goBack();

  await chooseDriver.click();
  await next.page.getByRole("radio", { name: "Sample Driver 01" }).click();
  await press(next.page, "Confirm driver assignment");
  await press(next.page, "Finish checking and refresh trips");
  await next.page.getByText("assigned · Revision 2").waitFor();
  expect([...consoleMessages, ...next.consoleMessages]).toEqual([]);
});

test("a practised delivery report is found again with its photo", async () => {
  const { page, consoleMessages } = await openApp("/field-deliveries");
  await press(page, "Report delivery LAB-001");
  await page.getByLabel("Delivered quantity (m³)").fill("2.5");
  await page.getByLabel("Sample receiver’s name").fill("J. Santos");
  await press(page, "Save on this phone");
  // The refusal stands beside the quantity, far above the button: the page must scroll up to it.
  const refusal = page.getByText("Take a sample delivery photo before saving.");
  await expect.poll(async () => (await refusal.boundingBox())?.y).toBeGreaterThan(0);
  expect((await refusal.boundingBox())!.y).toBeLessThan(page.viewportSize()!.height);
  const chooser = page.waitForEvent("filechooser");
  await press(page, "Take sample photo");
  await (await chooser).setFiles("assets/samples/delivery-receipt.jpg");
  await page.getByLabel("Sample delivery photo preview").waitFor();
  await press(page, "Save on this phone");
  await press(page, "View saved report");

  await page.reload();
  await page.getByText("1 report saved locally").waitFor();
  await page.getByText("J. Santos").waitFor();
  const photo = page.getByLabel("Saved sample photo for LAB-001").locator("img");
  await expect.poll(() => photo.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);
  expect(consoleMessages).toEqual([]);
});
