import { isCanonicalTime } from "../../basics/dates";
import { frozenCopy, isRecord } from "../../basics/records";
import { authorizeExpense } from "../checks";
import type { CommandRule } from "../commands/command-rule";
import { ruleOf } from "../commands/registry";
import { requireCost } from "../cost-error";
import { FOLD_LETTERS } from "../folds/fold-kinds";
import { FOLDS } from "../folds/registry";
import { expenseId } from "../identifier";
import type { MoneyCommand } from "../model/commands";
import type { MoneyEvent } from "../model/events";
import { isOpeningSourceId } from "../receipts/opening-parts";
import { indexEvent } from "./book-head";
import type { BookChangeSet, BookHead, BookState, StepState } from "./book-state";
import { validateAfterCutoverOn } from "./cutover";
import { requireRoom } from "./full-book";
import type { BookLimits } from "./limits";
import { Overlay } from "./overlay";

/**
 * The one way a money book changes, on the phone and on the server: refuses the event, answers null
 * when this very request is in the book already, or returns what the event writes. The given state
 * stays as it was; the caller commits the changes, stores them, or drops them.
 */
export function stepBook(state: BookState, event: MoneyEvent, limits: BookLimits): BookChangeSet | null {
  const overlay = new Overlay(state);
  return takeEvent(overlay, frozenCopy(event), limits) ? overlay.changes() : null;
}

/**
 * Takes the event into the state, which is useless after a refusal. The event must be frozen, since the book
 * keeps it. False when the book holds this same request already.
 */
export function takeEvent(state: StepState, event: MoneyEvent, limits: BookLimits): boolean {
  requireCost(isRecord(event) && isRecord(event.command), "Invalid expense command");
  const { command } = event;
  const rule = ruleOf(command.kind);
  requireCost(rule, "Unknown expense command");

  const head = state.head();
  authorizeExpense(event.actor, head.companyId, !rule.openToDrivers);
  expenseId(command.requestId);
  requireCost(!isOpeningSourceId(command.requestId), "Reserved opening source identifier");
  requireCost(isCanonicalTime(event.at), "Invalid expense event time");
  validateAfterCutoverOn(state, event);
  rule.check(state, event);

  const earlier = state.event(command.requestId);
  if (earlier) {
    requireCost(
      signature(earlier.event) === rule.signature(event),
      "Request ID reused with different expense details",
    );
    return false;
  }
  const isFull = "Local sample expense capacity reached. Preserve this installation.";
  requireRoom(countedEvents(rule, command, head), limits, rule.capacity, isFull);

  const totals = rule.apply(state, event, limits);
  const entry = { index: head.size, maxAtBefore: head.maxAt, event };
  state.addEntry(entry);
  state.setHead({ ...indexEvent(state, entry, head), ...totals });

  const forced = rule.needs ?? [];
  for (const letter of forced) {
    state.ensure?.(letter);
    FOLDS[letter](state, entry);
  }
  // A fold that was not worked out yet is left out: it will find this event in the journal.
  for (const letter of FOLD_LETTERS) {
    if (!forced.includes(letter) && state.folded(letter)) FOLDS[letter](state, entry);
  }
  return true;
}

export function signature(event: MoneyEvent): string {
  const rule = ruleOf(event.command.kind);
  requireCost(rule, "Unknown expense command");
  return rule.signature(event);
}

function countedEvents(rule: CommandRule, command: MoneyCommand, head: BookHead): number {
  const names = rule.countedAs?.(command) ?? [command.kind];
  return names.reduce((total, name) => total + (head.counts[name] ?? 0), 0);
}
