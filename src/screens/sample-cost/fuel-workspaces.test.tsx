/*
 * Drives the fuel allocation and fuel correction screens through their visible texts, over a
 * sample book that holds one ₱1,000.00 expense. A test builds the book from events in order
 * (reported, approved, perhaps a split), opens a screen on it, fills in the form with a shared
 * helper and checks what is shown or recorded. The book outlives the screen, so a test can post an
 * event behind an open form, lose a request on its way, or unmount one screen and open another on
 * the same records. Posted commands carry the version they expect, so their order matters.
 */
import { cleanup, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import FuelCorrectionsPreview from "../../../routes/fuel-corrections-preview";
import FuelPreview from "../../../routes/fuel-preview";
import {
  allocateFuel,
  at,
  event,
  reverseFuel,
  reviewExpense,
  submitExpense,
} from "../../../test-support/records/money";
import { pick } from "../../../test-support/screens/forms";
import { enter, entered, isEnabled, press } from "../../../test-support/screens/hands";
import { goBack, isLeft, openSample } from "../../../test-support/screens/sample-screens";
import { createSampleBook, type SampleBook } from "../../../test-support/workspaces/sample-book";
import {
  expenseTrip,
  sampleExpenseDriver,
  sampleExpenseOffice,
  sampleExpenseOwner,
} from "../../workspaces/sample-money/fixtures";

// Faking Date alone pins the clock while real timeouts keep running, which the polling findBy
// queries depend on.
beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"], now: new Date(at(1000)) }));
afterEach(cleanup);
afterEach(() => void vi.useRealTimers());

const trip = expenseTrip("LAB-001");
const reported = event(submitExpense({ tripId: trip.id, amountPesos: "1000" }), 0, {
  actor: sampleExpenseDriver,
  trip,
});
const approved = event(reviewExpense(), 0, { actor: sampleExpenseOffice });
/** Gives amounts of the expense to trips, as another screen would. */
function split(amounts: Readonly<Record<string, string>>, expectedVersion = 2) {
  // The trip ids are object keys, so one call can't name the same trip twice.
  const lines = Object.entries(amounts).map(([tripId, amountPesos]) => ({ tripId, amountPesos }));
  // With the default version the request id becomes "split-2", the id that reversed() names as its
  // allocation. A split posted at another version could not be taken back with that helper.
  const command = allocateFuel({ requestId: `split-${expectedVersion}`, expectedVersion, lines });
  return event(command, expectedVersion, {
    actor: sampleExpenseOffice,
    allocationTrips: lines.map(({ tripId }) => expenseTrip(tripId)),
  });
}
/**
 * The default version is 3 because the reported, approved and split events come first. The version
 * is also part of the request id, so two reversals in one test (3, then 4) count as different
 * requests.
 */
const reversed = (tripId: string, expectedVersion = 3) =>
  event(
    reverseFuel({
      requestId: `unsplit-${expectedVersion}`,
      allocationRequestId: "split-2",
      tripId,
      expectedVersion,
    }),
    10,
    {
      actor: sampleExpenseOwner,
      trip: expenseTrip(tripId),
    },
  );

/**
 * Opens a screen with the expense already chosen. Passing an empty query instead starts with no
 * source, which leaves the choice to the test.
 */
const SOURCE = "?sourceId=expense-1";
const openSplit = (book: SampleBook, query = SOURCE) =>
  openSample(book, `/fuel-preview${query}`, FuelPreview);
const openCorrection = (book: SampleBook, query = SOURCE) =>
  openSample(book, `/fuel-corrections-preview${query}`, FuelCorrectionsPreview);

/**
 * Fills in two lines, 250 and 100.5 pesos, and ends on the confirmation card. It expects an
 * approved expense to be chosen and both trips to be free.
 */
async function enterSplit() {
  await pick("Allocation trip 1: Choose trip", "LAB-002 · Example Construction");
  await enter("Fuel amount 1 in pesos", "250");
  await press("Add another trip");
  await press("Allocation trip 2: Choose trip");
  expect(screen.queryByRole("button", { name: /^LAB-002 · Example/ })).toBeNull();
  await press("LAB-003 · Practice Hardware");
  await enter("Fuel amount 2 in pesos", "100.5");
  // The first review is pressed without a note on purpose: it has to be refused with an alert, and
  // the lines entered so far have to survive for the second press.
  await press("Review fuel allocation");
  expect(screen.getByRole("alert").textContent).toBe("Allocation note is required (up to 240 characters).");
  await enter("Fuel allocation note", "Shared tank");
  await press("Review fuel allocation");
}

/**
 * Needs a book in which LAB-002 holds an active line of exactly ₱300.00, since the option is found
 * by its full label.
 */
async function enterCorrection() {
  await pick("Original allocation: Choose active allocation", "LAB-002 · Example Construction · ₱300.00");
  // A reason of blanks alone counts as no reason, so the review button stays off.
  await enter("Fuel correction reason", " ");
  expect(isEnabled("Review fuel correction")).toBe(false);
  await enter("Fuel correction reason", "Wrong trip");
  await press("Review fuel correction");
}

test("an approved expense is split, and stays in sight with what is left of it", async () => {
  const book = await createSampleBook(reported, approved);
  await openSplit(book, "");
  await pick("Approved fuel source: Choose saved expense", "LAB-001 · Sample Builders · ₱1,000.00 · Diesel");
  screen.getByText("Available for first split:");
  await press("Review fuel allocation");
  expect(screen.getByRole("alert").textContent).toBe("Choose a sample trip.");
  // Once a source is chosen, the picker's label carries its name. Choosing the same expense again
  // clears the alert.
  await pick(
    "Approved fuel source: LAB-001 · Sample Builders · ₱1,000.00",
    "LAB-001 · Sample Builders · ₱1,000.00 · Diesel",
  );
  expect(screen.queryByRole("alert")).toBeNull();
  await enterSplit();
  const card = screen.getByRole("heading", { name: "Confirm fuel allocation?" }).parentElement!;
  expect(card.textContent).toContain("LAB-003 · Practice Hardware · 100.5 PHP");
  // 1,000.00 − 250.00 − 100.50 = 649.50.
  expect(card.textContent).toContain("Remaining after save: ₱649.50");
  expect(card.textContent).toContain("This replaces the full expense attribution to LAB-001.");
  await press("Confirm fuel allocation");

  await screen.findByText("Fuel allocation saved locally. No payment or financial posting.");
  screen.getByText("₱649.50");
  screen.getByRole("heading", { name: "LAB-003 · ₱100.50" });
  // Saving empties the form, so the note is blank and no further trip can be added, and going back
  // then leaves the screen without a question.
  expect(entered("Fuel allocation note")).toBe("");
  expect(isEnabled("Add another trip")).toBe(false);
  goBack();
  expect(isLeft()).toBe(true);
});

// Each row gives the moment of the loss, the message after reading the records, and the button
// that finishes the job. Lost at "retain", the split is confirmed afresh; at "commit", the
// retained request is continued; at "answer", it is already recorded and nothing is left to press.
test.for([
  ["retain", "Local expense records checked.", "Confirm fuel allocation"],
  ["commit", "Original request retained. Review it before continuing.", "Continue original allocation"],
  ["answer", "Original request confirmed in local records.", null],
] as const)("a split that was lost at %s is saved once", async ([moment, message, next]) => {
  const book = await createSampleBook(reported, approved);
  await openSplit(book);
  await enterSplit();
  // Set just before confirming, so that the loss hits the split and not an earlier request.
  book.loseNext(moment);
  await press("Confirm fuel allocation");
  await press("Read local records");
  await screen.findByText(message);
  // The expense stays in sight while a request is retained, and nothing is entered.
  screen.getByRole("heading", { name: "Fuel source · ₱1,000.00" });
  // The source can be changed again only in the "answer" case, where the request is settled.
  expect(isEnabled("Approved fuel source: LAB-001 · Sample Builders · ₱1,000.00")).toBe(moment === "answer");
  if (next) await press(next);
  await screen.findByRole("heading", { name: "LAB-003 · ₱100.50" });
  // Two allocations are the two lines of one split. A repeat recorded as a second split would show
  // up here as more.
  expect((await book.read()).book.records[0]?.fuelAllocations).toHaveLength(2);
});

test("a split that another screen has left no room for can be given up", async () => {
  const book = await createSampleBook(reported, approved);
  await openSplit(book);
  await enterSplit();
  // Takes the whole ₱1,000.00 after the form was reviewed, so the 350.50 waiting for confirmation
  // no longer fits.
  await book.post(split({ "LAB-001": "1000" }));
  await press("Confirm fuel allocation");
  await press("Read local records");
  await screen.findByText("Fully allocated · No remaining balance");
  expect(screen.queryByRole("heading", { name: "Confirm fuel allocation?" })).toBeNull();
  // Clearing is the way out: it drops the entered lines and frees the source picker.
  await press("Clear unsaved allocation");
  expect(isEnabled("Approved fuel source: LAB-001 · Sample Builders · ₱1,000.00")).toBe(true);
});

test("one line is taken back, and its trip can have another", async () => {
  const book = await createSampleBook(reported, approved, split({ "LAB-002": "300", "LAB-003": "500" }));
  await openCorrection(book);
  await enterCorrection();
  const card = screen.getByRole("heading", { name: "Confirm fuel reversal?" }).parentElement!;
  // The split leaves 1,000 − 300 − 500 = 200, and taking back the 300 makes it 500.
  expect(card.textContent).toContain("Remaining after reversal: ₱500.00");
  await press("Confirm fuel reversal");
  await screen.findByText("Fuel correction saved locally. Balance restored; no cash moved.");
  const line = screen.getByRole("heading", { name: "LAB-002 · ₱300.00" }).parentElement!;
  // textContent joins neighbouring elements without a space, hence "historyReason:".
  expect(line.textContent).toContain("Reversed · Original kept in historyReason:  Wrong trip");
  await press("Original allocation: Choose active allocation");
  expect(screen.queryByRole("button", { name: "LAB-002 · Example Construction · ₱300.00" })).toBeNull();
  await press("Close choices");
  // Unmounts the correction screen first, so that the queries below see the allocation screen
  // alone.
  cleanup();

  await openSplit(book);
  await press("Allocation trip 1: Choose trip");
  screen.getByRole("button", { name: "LAB-002 · Example Construction" });
  // LAB-003 still has an active line and is not offered, whereas LAB-002 is free again after its
  // reversal.
  expect(screen.queryByRole("button", { name: "LAB-003 · Practice Hardware" })).toBeNull();
});

test("a correction of an expense that has changed is reviewed again", async () => {
  const book = await createSampleBook(reported, approved, split({ "LAB-002": "300", "LAB-003": "500" }));
  await openCorrection(book);
  await enterCorrection();
  // Reverses the other line and moves the expense on to version 4. The entered correction of
  // LAB-002 is still possible, but its card can't be confirmed until it has been reviewed against
  // the new balance.
  await book.post(reversed("LAB-003"));
  await press("Confirm fuel reversal");
  await press("Read local records");
  await screen.findByRole("heading", { name: "Confirm fuel reversal?" });
  expect(isEnabled("Confirm fuel reversal")).toBe(false);
  await press("Back to correction");
  await press("Review fuel correction");
  // This time the selected line itself is reversed, at version 4, so another review can't help and
  // the correction has to be cleared.
  await book.post(reversed("LAB-002", 4));
  await press("Confirm fuel reversal");
  await press("Read local records");
  await screen.findByText(/^Selected allocation is no longer active/);
  screen.getByText("No active allocations to reverse");
  await press("Clear unsaved correction");
  expect(isEnabled("Correction fuel source: LAB-001 · Sample Builders · ₱1,000.00")).toBe(true);
});

test("a correction that was retained is continued where it was made, and nowhere else", async () => {
  const book = await createSampleBook(reported, approved, split({ "LAB-002": "300" }));
  await openCorrection(book);
  await enterCorrection();
  // A loss at "commit" leaves the request retained in the book, where it survives the unmounting
  // below.
  book.loseNext("commit");
  await press("Confirm fuel reversal");
  await press("Read local records");
  await screen.findByRole("button", { name: "Continue original correction" });
  cleanup();
  await openSplit(book);
  // The allocation screen points to the correction screen while the reversal is unsettled.
  screen.getByText("An owner correction needs recovery. Open Fuel corrections.");
  cleanup();
  await openCorrection(book);
  // The reopened screen rebuilds the card from the retained request: 700 left plus the 300 taken
  // back is 1,000.
  expect(screen.getByText(/^Readback did not/).parentElement!.textContent).toContain(
    "Remaining after reversal: ₱1,000.00",
  );
  await press("Continue original correction");
  await screen.findByText("Reversed · Original kept in history");
});

const MISSING = "The selected fuel source is no longer eligible. Choose a current approved source.";
test("an expense that can't be split or corrected yet is not chosen", async () => {
  // Without the approval the expense can't be split. Once approved below, it still has no
  // allocation to correct, so the other screen refuses the same link with the same message.
  const book = await createSampleBook(reported);
  await openSplit(book);
  expect(screen.getByRole("alert").textContent).toBe(MISSING);
  screen.getByText("No approved fuel source yet. Submit and review a sample fuel expense first.");
  cleanup();
  await book.post(approved);
  await openCorrection(book);
  expect(screen.getByRole("alert").textContent).toBe(MISSING);
  screen.getByText("No fuel allocations to correct yet.");
});
