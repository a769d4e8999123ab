/*
 * Checks a stored book by deriving it again from its own events, in two ways. The events are
 * replayed into rows, which are compared with the stored ones table by table; they are also folded
 * in memory, and the replayed records are compared with that result. Last, the admissions are
 * matched with the claims in the book and with the reports in the field state. Differences are
 * gathered as counts, whereas a head or events that can't serve as a basis make the whole call
 * throw.
 */
import { financialSource, matchAdmission } from "../../field-protocol/admission";
import { json, type Digest } from "../../field-protocol/checks";
import { ensure } from "../../field-protocol/field-error";
import type { FieldLimits } from "../../field-protocol/limits";
import type { FieldState } from "../../field-protocol/state";
import { parseExpenseBook } from "../../money-book/book/book";
import { ENTITY_KINDS } from "../../money-book/book/book-keys";
import { memoryOf, type MemoryBookState } from "../../money-book/book/memory-book";
import { canonicalCopy } from "../../money-book/canonical-json";
import type { FieldSql } from "../ports";
import { admissionIn, selectAdmissions, isAdmissionOf } from "../store/admission-rows";
import { readFieldState } from "../store/field-state-rows";
import { claimsIn } from "../store/financial-transaction";
import { limitsName, readHead } from "./book-head";
import { BOOK_TABLES, type BookRow, type BookTable, type PlainRow } from "./book-tables";
import { nameOf, replayRows, type ReplayedTables } from "./replay";
import { createRowReader } from "./row-reader";

export interface Reconciliation {
  ok: boolean;
  /** What differs, in numbers: nothing of what the rows say. */
  problems: readonly string[];
  /**
   * The revision of the stored head, which equals the number of events.
   */
  revision: number;
}

/**
 * Compares all that is stored of a company's book with what its events give when they are posted anew.
 * It changes nothing.
 */
export async function reconcileRows(
  tx: FieldSql,
  companyId: string,
  limits: FieldLimits,
  digest: Digest,
): Promise<Reconciliation> {
  const state = await readFieldState(tx, companyId, digest);
  const reader = createRowReader(tx, companyId, digest);
  const { revision } = await readHead(tx, limitsName(limits), reader);
  const rows = await reader.rows("events", "ORDER BY revision");
  // At revision 3 there must be three events, with the indexes 0, 1 and 2 in this order. With a
  // gap there would be nothing sound to replay, so this throws instead of being listed as a
  // problem.
  ensure(rows.length === revision && rows.every((row, index) => row.value.index === index), "unavailable");
  const events = rows.map(({ value }) => value.event);

  const replayed = await replayRows(companyId, events, limits.book);
  const problems: string[] = [];
  for (const table of Object.keys(BOOK_TABLES) as BookTable[]) {
    problems.push(...(await compareTable(tx, companyId, table, replayed[table], digest)));
  }
  // The second derivation starts from the bare events and doesn't use the replayed rows, so a
  // fault in how steps make rows can't hide by being on both sides.
  const book = parseExpenseBook(canonicalCopy({ companyId, revision, events }), companyId, limits.book);
  const memory = memoryOf(book);
  problems.push(...compareFolds(memory, replayed));
  problems.push(...(await compareAdmissions(tx, state, memory, digest)));
  return { ok: problems.length === 0, problems, revision };
}

async function compareTable(
  tx: FieldSql,
  companyId: string,
  table: BookTable,
  replayed: ReadonlyMap<string, PlainRow>,
  digest: Digest,
): Promise<string[]> {
  const { names, facts } = BOOK_TABLES[table];
  const factNames = Object.keys(facts);
  const columns = [...names, ...factNames, "revision", "payload", "sha256"];
  const stored = await tx.queryAll(
    `SELECT ${columns.join()} FROM field_financial_${table} WHERE company_id=?`,
    [companyId],
  );
  // A copy, because names are struck off as they are found, and the replayed rows are still needed
  // for the comparison of folds.
  const missing = new Map(replayed);
  let changed = 0;
  let unexpected = 0;
  for (const row of stored) {
    const name = nameOf(names.map((column) => row[column] as string));
    // If the row of driver-1 now says driver-9, it isn't found here and counts as unexpected,
    // while driver-1 is never struck off and ends up as missing.
    const expected = missing.get(name);
    if (!expected) {
      unexpected += 1;
      continue;
    }
    // Struck off before the contents are compared, so that a changed row isn't counted as missing
    // too.
    missing.delete(name);
    // The payload is compared as text and the seal with a digest of the expected payload. The fact
    // columns have to be checked by themselves: an ordinal edited only in its column leaves
    // payload and seal as they were.
    const isSame =
      row["payload"] === expected.payload &&
      row["sha256"] === (await digest(expected.payload)) &&
      row["revision"] === expected.revision &&
      factNames.every((column, place) => row[column] === expected.facts[place]);
    if (!isSame) changed += 1;
  }
  if (changed + unexpected + missing.size === 0) return [];
  return [
    `field_financial_${table}: ${changed} changed, ${unexpected} unexpected, ${missing.size} missing of ${replayed.size}`,
  ];
}

/** Compares the replayed records with those of a book that was never in rows. */
function compareFolds(memory: MemoryBookState, { heads, entities }: ReplayedTables): string[] {
  // The value is parsed and written again by json, as the record from memory is, so both texts are
  // made the same way. A row that isn't there gives undefined, which equals no text.
  const textOf = (row: PlainRow | undefined) => row && json((JSON.parse(row.payload) as BookRow).value);
  let folded = 0;
  let differing = 0;
  for (const kind of ENTITY_KINDS) {
    for (const [id, record] of memory.all(kind)) {
      folded += 1;
      if (textOf(entities.get(nameOf([kind, id]))) !== json(record)) differing += 1;
    }
  }
  const problems: string[] = [];
  // The loop only meets records that the fold has. One that only the replay has shows up as a
  // difference in the numbers.
  if (differing > 0 || folded !== entities.size) {
    problems.push(`fold: ${differing} entities differ, ${folded} folded vs ${entities.size} stepped`);
  }
  // The head has no names within its company, so it is filed under the name of an empty list.
  if (textOf(heads.get(nameOf([]))) !== json(memory.head())) problems.push("fold: head differs");
  return problems;
}

/** Every driver's claim in the book must lead back to the report that it was made of. */
async function compareAdmissions(
  tx: FieldSql,
  state: FieldState,
  memory: MemoryBookState,
  digest: Digest,
): Promise<string[]> {
  const rows = await selectAdmissions(tx, state.companyId);
  // The number of claims comes from the head of the folded book, not from the stored one.
  const claims = claimsIn(memory.head());
  let loose = 0;
  for (const row of rows) {
    try {
      // An admission must be readable, match the report that it names, and belong to the event
      // that its bookId leads to. Failing any of these throws.
      const link = await admissionIn(row, state.companyId, digest);
      matchAdmission(link, await financialSource(state, link.sourceId, digest));
      ensure(isAdmissionOf(link, memory.event(link.bookId)?.event), "unavailable");
    } catch {
      // One bad admission is counted and the loop goes on, so the result tells how many there are.
      loose += 1;
    }
  }
  const problems: string[] = [];
  // A deleted admission leaves no row that could fail above, so the numbers are compared as well:
  // four rows for five claims is a problem even if all four match.
  if (rows.length !== claims) {
    problems.push(`admissions: ${rows.length} admissions for ${claims} submit events`);
  }
  if (loose > 0) problems.push(`admissions: ${loose} not tied to their submit event and source`);
  return problems;
}
