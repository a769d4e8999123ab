/*
 * Drives the customer receipts route through its visible labels and checks both the screen and the
 * sample book behind it. Each test builds its own book, opens the screen on it and enters a
 * receipt through one shared helper that stops at the review step. From there the tests part: a
 * duplicate reference, a save that gets lost, a book that moves on during review, and a history
 * that mixes office receipts with a driver collection.
 */
import { cleanup, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import CustomerReceiptsPreview from "../../../routes/customer-receipts-preview";
import { at, event, reviewCollection, submitCollection } from "../../../test-support/records/money";
import { charged, paid } from "../../../test-support/records/sample-events";
import { pick } from "../../../test-support/screens/forms";
import { enter, entered, isEnabled, press, tick } from "../../../test-support/screens/hands";
import { goBack, isLeft, openSample } from "../../../test-support/screens/sample-screens";
import { createSampleBook, type SampleBook } from "../../../test-support/workspaces/sample-book";
import {
  collectionContext,
  sampleExpenseDriver,
  sampleExpenseOffice,
} from "../../workspaces/sample-money/fixtures";

// Faking Date alone fixes the current time but leaves real timers running, which the waiting
// queries and polls below depend on.
beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"], now: new Date(at(1000)) }));
afterEach(cleanup);
afterEach(() => void vi.useRealTimers());

const CUSTOMER = "Receipt customer: Sample Builders";
const open = (book: SampleBook) => openSample(book, "/customer-receipts-preview", CustomerReceiptsPreview);

/**
 * Fills every field and asks for the review, but confirms nothing, so a caller can test a refusal
 * or change the book first. The customer stays whichever one is selected.
 */
async function enterReceipt(reference: string) {
  await enter("Received amount (PHP)", "1500");
  await enter("Received date (YYYY-MM-DD)", "2027-03-01");
  await pick("Payment method: Choose payment method", "Bank transfer received");
  await enter("Company receipt reference", reference);
  await enter("Payment verification note", "Seen in the bank");
  await tick();
  await press("Review customer receipt");
}

test("a payment is recorded once under its reference, and stays in sight with what is left of it", async () => {
  const book = await createSampleBook(paid("OR-1", "250"));
  await open(book);
  // The book holds OR-1, and the entry or-1 is refused as the same reference, so a difference in
  // letter case doesn't make a new one.
  await enterReceipt("or-1");
  expect(screen.getByRole("alert").textContent).toMatch(/^Receipt reference already recorded/);
  // An unsaved entry locks the customer field; clearing it is what lets the next step pick another
  // customer.
  expect(isEnabled(CUSTOMER)).toBe(false);
  await press("Clear unsaved receipt");
  await pick(CUSTOMER, "Example Construction · customer-LAB-002");
  screen.getByText("No receipts for this customer yet.");
  screen.getByText("Showing latest 0 of 0 receipts. Earlier history is retained.");
  await enterReceipt("OR 2");
  const card = screen.getByRole("heading", { name: "Confirm customer receipt?" }).parentElement!;
  expect(card.textContent).toContain("Example ConstructionCustomer ID: customer-LAB-002");
  expect(card.textContent).toContain("Amount received: PHP 1500Bank transfer received · 2027-03-01");
  await press("Confirm customer receipt");
  await screen.findByText("Customer receipt saved locally. Fully unapplied; trip revenue unchanged.");
  screen.getByRole("heading", { name: "₱1,500.00 · Received" });
  // Saving empties the draft, which is why going back then leaves at once, with no question about
  // unsaved entries.
  expect(entered("Received amount (PHP)")).toBe("");
  goBack();
  expect(isLeft()).toBe(true);
});

test("a receipt that was retained is continued here, and its customer chosen", async () => {
  const book = await createSampleBook();
  await open(book);
  await pick(CUSTOMER, "Example Construction · customer-LAB-002");
  await enterReceipt("OR 2");
  // The receipt is retained but its commit is lost, so reading the records back finds a request
  // that still has to be continued.
  book.loseNext("commit");
  await press("Confirm customer receipt");
  await press("Read local records");
  await screen.findByText("Readback did not resend anything. Continue only this original receipt.");
  expect(screen.queryByText("UNAPPLIED CUSTOMER MONEY")).toBeNull();
  // Unmounting and opening again on the same book shows that the retained receipt outlives the
  // screen and its state.
  cleanup();

  await open(book);
  expect(isEnabled(CUSTOMER)).toBe(false);
  await press("Continue original customer receipt");
  await screen.findByRole("heading", { name: "₱1,500.00 · Received" });
  // The fresh screen starts on Sample Builders. Saving the continued receipt moves the selection
  // to the customer it belongs to, and the poll waits for that change.
  await expect.poll(() => isEnabled("Receipt customer: Example Construction")).toBe(true);
  // The book began empty, so revision 1 means the receipt was recorded once despite two attempts.
  expect((await book.read()).book.revision).toBe(1);
});

test("a receipt that was reviewed before others were saved is reviewed again", async () => {
  const book = await createSampleBook();
  await open(book);
  await enterReceipt("OR 2");
  // This goes straight into the book, so the receipt on screen was reviewed against records that
  // are now out of date.
  await book.post(charged("100"));
  await press("Confirm customer receipt");
  await press("Read local records");
  await screen.findByRole("heading", { name: "Confirm customer receipt?" });
  expect(isEnabled("Confirm customer receipt")).toBe(false);
  await press("Back to receipt");
  expect(entered("Company receipt reference")).toBe("OR 2");
});

test("what drivers collected stands among the latest receipts", async () => {
  const facts = collectionContext("LAB-001");
  const { id: customerId } = facts.receiptCustomer;
  // Eleven receipts of ₱1 to ₱11, each with a later n. The collection approved at 21 comes after
  // them all and makes twelve.
  const receipts = Array.from({ length: 11 }, (_, n) => paid(`OR-${n}`, `${n + 1}`, n));
  const reported = event(submitCollection({ tripId: "LAB-001", customerId }), 20, {
    actor: sampleExpenseDriver,
    ...facts,
  });
  const approved = event(reviewCollection(), 21, { actor: sampleExpenseOffice, ...facts });
  await open(await createSampleBook(...receipts, reported, approved));
  const headings = screen.getAllByRole("heading", { name: /· Received$/ });
  // Newest first: the approved collection of ₱250 leads, followed by the last office receipt,
  // where n is 10 and the amount ₱11.
  expect(headings.map(({ textContent }) => textContent).slice(0, 2)).toEqual([
    "₱250.00 · Received",
    "₱11.00 · Received",
  ]);
  screen.getByText("Verified driver collection: collection-1");
  screen.getByText("Showing latest 10 of 12 receipts. Earlier history is retained.");
});
