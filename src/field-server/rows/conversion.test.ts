/*
 * Runs the storage of books as rows against a test database, from the outside: through SQL
 * statements, the stores and the reconciliation. The first test damages a booked company in one
 * way at a time and expects the numbers that reconciling reports. The second takes a book from a
 * document to rows, with a refusal before it and repeats after it. The third lets companies join a
 * server that was set up with none.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { companyEvents } from "../../../test-support/records/big-books";
import { digest, uuid } from "../../../test-support/records/field";
import { COMPANY } from "../../../test-support/records/money";
import { createBookedCompany } from "../../../test-support/server/booked-company";
import { createFieldDatabase, createFieldStore } from "../../../test-support/server/field-server";
import { SAMPLE_FIELD_LIMITS as limits } from "../../field-protocol/limits";
import { emptyFieldState } from "../../field-protocol/state";
import { createServerStore } from "../store/server-store";
import type { Conversion } from "./initialize-rows";
import { MONEY_IN_ROWS } from "./money-in-rows";
import { reconcileRows } from "./reconcile";

/** A delivery with all that it costs and earns. */
const events = companyEvents(90, { customers: 2, drivers: 2 });

/**
 * Each case runs a statement, so the one without a fault needs one too. This sets a column of the
 * head that the comparison of tables doesn't select.
 */
const UNTOUCHED = "UPDATE field_financial_heads SET limits='sample'";
// Each fault shows up in its own count. An edited payload or ordinal is "changed", while a renamed
// row is both unexpected under its new name and missing under its old one. A deleted admission
// alters the number of admissions; a renamed one leaves that number right, and is found only by
// following it to its report.
test.each<[string, string, string[]]>([
  ["nothing was touched", UNTOUCHED, []],
  [
    "records were edited under their old seals",
    "UPDATE field_financial_entities SET payload=replace(payload,'Diesel','Petrol') WHERE kind='expense'",
    ["field_financial_entities: 4 changed, 0 unexpected, 0 missing"],
  ],
  [
    "a record has another's name",
    "UPDATE field_financial_summaries SET subject_id='driver-9' WHERE view='driver' AND subject_id='driver-1'",
    ["field_financial_summaries: 0 changed, 1 unexpected, 1 missing"],
  ],
  [
    "a line was moved",
    "UPDATE field_financial_history SET ordinal=0 WHERE view='expenses' AND subject_id<>'*'",
    ["field_financial_history: 4 changed, 0 unexpected, 0 missing"],
  ],
  [
    "an admission is gone",
    "DELETE FROM field_financial_admissions WHERE source_id='report-1'",
    ["admissions: 4 admissions for 5 submit events"],
  ],
  [
    "an admission names another report",
    "UPDATE field_financial_admissions SET source_id='report-9' WHERE source_id='report-1'",
    ["admissions: 1 not tied to their submit event and source"],
  ],
])("a book in rows is compared with what its events give: %s", async (_fault, statement, problems) => {
  const { database } = await createBookedCompany(events, { money: "rows" });
  await database.execute(statement);
  const found = await database.transaction((tx) => reconcileRows(tx, COMPANY, limits, digest));
  // Only the beginning counts: the number of all rows, which follows, changes with every new kind of event.
  const told = problems.map((problem) => expect.stringContaining(problem) as string);
  // The revision is that of the stored head, one for each event, and none of these faults alters
  // it.
  expect(found).toEqual({ ok: problems.length === 0, problems: told, revision: events.length });
});

test("books that are documents become rows, each by itself, and once", async () => {
  // The refusal is logged with console.error. The spy keeps it out of the test's output and
  // records it for the check below.
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  onTestFinished(() => log.mockRestore());
  const { database, store: documents } = await createFieldStore({ money: "document" });
  // A second store over the same database, which keeps money in rows and so finds the first one's
  // book still as a document.
  const { financial } = createServerStore(database.transaction, digest, undefined, limits, MONEY_IN_ROWS);
  const edit = (from: string, to: string) =>
    database.execute(`UPDATE field_financial_books SET payload=replace(payload,'${from}','${to}')`);

  // Renames a member inside the stored document, so that it can no longer be read as a book.
  await edit("events", "Events");
  const refused = await database.rows();
  expect(await financial.initialize([COMPANY])).toEqual({ converted: [], failed: [COMPANY] });
  const record = { marker: "M8A1_CONVERT", companyId: COMPANY, reason: "FieldError unavailable" };
  expect(log.mock.calls).toEqual([["money book conversion refused", record]]);
  // Each company is converted in a transaction of its own, so a refusal leaves the database just
  // as it was.
  expect(await database.rows()).toEqual(refused);

  // Undoes the edit. The document store can then open the book again, which shows that the failed
  // attempt has cost nothing.
  await edit("Events", "events");
  const read = () => documents.financial.initialize([COMPANY]);
  await read();
  // Both calls may find the document, but the conversion looks for a head again once it has read
  // the company's state. The later one finds it and returns false, so the company is listed once
  // in both results together.
  const both = await Promise.all([financial.initialize([COMPANY]), financial.initialize([COMPANY])]);
  expect(both.flatMap((result) => (result as Conversion).converted)).toEqual([COMPANY]);
  expect(await financial.initialize([COMPANY])).toEqual({ converted: [], failed: [] });
  // The first two lists leave out a company that has a book, the third names one twice, and the
  // last names one that has neither a head nor a document.
  for (const companyIds of [[], ["south"], [COMPANY, COMPANY], [COMPANY, "south"]]) {
    await expect(financial.initialize(companyIds)).rejects.toThrow("unavailable");
  }
});

test("companies join a server that began without any, each once, whatever the letters of its id", async () => {
  const database = createFieldDatabase();
  const store = createServerStore(database.transaction, digest, undefined, undefined, MONEY_IN_ROWS);
  const companyId = uuid(10);
  // Nobody can join before the server has been set up, even with an empty list of companies.
  await expect(store.addCompany(companyId)).rejects.toThrow("unavailable");
  await store.initialize([]);
  expect(await store.financial.initialize([])).toEqual({ converted: [], failed: [] });
  await expect(store.addCompany(COMPANY)).rejects.toThrow("unavailable");
  // The same id in capitals and in small letters is one company: the first call adds it, the
  // second finds it there.
  expect(await store.addCompany(companyId.toUpperCase())).toBe(true);
  expect(await store.addCompany(companyId)).toBe(false);
  expect(await store.addCompany(uuid(11))).toBe(true);
  const revision = store.financial.transaction(
    companyId,
    ({ money, setup, state }) => ({ result: [money.revision, setup, state] }),
    () => {},
  );
  expect(await revision).toEqual([0, [], emptyFieldState(companyId)]);

  // A company that has lost its head is not taken for a new one: adding it again is refused, not
  // answered with true or false.
  await database.execute("DELETE FROM field_financial_heads WHERE company_id=?", [companyId]);
  await expect(store.addCompany(companyId)).rejects.toThrow("unavailable");
});
