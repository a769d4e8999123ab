/*
 * Holds three filled-in money forms as plain data, for the test of the sample company's money to
 * enter one after another. Each carries its way in, its entries, its way to the save and the
 * message that confirms it. The amounts have odd centavos, which later screens must repeat or add
 * up exactly.
 */
import { manilaDate } from "../src/basics/dates";
import type { FormEntries } from "../test-support/browser/browser";

/** A form of the sample company's money, and how it is filled in. */
export interface SampleForm extends FormEntries {
  /** The button of the Money tab that leads to it. */
  screen: string;
  /** The buttons from the filled form to its save. */
  save: readonly string[];
  /**
   * The message that confirms the save, matched from its beginning.
   */
  saved: RegExp;
}

const today = manilaDate(Date.now());

export const OPENING = {
  screen: "Opening balances (sample owner)",
  pick: { "Opening subject: Choose customer or driver": "Practice Hardware" },
  fill: {
    "Cutover date (YYYY-MM-DD)": today,
    "Opening debt (PHP)": "999.99",
    "Historical cash deposit (PHP)": "100.01",
    "Noncash credit (PHP)": "50.05",
    "Opening reference": "Ledger 12",
    "Opening evidence note": "Agreed with the customer",
  },
  save: ["Review opening balances", "Approve opening snapshot"],
  saved: /^Opening balances approved locally/,
} as const satisfies SampleForm;

/**
 * The sample trip's charge comes to ₱5,103.30, six times this rate.
 */
export const CHARGES = {
  screen: "Trip charges",
  pick: { "Hauling treatment: Choose hauling treatment": "Included in material rates" },
  fill: { "Material rate 1 in pesos": "850.55", "Charge review note": "As agreed" },
  save: ["Review trip charges", "Confirm trip charges"],
  saved: /^Trip charges saved locally/,
} as const satisfies SampleForm;

/**
 * Later forms choose this receipt by its reference and the amount left of it, so a change here
 * must be made there, too.
 */
export const RECEIPT = {
  screen: "Customer receipts",
  pick: { "Payment method: Choose payment method": "Cash received" },
  fill: {
    "Received amount (PHP)": "4000.25",
    "Received date (YYYY-MM-DD)": today,
    "Company receipt reference": "OR 17",
    "Payment verification note": "Counted at the office",
  },
  save: ["Review customer receipt", "Confirm customer receipt"],
  saved: /^Customer receipt saved locally/,
} as const satisfies SampleForm;
