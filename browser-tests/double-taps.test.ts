import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { manilaDate } from "../src/basics/dates";
import { fillIn, openApp, type FormEntries } from "../test-support/browser/browser";

/** So many taps take a busy machine more than the usual time. */
const LONG_MS = 120_000;
const PAUSES_MS = [50, 250];
/** Where on the screen the tapped button stands, which decides what comes below the second tap. */
const PLACES = ["start", "center", "end"] as const;

interface MoneyForm extends FormEntries {
  route: string;
  review: string;
  /** The way back from the confirmation. */
  back: string;
  confirm: string;
  saved: RegExp;
}

const today = manilaDate(Date.now());
const OPENING: MoneyForm = {
  route: "/opening-balances-preview",
  pick: { "Opening subject: Choose customer or driver": "Practice Hardware" },
  fill: {
    "Cutover date (YYYY-MM-DD)": today,
    "Opening debt (PHP)": "999.99",
    "Historical cash deposit (PHP)": "100.01",
    "Noncash credit (PHP)": "50.05",
    "Opening reference": "Ledger 12",
    "Opening evidence note": "Agreed with the customer",
  },
  review: "Review opening balances",
  back: "Back to opening entry",
  confirm: "Approve opening snapshot",
  saved: /^Opening balances approved locally/,
};
const CHARGES: MoneyForm = {
  route: "/trip-charges-preview",
  pick: { "Hauling treatment: Choose hauling treatment": "Included in material rates" },
  fill: { "Material rate 1 in pesos": "850.55", "Charge review note": "As agreed" },
  review: "Review trip charges",
  back: "Back to charges",
  confirm: "Confirm trip charges",
  saved: /^Trip charges saved locally/,
};
const RECEIPT: MoneyForm = {
  route: "/customer-receipts-preview",
  pick: { "Payment method: Choose payment method": "Cash received" },
  fill: {
    "Received amount (PHP)": "4000.25",
    "Received date (YYYY-MM-DD)": today,
    "Company receipt reference": "OR 17",
    "Payment verification note": "Counted at the office",
  },
  review: "Review customer receipt",
  back: "Back to receipt",
  confirm: "Confirm customer receipt",
  saved: /^Customer receipt saved locally/,
};

test.for([OPENING, CHARGES, RECEIPT])(
  "a double tap confirms and loses nothing: $review",
  { timeout: LONG_MS },
  async (form) => {
    const { page, consoleMessages } = await openApp(form.route);
    const button = (name: string) => page.getByRole("button", { name, exact: true });
    await fillIn(page, form);
    await page.getByRole("checkbox").click();
    const entries = () =>
      Promise.all(
        Object.keys(form.fill).map((label) => page.getByLabel(label, { exact: true }).inputValue()),
      );

    for (const pauseMs of PAUSES_MS)
      for (const place of PLACES) {
        await tapTwice(page, button(form.review), place, pauseMs);
        await tapTwice(page, button(form.back), place, pauseMs);
        expect(await entries()).toEqual(Object.values(form.fill));
      }
    expect(await page.getByText(form.saved).count()).toBe(0);

    await tapTwice(page, button(form.review), "center", 130);
    await tapTwice(page, button(form.confirm), "center", 130);
    await page.getByText(form.saved).waitFor();
    expect(consoleMessages).toEqual([]);
  },
);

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
