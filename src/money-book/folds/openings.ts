/*
 * Folds each event into one of two marks: an opening is stored with its keys and parts, and any
 * other event marks its subjects as active. An opening sets no activity key itself.
 */
import { activitySubjects, openingSubject } from "../book/activity";
import type { FoldStep, WritableBookState } from "../book/book-state";
import { requireCost } from "../cost-error";
import type { RecordOpening } from "../model/commands";
import { isEventOf, type MoneyEvent } from "../model/events";
import { openingParts } from "../receipts/opening-parts";
import { receiptReferenceKey } from "../receipts/references";

/**
 * Keeps the opening balances, and which customers and drivers have money records: those can't get an opening
 * any more.
 */
export const openingStep: FoldStep = (state, { event, index }) => {
  if (isEventOf(event, "record-opening")) {
    keepOpening(state, event, index);
    return;
  }
  const owner = { id: event.command.requestId, index };
  for (const subject of activitySubjects(event)) state.setKey("activity", subject, owner);
};

function keepOpening(state: WritableBookState, event: MoneyEvent<RecordOpening>, index: number): void {
  const { command } = event;
  // The event has to be in the state before this step runs, and its request id must lead to this
  // very index. A second event with the same id would be found at another place.
  requireCost(state.event(command.requestId)?.index === index, "Duplicate opening source");
  requireCost(command.expectedRevision === index, "Opening history revision mismatch");

  const owner = { id: command.requestId, index };
  state.put("opening", command.requestId, event);
  state.setKey("opening-of", openingSubject(command), owner);
  state.setKey("opening-ref", receiptReferenceKey(command.reference), owner);
  // Only a customer's opening is split into parts, each stored under its own id with the customer.
  if (command.target !== "customer") return;
  for (const { id, part, amount } of openingParts(command)) {
    state.put("opening-source", id, { event, part, amount, customerId: command.customerId, id });
  }
}
