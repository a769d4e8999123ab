import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { fillIn, openApp, press } from "../test-support/browser/browser";
import { CHARGES, OPENING, RECEIPT } from "./sample-forms";

const PAUSES_MS = [50, 250];
/** Where on the screen the tapped button stands. The second tap may hit whatever the next page shows there. */
const PLACES = ["start", "center", "end"] as const;

test.for([
  { ...OPENING, back: "Back to opening entry" },
  { ...CHARGES, back: "Back to charges" },
  { ...RECEIPT, back: "Back to receipt" },
])("a double tap confirms and loses nothing: $screen", async ({ back, save: [review, confirm], ...form }) => {
  const { page, consoleMessages } = await openApp("/money");
  await press(page, form.screen);
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  await fillIn(page, form);
  await page.getByRole("checkbox").click();
  const entries = () =>
    Promise.all(Object.keys(form.fill).map((label) => page.getByLabel(label, { exact: true }).inputValue()));

  for (const pauseMs of PAUSES_MS)
    for (const place of PLACES) {
      await tapTwice(page, button(review), place, pauseMs);
      await tapTwice(page, button(back), place, pauseMs);
      expect(await entries()).toEqual(Object.values(form.fill));
    }
  expect(await page.getByText(form.saved).count()).toBe(0);

  await tapTwice(page, button(review), "center", 130);
  await tapTwice(page, button(confirm), "center", 130);
  await page.getByText(form.saved).waitFor();
  expect(consoleMessages).toEqual([]);
});

/** Two taps at one place of the screen, as fast as a thumb that is used to them. */
async function tapTwice(page: Page, button: Locator, place: ScrollLogicalPosition, pauseMs: number) {
  // Waits until the button takes presses, as a person does who has read what stands there.
  await button.click({ trial: true });
  await button.evaluate((element, block) => element.scrollIntoView({ block }), place);
  const box = (await button.boundingBox())!;
  const tap = () => page.mouse.click(box.x + box.width / 2, box.y + box.height / 2);
  await tap();
  await page.waitForTimeout(pauseMs);
  await tap();
}
