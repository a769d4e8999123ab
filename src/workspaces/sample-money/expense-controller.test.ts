/*
 * Drives the expense controller against a sample book whose store can lose a save at a chosen
 * moment. Most tests follow one path: submit an event, look at the snapshot, read again, and
 * compare the book's revision. Several controllers opened on one store play different screens, or
 * the app after a restart. What a controller remembers is thus kept apart from what the store has
 * retained.
 */
import { expect, test } from "vitest";
import { event, recordReceipt, reviewExpense, submitExpense } from "../../../test-support/records/money";
import { createSampleBook } from "../../../test-support/workspaces/sample-book";
import type { SubmitExpense } from "../../money-book/model/commands";
import { expenseTrip, receiptCustomers, sampleExpenseDriver, sampleExpenseOffice } from "./fixtures";

const customer = receiptCustomers[0]!;
/**
 * The request id also serves as the reference, so different ids give different receipts. `seconds`
 * moves the time of the event alone.
 */
const receipt = (requestId: string, seconds = 0) =>
  event(recordReceipt({ requestId, reference: requestId, customerId: customer.id }), seconds, {
    actor: sampleExpenseOffice,
    receiptCustomer: customer,
  });
const expense = (overrides: Partial<SubmitExpense> = {}) =>
  event(submitExpense({ tripId: "LAB-001", ...overrides }), 0, {
    actor: sampleExpenseDriver,
    trip: expenseTrip("LAB-001"),
  });
const photo = {
  id: "7f0e5c1a-0000-4000-8000-000000000001",
  sha256: "a".repeat(64),
  bytes: 9,
  mime: "image/png",
} as const;

/**
 * The given events are in the book before the controller opens. The first reading is done here
 * because `submit` returns false until the phase is "ready".
 */
async function openBook(...events: Parameters<typeof createSampleBook>) {
  const store = await createSampleBook(...events);
  const controller = store.open();
  await controller.read();
  return { store, controller };
}

test("the first event makes the book, and its screen hears of every step", async () => {
  const { store, controller } = await openBook();
  expect(controller.getSnapshot()).toMatchObject({
    phase: "ready",
    data: { book: { revision: 0 }, pending: null },
    message: "Local expense records checked.",
  });
  const steps: unknown[] = [];
  controller.subscribe(() => {
    const { phase, message, data, confirmed } = controller.getSnapshot();
    // While saving, `data` is still that of the last reading, so the first step shows revision 0
    // and no confirmed event.
    steps.push([phase, message, data!.book.revision, confirmed?.command.requestId]);
    // Reading during a save does nothing, now or later.
    if (phase === "saving") void controller.read();
  });
  const submitted = receipt("receipt-1");
  expect(await controller.submit(submitted)).toBe(true);
  const saved = "Customer receipt saved locally. Fully unapplied; trip revenue unchanged.";
  // Just two steps: the reading asked for during the save has added no "loading", neither between
  // them nor afterwards.
  expect(steps).toEqual([
    ["saving", "", 0, undefined],
    ["ready", saved, 1, "receipt-1"],
  ]);
  // The same event again changes nothing. Another event under the same id is refused.
  expect(await controller.submit(submitted)).toBe(true);
  // Same request id, but a time five seconds later makes it another event.
  expect(await controller.submit({ ...submitted, at: receipt("receipt-1", 5).at })).toBe(false);
  expect((await store.read()).book.revision).toBe(1);
});

// The three moments differ in what the store holds afterwards. "retain": nothing. "commit": the
// event is retained, but the book is still at revision 0. "answer": the event is in the book at
// revision 1, and only the reply was lost.
test.for([
  ["retain", 0, "Local expense records checked."],
  ["commit", 0, "Original request retained. Review it before continuing."],
  ["answer", 1, "Original request confirmed in local records."],
] as const)("a save lost at %s is settled by reading", async ([moment, revision, message]) => {
  const { store, controller } = await openBook();
  store.loseNext(moment);
  expect(await controller.submit(receipt("receipt-1"))).toBe(false);
  expect(controller.getSnapshot()).toMatchObject({ phase: "uncertain", confirmed: null });
  // In the phase "uncertain" a submit ends before it reaches the store. Only a reading opens the
  // way again.
  expect(await controller.submit(receipt("receipt-2"))).toBe(false);

  await controller.read();
  expect(controller.getSnapshot()).toMatchObject({ phase: "ready", message, data: { book: { revision } } });
  // The controller remembers the unsettled event, and confirms it only if the reading finds its
  // receipt in the book.
  expect(controller.getSnapshot().confirmed !== null).toBe(moment === "answer");

  // A retained event can be continued, even on a screen that was opened after the app had ended.
  const later = store.open();
  // This controller has no memory of the lost save. It can continue only what the store gives it
  // as `pending`.
  await later.read();
  const isRetained = moment === "commit";
  expect(await later.continueOriginal()).toBe(isRetained);
  // After "commit" the continued event has brought the book from 0 to 1. After "answer" it was at
  // 1 already.
  expect((await store.read()).book.revision).toBe(moment === "retain" ? 0 : 1);
});

test("a screen that reviewed an older book saves nothing", async () => {
  const { store, controller } = await openBook();
  // This goes past the controller, which still holds revision 0 while the book is at 1. Its submit
  // passes on the 0 that the user saw, and is refused.
  await store.post(receipt("receipt-1"));
  expect(await controller.submit(expense())).toBe(false);
  await controller.read();
  const { message, data } = controller.getSnapshot();
  // Nothing is pending, so the refusal came before the event was retained.
  expect([message, data!.book.revision, data!.pending]).toEqual(["Local expense records checked.", 1, null]);
});

test("while a request is retained, nothing else is saved on any screen", async () => {
  const { store, controller } = await openBook();
  const other = store.open();
  await other.read();
  store.loseNext("commit");
  await controller.submit(receipt("receipt-1"));
  // The other screen last read before the request was retained, so its own check passes and the
  // store has to refuse.
  expect(await other.submit(receipt("receipt-2"))).toBe(false);
  await other.read();
  const before = other.getSnapshot();
  expect(await other.submit(receipt("receipt-2"))).toBe(false);
  // Now it knows of the pending request and returns at once. The very same snapshot object shows
  // that no state was set.
  expect(other.getSnapshot()).toBe(before);
});

test("an approval waits for the photos that it relies on, a rejection doesn't", async () => {
  const { store, controller } = await openBook(
    expense({ attachments: [photo] }),
    expense({ requestId: "expense-2" }),
  );
  // Only the first expense has a photo, so only its review names one as viewed.
  const decide = (decision: "approved" | "rejected", requestId: string, expenseId = "expense-1") =>
    event(
      reviewExpense({
        requestId,
        expenseId,
        decision,
        viewedAttachmentIds: expenseId === "expense-1" ? [photo.id] : [],
      }),
      9,
      {
        actor: sampleExpenseOffice,
      },
    );
  // Losing the commit leaves the approval retained, to be continued below with and without the
  // photo.
  store.loseNext("commit");
  await controller.submit(decide("approved", "review-1"));
  await controller.read();
  store.photos.areThere = false;
  expect(await controller.continueOriginal()).toBe(false);
  // The failed attempt left the phase "uncertain", and continuing needs "ready". The approval is
  // still retained after this reading, so it can be tried again.
  await controller.read();
  expect(controller.getSnapshot().data!.pending).not.toBeNull();
  store.photos.areThere = true;
  expect(await controller.continueOriginal()).toBe(true);

  store.photos.areThere = false;
  expect(await controller.submit(decide("rejected", "review-2", "expense-2"))).toBe(true);
  expect(controller.getSnapshot().message).toBe(
    "Sample decision saved: rejected. No payment or financial posting.",
  );
});

test("a book that doesn't add up is not shown, and stays as it is", async () => {
  const { store, controller } = await openBook(receipt("receipt-1"));
  const { db } = await store.lab.database();
  // The book holds one event, so a stored revision of 7 contradicts it.
  await db.execute("UPDATE expense_samples SET revision=7", []);
  await controller.read();
  expect(controller.getSnapshot()).toMatchObject({
    phase: "blocked",
    data: null,
    message: "Local expenses could not be read. Keep this installation; do not clear app data.",
  });
  // A blocked screen has no data, and therefore no reviewed revision to submit with.
  expect(await controller.submit(receipt("receipt-2"))).toBe(false);
  // Putting back the one changed value is enough: the next reading ends the blocked phase and
  // finds the book as it was.
  await db.execute("UPDATE expense_samples SET revision=1", []);
  await controller.read();
  expect(controller.getSnapshot().data!.book.revision).toBe(1);
});
