import type { BookHead, BookState, FoldLetter, WritableBookState } from "../book/book-state";
import type { BookLimits } from "../book/limits";
import type { MoneyCommand } from "../model/commands";
import type { MoneyEvent } from "../model/events";

/** The running totals of the head that an applied command raises. */
export type HeadTotals = Partial<Pick<BookHead, "expenses" | "collections" | "receiptTotal">>;

/** All that the money step needs to know of one kind of command. */
export interface CommandRule<Command extends MoneyCommand = MoneyCommand> {
  /** Drivers may send it too; every other kind is for office staff alone. */
  openToDrivers?: true;
  /** Throws what is wrong with the command, judged by the book as it stands. Runs for repeats as well. */
  check(state: BookState, event: MoneyEvent<Command>): void;
  /**
   * Writes what the command itself records, and returns the totals it changes. Folds write the rest. The
   * event is the book's own and frozen: records may hold parts of it.
   */
  apply(state: WritableBookState, event: MoneyEvent<Command>, limits: BookLimits): HeadTotals | void;
  /** Two events with the same request id are the same request when their signatures are equal. */
  signature(event: MoneyEvent<Command>): string;
  /** The capacity that its events fill, together with those counted under these names (else its own kind alone). */
  capacity: keyof BookLimits;
  countedAs?(command: Command): readonly (keyof BookHead["counts"])[];
  /** Folds that must take the event in at once: they check it too. */
  needs?: readonly FoldLetter[];
  /**
   * The business date that the cutover is compared with, when it is not the day of posting; null when no money
   * moves. It is asked before the check, when the command's members may still be anything.
   */
  transactionDate?(state: BookState, event: MoneyEvent<Command>): unknown;
  /** What to do about such a date when it is refused and was wrong, unless it is only to be entered again. */
  dateIsMendedBy?: string;
}

/** The text that tells requests apart. An absent member counts as null. */
export function signatureOf(details: readonly unknown[]): string {
  return JSON.stringify(details);
}
