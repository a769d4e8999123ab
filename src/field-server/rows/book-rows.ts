/*
 * Turns what one step changed in a book into the list of rows to store, without writing them
 * itself. The summaries that the step moves are loaded first, since their new values are worked
 * out from the old ones. Rows then follow table by table, in the order of BOOK_TABLES, and each
 * carries the revision of the new head.
 */
import { bookKey } from "../../money-book/book/book-keys";
import type { BookChangeSet, LinkWrite } from "../../money-book/book/book-state";
import type { BookRow, BookTable } from "./book-tables";
import { historyLines, isWrittenOnce } from "./history-lines";
import type { LoadedBookState, LoadRows } from "./loaded-book-state";
import { ordinalOf } from "./ordinals";
import { movedSummary, summaryMoves } from "./summaries";

/** All rows that a step writes, the new head first. The figures that it moves are loaded on the way. */
export async function bookRows(
  state: LoadedBookState,
  changes: BookChangeSet,
  load: LoadRows,
): Promise<readonly BookRow[]> {
  const [entry] = changes.events as [BookChangeSet["events"][number]];
  const moves = summaryMoves(state, changes);
  // Must come before the summaries are read below: the state throws for a key that was never
  // loaded, even if there is no such row.
  state.load(await load([...moves.keys()].filter((key) => !state.has(key))));

  const rows: BookRow[] = [];
  const add = <Table extends BookTable>(
    table: Table,
    write: BookRow["write"],
    names: readonly string[],
    value: BookRow<Table>["value"],
  ) => rows.push({ table, write, names, value, revision: changes.head.revision });

  add("heads", "changed", [], changes.head);
  add("events", "new", [entry.event.command.requestId], entry);
  for (const [kind, id, record] of changes.entities.values()) {
    // A charge has a history line of its own, so its row must be new; an expense can change later,
    // so its row is replaced.
    add("entities", isWrittenOnce(kind) ? "new" : "latest", [kind, id], record);
  }
  for (const [place, link] of newLinks(state, changes.links).entries()) {
    // The place counts only the links that are left. The second one of the event with index 2 gets
    // 2 * 65536 + 1 = 131073.
    add("links", "first", link, { id: link[2], ordinal: ordinalOf(entry.index, place) });
  }
  for (const [kind, value, owner] of changes.keys.values()) {
    // A key stays with the record that has set it first.
    const isTaken = state.has(bookKey.key(kind, value)) && state.key(kind, value);
    // Asking for a key that wasn't loaded would throw, hence the check with has() first. Such a
    // key is written as "new", which demands that no row is there.
    if (!isTaken) add("keys", "new", [kind, value], owner);
  }
  for (const { view, subject, row, ordinal, isNew } of historyLines(state, changes)) {
    add("history", isNew ? "new" : "changed", [view, subject, row.id], { id: row.id, ordinal, row });
  }
  for (const move of moves.values()) {
    const { view, subject } = move;
    add("summaries", "latest", [view, subject], movedSummary(state.summary(view, subject), move));
  }
  return rows;
}

/** The links that the step made, each once, without those that are known to be there. */
function newLinks(state: LoadedBookState, links: readonly LinkWrite[]): LinkWrite[] {
  // Children that were not loaded can't be ruled out here; for these the "first" write keeps a row
  // that is there, with its old ordinal.
  const taken = new Set<string>();
  return links.filter((link) => {
    const [kind, parentId, childId] = link;
    const isKnown =
      state.has(bookKey.children(kind, parentId)) && state.children(kind, parentId).includes(childId);
    // The separator keeps the parts apart: without it "a", "bc" and "ab", "c" would give the same
    // name.
    const name = link.join("\0");
    if (isKnown || taken.has(name)) return false;
    taken.add(name);
    return true;
  });
}
