/*
 * Folds reimbursement payments into a running total per expense, a record per payment and one
 * total for the company. All checks come first, then the old total is read to work out the added
 * amount, and only then is anything written.
 */
import { notBefore, ownerBefore, type FoldStep } from "../book/book-state";
import { requireCost } from "../cost-error";
import { expenseVersionBefore } from "../costs/driver-expense";
import { isEventOf } from "../model/events";
import { parsePesos, subtractCentavos, sumCentavos } from "../money";
import { receiptReferenceKey, requireNewReference } from "../receipts/references";

/**
 * Each payment names the new total for its expense: this works out what the payment itself added. An event is
 * judged by its own place in the journal, so that a replay writes the same as the first time.
 */
export const reimbursementStep: FoldStep = (state, { event, index, maxAtBefore }) => {
  if (!isEventOf(event, "record-reimbursement")) return;
  const { actor, command, at } = event;
  const target = parsePesos(command.totalReimbursedPesos);
  const record = state.entity("expense", command.expenseId)!;
  // The approval has to stand before this place in the journal, and the expense version is the one
  // valid at this place, not the latest.
  requireCost(
    ownerBefore(state, "expense-approval", record.id, index) &&
      command.expectedExpenseVersion === expenseVersionBefore(state, record.id, index) &&
      command.expectedRevision === index &&
      notBefore(maxAtBefore, at),
    "Reimbursement source version or posting order changed",
  );
  const reference = receiptReferenceKey(command.reference);
  requireNewReference(
    state.key("reimbursement-ref", reference),
    command.reference,
    "Reimbursement payment reference already recorded",
  );
  // After 30000 centavos, a payment that names 50000 adds 20000. Naming 30000 again adds nothing
  // and is refused below.
  const amountCentavos = subtractCentavos(target, state.entity("reimbursed", record.id) ?? 0);
  requireCost(
    amountCentavos > 0,
    "Total reimbursed must increase. Read original payments before continuing.",
    "amount",
  );

  // Replaces the old total, so the added amount must already be worked out.
  state.put("reimbursed", record.id, target);
  state.setKey("reimbursement-ref", reference, { id: command.requestId, index });
  state.put("reimbursement", command.requestId, {
    id: command.requestId,
    driverId: command.driverId,
    expenseId: record.id,
    tripId: record.tripId,
    amountCentavos,
    totalCentavos: target,
    remainingCentavos: subtractCentavos(record.amountCentavos, target),
    paidDate: command.paidDate,
    method: command.method,
    reference: command.reference,
    note: command.note,
    by: actor.userId,
    at,
  });
  // The company total grows by the added amount. Adding the target instead would count earlier
  // payments twice.
  const paidBefore = state.entity("reimbursement-total", "company") ?? 0;
  state.put("reimbursement-total", "company", sumCentavos([paidBefore, amountCentavos]));
};
