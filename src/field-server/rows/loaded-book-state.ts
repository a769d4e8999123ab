import { FieldError } from "../../field-protocol/field-error";
import { bookKey, UnplannedReadError } from "../../money-book/book/book-keys";
import type { BookHead, BookState, ChildKind, KeyKind, KeyRef } from "../../money-book/book/book-state";
import type { BookJournalEntry } from "../../money-book/model/events";
import type { EntityKind, EntityValues } from "../../money-book/model/records";
import type { ReadPlan, Reads, SummaryView } from "../ports";
import type { Summary } from "./summaries";

export const HEAD = "head";

/** Answers by the keys of their rows: null, or no children, where there is no such row. */
export type Answers = Iterable<readonly [key: string, answer: unknown]>;
export type LoadRows = (keys: readonly string[]) => Answers | Promise<Answers>;

/** What is answered for a key that has no row. */
export function noAnswer(key: string): null | readonly never[] {
  return key.startsWith("children:") ? [] : null;
}

/** How many times a plan can go on from the records that it has read to others that they name. */
const MOST_PASSES = 8;

/**
 * As much of a company's book as was loaded from its rows. It answers nothing else: a row that nobody
 * planned to read is never taken for one that isn't there.
 */
export class LoadedBookState implements BookState {
  private readonly answers = new Map<string, unknown>();

  constructor(answers: Answers = []) {
    this.load(answers);
  }

  load(answers: Answers): this {
    for (const [key, answer] of answers) this.answers.set(key, answer);
    return this;
  }

  has(key: string): boolean {
    return this.answers.has(key);
  }

  read(key: string): unknown {
    if (!this.answers.has(key)) throw new UnplannedReadError(key);
    return this.answers.get(key);
  }

  head(): BookHead {
    return this.read(HEAD) as BookHead;
  }

  event(requestId: string): BookJournalEntry | null {
    return this.read(bookKey.event(requestId)) as BookJournalEntry | null;
  }

  entity<Kind extends EntityKind>(kind: Kind, id: string): EntityValues[Kind] | null {
    return this.read(bookKey.entity(kind, id)) as EntityValues[Kind] | null;
  }

  children(kind: ChildKind, parentId: string): readonly string[] {
    return this.read(bookKey.children(kind, parentId)) as readonly string[];
  }

  key(kind: KeyKind, value: string): KeyRef | null {
    return this.read(bookKey.key(kind, value)) as KeyRef | null;
  }

  summary<View extends SummaryView>(view: View, subject: string): Summary<View> | null {
    return this.read(bookKey.summary(view, subject)) as Summary<View> | null;
  }

  /** Always true: the rows hold what all folds have derived up to the last event. */
  folded(): boolean {
    return true;
  }
}

/** Loads the records that the plan names, then those that they lead it to, until nothing is missing. */
export async function loadPlanned(
  state: LoadedBookState,
  plan: ReadPlan,
  load: LoadRows,
): Promise<LoadedBookState> {
  for (let pass = 0; pass < MOST_PASSES; pass += 1) {
    const reads = new PlannedReads(state);
    plan(reads);
    const missing = [...reads.keys].filter((key) => !state.has(key));
    if (missing.length === 0) return state;
    state.load(await load(missing));
  }
  throw new FieldError("unavailable");
}

/** Gathers the keys of what a plan names. */
class PlannedReads implements Reads {
  readonly keys = new Set<string>();

  constructor(private readonly loaded: LoadedBookState) {}

  event(requestId: string): BookJournalEntry | null {
    return this.read(bookKey.event(requestId)) as BookJournalEntry | null;
  }

  entity<Kind extends EntityKind>(kind: Kind, id: string): EntityValues[Kind] | null {
    return this.read(bookKey.entity(kind, id)) as EntityValues[Kind] | null;
  }

  children(kind: ChildKind, parentId: string): readonly string[] {
    return (this.read(bookKey.children(kind, parentId)) ?? []) as readonly string[];
  }

  key(kind: KeyKind, value: string): KeyRef | null {
    return this.read(bookKey.key(kind, value)) as KeyRef | null;
  }

  summary(view: SummaryView, subject: string): void {
    this.keys.add(bookKey.summary(view, subject));
  }

  private read(key: string): unknown {
    this.keys.add(key);
    return this.loaded.has(key) ? this.loaded.read(key) : null;
  }
}
