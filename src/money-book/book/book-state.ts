import type { CommandKind } from "../model/commands";
import type { BookJournalEntry } from "../model/events";
import type { EntityKind, EntityValues } from "../model/records";
import type { Centavos } from "../money";

/** Who owns a unique key: the record's or request's id, and the place of the event that set it. */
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
  /** The date of the first opening, and its place. */
  cutover: { date: string; index: number } | null;
}

/** Point reads of one company's book, whether it lives in memory or in rows. */
export interface BookState {
  head(): BookHead;
  event(requestId: string): BookJournalEntry | null;
  entity<Kind extends EntityKind>(kind: Kind, id: string): EntityValues[Kind] | null;
  /** The ids linked to the parent, in link order. */
  children(kind: ChildKind, parentId: string): readonly string[];
  key(kind: KeyKind, value: string): KeyRef | null;
  folded(letter: FoldLetter): boolean;
  /** Builds the fold unless it is built. A state that always has its folds offers none. */
  ensure?(letter: FoldLetter): void;
}

export interface WritableBookState extends BookState {
  put<Kind extends EntityKind>(kind: Kind, id: string, value: EntityValues[Kind]): void;
  link(kind: ChildKind, parentId: string, childId: string): void;
  /** The first owner keeps the key. */
  setKey(kind: KeyKind, value: string, owner: KeyRef): void;
}

/** Where a step writes: besides what the event records, the event itself and the head after it. */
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
  /** By kind, U+0000 and id. */
  entities: ReadonlyMap<string, EntityWrite>;
  links: readonly LinkWrite[];
  /** By kind, U+0000 and value. */
  keys: ReadonlyMap<string, KeyWrite>;
}

/** Updates one kind of derived state for one event. Runs over new events and over replayed ones alike. */
export type FoldStep = (state: WritableBookState, entry: BookJournalEntry) => void;

export function companyOf(state: BookState): string {
  return state.head().companyId;
}

/** True when nothing in the book is later than the posting time: such texts sort in time. */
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

/** Who owned a key before that place: what is repeated or replayed is judged by what preceded it. */
export function ownerBefore(state: BookState, kind: KeyKind, value: string, index: number): KeyRef | null {
  const owner = state.key(kind, value);
  return owner && owner.index < index ? owner : null;
}
