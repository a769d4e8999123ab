/*
 * Follows one customer's account through the billing screens: opening debt, trip charges, a
 * correction, a receipt, its use, a refund, and a write-off that is taken back. Each step goes
 * through `bill`, which is told what to start, pick, fill in and review. The steps build on each
 * other, so their order and amounts matter, and the balance at the end is checked on three
 * screens.
 */
import { expect, test } from "vitest";
import { manilaDate } from "../src/basics/dates";
import { manilaDay } from "../src/ui/kit/manila-time";
import { bill, openDelivered, press } from "../test-support/browser/browser";

test("the owner bills a customer from the first debt to the last centavo", async () => {
  const { page, consoleMessages } = await openDelivered();
  await page.getByRole("tab", { name: "Money" }).click();
  await page.getByText("1 delivered trip not billed yet.").waitFor();
  await press(page, "Customer billing");
  await press(page, "Customer account · Sample Builders");
  // One date is taken for the whole journey and used in both the forms and the labels looked for.
  const date = manilaDate(Date.now());
  await bill(page, {
    start: "Review original opening balances",
    fill: {
      "Cutover date (YYYY-MM-DD)": date,
      "Opening debt (PHP)": "1000.10",
      "Historical cash deposit (PHP)": "0",
      "Noncash credit (PHP)": "0",
      "Opening reference": "Ledger 12",
      "Opening evidence note": "Agreed with the customer",
    },
    review: "Review opening balances",
  });
  await press(page, "Back to customer billing");

  // The charge and its correction share these entries. `fill` is spread again in each, because a
  // new `fill` would otherwise replace the shared one and lose the material rate.
  const charges = {
    pick: { "Hauling treatment: Choose hauling treatment": "Separate hauling fee" },
    fill: { "Material rate 1 in pesos": "1250.55", "Hauling fee in pesos": "300" },
  };
  await bill(page, {
    start: "Record charges · Trip FIELD-001",
    ...charges,
    fill: { ...charges.fill, "Charge review note": "As agreed" },
    review: "Review trip charges",
  });
  // The trip first comes to 4 × 1,250.55 + 300 = 5,302.20. With the fee corrected to 250.25 it is
  // 5,252.45, the amount due that the payment step below looks for.
  await bill(page, {
    start: "Correct charges · Trip FIELD-001",
    ...charges,
    fill: { ...charges.fill, "Hauling fee in pesos": "250.25", "Correction reason": "Mistyped" },
    review: "Review charge correction",
  });

  await press(page, "Customer account · Sample Builders");
  const paidIn = { "Payment method: Choose payment method": "Cash received" };
  await bill(page, {
    start: "Record verified office receipt",
    pick: paidIn,
    fill: {
      "Received amount (PHP)": "5000",
      "Received date (YYYY-MM-DD)": date,
      "Company receipt reference": "OR 1024",
      "Payment verification note": "Counted",
    },
    review: "Review customer receipt",
  });
  // Recording money and applying it are separate steps, so the whole ₱5,000.00 is still available.
  // Using 4,000.05 of it leaves 1,252.40 due on the trip and 999.95 unused.
  await bill(page, {
    start: "Apply existing receipt",
    pick: {
      "Payment receipt: Choose receipt": "OR 1024 · Available ₱5,000.00",
      "Trip charge: Choose customer charge": `FIELD-001 · ${manilaDay(date)} · Sample unloading site · 4 m3 Gravel · Due ₱5,252.45`,
    },
    fill: { "Total applied to this charge (PHP)": "4000.05", "Application note": "As told" },
    review: "Review payment application",
  });
  // The refund is exactly that unused rest, 5,000.00 − 4,000.05 = 999.95, so the trip's payment
  // stays untouched.
  await bill(page, {
    start: "Record refund · OR 1024",
    pick: { "Refund method: Choose payment method": "Cash" },
    fill: {
      "Total refunded to date (PHP)": "999.95",
      "Refund date (YYYY-MM-DD)": date,
      "Refund reference": "RF 7",
      "Refund verification reason": "Paid too much",
    },
    review: "Review refund",
  });
  // The write-off covers the full opening debt, which brings its balance to zero.
  await bill(page, {
    start: "Review write-off · Opening balance",
    fill: {
      "Total active write-off (PHP)": "1000.10",
      "Adjustment reference": "WO 1",
      "Adjustment reason": "Too old",
    },
    review: "Review adjustment",
  });
  await page.getByRole("heading", { name: "Opening balance · Due ₱0.00" }).waitFor();
  // Taking the write-off back makes the 1,000.10 due again, which the final total depends on.
  await bill(page, {
    start: "Reverse write-off · WO 1 · ₱1,000.10",
    fill: { "Adjustment reference": "WO 2", "Adjustment reason": "The customer pays after all" },
    review: "Review adjustment",
  });

  // 4 × 1,250.55 + 250.25, less 4,000.05, and the old debt.
  await page.getByRole("heading", { name: "Trip FIELD-001 · Due ₱1,252.40" }).waitFor();
  // The sum of both debts: 1,252.40 for the trip and 1,000.10 from the opening balance.
  await page.getByText("₱2,252.50", { exact: true }).waitFor();
  await press(page, "Customer statement and history");
  // The statement may show this amount more than once, and a locator that matches several elements
  // can't be waited for without picking one.
  await page.getByText("₱2,252.50", { exact: true }).first().waitFor();
  await press(page, "Back to customer billing");
  await press(page, "Back to customer billing");
  await press(page, "Back to Money");
  await page.getByText("Total owed").waitFor();
  // The amount must appear twice on the Money screen. Polling gives the second one time to show
  // up.
  await expect.poll(() => page.getByText("₱2,252.50", { exact: true }).count()).toBe(2);
  expect(consoleMessages).toEqual([]);
});
