/*
 * Drives the payment allocation screen by its visible labels, over a sample book seeded with money
 * events. Each test opens the route, mostly enters an application through enterApplication, and
 * compares the text of cards and notices. Besides the sums, the tests cover a book that changes
 * between review and saving, and a commit that gets lost.
 */
import { cleanup, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import PaymentAllocationPreview from "../../../routes/payment-allocation-preview";
import { at } from "../../../test-support/records/money";
import { applied, charged, corrected, opened, paid } from "../../../test-support/records/sample-events";
import { pick } from "../../../test-support/screens/forms";
import { enter, entered, isEnabled, press, tick } from "../../../test-support/screens/hands";
import { openSample } from "../../../test-support/screens/sample-screens";
import { createSampleBook, type SampleBook } from "../../../test-support/workspaces/sample-book";

// Only Date is faked, so timers keep running for the awaited screen updates, while dates are the
// same in each run.
beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"], now: new Date(at(1000)) }));
afterEach(cleanup);
// Gives the real clock back, so that the fixed date doesn't reach beyond a test.
afterEach(() => void vi.useRealTimers());

const open = (book: SampleBook) => openSample(book, "/payment-allocation-preview", PaymentAllocationPreview);

/**
 * Options are picked by their full label, balance included, so a wrong balance already fails here.
 * It stops at the review: a test must confirm by itself.
 */
async function enterApplication(receipt: string, charge: string, total: string) {
  await pick("Payment receipt: Choose receipt", receipt);
  await pick("Trip charge: Choose customer charge", charge);
  await enter("Total applied to this charge (PHP)", total);
  await enter("Application note", "As agreed");
  await tick();
  await press("Review payment application");
}

/**
 * Reads the text of the heading's parent, where neighbouring lines run together without a space.
 * Expected strings such as "OR-1Trip:" therefore belong so.
 */
const cardOf = (heading: string | RegExp) =>
  screen.getAllByRole("heading", { name: heading })[0]!.parentElement!.textContent;

/** The customer owes ₱600, and paid ₱1,000. */
const owed = [paid("OR-1", "1000"), charged("100")];
/**
 * The labels while nothing is applied yet. They change with each application, so a test that
 * starts with one needs its own pair.
 */
const PAIR = ["OR-1 · Available ₱1,000.00", "LAB-001 · Sample Builders · Due ₱600.00"] as const;

// ₱300 of the ₱600 is applied at the start. A total of 300 adds nothing and is refused. A total of
// 500 adds 500 - 300 = ₱200, leaves 600 - 500 = ₱100 due and 1,000 - 500 = ₱500 unapplied.
test("a total settles only what is new of it, up to what is due", async () => {
  const book = await createSampleBook(...owed, applied("OR-1", "300", 1));
  await open(book);
  const pair = ["OR-1 · Available ₱700.00", "LAB-001 · Sample Builders · Due ₱300.00"] as const;
  await enterApplication(...pair, "300");
  expect(screen.getByRole("alert").textContent).toBe(
    "Total applied must increase. Read existing applications before continuing.",
  );
  // enterApplication looks for fields that still say "Choose…", so the refused entry has to be
  // cleared before the next one.
  await press("Clear unsaved application");
  await enterApplication(...pair, "500");
  const card = cardOf("Confirm payment application?");
  expect(card).toContain("Receipt: OR-1Trip: LAB-001 · Sample BuildersTotal applied to this charge: PHP 500");
  expect(card).toContain(
    "Additional payment applied: ₱200.00Outstanding after: ₱100.00Unapplied after: ₱500.00",
  );
  await press("Confirm payment application");
  await screen.findByText("Payment application saved locally. No new collection or revenue.");
  // The saved application shows the ₱200 that it added, not the entered total of 500.
  expect(cardOf("Receipt: OR-1 · LAB-001")).toContain(
    "Applied originally: ₱200.00 · Still applied: ₱200.00Cash-origin funds · Origin: money received",
  );
  // The two are the seeded application and the one just saved.
  screen.getByText("Showing latest 2 of 2 applications. Earlier history retained.");
});

// The deposit of ₱100 goes whole against a debt of ₱500. As the debt has no trip, its own name
// stands in the trip line.
test("an opening deposit settles an opening debt, which comes from no trip", async () => {
  await open(await createSampleBook(opened()));
  await enterApplication(
    "Ledger 12 · Opening deposit · Available ₱100.00",
    "Opening debt · Due ₱500.00",
    "100",
  );
  expect(cardOf("Confirm payment application?")).toContain(
    "Receipt: Ledger 12 · Opening depositTrip: Opening debt",
  );
  await press("Confirm payment application");
  await screen.findByText("Payment application saved locally. No new collection or revenue.");
  expect(cardOf("Receipt: Ledger 12 · Opening deposit · Opening debt")).toContain("Historical cash deposit");
});

test("what a corrected charge gave back is told beside what was applied", async () => {
  // The payment covered all ₱600 before the correction brought the charge down to ₱300. So ₱300
  // stays applied and 600 - 300 = ₱300 goes back to the receipt.
  const events = [...owed, applied("OR-1", "600", 1), corrected("50", {}, 2)];
  await open(await createSampleBook(...events));
  expect(cardOf("Receipt: OR-1 · LAB-001")).toContain("Still applied: ₱300.00");
  expect(cardOf("Returned to unapplied: ₱300.00")).toContain(
    "Receipt: OR-1 · Cash-origin fundsOriginal application: As the customer askedCorrection: ",
  );
  // A second book, with a charge but no receipt, shows what the screen says when there is nothing
  // to apply.
  cleanup();
  await open(await createSampleBook(charged("100")));
  screen.getByText("Save a verified receipt and a charge for this same customer before applying payment.");
  screen.getByText("No payment applications released.");
});

test("an application that was reviewed before others were saved is reviewed again", async () => {
  const book = await createSampleBook(...owed);
  await open(book);
  await enterApplication(...PAIR, "500");
  // Posted behind the open screen, after the review, so the reviewed balances no longer match the
  // book.
  await book.post(paid("OR-2", "50", 5));
  await press("Confirm payment application");
  await press("Read local records");
  await screen.findByText("Balances changed. Review the application again before saving.");
  // The entries survive, and only the review has to be repeated.
  expect(entered("Total applied to this charge (PHP)")).toBe("500");
  await press("Review payment application");
  await press("Confirm payment application");
  await screen.findByText("Payment application saved locally. No new collection or revenue.");
});

test("an application that was retained is continued before any balance is shown", async () => {
  const book = await createSampleBook(...owed);
  await open(book);
  await enterApplication(...PAIR, "500");
  // Concerns the next commit, so it must come before the confirmation is pressed.
  book.loseNext("commit");
  await press("Confirm payment application");
  await press("Read local records");
  await screen.findByRole("heading", { name: "Retained original request" });
  expect(screen.queryByText("Customer balance")).toBeNull();
  // The retained request comes first: the screen mustn't also ask for a new review, which could
  // lead to a second application.
  expect(screen.queryByText(/^Balances changed/)).toBeNull();
  await press("Continue original payment application");
  await screen.findByText("Customer balance");
  // Once the request is settled, the office can turn to another customer again.
  expect(isEnabled("Balance customer: Sample Builders")).toBe(true);
});
