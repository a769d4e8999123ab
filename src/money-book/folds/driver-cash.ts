/*
 * Folds journal events into a running cash balance for each driver, with one entry per movement.
 * Openings, reviewed collections and direct cash commands each pass their own checks, then meet in
 * one function that reads the old balance and writes the entry and the new balance. Cash
 * references and paid expenses are kept as unique keys, read before an entry is written and set
 * for the events that come later. Events of other kinds change nothing.
 */
import { notBefore, ownerBefore, type FoldStep, type WritableBookState } from "../book/book-state";
import { requireCost } from "../cost-error";
import { expenseVersionBefore } from "../costs/driver-expense";
import type { RecordDriverCash, RecordOpening, ReviewCollection } from "../model/commands";
import { isEventOf, type BookJournalEntry, type MoneyEvent } from "../model/events";
import type { CashEntry, DriverCashState } from "../model/records";
import { parsePesos, sumCentavos, sumSignedCentavos, type Centavos } from "../money";
import { receiptSourceEvent } from "../receipts/posted-receipt";
import { receiptReferenceKey, REPORT_AGAIN, requireNewReference } from "../receipts/references";
import { cashDelta } from "./cash-movements";

type Place = Pick<BookJournalEntry, "index" | "maxAtBefore">;

/** The part of a cash entry that comes from the event. The balances are worked out from the entries before it. */
type CashMovement = Pick<
  CashEntry,
  | "driverId"
  | "action"
  | "amountCentavos"
  | "reference"
  | "note"
  | "occurredDate"
  | "collectionId"
  | "expenseId"
>;

/**
 * Keeps the company cash that each driver holds. An event is judged by its own place in the journal, so that
 * a replay writes the same as the first time.
 */
export const cashStep: FoldStep = (state, entry) => {
  const { event } = entry;
  if (isEventOf(event, "record-opening")) openCustody(state, event);
  else if (isEventOf(event, "review-collection")) takeCollection(state, event, entry);
  else if (isEventOf(event, "record-driver-cash")) moveCash(state, event, entry);
};

function openCustody(state: WritableBookState, event: MoneyEvent<RecordOpening>): void {
  const { command } = event;
  if (command.target !== "driver") return;
  // The fold of the openings checks this opening. If it is wrong, that fold fails here, and no cash is written.
  state.ensure?.("O");
  // Any earlier entry leaves a driver-cash record, even a count that moved nothing, so the opening
  // has to be the driver's first.
  requireCost(
    !state.entity("driver-cash", command.driverId),
    "Opening cannot follow driver custody activity",
  );
  keepEntry(state, event, {
    driverId: command.driverId,
    action: "opening",
    amountCentavos: parsePesos(command.custodyPesos),
    reference: command.reference,
    note: command.note,
    occurredDate: command.cutoverDate,
  });
}

function takeCollection(state: WritableBookState, event: MoneyEvent<ReviewCollection>, place: Place): void {
  const receipt = receiptSourceEvent(state, event);
  if (!receipt) return;
  const { command } = receipt;
  // This comes before the bank transfer is let go, so a transfer with the wrong revision or time
  // is refused too.
  requireCost(
    command.expectedRevision === place.index && notBefore(place.maxAtBefore, event.at),
    "Collection cash history mismatch",
  );
  // Money sent to the bank never was in the driver's hands.
  if (command.method === "bank_transfer") return;
  // The key is built from the reference by the same function as in moveCash, so a collection and a
  // direct movement can't both use one reference.
  const reference = receiptReferenceKey(command.reference);
  requireNewReference(
    state.key("cash-ref", reference),
    command.reference,
    "Collection cash reference already recorded",
    REPORT_AGAIN,
  );
  keepEntry(state, event, {
    driverId: event.cashDriver!.id,
    action: "collection",
    amountCentavos: parsePesos(command.amountPesos),
    reference: command.reference,
    note: command.note,
    occurredDate: command.receivedDate,
    collectionId: event.command.collectionId,
  });
  state.setKey("cash-ref", reference, { id: command.requestId, index: place.index });
}

function moveCash(state: WritableBookState, event: MoneyEvent<RecordDriverCash>, place: Place): void {
  const { command, at } = event;
  const amountCentavos = parsePesos(command.amountPesos);
  const reference = receiptReferenceKey(command.reference);
  const owner = { id: command.requestId, index: place.index };
  const isOther = "Cash history revision or duplicate mismatch";
  // The revision that the command expects has to equal its own index in the journal. A command
  // written against an older book fails here.
  requireCost(command.expectedRevision === place.index, isOther);
  requireNewReference(state.key("cash-ref", reference), command.reference, isOther);
  requireCost(notBefore(place.maxAtBefore, at), "Cash event precedes recorded evidence");
  // A movement that pays an expense needs an approval from before this place in the journal, and
  // no earlier cash payment for the same expense.
  if (command.expenseId !== undefined) {
    requireCost(
      ownerBefore(state, "expense-approval", command.expenseId, place.index) &&
        !state.key("cash-expense-paid", command.expenseId),
      "Expense cash payment already recorded or approval missing",
    );
    requireCost(
      command.expectedExpenseVersion === expenseVersionBefore(state, command.expenseId, place.index),
      "Cash expense source version mismatch",
    );
    // Set only after both checks, this key makes a second cash payment of the expense fail.
    state.setKey("cash-expense-paid", command.expenseId, owner);
  }
  // The expenseId is left out when there is none, so the stored entry has no such field instead of
  // an undefined one.
  keepEntry(state, event, {
    driverId: command.driverId,
    action: command.action,
    amountCentavos,
    reference: command.reference,
    note: command.note,
    occurredDate: command.occurredDate,
    ...(command.expenseId !== undefined && { expenseId: command.expenseId }),
  });
  state.setKey("cash-ref", reference, owner);
}

function keepEntry(
  state: WritableBookState,
  { actor, command, at }: MoneyEvent,
  { driverId, action, amountCentavos, reference, note, occurredDate, ...origin }: CashMovement,
): void {
  // Has to be read before the put below replaces it. A driver without a record starts from 0.
  const before = state.entity("driver-cash", driverId);
  const expectedBefore = before?.balance ?? 0;
  const deltaCentavos = cashDelta(action, amountCentavos);
  const balance = sumSignedCentavos(expectedBefore, deltaCentavos);
  // With 70000 centavos expected, a count of 50000 has a delta of 0, keeps the balance at 70000
  // and records a discrepancy of -20000. The balance is not corrected to the count. For other
  // actions the discrepancy is null, which differs from a count that matched and gives 0.
  state.put("cash-entry", command.requestId, {
    id: command.requestId,
    driverId,
    action,
    amountCentavos,
    deltaCentavos,
    expectedBefore,
    balanceAfter: balance,
    discrepancyCentavos: action === "count" ? sumSignedCentavos(amountCentavos, 0 - expectedBefore) : null,
    reference,
    note,
    occurredDate,
    by: actor.userId,
    at,
    ...origin,
  });
  state.put("driver-cash", driverId, {
    balance,
    totals: raisedTotals(before?.totals ?? {}, action, amountCentavos),
  });
}

/**
 * Totals add up the amounts as given, without direction: after handovers of 30000 and 20000 the
 * handover total is 50000, while the balance fell by as much.
 */
function raisedTotals(
  totals: DriverCashState["totals"],
  action: CashEntry["action"],
  amountCentavos: Centavos,
): DriverCashState["totals"] {
  if (action === "count" || action === "opening") return totals;
  return { ...totals, [action]: sumCentavos([totals[action] ?? 0, amountCentavos]) };
}
