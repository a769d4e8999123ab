/*
 * Takes in expense claims and the office's verdict on them. A claim is stored as pending at
 * version 1, and a review replaces it with an approved or rejected copy at version 2. The version
 * ties a review to the state the reviewer saw. Photos are bound to one expense when the claim is
 * stored, and the review checks which of them were viewed.
 */
import { companyOf, notBefore } from "../book/book-state";
import { requireRoom } from "../book/full-book";
import { expenseText, validateExpenseDraft } from "../checks";
import { requireCost } from "../cost-error";
import { attachmentSignature, validateViewedAttachments } from "../costs/photos";
import { expenseId } from "../identifier";
import type { ReviewExpense, SubmitExpense } from "../model/commands";
import type { ExpenseRecord } from "../model/records";
import { signatureOf, type CommandRule } from "./command-rule";

export const submitExpense: CommandRule<SubmitExpense> = {
  openToDrivers: true,
  capacity: "remainder",
  // Claims and reviews draw on the same limit, so both rules name both kinds.
  countedAs: () => ["submit", "review"],

  check(state, { actor, command, trip }) {
    validateExpenseDraft(command);
    // The trip must be the one named, belong to the book's company and be active. A driver must
    // also be assigned to it, while office staff may claim for any such trip.
    requireCost(
      trip &&
        trip.id === command.tripId &&
        trip.companyId === companyOf(state) &&
        trip.active === true &&
        (actor.role !== "driver" || trip.driverId === actor.userId),
      "Assigned trip unavailable",
    );
  },

  apply(state, { actor, command, at }, limits) {
    const head = state.head();
    const photos = command.attachments ?? [];
    const isFull = "Local sample expense capacity reached. Existing claims can still be reviewed.";
    // This limits the number of expenses only. Reviews don't pass through here, so pending claims
    // can still be settled when no new one fits.
    requireRoom(head.expenses, limits, "expenses", isFull);
    requireCost(
      photos.every((photo) => !state.key("photo", photo.id)),
      "Photo already belongs to another expense",
    );

    const expense: ExpenseRecord = {
      id: command.requestId,
      companyId: head.companyId,
      tripId: command.tripId,
      authorId: actor.userId,
      category: command.category,
      amountCentavos: validateExpenseDraft(command),
      incurredDate: command.incurredDate,
      description: command.description,
      paymentClaim: command.paymentClaim,
      ...(photos.length > 0 && { attachments: photos.map((photo) => ({ ...photo })) }),
      submittedAt: at,
      status: "pending",
      version: 1,
      decision: null,
    };
    state.put("expense", expense.id, expense);
    // Registers each photo under its id, which is what the test for reused photos above looks up
    // when a later claim arrives.
    for (const photo of photos) state.setKey("photo", photo.id, { id: expense.id, index: head.size });
    state.link("expense", expense.tripId, expense.id);
    // This is the new total and not the increase: with 4 expenses before, it returns 5.
    return { expenses: head.expenses + 1 };
  },

  signature({ actor, command }) {
    // A claim without photos and one with an empty list get the same signature, so either counts
    // as a repeat of the other.
    const photos = command.attachments ?? [];
    return signatureOf([
      actor.userId,
      actor.companyId,
      command.kind,
      command.requestId,
      command.tripId,
      command.category,
      command.amountPesos,
      command.incurredDate,
      command.description,
      command.paymentClaim,
      ...(photos.length > 0 ? [attachmentSignature(photos)] : []),
    ]);
  },
};

export const reviewExpense: CommandRule<ReviewExpense> = {
  capacity: "remainder",
  countedAs: () => ["submit", "review"],

  check(_state, { command }) {
    expenseId(command.expenseId);
    requireCost(
      command.decision === "approved" || command.decision === "rejected",
      "Choose approve or reject.",
    );
    // Versions start at 1, so zero can't refer to a stored expense.
    requireCost(
      Number.isInteger(command.expectedVersion) && command.expectedVersion > 0,
      "Invalid expense version",
    );
    expenseText(command.note, "Review note");
  },

  apply(state, { actor, command, at }) {
    const expense = state.entity("expense", command.expenseId);
    requireCost(expense && expense.companyId === companyOf(state), "Expense unavailable");
    const { decision: status, note, viewedAttachmentIds: viewed = [] } = command;
    // The list is passed on as it was sent, not with the empty default, and the last argument says
    // whether this is an approval.
    validateViewedAttachments(expense.attachments ?? [], command.viewedAttachmentIds, status === "approved");
    // Of two reviews that both expect version 1, the first raises it to 2 and the second is
    // refused. A settled expense can't be reviewed again, even with the right version.
    requireCost(
      expense.version === command.expectedVersion && expense.status === "pending",
      "Expense changed or already reviewed. Reload local records.",
    );
    requireCost(notBefore(expense.submittedAt, at), "Review cannot precede expense submission");
    // Stores a new record under the same id instead of changing the old one. The amount and the
    // other claim details are carried over untouched.
    state.put("expense", expense.id, {
      ...expense,
      status,
      version: expense.version + 1,
      decision: {
        by: actor.userId,
        at,
        note,
        status,
        ...(viewed.length > 0 && { viewedAttachmentIds: [...viewed] }),
      },
    });
  },

  signature({ actor, command }) {
    // As with photos on a claim, an absent list and an empty one sign alike. The order of the ids
    // does count.
    const viewed = command.viewedAttachmentIds ?? [];
    return signatureOf([
      actor.userId,
      actor.companyId,
      command.kind,
      command.requestId,
      command.expenseId,
      command.expectedVersion,
      command.decision,
      command.note,
      ...(viewed.length > 0 ? [viewed] : []),
    ]);
  },
};
