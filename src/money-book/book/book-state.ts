import type { CommandKind } from "../model/commands";
import type { BookJournalEntry } from "../model/events";
import type { EntityKind, EntityValues } from "../model/records";
import type { Centavos } from "../money";

/** The record or request that a unique key belongs to, and the place of the event that set the key. */
export interface KeyRef {
  id: string;
  /** -1 for a key rebuilt from a stored list. */
  index: number;
}

export type ChildKind = "expense" | "correction" | "application";

export type KeyKind =
  | "photo"
  | "expense-approval"
  | "charge-trip"
  | "charge-report"
  | "receipt-ref"
  | "collection-ref"
  | "collection-review"
  | "opening-of"
  | "opening-ref"
  | "activity"
  | "refund-ref"
  | "writeoff-ref"
  | "cash-ref"
  | "cash-expense-paid"
  | "reimbursement-ref";

/** Openings, customer settlement, driver cash, reimbursements: state derived from the journal. */
export type FoldLetter = "O" | "S" | "C" | "M";

export interface BookHead {
  companyId: string;
  /** The number of events. */
  revision: number;
  /** The place that the next event takes. */
  size: number;
  maxAt: string | null;
  /** Events by kind, and driver cash events also by "cash:" and their action. */
  counts: Readonly<Partial<Record<CommandKind | `cash:${string}`, number>>>;
  expenses: number;
  collections: number;
  receiptTotal: Centavos;
  /** The company's cutover date, and the place of the first opening, which set it. */
  cutover: { date: string; index: number } | null;
}

/** Reads single records of a company's book, whether that is in memory or in a server's rows. */
export interface BookState {
  head(): BookHead;
  event(requestId: string): BookJournalEntry | null;
  entity<Kind extends EntityKind>(kind: Kind, id: string): EntityValues[Kind] | null;
  /** The ids linked to the parent, in link order. */
  children(kind: ChildKind, parentId: string): readonly string[];
  key(kind: KeyKind, value: string): KeyRef | null;
  folded(letter: FoldLetter): boolean;
  /** Works out the fold, if that has not been done yet. Missing where all folds are kept up to date. */
  ensure?(letter: FoldLetter): void;
}

export interface WritableBookState extends BookState {
  put<Kind extends EntityKind>(kind: Kind, id: string, value: EntityValues[Kind]): void;
  link(kind: ChildKind, parentId: string, childId: string): void;
  /** Gives the key to its owner. If it has one already, that one keeps it. */
  setKey(kind: KeyKind, value: string, owner: KeyRef): void;
}

/** The state that a step writes to. Besides records it takes the event itself, and the head after it. */
export interface StepState extends WritableBookState {
  addEntry(entry: BookJournalEntry): void;
  setHead(head: BookHead): void;
}

export type EntityWrite = readonly [kind: EntityKind, id: string, value: EntityValues[EntityKind]];
export type LinkWrite = readonly [kind: ChildKind, parentId: string, childId: string];
export type KeyWrite = readonly [kind: KeyKind, value: string, owner: KeyRef];

/** What one money step wrote, in the order it wrote it. */
export interface BookChangeSet {
  head: BookHead;
  events: readonly BookJournalEntry[];
  /** The key is the kind, U+0000 and the id. */
  entities: ReadonlyMap<string, EntityWrite>;
  links: readonly LinkWrite[];
  /** The key is the kind, U+0000 and the value. */
  keys: ReadonlyMap<string, KeyWrite>;
}

/** Updates one kind of derived state by one event, whether that is new or replayed. */
export type FoldStep = (state: WritableBookState, entry: BookJournalEntry) => void;

export function companyOf(state: BookState): string {
  return state.head().companyId;
}

/** True when nothing in the book is later than the posting time. Times in this form can be compared as texts. */
export function notBefore(latest: string | null, at: string): boolean {
  return latest === null || latest <= at;
}

/** Where a request stands in the journal, or will stand once it is posted. */
export function placeOf(
  state: BookState,
  requestId: string,
): Pick<BookJournalEntry, "index" | "maxAtBefore"> {
  const head = state.head();
  return state.event(requestId) ?? { index: head.size, maxAtBefore: head.maxAt };
}

/**
 * The owner that a key had before this place. So an event that is repeated or replayed is judged by the same
 * facts as the first time.
 */
export function ownerBefore(state: BookState, kind: KeyKind, value: string, index: number): KeyRef | null {
  const owner = state.key(kind, value);
  return owner && owner.index < index ? owner : null;
}
