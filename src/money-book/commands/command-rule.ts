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
   * Writes the command's own records, and returns the totals that it changes. Folds write the rest. The event
   * is frozen and stays in the book, so records may share parts of it.
   */
  apply(state: WritableBookState, event: MoneyEvent<Command>, limits: BookLimits): HeadTotals | void;
  /** Two events with the same request id are the same request when their signatures are equal. */
  signature(event: MoneyEvent<Command>): string;
  /**
   * The limit that counts this command's events. `countedAs` names all events that count for it, where these
   * are more than the command's own kind.
   */
  capacity: keyof BookLimits;
  countedAs?(command: Command): readonly (keyof BookHead["counts"])[];
  /** The folds that check the event, too, and so must take it in within the same step. */
  needs?: readonly FoldLetter[];
  /**
   * The date to compare with the cutover, where that isn't the day of posting; null when no money moves. It
   * runs before `check`, so the command may still hold anything.
   */
  transactionDate?(state: BookState, event: MoneyEvent<Command>): unknown;
  /** What the user is told to do when that date was wrong, where it isn't enough to enter the money again. */
  dateIsMendedBy?: string;
}

/** The text that tells requests apart. An absent member counts as null. */
export function signatureOf(details: readonly unknown[]): string {
  return JSON.stringify(details);
}
