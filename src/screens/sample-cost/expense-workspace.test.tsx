/*
 * Runs the expenses screen from end to end, in the roles of driver and office, against a sample
 * book with a simulated phone. Tests seed the book with events, act through the labels and buttons
 * a user would find, and check the texts shown or the records saved. They cover entry and
 * approval, refused input, photos, switching roles, claims decided elsewhere, interrupted saves
 * and trip totals. Clock and picture loading are replaced before each test, so that dates and the
 * result of opening a photo are fixed.
 */
import { act, cleanup, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import ExpensesPreview from "../../../routes/expenses-preview";
import { deferred } from "../../../test-support/deferred";
import { allocateFuel, event, reviewExpense, submitExpense } from "../../../test-support/records/money";
import { pick } from "../../../test-support/screens/forms";
import { enter, entered, isEnabled, press, pressOn } from "../../../test-support/screens/hands";
import { goBack, isLeft, openSample } from "../../../test-support/screens/sample-screens";
import { createSampleBook, type SampleBook } from "../../../test-support/workspaces/sample-book";
import type { ReviewDecision, SubmitExpense } from "../../money-book/model/commands";
import {
  expenseTrip,
  sampleExpenseDriver,
  sampleExpenseOffice,
} from "../../workspaces/sample-money/fixtures";

/** A page loads its pictures through these. */
class LoadedPicture {
  onload = () => {};
  onerror = () => {};
  /**
   * Answers in a microtask, as a real picture never loads within the assignment itself; handlers
   * that are set just after src are still called. isReadable is looked up at that later moment.
   */
  set src(_address: string) {
    queueMicrotask(() => (isReadable ? this.onload() : this.onerror()));
  }
}
/**
 * Tests set this to false to make the next pictures fail to load. It is shared by the whole file
 * and so is set back before each test.
 */
let isReadable = true;

beforeEach(() => {
  isReadable = true;
  vi.stubGlobal("Image", LoadedPicture);
  // An evening in UTC, and the next morning in Manila.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2027-03-01T20:00:00.000Z") });
});
// The screen is taken down first, while the stubbed clock and Image are still in place.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * An expense already reported by the sample driver, for LAB-001 unless changes names another trip.
 * The trip facts are built from the command, so the two can't disagree.
 */
const reported = (requestId: string, changes: Partial<SubmitExpense> = {}) => {
  const command = submitExpense({ requestId, tripId: "LAB-001", ...changes });
  return event(command, 0, { actor: sampleExpenseDriver, trip: expenseTrip(command.tripId) });
};
/**
 * An office decision on a claim, with a request id derived from the claim's: "fuel-1" gives
 * "fuel-1-review".
 */
const decided = (expenseId: string, decision: ReviewDecision) =>
  event(reviewExpense({ requestId: `${expenseId}-review`, expenseId, decision }), 1, {
    actor: sampleExpenseOffice,
  });

const open = (book: SampleBook) => openSample(book, "/expenses-preview", ExpensesPreview);

const turnTo = (role: "Expense entry" | "Office review") =>
  pressOn(screen.getByRole("radio", { name: role }));

/** Puts a picture in front of the camera. */
async function photograph({ phone }: SampleBook, start = [0xff, 0xd8, 0xff], length = 100) {
  // The filler only gives the file its length. What the start bytes are decides its type: the
  // default start is accepted, while the one that the photo test passes in is refused.
  const bytes = new Uint8Array(length).fill(7);
  bytes.set(start);
  // A new name for each picture, so that several photos in one test are separate files.
  const uri = `file:///camera/${phone.crypto.randomUuid()}.jpg`;
  await phone.files.createFile(uri, bytes);
  // Replaces the list, so the next photo taken or chosen is this one.
  phone.camera.pictures = [uri];
}

/**
 * Clears the field first, because enter adds to the text that is already there.
 */
async function replace(label: string, text: string) {
  await userEvent.clear(screen.getByLabelText(label));
  await enter(label, text);
}
/**
 * Fills each field but the date, which a new draft already sets to today. A draft entered this way
 * can be submitted without a photo.
 */
async function enterExpense() {
  await pick("Sample trip: Choose assigned trip", "LAB-002 · Example Construction");
  await pick("Category: Choose expense category", "Toll");
  await pick("Payment source: Choose payment source", "My own money");
  await enter("Expense amount in pesos", "250.5");
  await enter("Expense description", "Skyway");
}

test("a driver's expense is approved once its photo was seen", async () => {
  const book = await createSampleBook();
  await open(book);
  // The clock stands at 20:00 UTC on 1 March. Manila is eight hours ahead, at 04:00 on 2 March.
  expect(entered("Expense incurred date YYYY-MM-DD")).toBe("2027-03-02");
  // Submitted while still empty: the missing trip is reported, and the form stays as it is.
  await press("Submit sample expense");
  expect(screen.getByRole("alert").textContent).toBe("Choose a sample trip.");
  await enterExpense();
  await photograph(book);
  await press("Take receipt photo");
  await press("Preview photo 1");
  await screen.findByText("Photo opened · File integrity checked");
  await press("Close photo");
  await press("Submit sample expense");
  await screen.findByText("Expense saved locally · Pending sample office review.");
  screen.getByRole("heading", { name: "₱250.50 · Toll" });
  screen.getByText("1 local expense claim");
  // A saved expense clears the draft, so a second press can't report the same one again.
  expect(entered("Expense description")).toBe("");

  await turnTo("Office review");
  await press(/^Review expense/);
  await enter("Expense review note", "Receipt checked");
  // The note is there, but the photo hasn't been opened in this review. That the driver had
  // previewed it doesn't count.
  expect(isEnabled("Approve sample")).toBe(false);
  // A photo that can't be opened takes back the decision. The claim can still be rejected.
  await press("Reject sample");
  // From here the picture fails to load, so the attempt to open it ends in invalid.
  isReadable = false;
  await press("Open supporting photo 1");
  await screen.findByText(/^Photo unavailable or integrity check failed/);
  await press("Close photo");
  // The reject button is back only because the decision was cleared; while one is set, the
  // confirmation card takes its place.
  await waitFor(() => expect(isEnabled("Reject sample")).toBe(true));
  expect(isEnabled("Approve sample")).toBe(false);
  isReadable = true;
  await press("Open supporting photo 1");
  await screen.findByText("Photo opened · File integrity checked");
  await press("Close photo");
  await press("Approve sample");
  // Typed after the approval, this makes the note "Receipt checked twice" and takes the decision
  // back. Approve therefore has to be pressed a second time before the confirmation is offered.
  await enter("Expense review note", " twice");
  await press("Approve sample");
  await press("Confirm approval");
  await screen.findByText("Sample decision saved: approved. No payment or financial posting.");
  const [claim] = (await book.read()).book.records;
  // The saved decision carries the final note and the id of the photo that was opened, not just
  // the status.
  expect(claim).toMatchObject({
    status: "approved",
    decision: { note: "Receipt checked twice", viewedAttachmentIds: [claim!.attachments![0]!.id] },
  });
  // With the draft saved and the review finished nothing is left to lose, so the screen is left
  // without a question.
  goBack();
  expect(isLeft()).toBe(true);
});

test("an expense that could never be paid is refused, and one of earlier days opens", async () => {
  // The seeded claim breaks both rules that the form applies: its amount is twice the limit for
  // one report, and its date is a week after the test's today. It must still be read and shown,
  // since those rules hold for new reports.
  await open(
    await createSampleBook(reported("old", { amountPesos: "2000000000", incurredDate: "2027-03-09" })),
  );
  screen.getByRole("heading", { name: "₱2,000,000,000.00 · Fuel" });
  await enterExpense();
  // One centavo above the limit, and one day after today: each wrong value is the nearest that has
  // to be refused.
  for (const [label, wrong, right, refusal] of [
    ["Expense amount in pesos", "1000000000.01", "250.5", "One report can be of up to ₱1,000,000,000.00."],
    [
      "Expense incurred date YYYY-MM-DD",
      "2027-03-03",
      "2027-03-02",
      "Incurred date cannot be in the future. By the clock, today is 2027-03-02.",
    ],
  ] as const) {
    await replace(label, wrong);
    await press("Submit sample expense");
    expect((await screen.findByRole("alert")).textContent).toBe(refusal);
    // Put right before the next round, so that each refusal has a single cause.
    await replace(label, right);
  }
  await press("Submit sample expense");
  await screen.findByText("2 local expense claims");
});

test("photos are taken one at a time, and hold the screen meanwhile", async () => {
  const book = await createSampleBook();
  // Stays open until the test resolves it, which keeps the screen in the middle of taking a photo.
  const camera = deferred<null>();
  const { takePhoto } = book.phone.pictures;
  let opened = 0;
  book.phone.pictures.takePhoto = () => {
    opened += 1;
    return camera.promise;
  };
  await open(book);
  const button = screen.getByRole("button", { name: "Take receipt photo" });
  // Both clicks fall within one act, before the button can be drawn as disabled. The second has to
  // be stopped by the screen's logic, and the count of openings shows that it was.
  act(() => {
    button.click();
    button.click();
  });
  await screen.findByText("Opening and checking photo…");
  expect([opened, isEnabled("Submit sample expense")]).toEqual([1, false]);
  expect(screen.getByRole("radio", { name: "Office review" }).getAttribute("aria-disabled")).toBe("true");
  // Leaving is held up as well, with a message, until the photo is done.
  goBack();
  await screen.findByText("Wait for the local save result before leaving.");
  await press("OK");
  // Null stands for a camera that was closed without a picture. The button comes back and no photo
  // is added.
  camera.resolve(null);
  await screen.findByRole("button", { name: "Take receipt photo" });
  book.phone.pictures.takePhoto = takePhoto;

  const refusal = async () => (await screen.findByRole("alert")).textContent;
  // Only the camera needs this permission. It stays denied for the rest of the test, and choosing
  // a photo works all the same.
  book.phone.camera.permission.granted = false;
  await press("Take receipt photo");
  expect(await refusal()).toMatch(/^Camera permission is unavailable/);
  await photograph(book, [0x47, 0x49, 0x46]);
  await press("Choose sample photo");
  expect(await refusal()).toBe("Use a JPEG or PNG photo.");
  // One byte more than 8 × 1024 × 1024, or 8,388,608.
  await photograph(book, [0xff, 0xd8, 0xff], 8_388_609);
  await press("Choose sample photo");
  expect(await refusal()).toMatch(/^Photo could not be copied and checked/);
  for (const number of [1, 2, 3]) {
    await photograph(book);
    await press("Choose sample photo");
    await screen.findByRole("heading", { name: `Photo ${number}` });
  }
  // Three photos fill the draft, and the button for more is locked.
  expect(isEnabled("Choose sample photo")).toBe(false);
  goBack();
  await press("Keep editing");
  // Removed from the last to the first, so that the numbers of those still to go stay the same.
  for (const number of [3, 2, 1]) await press(`Remove photo ${number} from draft`);
  // A photo that was added and taken out again is nothing to lose.
  goBack();
  expect(isLeft()).toBe(true);
});

test("each role finds again what it had begun, also after the other has saved", async () => {
  const book = await createSampleBook(reported("fuel-1"));
  await open(book);
  await enterExpense();
  await turnTo("Office review");
  await press(/^Review expense/);
  await enter("Expense review note", "Too old");
  await turnTo("Expense entry");
  expect(entered("Expense description")).toBe("Skyway");
  await turnTo("Office review");
  expect(entered("Expense review note")).toBe("Too old");
  // The office saves its decision while the driver's draft is still unsent. Saving in one role
  // must clear only that role's own work.
  await press("Reject sample");
  await press("Confirm rejection");
  await screen.findByText(/^Sample decision saved: rejected/);
  await turnTo("Expense entry");
  expect(entered("Expense description")).toBe("Skyway");
});

test("the queue opens again when another screen has decided the claim under review", async () => {
  // Two claims of different trips, so that one is left in the queue when the other is decided.
  const book = await createSampleBook(reported("fuel-1"), reported("fuel-2", { tripId: "LAB-003" }));
  await open(book);
  await turnTo("Office review");
  await press("Review expense fuel-1");
  // While fuel-1 is reviewed, the other claim's button is locked and the card of fuel-1 itself is
  // gone from the queue.
  expect(isEnabled("Review expense fuel-2")).toBe(false);
  expect(screen.queryByRole("button", { name: "Review expense fuel-1" })).toBeNull();
  await enter("Expense review note", "Fine");
  await press("Approve sample");
  // Decided behind the screen's back: the screen still shows fuel-1 as pending, so the
  // confirmation that follows comes too late.
  await book.post(decided("fuel-1", "rejected"));
  await press("Confirm approval");
  await press("Read local records");
  await screen.findByText("1 of 2 claims shown · Pending · All trips");
  // After reading again the claim is no longer pending, so its review is closed and its note
  // doesn't pass to fuel-2.
  expect(screen.queryByLabelText("Expense review note")).toBeNull();
  await press("Review expense fuel-2");
  expect(entered("Expense review note")).toBe("");
  await press("Close review");

  await pick("Filter trip: All trips", "LAB-001 · Sample Builders");
  screen.getByRole("heading", { name: "No pending claims in this view" });
  // LAB-001 holds just the rejected fuel-1. The chips for pending and approved lead to two
  // different empty messages, and "All" finds the one claim.
  await press("Queue Approved: 0");
  screen.getByRole("heading", { name: "No claims match these filters" });
  await press("Queue All: 1");
  screen.getByText("Rejected in local sample");
  // Clears both filters at once: back to pending claims, and to all trips.
  await press("Reset review filters");
  screen.getByText("1 of 2 claims shown · Pending · All trips");
});

// Three points at which a save can break off. At "retain" the request wasn't kept and is submitted
// again; at "commit" it was kept and is continued; at "answer" it was already saved and needs no
// further press. Each has to end with exactly one record.
test.for([
  ["retain", "Local expense records checked.", "Submit sample expense"],
  ["commit", "Original request retained. Review it before continuing.", "Continue original request"],
  ["answer", "Original request confirmed in local records.", null],
] as const)("an expense that was lost at %s is saved once", async ([moment, message, next]) => {
  const book = await createSampleBook();
  await open(book);
  await enterExpense();
  book.loseNext(moment);
  await press("Submit sample expense");
  await press("Read local records");
  await screen.findByText(message);
  // Only a request that is retained but not yet saved locks the form, since a new submission
  // beside it could report the expense twice.
  expect(isEnabled("Submit sample expense")).toBe(moment !== "commit");
  if (next) await press(next);
  await screen.findByRole("heading", { name: "₱250.50 · Toll" });
  expect(entered("Expense description")).toBe("");
  // Counted in the book itself, because the screen alone would not prove that no second record was
  // written.
  expect((await book.read()).book.records).toHaveLength(1);
});

test("a retained split of fuel is settled by the office, and by no driver", async () => {
  const book = await createSampleBook(reported("expense-1"), decided("expense-1", "approved"));
  const office = book.open();
  await office.read();
  // Breaks off the fuel split after it was retained, so the screen opens with an office request
  // still to be settled.
  book.loseNext("commit");
  // ₱500 of the claim reported for LAB-001 is to count for LAB-002.
  const lines = [{ tripId: "LAB-002", amountPesos: "500" }];
  await office.submit(
    event(allocateFuel({ lines }), 2, {
      actor: sampleExpenseOffice,
      allocationTrips: [expenseTrip("LAB-002")],
    }),
  );
  // The screen opens in the driver's role, which may only point to the office for the recovery.
  await open(book);
  screen.getByText(/^An office request needs recovery. Switch to Office review/);
  await turnTo("Office review");
  // Totals are withheld until the request is settled, as they would lack the split.
  expect(screen.queryByRole("button", { name: "Show trip expense totals" })).toBeNull();
  await press("Continue original request");
  await screen.findByText(/^Fuel allocation saved locally/);

  // Each trip counts its own share of the split expense.
  await press("Show trip expense totals");
  // The summary starts at LAB-001, where the claim was reported. LAB-002 has no claim of its own,
  // so its ₱500.00 can only come from the split.
  await pick("Summary trip: LAB-001 · Sample Builders", "LAB-002 · Example Construction");
  screen.getByRole("img", { name: "Approved costs recorded: ₱500.00, 1 claim" });
  screen.getByRole("heading", { name: "Trip margin unavailable" });
});

test("totals beyond what the book can add up leave the claims readable", async () => {
  // In centavos each amount is 9,000,000,000,000,000, just below Number.MAX_SAFE_INTEGER at
  // 9,007,199,254,740,991. Both are claims of LAB-001, and their sum is twice as much and beyond
  // that limit.
  const most = { amountPesos: "90000000000000" };
  await open(await createSampleBook(reported("fuel-1", most), reported("fuel-2", most)));
  await turnTo("Office review");
  await press("Show trip expense totals");
  // Only the summary gives way. The number of claims is still shown, because it doesn't depend on
  // the sum.
  expect(screen.getByRole("alert").textContent).toMatch(/^Expense summary unavailable/);
  screen.getByText("2 local expense claims");
});
