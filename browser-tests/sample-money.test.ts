/*
 * Enters a chain of payments, corrections and driver's cash through the app's own forms, then
 * compares what the reading screens say with sums worked out by hand. Each step starts and ends at
 * the Money tab, and many choose a record by the amount that the steps before have left of it, so
 * their order is fixed. The reading is done twice, with a reload between, to show that the figures
 * come from what was stored.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { manilaDate } from "../src/basics/dates";
import { fillIn, openApp, press } from "../test-support/browser/browser";
import { CHARGES, OPENING, RECEIPT, type SampleForm } from "./sample-forms";

/** The journey leads through every screen of customers' and drivers' money: a busy machine needs more than the usual time for it. */
const LONG_MS = 180_000;

/** Opens a screen from the Money tab, and comes back there. */
async function visit<Result>(page: Page, screen: string, work: () => Promise<Result>): Promise<Result> {
  // The button is on the Money tab, so that tab must be showing when a visit begins.
  await press(page, screen);
  const result = await work();
  // This goes back one entry in the browser's history. Work that left further entries behind would
  // end somewhere else, and the next visit would not find its button.
  await page.goBack();
  return result;
}

/**
 * Takes out what belongs to the way in and the save; the rest, pick and fill, is what fillIn gets.
 * It suits only screens with one checkbox to tick before the save.
 */
const record = (page: Page, { screen, save, saved, ...entries }: SampleForm) =>
  visit(page, screen, async () => {
    await fillIn(page, entries);
    await page.getByRole("checkbox").click();
    // Pressed strictly in turn, the review before the confirmation.
    for (const name of save) await press(page, name);
    await page.getByText(saved).waitFor();
  });

/** The amounts of the card with this heading by the words before them, without those that are zero. */
async function amountsOf(page: Page, heading: string): Promise<Record<string, string>> {
  // The card is the element directly around the heading.
  const card = page.getByRole("heading", { name: heading, exact: true }).locator("..");
  const text = (await card.textContent()) ?? "";
  // The card's texts run together, as in "₱5,103.30Currently applied: ₱3,500.10". A label
  // therefore starts at a capital and goes on in small letters, spaces and hyphens, which here
  // gives "Currently applied" and "₱3,500.10". The first element, the whole match, is dropped.
  const amounts = Array.from(text.matchAll(/([A-Z][a-z -]+): (-?₱[\d,]+\.\d\d)/g), ([, ...pair]) => pair);
  // A zero is left out, so an amount that should be zero fails the comparison as soon as it is
  // not. If a label comes twice, the last amount counts.
  return Object.fromEntries(amounts.filter(([, amount]) => amount !== "₱0.00"));
}

/** What the screens that only read say of the money. */
async function readEverything(page: Page) {
  const statement = () => amountsOf(page, "Current · All saved records");
  const customers = await visit(page, "Customer statements", async () => {
    // Sample Builders is the customer shown at first, so it is read before the choice changes to
    // Practice Hardware.
    const builders = await statement();
    const headings = await page.getByRole("heading").allTextContents();
    // The headings below "Activity history" are the entries. Without that heading indexOf gives
    // -1, the slice starts at 0, and the whole list fails the comparison.
    const history = headings.slice(headings.indexOf("Activity history") + 1);
    await fillIn(page, { pick: { "Statement customer: Sample Builders": "Practice Hardware" }, fill: {} });
    return { builders, history, hardware: await statement() };
  });
  const driver = await visit(page, "Driver statements", statement);
  const own = await visit(page, "Your cash statement (sample driver)", statement);

  const amountsOfRecord = async (name: string) => {
    await press(page, name);
    const amounts = await amountsOf(page, "Sample Driver");
    // Returns by the screen's own button, as the next record is chosen from the list.
    await press(page, "Back to money record list");
    return amounts;
  };
  const records = await visit(page, "Current money records", async () => {
    const collection = await amountsOfRecord("LAB-001 · CR 8 · approved");
    await press(page, "Driver cash entries");
    const advance = await amountsOfRecord("Cash advance · ADV 3");
    await press(page, "Personal expenses");
    return { collection, advance, expense: await amountsOfRecord("LAB-002 · Tire patch") };
  });
  const followUp = await visit(page, "Financial follow-up", async () => {
    // Waits for all three subjects, so that no card is read before it is there.
    await page.getByText("3 of 3 subjects shown · All follow-ups").waitFor();
    return {
      builders: await amountsOf(page, "Sample Builders"),
      hardware: await amountsOf(page, "Practice Hardware"),
      driver: await amountsOf(page, "Sample Driver"),
    };
  });
  return { customers, driver, own, records, followUp };
}

test(
  "what customers paid and drivers hold is told the same to the centavo by every screen that reads it",
  async () => {
    const { page, consoleMessages } = await openApp("/money");
    const today = manilaDate(Date.now());

    // The opening balances belong to Practice Hardware, the charge and the receipt to Sample
    // Builders. The application that follows needs both of the latter.
    for (const form of [OPENING, CHARGES, RECEIPT]) await record(page, form);
    // Of the charge ₱5,103.30 - ₱3,500.10 = ₱1,603.20 stays due, and of the receipt ₱4,000.25 -
    // ₱3,500.10 = ₱500.15 stays free. The next forms find their records by these amounts.
    await record(page, {
      screen: "Payment allocation",
      pick: {
        "Payment receipt: Choose receipt": "OR 17 · Available ₱4,000.25",
        "Trip charge: Choose customer charge": "LAB-001 · Sample Builders · Due ₱5,103.30",
      },
      fill: { "Total applied to this charge (PHP)": "3500.10", "Application note": "For the sand" },
      save: ["Review payment application", "Confirm payment application"],
      saved: /^Payment application saved locally/,
    });
    // ₱500.15 - ₱200.05 leaves ₱300.10 of this receipt unapplied.
    await record(page, {
      screen: "Customer refunds (sample owner)",
      pick: {
        "Refund receipt: Choose original receipt": "OR 17 · ₱500.15 available",
        "Refund method: Choose payment method": "Cash",
      },
      fill: {
        "Total refunded to date (PHP)": "200.05",
        "Refund date (YYYY-MM-DD)": today,
        "Refund reference": "RF 2",
        "Refund verification reason": "Paid too much",
      },
      save: ["Review refund", "Confirm refund"],
      saved: /^Refund recorded locally/,
    });
    // The write-off and its reversal share the screen, the buttons and the message, and differ in
    // their entries.
    const adjusted = {
      screen: "Customer write-offs (sample owner)",
      save: ["Review adjustment", "Approve adjustment"],
      saved: /^Adjustment approved locally/,
    };
    // Writes off the whole rest, so the next form finds the same charge with ₱0.00 due.
    await record(page, {
      ...adjusted,
      pick: { "Adjustment charge: Choose original charge": "LAB-001 · Sample Builders · Due ₱1,603.20" },
      fill: {
        "Total active write-off (PHP)": "1603.20",
        "Adjustment reference": "WO 4",
        "Adjustment reason": "The customer disputes it",
      },
    });
    // The reversal brings the ₱1,603.20 back as debt. Both actions stay in the customer's history.
    await record(page, {
      ...adjusted,
      pick: {
        "Adjustment action: Record a write-off": "Reverse a write-off",
        "Adjustment charge: Choose original charge": "LAB-001 · Sample Builders · Due ₱0.00",
        "Original write-off: Choose active write-off": "WO 4 · ₱1,603.20",
      },
      fill: { "Adjustment reference": "WO 5", "Adjustment reason": "The customer will pay" },
    });

    // This form has no checkbox before its save, so it goes through visit and not through record.
    await visit(page, "Your collections (sample driver)", async () => {
      await fillIn(page, {
        pick: {
          "Collection trip: Choose assigned trip": "LAB-001 · Sample Builders",
          "Payment received as: Choose cash or bank transfer": "Cash held by driver",
        },
        fill: {
          "Collection amount (PHP)": "750.40",
          "Collection date (YYYY-MM-DD)": today,
          "Collection reference": "CR 8",
          "Collection details": "Paid at the gate",
        },
      });
      await press(page, "Review collection report");
      await press(page, "Confirm collection report");
      await page.getByText(/^Collection saved locally/).waitFor();
    });
    // Once approved, the ₱750.40 counts twice over: as money received from the customer and as
    // cash that the driver holds.
    await visit(page, "Collection review", async () => {
      await press(page, "Review CR 8");
      await press(page, "Approve collection");
      await page.getByLabel("Collection review note").fill("The customer confirmed it");
      await page.getByRole("checkbox").click();
      await press(page, "Review collection decision");
      await press(page, "Confirm collection decision");
      await page.getByText(/^Collection approved locally/).waitFor();
    });
    // Recorded after the collection, so the record later shows ₱750.40 as expected before it.
    await record(page, {
      screen: "Driver cash review",
      pick: { "Cash record: Choose cash record": "Cash advance issued" },
      fill: {
        "Cash amount (PHP)": "1000.05",
        "Cash date (YYYY-MM-DD)": today,
        "Cash evidence reference": "ADV 3",
        "Cash verification note": "Signed for",
      },
      save: ["Review cash record", "Confirm cash record"],
      saved: /^Driver cash record saved locally/,
    });

    // The driver's entry and the office's approval are two sides of one screen, so a single visit
    // holds both. Paid with the driver's own money, the expense leaves the tracked cash as it is.
    await visit(page, "Sample expenses", async () => {
      await fillIn(page, {
        pick: {
          "Sample trip: Choose assigned trip": "LAB-002 · Example Construction",
          "Category: Choose expense category": "Other direct costs",
          "Payment source: Choose payment source": "My own money",
        },
        fill: { "Expense amount in pesos": "250.75", "Expense description": "Tire patch" },
      });
      await press(page, "Submit sample expense");
      await page.getByText(/^Expense saved locally/).waitFor();
      await page.getByRole("radio", { name: "Office review" }).click();
      // The name is matched only by its beginning. Playwright refuses to click when several
      // buttons match, so just one expense may be waiting here.
      await page.getByRole("button", { name: /^Review expense / }).click();
      await page.getByLabel("Expense review note").fill("The shop confirmed it");
      await press(page, "Approve sample");
      await press(page, "Confirm approval");
      await page.getByText(/^Sample decision saved: approved/).waitFor();
    });
    // ₱250.75 - ₱100.25 leaves ₱150.50 payable to the driver.
    await record(page, {
      screen: "Driver reimbursements",
      pick: {
        "Personal expense: Choose approved expense":
          "LAB-002 · Example Construction · Tire patch · ₱250.75 payable",
        "Reimbursement method: Choose payment method": "Cash",
      },
      fill: {
        "Total reimbursed to date (PHP)": "100.25",
        "Payment date (YYYY-MM-DD)": today,
        "Payment reference": "RB 6",
        "Payment verification note": "Signed for",
      },
      save: ["Review reimbursement", "Confirm reimbursement"],
      saved: /^Reimbursement recorded locally/,
    });

    // ₱750.40 collected and ₱1,000.05 advanced make ₱1,750.45. The office's statement and the
    // driver's own must both say so.
    const custody = {
      "Tracked cash": "₱1,750.45",
      "Verified collections": "₱750.40",
      Advances: "₱1,000.05",
    };
    // For Sample Builders, ₱4,000.25 + ₱750.40 = ₱4,750.65 received; less ₱3,500.10 applied and
    // ₱200.05 refunded, ₱1,050.50 is unapplied. For Practice Hardware, ₱100.01 + ₱50.05 = ₱150.06
    // is unapplied, of which only the deposit is of cash origin. The history runs from the newest
    // entry to the oldest.
    const expected = {
      customers: {
        builders: {
          Charges: "₱5,103.30",
          "Currently applied": "₱3,500.10",
          Outstanding: "₱1,603.20",
          Received: "₱4,750.65",
          "Verified refunds": "₱200.05",
          "Unapplied balance": "₱1,050.50",
        },
        history: [
          "Customer receipt",
          "Write-off reversal",
          "Receivable write-off",
          "Verified customer refund",
          "Payment application",
          "Customer receipt",
          "Trip charge",
        ],
        hardware: {
          "Opening debt": "₱999.99",
          Outstanding: "₱999.99",
          "Historical deposit": "₱100.01",
          "Opening noncash credit": "₱50.05",
          "Available credit": "₱50.05",
          "Unapplied balance": "₱150.06",
        },
      },
      driver: custody,
      own: custody,
      records: {
        collection: { "Reported collection": "₱750.40" },
        advance: {
          "Expected before this record": "₱750.40",
          "Recorded amount": "₱1,000.05",
          "Balance after this record": "₱1,750.45",
          "Current tracked cash": "₱1,750.45",
        },
        expense: {
          "Approved personal expense": "₱250.75",
          "Reimbursed to date": "₱100.25",
          "Latest payment": "₱100.25",
          "Remaining payable": "₱150.50",
        },
      },
      followUp: {
        builders: {
          Outstanding: "₱1,603.20",
          Unapplied: "₱1,050.50",
          "Available cash-origin": "₱1,050.50",
        },
        hardware: {
          Outstanding: "₱999.99",
          Unapplied: "₱150.06",
          "Available cash-origin": "₱100.01",
          "Noncash credit": "₱50.05",
        },
        driver: { "Tracked cash": "₱1,750.45", "Personal expense payable": "₱150.50" },
      },
    };
    expect(await readEverything(page)).toEqual(expected);
    // A figure that lived only in the page's memory would be gone after this.
    await page.reload();
    expect(await readEverything(page)).toEqual(expected);
    expect(consoleMessages).toEqual([]);
  },
  LONG_MS,
);
