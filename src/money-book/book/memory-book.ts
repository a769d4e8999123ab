/*
 * Keeps one company's book as nested maps, so that a step can look up records, children and keys
 * without searching lists. A state starts empty or is loaded from a stored book, and then moves on
 * through `commit`, which takes the change set that stepBook worked out. Stored lists are indexed
 * at loading, while folds are replayed from the journal at the first read that needs them. `book`
 * turns the state back into a frozen book. At the end, a WeakMap ties books to their states, and a
 * state belongs to the latest book alone.
 */
import { deepFreeze } from "../../basics/records";
import { requireCost } from "../cost-error";
import { FOLD_LETTERS, foldOf } from "../folds/fold-kinds";
import { foldLoaded } from "../folds/registry";
import type { BookJournalEntry } from "../model/events";
import type { EntityKind, EntityValues } from "../model/records";
import { emptyHead, indexEvent } from "./book-head";
import type {
  BookChangeSet,
  BookHead,
  ChildKind,
  FoldLetter,
  KeyKind,
  KeyRef,
  StepState,
  WritableBookState,
} from "./book-state";
import type { MoneyBook } from "./money-book";
import { STORED_LISTS } from "./stored-lists";

/**
 * `ids` keeps the order in which children were linked, and `seen` answers whether a child is there
 * without searching that list.
 */
interface ChildList {
  ids: string[];
  seen: Set<string>;
}

/** A whole book in memory, indexed for point reads. Folds are built when something first reads them. */
export class MemoryBookState implements StepState {
  /**
   * Records by kind, then by id. That a kind has a map at all matters: `book` writes a list for
   * it, even if the map is empty.
   */
  private readonly maps = new Map<EntityKind, Map<string, unknown>>();
  private readonly childLists = new Map<ChildKind, Map<string, ChildList>>();
  private readonly keyMaps = new Map<KeyKind, Map<string, KeyRef>>();
  /**
   * Events in book order. Every fold is replayed from here, so an entry is added at the end and
   * never moved.
   */
  private readonly journal: BookJournalEntry[] = [];
  private readonly byId = new Map<string, BookJournalEntry>();
  /** The lists that the loaded book had, even empty ones, so that it is written with the same lists. */
  private readonly present = new Set<string>();
  /**
   * Folds that cover the whole journal. The step keeps them up to date event by event, since
   * `folded` is true for them.
   */
  private readonly built = new Set<FoldLetter>();
  /**
   * Folds being replayed at this moment. `ensure` returns early for them, so their own reads see
   * what has been written so far.
   */
  private readonly building = new Set<FoldLetter>();
  private top: BookHead;

  private constructor(companyId: string) {
    this.top = emptyHead(companyId);
  }

  static empty(companyId: string): MemoryBookState {
    const state = new MemoryBookState(companyId);
    // With no events there is nothing to replay, so each fold is complete from the start.
    for (const letter of FOLD_LETTERS) state.built.add(letter);
    return state;
  }

  /** Indexes a book that this program has made. The records in its lists are not checked. */
  static fromBook(book: MoneyBook): MemoryBookState {
    // A book with revision 3 and two events is refused here.
    requireCost(book.revision === book.events.length, "Invalid local expense history");
    const state = new MemoryBookState(book.companyId);
    let head = state.top;
    for (const event of book.events) {
      // The entry needs the size and latest time from before its event, so it is made before
      // indexEvent moves the head on.
      const entry = { index: head.size, maxAtBefore: head.maxAt, event };
      state.addEntry(entry);
      head = indexEvent(state, entry, head);
    }
    for (const stored of STORED_LISTS) {
      const records = book[stored.list];
      // A missing list is skipped, but an empty one goes on and is noted in `present`.
      if (!records) continue;
      state.present.add(stored.list);
      // The cast is needed because each list loads its own record type. Records and loader come
      // from the same `stored`, so they match.
      const load = stored.load as (state: WritableBookState, record: unknown) => void;
      for (const record of records) load(state, record);
    }
    if (book.events.length === 0) for (const letter of FOLD_LETTERS) state.built.add(letter);
    // Loading doesn't run the rules' `apply`, so these totals are counted from the lists. Receipts
    // of 500 and 250 centavos give 750, and a missing list gives 0.
    state.top = {
      ...head,
      expenses: book.records.length,
      collections: book.collections?.length ?? 0,
      receiptTotal: (book.customerReceipts ?? []).reduce(
        (total, receipt) => total + receipt.amountCentavos,
        0,
      ),
    };
    return state;
  }

  head(): BookHead {
    return this.top;
  }

  event(requestId: string): BookJournalEntry | null {
    return this.byId.get(requestId) ?? null;
  }

  /**
   * Goes through `all`, so a single lookup can replay a whole fold the first time.
   */
  entity<Kind extends EntityKind>(kind: Kind, id: string): EntityValues[Kind] | null {
    return this.all(kind).get(id) ?? null;
  }

  /**
   * Gives the list that the state itself holds, so a later link to the same parent shows up in it.
   */
  children(kind: ChildKind, parentId: string): readonly string[] {
    this.need(kind);
    return this.childLists.get(kind)?.get(parentId)?.ids ?? [];
  }

  key(kind: KeyKind, value: string): KeyRef | null {
    this.need(kind);
    return this.keyMaps.get(kind)?.get(value) ?? null;
  }

  folded(letter: FoldLetter): boolean {
    return this.built.has(letter);
  }

  /**
   * Replays the whole journal for one fold, once. A letter counts as built only after the last
   * entry succeeded. On an error the partial records are removed before it is passed on, and the
   * building mark goes in either case; if it stayed, later reads would return early and find
   * nothing.
   */
  ensure(letter: FoldLetter): void {
    // While a fold is worked out, it reads records of its own, which must not start it again.
    if (this.built.has(letter) || this.building.has(letter)) return;
    this.building.add(letter);
    try {
      for (const entry of this.journal) foldLoaded(letter, this, entry);
      this.built.add(letter);
    } catch (error) {
      this.clearFold(letter);
      throw error;
    } finally {
      this.building.delete(letter);
    }
  }

  /** Builds the fold that a kind belongs to. */
  need(kind: string): void {
    // Kinds outside any fold have no letter, and there is nothing to build for them.
    const letter = foldOf(kind);
    if (letter) this.ensure(letter);
  }

  all<Kind extends EntityKind>(kind: Kind): ReadonlyMap<string, EntityValues[Kind]> {
    this.need(kind);
    // The empty map is not stored, because a stored one would make `book` write a list that the
    // book never had.
    return (this.maps.get(kind) ?? new Map()) as ReadonlyMap<string, EntityValues[Kind]>;
  }

  keys(kind: KeyKind): string[] {
    this.need(kind);
    return [...(this.keyMaps.get(kind)?.keys() ?? [])];
  }

  openings(): EntityValues["opening"][] {
    return [...this.all("opening").values()];
  }

  put<Kind extends EntityKind>(kind: Kind, id: string, value: EntityValues[Kind]): void {
    // Records are shared with the books given out, so they are frozen and replaced whole.
    // Replacing one keeps its place in the order.
    inner(this.maps, kind).set(id, deepFreeze(value));
  }

  link(kind: ChildKind, parentId: string, childId: string): void {
    const lists = inner(this.childLists, kind);
    let list = lists.get(parentId);
    if (!list) lists.set(parentId, (list = { ids: [], seen: new Set() }));
    if (list.seen.has(childId)) return;
    list.seen.add(childId);
    list.ids.push(childId);
  }

  setKey(kind: KeyKind, value: string, owner: KeyRef): void {
    const owners = inner(this.keyMaps, kind);
    // The first owner of a key stays, and a later one is ignored without an error.
    if (!owners.has(value)) owners.set(value, deepFreeze(owner));
  }

  setHead(head: BookHead): void {
    this.top = head;
  }

  /**
   * Writes without checking anything again, so the changes must have been worked out from this
   * state as it is now. Changes from an older state would carry a wrong index and head.
   */
  commit(changes: BookChangeSet): void {
    for (const entry of changes.events) this.addEntry(entry);
    for (const [kind, id, value] of changes.entities.values()) this.put(kind, id, value);
    for (const [kind, parentId, childId] of changes.links) this.link(kind, parentId, childId);
    for (const [kind, value, owner] of changes.keys.values()) this.setKey(kind, value, owner);
    this.setHead(changes.head);
  }

  book(): MoneyBook {
    const book: Record<string, unknown> = { companyId: this.top.companyId, revision: this.top.revision };
    for (const { list, kind } of STORED_LISTS) {
      // Read directly from the maps, so writing a book builds no fold.
      const records = this.maps.get(kind);
      if (records || list === "records" || this.present.has(list)) {
        // A new list each time, so later commits don't alter a book that was given out. The
        // records themselves are shared.
        book[list] = Object.freeze([...(records?.values() ?? [])]);
      }
    }
    book["events"] = Object.freeze(this.journal.map((entry) => entry.event));
    return Object.freeze(book) as unknown as MoneyBook;
  }

  addEntry(entry: BookJournalEntry): void {
    this.journal.push(deepFreeze(entry));
    const { requestId } = entry.event.command;
    // If a request ID occurs twice, lookups keep finding the first entry.
    if (!this.byId.has(requestId)) this.byId.set(requestId, entry);
  }

  /** Removes what a failed fold has written, so that the next read starts it anew. */
  private clearFold(letter: FoldLetter): void {
    for (const kinds of [this.maps, this.childLists, this.keyMaps]) {
      // A Map allows the current key to be deleted while its keys are being walked.
      for (const kind of kinds.keys())
        if (foldOf(kind) === letter) (kinds as Map<string, unknown>).delete(kind);
    }
  }
}

function inner<Kind, Value>(maps: Map<Kind, Map<string, Value>>, kind: Kind): Map<string, Value> {
  let map = maps.get(kind);
  if (!map) maps.set(kind, (map = new Map()));
  return map;
}

/** The state of each book in use. A command takes it over for the next book, so that it isn't rebuilt each time. */
const states = new WeakMap<MoneyBook, MemoryBookState>();

/**
 * Found by the book object itself, not its content: an equal copy of a book gets a state of its
 * own, built anew.
 */
export function memoryOf(book: MoneyBook): MemoryBookState {
  let state = states.get(book);
  if (!state) states.set(book, (state = MemoryBookState.fromBook(book)));
  return state;
}

/** Moves the state from the book before a command to the book after it. */
export function handOver(from: MoneyBook | null, to: MoneyBook, state: MemoryBookState): void {
  // The state has moved past the old book and must no longer answer for it. If that book is used
  // again, memoryOf rebuilds a state from it.
  if (from) states.delete(from);
  states.set(to, state);
}
