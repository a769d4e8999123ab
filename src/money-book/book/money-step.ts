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
import type { BookChangeSet, BookHead, BookState } from "./book-state";
import { validateAfterCutoverOn } from "./cutover";
import type { BookLimits } from "./limits";
import { Overlay } from "./overlay";

/**
 * The one way a money book changes, on the phone and on the server: refuses the event, answers null
 * when this very request is in the book already, or returns what the event writes. The given state
 * stays as it was; the caller commits the changes, stores them, or drops them.
 */
export function stepBook(state: BookState, event: MoneyEvent, limits: BookLimits): BookChangeSet | null {
  const overlay = new Overlay(state);
  requireCost(isRecord(event) && isRecord(event.command), "Invalid expense command");
  const { command } = event;
  const rule = ruleOf(command.kind);
  requireCost(rule, "Unknown expense command");

  const head = overlay.head();
  authorizeExpense(event.actor, head.companyId, !rule.openToDrivers);
  expenseId(command.requestId);
  requireCost(!isOpeningSourceId(command.requestId), "Reserved opening source identifier");
  requireCost(isCanonicalTime(event.at), "Invalid expense event time");
  validateAfterCutoverOn(overlay, event);
  rule.check(overlay, event);

  const earlier = overlay.event(command.requestId);
  if (earlier) {
    requireCost(
      signature(earlier.event) === rule.signature(event),
      "Request ID reused with different expense details",
    );
    return null;
  }
  requireCost(
    countedEvents(rule, command, head) < limits[rule.capacity],
    "Local sample expense capacity reached. Preserve this installation.",
  );

  const totals = rule.apply(overlay, event, limits);
  const entry = { index: head.size, maxAtBefore: head.maxAt, event: frozenCopy(event) };
  overlay.addEntry(entry);
  overlay.setHead({ ...indexEvent(overlay, entry, head), ...totals });

  const forced = rule.needs ?? [];
  for (const letter of forced) {
    overlay.ensure(letter);
    FOLDS[letter](overlay, entry);
  }
  // A fold that nobody has read yet finds the event in the journal when it is built.
  for (const letter of FOLD_LETTERS) {
    if (!forced.includes(letter) && overlay.folded(letter)) FOLDS[letter](overlay, entry);
  }
  return overlay.changes();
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
