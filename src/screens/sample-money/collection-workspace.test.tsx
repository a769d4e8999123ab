/*
 * Plays the driver's and the office's collection screens through their preview routes, on a sample
 * book that each test creates for itself. Reports and decisions are either entered by hand or put
 * into the book as ready events. Where a test changes from one screen to another, it unmounts the
 * first and opens the next on the same book, so what the book kept is what carries over.
 */
import { cleanup, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import CollectionReview from "../../../routes/collection-review-preview";
import Collections from "../../../routes/collections-preview";
import { at, event, reviewCollection, submitCollection } from "../../../test-support/records/money";
import { pick } from "../../../test-support/screens/forms";
import {
  cardOf,
  enter,
  entered,
  isEnabled,
  isTicked,
  press,
  tick,
} from "../../../test-support/screens/hands";
import { goBack, isLeft, openSample } from "../../../test-support/screens/sample-screens";
import { createSampleBook, type SampleBook } from "../../../test-support/workspaces/sample-book";
import type { ReviewCollection, SubmitCollection } from "../../money-book/model/commands";
import {
  collectionContext,
  sampleExpenseDriver,
  sampleExpenseOffice,
} from "../../workspaces/sample-money/fixtures";

// Fakes Date alone: the real timers keep running, which the awaited findBy queries need for their
// polling and timeouts.
beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"], now: new Date(at(1000)) }));
// Unmounts the screen, so that the next test's queries don't find its texts.
afterEach(cleanup);
afterEach(() => void vi.useRealTimers());

/**
 * Shared by the reports and the decisions, so both concern the same trip and customer.
 */
const context = collectionContext("LAB-001");
/**
 * The trip and the customer come from the context, so the command agrees with the event around it.
 * Overrides are spread last and win.
 */
const reported = (overrides: Partial<SubmitCollection> = {}) => {
  const trip = { tripId: context.collectionTrip.id, customerId: context.receiptCustomer.id };
  return event(submitCollection({ ...trip, ...overrides }), 0, { actor: sampleExpenseDriver, ...context });
};
/**
 * Without overrides this is an approval, as the heading "Collection already reviewed · approved"
 * shows further down.
 */
const decided = (overrides: Partial<ReviewCollection> = {}) =>
  event(reviewCollection(overrides), 0, { actor: sampleExpenseOffice, ...context });

const openDriver = (book: SampleBook) => openSample(book, "/collections-preview", Collections);
const openOffice = (book: SampleBook, query = "") =>
  openSample(book, `/collection-review-preview${query}`, CollectionReview);

/**
 * Fills in every field. The default reference differs from the "CR 7" of the ready report, since a
 * reference can't be reported twice.
 */
async function enterReport(reference = "CR 8") {
  await pick("Collection trip: Choose assigned trip", "LAB-001 · Sample Builders");
  await pick("Payment received as: Choose cash or bank transfer", "Cash held by driver");
  await enter("Collection amount (PHP)", "1500");
  await enter("Collection date (YYYY-MM-DD)", "2027-03-01");
  await enter("Collection reference", reference);
  await enter("Collection details", "Paid at the gate");
}

test("a driver's report waits for the office, and its reference is used once", async () => {
  const book = await createSampleBook(reported());
  await openDriver(book);
  // Differs from the saved "CR 7" in case and in spacing, and still has to count as the same
  // reference.
  await enterReport("cr  7");
  await press("Review collection report");
  expect(screen.getByRole("alert").textContent).toBe(
    "Collection reference already recorded. Review the original report or receipt",
  );
  await press("Clear unsaved collection entry");
  // Clearing the entry must take the refusal away with it.
  expect(screen.queryByRole("alert")).toBeNull();
  await enterReport();
  await press("Review collection report");
  expect(cardOf("Confirm collection report?")).toContain("Collection: PHP 1500 · Cash held by driver");
  // The driver's list is hidden while a report waits to be confirmed.
  expect(screen.queryByRole("heading", { name: "Your collection reports" })).toBeNull();
  await press("Confirm collection report");

  await screen.findByText(/^Collection saved locally · Pending sample office review/);
  // The two are the ready CR 7 and the CR 8 just saved.
  screen.getByText("2 pending · 0 approved · 0 rejected");
  // The card's text joins its lines without a space, so the note follows the reference directly.
  expect(cardOf("₱1,500.00 · Pending office review")).toContain("Reference: CR 8Paid at the gate");
  // A saved report leaves an empty form, so the same payment isn't left there to be sent again.
  expect(entered("Collection amount (PHP)")).toBe("");
  // The report is pending, but the driver's list gets no select and so offers no review.
  expect(screen.queryByRole("button", { name: "Review CR 8" })).toBeNull();
  // Nothing is unsaved any more, so going back leaves at once.
  goBack();
  expect(isLeft()).toBe(true);
});

// An approval is tried with both methods because the method changes the outcome. One rejection is
// enough, as its text doesn't depend on the method.
test.for([
  ["cash", "Approve", "Receipt linked once. Driver cash increased once. No new trip revenue."],
  ["bank_transfer", "Approve", "Receipt linked once. Bank transfer does not increase driver cash. No new"],
  ["cash", "Reject", "No receipt or driver cash posted. Original report retained."],
] as const)("%s, %s: the queue says what came of the review", async ([method, decision, outcome]) => {
  const book = await createSampleBook(reported({ method }));
  await openOffice(book);
  await press("Review CR 7");
  await press(`${decision} collection`);
  // A note of white space alone must not enable the review.
  await enter("Collection review note", " ");
  expect(isEnabled("Review collection decision")).toBe(false);
  await enter("Collection review note", "Seen");
  if (decision === "Approve") {
    // The note is there, but an approval still lacks its tick.
    expect(isEnabled("Review collection decision")).toBe(false);
    await tick();
    // Any edit of the note after the tick takes the tick back, so it has to be set again before
    // the review.
    await enter("Collection review note", "!");
    expect(isTicked()).toBe(false);
    await tick();
  } else {
    // A rejection asks for no verification, so there is no tick to set.
    expect(screen.queryByRole("checkbox")).toBeNull();
  }
  await press("Review collection decision");
  await press("Confirm collection decision");

  await screen.findByText(/^Collection (approved|rejected) locally\./);
  const status = decision === "Approve" ? "Approved" : "Rejected";
  expect(cardOf(`₱250.00 · ${status} in local sample`)).toContain(outcome);
});

test("a decision that another one overtook can't be confirmed", async () => {
  const book = await createSampleBook(reported());
  await openOffice(book);
  await press("Review CR 7");
  await press("Reject collection");
  await enter("Collection review note", "Not seen");
  await press("Review collection decision");
  // Posts an approval behind the open confirmation, which was built on the report's earlier
  // version.
  await book.post(decided());
  await press("Confirm collection decision");
  // The attempt to confirm saves nothing. Once the records are read again, the button must stay
  // disabled.
  await press("Read local records");
  await screen.findByText("Local collection records checked.");
  expect(isEnabled("Confirm collection decision")).toBe(false);
  await press("Back to collection entry");
  // The approval that came first stands, although this screen was about to reject.
  screen.getByRole("heading", { name: "Collection already reviewed · approved" });
  await press("Back to collection queue");
  screen.getByText("0 pending · 1 approved · 0 rejected");
  expect(screen.queryByRole("button", { name: "Clear unsaved collection entry" })).toBeNull();
});

test("a report that was lost is continued by its driver, and the office sees none meanwhile", async () => {
  const book = await createSampleBook();
  await openDriver(book);
  await enterReport();
  await press("Review collection report");
  // Loses the commit, so the screen can't tell whether the report was saved and has to keep the
  // request.
  book.loseNext("commit");
  await press("Confirm collection report");
  await screen.findByText(/^Save result uncertain/);
  // Unmounts the driver's screen only. The book lives on with the unresolved request, which the
  // office meets next.
  cleanup();

  await openOffice(book);
  screen.getByText("A request in another workspace needs recovery. Collection details are hidden.");
  screen.getByText(/^Resolve this request in its original workspace/);
  expect(screen.queryByRole("heading", { name: "Collection review queue" })).toBeNull();
  cleanup();

  await openDriver(book);
  // The driver's own screen shows the original request again, with nothing to re-enter.
  screen.getByText(/^Save a pending report only/);
  await press("Continue original collection request");
  // Continuing ends with one report, not two.
  await screen.findByText("1 pending · 0 approved · 0 rejected");
});

test("a link opens its report, or says above the queue that there is none", async () => {
  // The second report needs its own request id and reference to be saved beside the first.
  const book = await createSampleBook(reported(), reported({ requestId: "collection-2", reference: "CR 8" }));
  await openOffice(book, "?sourceId=collection-1");
  expect(cardOf("Review original collection")).toContain("Reference: CR 7");
  cleanup();
  // Neither of the two reports has this id.
  await openOffice(book, "?sourceId=collection-3");
  expect(screen.getByRole("alert").textContent).toBe(
    "The selected collection is unavailable. Return to current money records.",
  );
  await press("Review CR 8");
  // Choosing a report replaces the id that wasn't found, and the alert goes with it.
  expect(screen.queryByRole("alert")).toBeNull();
});
