/*
 * Collects the keys of rows that a read asks for, and answers from what is loaded so far. The
 * caller can load the collected keys and ask again, until the answers lead to no new ones.
 */
import { bookKey } from "../../money-book/book/book-keys";
import type { ChildKind, KeyKind, KeyRef } from "../../money-book/book/book-state";
import type { BookJournalEntry } from "../../money-book/model/events";
import type { EntityKind, EntityValues } from "../../money-book/model/records";
import { HEAD, type LoadedBookState } from "./loaded-book-state";

/** Names rows that a read needs, and answers with those that are loaded already. */
export class Reads {
  /**
   * The head is among the keys even if nobody asks for it.
   */
  readonly keys = new Set([HEAD]);

  constructor(private readonly loaded: LoadedBookState) {}

  event(requestId: string): BookJournalEntry | null {
    return this.read(bookKey.event(requestId)) as BookJournalEntry | null;
  }

  entity<Kind extends EntityKind>(kind: Kind, id: string): EntityValues[Kind] | null {
    return this.read(bookKey.entity(kind, id)) as EntityValues[Kind] | null;
  }

  children(kind: ChildKind, parentId: string): readonly string[] {
    // Children not loaded yet look like none, so that a caller can loop over them in the first
    // pass.
    return (this.read(bookKey.children(kind, parentId)) ?? []) as readonly string[];
  }

  key(kind: KeyKind, value: string): KeyRef | null {
    return this.read(bookKey.key(kind, value)) as KeyRef | null;
  }

  /**
   * Null means either "not loaded yet" or "no such row". The check with has() is needed because
   * the state throws for a key it doesn't hold.
   */
  private read(key: string): unknown {
    this.keys.add(key);
    return this.loaded.has(key) ? this.loaded.read(key) : null;
  }
}
