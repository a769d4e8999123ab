/*
 * Collects what one step writes and lays it over a base state, so that the step's later reads see
 * its earlier writes. The base gets no records, links, keys or entries from here; only its folds
 * may be worked out. When the step succeeds, `changes` hands everything over for a commit.
 */
import type { BookJournalEntry } from "../model/events";
import type { EntityKind, EntityValues } from "../model/records";
import type {
  BookChangeSet,
  BookHead,
  BookState,
  ChildKind,
  EntityWrite,
  FoldLetter,
  KeyKind,
  KeyRef,
  KeyWrite,
  LinkWrite,
  StepState,
} from "./book-state";

/** One step's writes over a state that it leaves as it was. A step that fails is simply dropped. */
export class Overlay implements StepState {
  private ownHead: BookHead | null = null;
  private readonly entries: BookJournalEntry[] = [];
  /**
   * Kind and id are joined by a null character. A second put of the same record replaces the
   * first, so only the last value is committed.
   */
  private readonly entities = new Map<string, EntityWrite>();
  private readonly links: LinkWrite[] = [];
  private readonly keys = new Map<string, KeyWrite>();

  constructor(private readonly base: BookState) {}

  head(): BookHead {
    return this.ownHead ?? this.base.head();
  }

  event(requestId: string): BookJournalEntry | null {
    const own = this.entries.find((entry) => entry.event.command.requestId === requestId);
    return own ?? this.base.event(requestId);
  }

  entity<Kind extends EntityKind>(kind: Kind, id: string): EntityValues[Kind] | null {
    const own = this.entities.get(`${kind}\0${id}`);
    // The step's own value comes first, since it is newer than the one below.
    return own ? (own[2] as EntityValues[Kind]) : this.base.entity(kind, id);
  }

  children(kind: ChildKind, parentId: string): readonly string[] {
    const base = this.base.children(kind, parentId);
    const own = this.links.filter(([ownKind, ownParent]) => ownKind === kind && ownParent === parentId);
    // Base children come first and repeats drop out: `[a, b]` with own links to b and c gives `[a,
    // b, c]`, the order that a commit produces.
    return own.length === 0 ? base : [...new Set([...base, ...own.map(([, , childId]) => childId)])];
  }

  key(kind: KeyKind, value: string): KeyRef | null {
    // The base is asked first, the other way round than for records, because the first owner of a
    // key keeps it.
    return this.base.key(kind, value) ?? this.keys.get(`${kind}\0${value}`)?.[2] ?? null;
  }

  folded(letter: FoldLetter): boolean {
    return this.base.folded(letter);
  }

  /**
   * Works out the fold in the state below, which has only committed events. So its records aren't among this
   * step's changes.
   */
  ensure(letter: FoldLetter): void {
    this.base.ensure?.(letter);
  }

  put<Kind extends EntityKind>(kind: Kind, id: string, value: EntityValues[Kind]): void {
    this.entities.set(`${kind}\0${id}`, [kind, id, value]);
  }

  link(kind: ChildKind, parentId: string, childId: string): void {
    // Repeated links are kept here; `children` and the commit drop them.
    this.links.push([kind, parentId, childId]);
  }

  setKey(kind: KeyKind, value: string, owner: KeyRef): void {
    const name = `${kind}\0${value}`;
    if (!this.keys.has(name)) this.keys.set(name, [kind, value, owner]);
  }

  addEntry(entry: BookJournalEntry): void {
    this.entries.push(entry);
  }

  setHead(head: BookHead): void {
    this.ownHead = head;
  }

  /**
   * Hands out the overlay's own collections, not copies, so nothing should be written to it
   * afterwards.
   */
  changes(): BookChangeSet {
    return {
      head: this.head(),
      events: this.entries,
      entities: this.entities,
      links: this.links,
      keys: this.keys,
    };
  }
}
