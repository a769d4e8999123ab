import type { FoldLetter, FoldStep, WritableBookState } from "../book/book-state";
import { ruleOf } from "../commands/registry";
import type { CommandKind } from "../model/commands";
import type { BookJournalEntry } from "../model/events";
import { cashStep } from "./driver-cash";
import { openingStep } from "./openings";
import { reimbursementStep } from "./reimbursements";
import { settlementStep } from "./settlement";

/** These steps expect events that the rules of their commands have checked. */
export const FOLDS: Readonly<Record<FoldLetter, FoldStep>> = Object.freeze({
  O: openingStep,
  S: settlementStep,
  C: cashStep,
  M: reimbursementStep,
});

/** The commands whose checks a fold relies on, and doesn't repeat. */
const CHECKED_BEFORE: Readonly<Record<FoldLetter, readonly CommandKind[]>> = {
  O: ["record-opening"],
  S: ["record-refund", "record-writeoff", "reverse-writeoff"],
  C: ["record-driver-cash"],
  M: ["record-reimbursement"],
};

/**
 * Takes in an event of a loaded book, which no step has checked here. So it is checked first: a wrong event
 * must not change any balance.
 */
export function foldLoaded(letter: FoldLetter, state: WritableBookState, entry: BookJournalEntry): void {
  const { kind } = entry.event.command;
  if (CHECKED_BEFORE[letter].includes(kind)) ruleOf(kind)!.check(state, entry.event);
  FOLDS[letter](state, entry);
}
