import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { openMyTrips, press } from "../test-support/browser/browser";

/** Waits until the element can be seen without scrolling. */
const seen = (part: Locator) =>
  expect
    .poll(() =>
      part.evaluate((element) => {
        const { top, bottom } = element.getBoundingClientRect();
        return top >= 0 && bottom <= innerHeight;
      }),
    )
    .toBe(true);

test("a driver's day: a refused entry, a photo that outlasts the app, a lost reply, and money", async () => {
  const { page, consoleMessages } = await openMyTrips();
  const tab = (name: string) => page.getByRole("tab", { name }).click();

  // What the money book would refuse is refused before it is saved, and leaving asks first.
  await press(page, "Report expense · FIELD-001");
  await page.getByLabel("Amount (PHP)").fill("1,250");
  await press(page, "Send report");
  await page.getByText("Use plain nonnegative pesos with at most two decimals").waitFor();
  await press(page, "Back to my trips");
  await press(page, "Keep editing");
  await page.getByLabel("Amount (PHP)").fill("1250.50");
  await page.getByLabel("Expense description").fill("Toll to the site");
  await press(page, "Attach a made-up proof card");
  await page.getByRole("button", { name: "Open saved photo 1" }).waitFor();

  // The app ends in the middle of the report. What was entered by the photo is there again.
  await page.reload();
  const back = ["Open local field workspace", "Open Zedur Ozadezu · Sample", "Open field work"];
  for (const name of back) await press(page, name);
  await seen(page.getByRole("button", { name: "Open saved photo 1" }));
  expect(await page.getByLabel("Amount (PHP)").inputValue()).toBe("1250.50");
  await press(page, "Send report");
  await seen(page.getByText("Toll to the site · ₱1,250.50"));
  await press(page, "Save and send");
  await tab("Report");
  await page
    .getByText("Uploaded · Financial review not checked")
    .or(page.getByText("Money review: needs review"))
    .first()
    .waitFor();

  // The company has the report, but its answer is lost: asked again, it is the same report.
  await tab("My trips");
  await press(page, "Simulate missing reply for next upload or review");
  await press(page, "Report collection · FIELD-001");
  await page.getByLabel("Amount (PHP)").fill("800");
  await page.getByLabel("Collection note").fill("Paid at the site");
  await page.getByLabel("Collection reference").fill("OR 1234");
  await press(page, "Send report");
  await press(page, "Save and send");
  await tab("Report");
  await page.getByText("Upload uncertain · Original result check required").waitFor();
  await tab("My trips");
  await press(page, "Sync saved reports and review results");
  await page.getByText("All reports uploaded").waitFor();
  await tab("Report");
  await page.getByText("Saved reports · 2").waitFor();

  await tab("My cash");
  await page.getByText("Cash in your custody").waitFor();
  expect(consoleMessages).toEqual([]);
});
