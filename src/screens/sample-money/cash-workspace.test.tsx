/*
 * Drives the office's cash review and the driver's own cash screen over a seeded sample book. Most
 * tests fill the form through enterRecord and then check the confirmation, the balance or the
 * notices. They also follow a record whose commit is lost from one screen to the other, and check
 * which driver a link opens and what a driver may see.
 */
import { cleanup, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import CashReview from "../../../routes/cash-review-preview";
import DriverCash from "../../../routes/driver-cash-preview";
import {
  at,
  event,
  recordDriverCash,
  reviewExpense,
  submitExpense,
} from "../../../test-support/records/money";
import { pick } from "../../../test-support/screens/forms";
import { enter, entered, isEnabled, press, tick } from "../../../test-support/screens/hands";
import { goBack, isLeft, openSample } from "../../../test-support/screens/sample-screens";
import { createSampleBook, type SampleBook } from "../../../test-support/workspaces/sample-book";
import type { RecordDriverCash } from "../../money-book/model/commands";
import {
  cashDrivers,
  expenseTrip,
  sampleExpenseDriver,
  sampleExpenseOffice,
} from "../../workspaces/sample-money/fixtures";

// Dates are fixed while real timers go on, which the awaited updates rely on.
beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"], now: new Date(at(1000)) }));
afterEach(cleanup);
afterEach(() => void vi.useRealTimers());

/**
 * The office screen starts on the first driver, so a test needs the second to prove that it turned
 * to someone else.
 */
const [first, second] = cashDrivers;
const trip = expenseTrip("LAB-001");
/** ₱1,000 handed to the driver, unless it says otherwise. */
const advance = (overrides: Partial<RecordDriverCash> = {}, driver: (typeof cashDrivers)[number] = first) =>
  event(recordDriverCash({ driverId: driver.id, ...overrides }), 0, {
    actor: sampleExpenseOffice,
    cashDriver: driver,
  });
/** Diesel for ₱150 that the driver bought with the company's cash. */
const diesel = [
  event(submitExpense({ tripId: trip.id, amountPesos: "150" }), 0, { actor: sampleExpenseDriver, trip }),
  event(reviewExpense(), 0, { actor: sampleExpenseOffice }),
];

/**
 * The query carries the link's part, such as "?sourceId=cash-1"; without one the screen opens
 * plainly.
 */
const open = (book: SampleBook, query = "") => openSample(book, `/cash-review-preview${query}`, CashReview);

/**
 * The kind goes first, because it decides how the amount field is labelled. Leave out the amount
 * for an expense, which brings its own. The box is not ticked here, so a test has to do that
 * before the review.
 */
async function enterRecord(kind: string, amount?: string) {
  await pick("Cash record: Choose cash record", kind);
  if (amount !== undefined) {
    await enter(kind === "Actual cash count" ? "Cash counted (PHP)" : "Cash amount (PHP)", amount);
  }
  await enter("Cash date (YYYY-MM-DD)", "2027-03-01");
  await enter("Cash evidence reference", "CE 9");
  await enter("Cash verification note", "Seen at the yard");
}
/**
 * Lines run together in this text, as in "₱1,000.00Count difference: ".
 */
const confirmation = () =>
  screen.getByRole("heading", { name: "Confirm cash record?" }).parentElement!.textContent;

// Each case starts from ₱1,000. An advance of 50 gives 1,050; a handover of 1,200 gives -200 and a
// warning. A count of 960 moves nothing, so the balance stays 1,000 and the difference is 960 -
// 1,000 = -₱40.
test.for([
  ["Cash advance issued", "50", "Tracked balance after: ₱1,050.00"],
  [
    "Cash handover received",
    "1200",
    "Tracked balance after: -₱200.00Negative recorded balance · Needs review.",
  ],
  ["Actual cash count", "960", "Tracked balance after: ₱1,000.00Count difference: -₱40.00"],
] as const)("%s: the confirmation says what the driver then holds", async ([kind, amount, after]) => {
  await open(await createSampleBook(advance()));
  await enterRecord(kind, amount);
  await tick();
  await press("Review cash record");
  expect(confirmation()).toContain(after);
});

test("an expense is paid whole out of the driver's cash, and once", async () => {
  const book = await createSampleBook(advance(), ...diesel);
  await open(book);
  await enterRecord("Company-cash expense paid");
  await pick(
    "Approved company-cash expense: Choose approved expense",
    "LAB-001 · Sample Builders · Diesel · ₱150.00",
  );
  // With an entry under way the driver can't be changed.
  expect(isEnabled("Cash driver: Sample Driver")).toBe(false);
  await tick();
  await press("Review cash record");
  // Nobody typed this amount: it comes from the chosen expense.
  expect(confirmation()).toContain("Amount: PHP 150.00");
  // Going back keeps the entries and the tick, so the second review needs neither again.
  await press("Back to cash entry");
  expect(entered("Cash evidence reference")).toBe("CE 9");
  await press("Review cash record");
  await press("Confirm cash record");

  await screen.findByText("Driver cash record saved locally. No new expense or customer collection.");
  // ₱1,000 less the ₱150 of diesel.
  expect(screen.getByText("Tracked sample cash").parentElement!.textContent).toContain("₱850.00");
  // The paid expense no longer waits for verification, so it isn't offered for a second payment.
  expect(screen.queryByText(/still need cash-payment verification/)).toBeNull();
  expect(screen.queryByRole("button", { name: "Clear unsaved cash entry" })).toBeNull();
});

test("a record that was lost is continued where it was made, and nobody else sees a balance meanwhile", async () => {
  const book = await createSampleBook(advance());
  await open(book);
  // The record is made for the second driver, so that the turn from the first one can be seen at
  // the end.
  await pick("Cash driver: Sample Driver", second.label);
  await enterRecord("Cash advance issued", "75");
  await tick();
  await press("Review cash record");
  // Set just before the confirmation, whose commit is the one to be lost.
  book.loseNext("commit");
  await press("Confirm cash record");
  await press("Read local records");
  await screen.findByText("Original request retained. Review it before continuing.");
  expect(screen.queryByText("Tracked sample cash")).toBeNull();
  cleanup();

  // The driver's screen reads the same book. It tells of the pending request and hides the
  // balances, but offers no way to continue it.
  await openSample(book, "/driver-cash-preview", DriverCash);
  screen.getByText("Office recovery is pending. Cash balances are hidden.");
  screen.getByText("Office must resolve the retained request in its original workspace.");
  expect(screen.queryByRole("button", { name: "Continue original cash record" })).toBeNull();
  cleanup();

  // The screen opens anew on the first driver, and turns to the one whose record is saved.
  await open(book);
  screen.getByText(`Cash advance issued · ${second.label}`);
  await press("Continue original cash record");
  await screen.findByRole("button", { name: `Cash driver: ${second.label}` });
  // One revision for the seeded advance and one for the continued record: the retry saved it once.
  expect((await book.read()).book.revision).toBe(2);
});

test("a record that was reviewed before others were saved goes back to its form", async () => {
  const book = await createSampleBook();
  await open(book);
  await enterRecord("Cash advance issued", "75");
  await tick();
  await press("Review cash record");
  // This advance arrives after the review, which makes the reviewed balance out of date.
  await book.post(advance());
  await press("Confirm cash record");
  await press("Read local records");
  await screen.findByText("Records changed. Review the cash entry again before saving.");
  expect(entered("Cash amount (PHP)")).toBe("75");
  // With unsaved entries, going back asks first. After they are cleared, the same step leaves at
  // once.
  goBack();
  await press("Keep editing");
  await press("Clear unsaved cash entry");
  // Clearing drops the reviewed request too, and the notice goes with it.
  expect(screen.queryByText(/^Records changed/)).toBeNull();
  goBack();
  expect(isLeft()).toBe(true);
});

// The only record belongs to the second driver, so showing that driver proves that the link was
// followed and not the default.
test("a link opens the driver of its record, or says that there is none", async () => {
  const book = await createSampleBook(advance({}, second));
  await open(book, "?sourceId=cash-1");
  screen.getByRole("button", { name: `Cash driver: ${second.label}` });
  cleanup();
  await open(book, "?sourceId=cash-2");
  expect(screen.getByRole("alert").textContent).toBe(
    "The selected cash source is unavailable. Return to current money records.",
  );
  // A link to a missing record must not fall back to some driver's cash, so neither the driver
  // field nor the form may appear.
  expect(screen.queryByRole("button", { name: /^Cash/ })).toBeNull();
  expect(screen.queryByText("Tracked sample cash")).toBeNull();
});

test("drivers read their own cash alone, and record nothing", async () => {
  // The second advance needs a request id and a reference of its own to be a separate record that
  // the driver's screen could wrongly show.
  const book = await createSampleBook(advance(), advance({ requestId: "cash-2", reference: "CA 2" }, second));
  await openSample(book, "/driver-cash-preview", DriverCash);
  screen.getByRole("heading", { name: first.label });
  screen.getByText("Reference: CA 1");
  expect(screen.queryByText("Reference: CA 2")).toBeNull();
  // No text field means that the form is absent.
  expect(screen.queryByRole("textbox")).toBeNull();
});
