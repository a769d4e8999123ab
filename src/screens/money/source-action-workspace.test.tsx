/*
 * Drives the action workspace by pressing and typing as a user would, in an office where a driver
 * has already reported ₱12,500.50 of fuel. The shared opener builds the office and the screen, and
 * can show another action in the same office, which the fuel test needs after its approval. The
 * tests cover a cash shortage, the photo check before an approval, the split of fuel, leaving with
 * unsaved entries, and the lock when the phone goes to the background.
 */
import { cleanup, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { pick } from "../../../test-support/screens/forms";
import { enter, isEnabled, press, refused, tick, line } from "../../../test-support/screens/hands";
import { showInHome } from "../../../test-support/screens/home-screen";
import { drawPictures } from "../../../test-support/screens/office-screens";
import { openOfficeAfterReports } from "../../../test-support/workspaces/office-after-reports";
import { driver } from "../../../test-support/workspaces/preview-workspace";
import { manilaDate } from "../../basics/dates";
import type { ActionIntent } from "../../money-book/messages/source-actions";
import type { VerifyPhoto } from "../../ui/kit/photo-opening";
import { SourceActionWorkspace } from "./source-action-workspace";

beforeEach(drawPictures);
// Screens are taken down first, so that none is still mounted when the mocks and stubbed globals
// are put back.
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/**
 * Serves the tests in which the action itself matters little: one text field is enough to have
 * something to lose.
 */
const COVERAGE: ActionIntent = { view: "trip", sourceId: "FIELD-001", action: "set-coverage" };

/** The owner has opened an action; without an intent, the review of the fuel that a driver reported. */
async function openAction(intent?: ActionIntent) {
  const office = await openOfficeAfterReports([
    { kind: "expense", amount: "12500.50", description: "Diesel", category: "fuel" },
  ]);
  const { finance, financialAction, review } = office.runtime;
  const { lease } = office;
  // The single report filed above is the first row, so the assertion holds as long as a report is
  // filed here.
  const { sourceId } = review.getSnapshot().rows[0]!.claim;
  const expense = await finance.prepare(sourceId);
  const verifyPhoto: VerifyPhoto = async (photo) => {
    const { uri, loaded } = await finance.openProof(lease.companyId, lease.token, sourceId, photo.id);
    // The photo's address is handed on only after loading has settled. If loading fails, the whole
    // check rejects and no address is returned.
    await loaded();
    return uri;
  };
  const onBack = vi.fn<() => void>();
  const show = (chosen: ActionIntent) => {
    // A test may show a second action. Without this, both screens would be mounted and lookups by
    // label could find two matches.
    cleanup();
    const controller = financialAction(lease, chosen);
    showInHome(() => (
      <SourceActionWorkspace controller={controller} onBack={onBack} verifyPhoto={verifyPhoto} />
    ));
  };
  show(intent ?? expense);
  return { ...office, expense, onBack, show };
}

/**
 * Takes the reported expense through its approval. The photo has to be opened first, because the
 * review refuses an approval while one is unseen.
 */
async function approve() {
  await press("Open supporting photo 1");
  await screen.findByText("Photo opened · File integrity checked");
  await press("Close photo");
  await press("Approve expense");
  await enter("Expense review note", "Receipt matches");
  await press("Review expense decision");
  await press("Confirm financial action");
  // Waits for the confirmation, so that a test that goes on from here finds the approval recorded.
  await screen.findByText("Original action confirmed. Return to source records for current totals.");
}

test("cash that a driver hands over beyond what they hold is confirmed as a shortage", async () => {
  const { phone } = await openAction({
    view: "driver-cash",
    sourceId: driver.id,
    action: "record-driver-cash",
  });
  await pick("Cash record: Choose cash record", "Cash handover received");
  await enter("Cash amount (PHP)", "3000");
  // The date comes from the phone's own clock and is turned into a Manila date, so that the entry
  // agrees with the time that the app goes by.
  await enter("Cash date (YYYY-MM-DD)", manilaDate(phone.clock.now()));
  await enter("Cash evidence reference", "HO 1");
  await enter("Cash verification note", "Counted");
  await tick();
  await press("Review cash record");
  // The driver has no tracked cash here, so 0 − 3,000 gives -₱3,000.00, which is shown with a hint
  // and not refused. The label is an element of its own, so the whole line is read from its
  // parent.
  const result = (await screen.findByText("Tracked cash after this record:")).parentElement!;
  expect(result.textContent).toBe("Tracked cash after this record: -₱3,000.00 · Check evidence");
});

test("an expense is approved by who has seen its photos, and its amount beside the decision", async () => {
  await openAction();
  await press("Approve expense");
  await press("Review expense decision");
  await screen.findByText("Review note is required (up to 240 characters).");
  // Only the note is marked at first. The unopened photo is reported on the next try, once the
  // note is there.
  expect(refused()).toEqual(["Expense review note"]);
  await enter("Expense review note", "Receipt matches");
  await press("Review expense decision");
  await screen.findByText("Open every supporting photo before approval.");
  await press("Open supporting photo 1");
  await screen.findByText("Photo opened · File integrity checked");
  await press("Close photo");
  screen.getByText("Photo 1 · Viewed");
  await press("Review expense decision");

  // The question repeats the amount and the note, so that the user confirms what they can see.
  await screen.findByRole("heading", { name: "Confirm this action?" });
  screen.getByText("₱12,500.50");
  screen.getByText("Receipt matches");
  await press("Confirm financial action");
  await screen.findByText("Original action confirmed. Return to source records for current totals.");
  // Recovery has to recognise the receipt of this very request as its answer, and not as that of
  // an earlier one.
  await press("Open original request recovery");
  await screen.findByText("Original request confirmed");
});

test("fuel is split to trips that have no other part of it", async () => {
  const { expense, show } = await openAction();
  await approve();
  // Keeps the record of the expense's intent and changes the action alone. The approval comes
  // first, since an allocation splits an approved expense.
  show({ ...expense, action: "allocate-fuel" });
  await press("Allocation trip 1: Choose trip");
  await press(/^FIELD-002/);
  await press("Add another trip");
  await press("Add another trip");
  // With three rows on the form, no further one can be added.
  expect(isEnabled("Add another trip")).toBe(false);
  await press("Allocation trip 2: Choose trip");
  // The trip chosen in row 1 is no longer offered in row 2, so one trip can't get two parts.
  expect(screen.queryByRole("button", { name: /^FIELD-002/ })).toBeNull();
  await press("Close choices");
  // The empty rows are removed from the last one up, which leaves only the filled row to review.
  await press("Remove allocation row 3");
  await press("Remove allocation row 2");
  await enter("Fuel amount 1 in pesos", "2500.50");
  await enter("Fuel allocation note", "Shared");
  await press("Review fuel allocation");
  // 12,500.50 − 2,500.50 leaves 10,000.00. The next line gives the same sum as fuel that no trip
  // carries yet.
  await line("Remaining fuel after this allocation: ₱10,000.00");
  await line("Counts for no trip until you split it, too: ₱10,000.00");
});

test("whoever leaves is asked, if there is something to lose", async () => {
  const { onBack } = await openAction(COVERAGE);
  await screen.findByLabelText("Checklist review reason");
  await press("Back to source records");
  // Nothing was entered, so the first press leaves at once, without a question.
  expect(onBack).toHaveBeenCalledTimes(1);

  await enter("Checklist review reason", "No toll road");
  await press("Back to source records");
  screen.getByText("Leave this action?");
  await press("Keep editing");
  expect(screen.getByLabelText<HTMLTextAreaElement>("Checklist review reason").value).toBe("No toll road");
  await press("Back to source records");
  await press("Leave action");
  // One call came from the untouched form and one from "Leave action". Asking the question and
  // "Keep editing" must add none.
  expect(onBack).toHaveBeenCalledTimes(2);
});

test("a phone that was left shows no entries, and reads the record again when asked", async () => {
  const { phone, runtime, choose } = await openAction(COVERAGE);
  await enter("Checklist review reason", "No toll road");
  await press("Cost category: Choose category");
  // A list of choices is open at this moment, so the test also shows that the lock takes away what
  // lies over the form.
  phone.moveTo("background");
  await screen.findByText(/^Action locked\./);
  expect(screen.queryByRole("button", { name: "Close choices" })).toBeNull();
  phone.moveTo("foreground");
  await runtime.account.restore();
  await choose();
  await press("Read current action source");
  // The record is read afresh and the form starts empty: what was typed before the lock must not
  // come back.
  expect((await screen.findByLabelText<HTMLTextAreaElement>("Checklist review reason")).value).toBe("");
});
