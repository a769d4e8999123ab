/*
 * Takes the encrypted lab database from its first start through key trouble and transactions to
 * migration, on in-memory storage. Opening needs both the file and the key stored under ITEM, so
 * the tests remove, damage or swap the key and open again. A second `createLabDatabase` on the
 * same storage stands for the next run of the app. The migration tests also hand `migrate` a bare
 * keyed connection with an older layout.
 */
import { expect, test } from "vitest";
import { createMemorySqlFiles } from "../../test-support/phone/sql-engine";
import { createMemoryStorage, MEMORY_KEY as KEY } from "../../test-support/phone/storage";
import type { SqlConnection, SqlFiles } from "../platform/ports";
import { createLabDatabase, migrate, SCHEMA_VERSION, type LabReportRow } from "./create-lab-database";

const FILE = "pantrova-lab.db";
const ITEM = "pantrova.lab.database-key.v1";

async function openKeyed(files: SqlFiles, batch = "") {
  const connection = await files.open(FILE);
  // The key leads the batch because an encrypted database has to be given it before anything reads
  // or writes the file.
  await connection.exec(`PRAGMA key = "x'${KEY}'"; ${batch}`);
  return connection;
}

/**
 * These defaults equal the row in FIRST_VERSION, plus the `status` that migration gives it. A test
 * compares the two, so they change together.
 */
const report = (overrides: Partial<LabReportRow> = {}): LabReportRow => ({
  id: "report-1",
  trip_id: "trip-1",
  payload: '{"quantity":"6.250"}',
  payload_hash: "5e".repeat(32),
  photo_uri: "file:///photos/1.jpg",
  created_at: "2026-03-02T01:00:00.000Z",
  status: "local_only",
  ...overrides,
});

test("the first start makes a key and an empty database, and reports outlive the run", async () => {
  const phone = createMemoryStorage();
  const lab = createLabDatabase(phone);
  const { db, cipher } = await lab.database();
  expect(cipher).toMatch(/Ciphers/);
  expect(phone.items.get(ITEM)).toBe(KEY);
  expect(await db.queryFirst("PRAGMA user_version")).toEqual({ user_version: SCHEMA_VERSION });

  // Inserted last but listed first below: the reports come newest first.
  const later = report({ id: "report-2", trip_id: "trip-2", created_at: "2026-03-03T01:00:00.000Z" });
  await lab.insertReport(report());
  await lab.insertReport(later);
  // A new id does not help: the default `trip-1` already has its report, and a trip takes only
  // one.
  await expect(lab.insertReport(report({ id: "report-3" }))).rejects.toThrow(/UNIQUE.*trip_id/);

  const nextRun = createLabDatabase(await phone.afterKill());
  expect(await nextRun.listReports()).toEqual([later, report()]);
  expect(await nextRun.wrongKeyIsRejected()).toBe(true);
});

test("a key without a file is used for a new database", async () => {
  const phone = createMemoryStorage();
  // Differs from the key that the phone makes itself, so finding it unchanged proves that it was
  // used and not replaced.
  phone.items.set(ITEM, "1b".repeat(32));
  expect(await createLabDatabase(phone).listReports()).toEqual([]);
  expect(phone.items.get(ITEM)).toBe("1b".repeat(32));
});

// The first two cases fail on the stored key itself; the third key is well formed, and only the
// engine finds that it does not open the file.
test.each([
  [
    "the key is lost",
    undefined,
    "The local database key is unavailable. Keep this installation; do not clear data or reinstall.",
  ],
  ["the key is damaged", KEY.slice(1), "The local database key is invalid. Preserve this installation."],
  ["the key is another's", "1b".repeat(32), "file is not a database"],
])("when %s, the database stays closed for the run and as it was", async (_case, key, message) => {
  const phone = createMemoryStorage();
  const { files, items } = phone;
  await createLabDatabase(phone).insertReport(report());
  const bytes = await files.readBytes(FILE);
  if (key === undefined) items.delete(ITEM);
  else items.set(ITEM, key);

  const lab = createLabDatabase(phone);
  await expect(lab.database()).rejects.toThrow(message);
  // The right key is back, yet this `lab` keeps refusing: its failed start counts for the whole
  // run. Only the new instance at the end opens the file, whose bytes are unchanged.
  items.set(ITEM, KEY);
  await expect(lab.listReports()).rejects.toThrow(message);
  await expect(lab.withEncryptedTransaction(async () => {})).rejects.toThrow(message);
  expect(Buffer.compare(await files.readBytes(FILE), bytes)).toBe(0);
  expect(await createLabDatabase(phone).listReports()).toEqual([report()]);
});

test("an engine that takes any key is told apart, and one without encryption is refused", async () => {
  const phone = createMemoryStorage();
  const withEngine = (changes: (connection: SqlConnection) => Partial<SqlConnection>) => {
    const open = async (name: string) => {
      const connection = await phone.files.open(name);
      return { ...connection, ...changes(connection) };
    };
    return createLabDatabase({ ...phone, files: { ...phone.files, open } });
  };
  // Swaps whatever key a batch brings for the right one, so even a wrong key opens the file and
  // `wrongKeyIsRejected` has to answer false.
  const careless = withEngine(({ exec }) => ({
    exec: (batch) => exec(batch.replace(/x'.*'/, `x'${KEY}'`)),
  }));
  expect(await careless.wrongKeyIsRejected()).toBe(false);
  await expect(withEngine(() => ({ cipherVersion: async () => "" })).database()).rejects.toThrow(
    "Encrypted storage is unavailable in this build. No reports can be saved.",
  );
});

test("a transaction is waited for by another, and refuses a direct write at once", async () => {
  const phone = createMemoryStorage();
  const lab = createLabDatabase(phone);
  await lab.database();
  const order: string[] = [];
  const addSample = (id: string) =>
    lab.withEncryptedTransaction(async (connection) => {
      order.push(`${id} begins`);
      await connection.execute("INSERT INTO trip_samples VALUES ('lab', ?, '{}')", [id]);
      // Had this write waited its turn, the two would block each other for good, as the
      // transaction cannot end before its callback does.
      await expect(lab.insertReport(report())).rejects.toThrow("database is locked");
      order.push(`${id} ends`);
      return id;
    });
  // Both start at once; the order below shows that b begins only after a has ended.
  expect(await Promise.all([addSample("a"), addSample("b")])).toEqual(["a", "b"]);
  expect(order).toEqual(["a begins", "a ends", "b begins", "b ends"]);

  // The database is already open, but a transaction needs the stored key again and fails without
  // it.
  phone.items.delete(ITEM);
  await expect(addSample("c")).rejects.toThrow(
    "Encrypted transaction key unavailable. Preserve this installation.",
  );
});

const FIRST_VERSION = `
  CREATE TABLE reports (
    id TEXT PRIMARY KEY NOT NULL, trip_id TEXT NOT NULL UNIQUE, payload TEXT NOT NULL,
    payload_hash TEXT NOT NULL, photo_uri TEXT NOT NULL, created_at TEXT NOT NULL
  );
  INSERT INTO reports VALUES ('report-1', 'trip-1', '{"quantity":"6.250"}', '${"5e".repeat(32)}',
    'file:///photos/1.jpg', '2026-03-02T01:00:00.000Z');
  PRAGMA user_version = 1;`;

test("a database of the first version keeps its reports, and gets every table since", async () => {
  const connection = await openKeyed(createMemorySqlFiles(), FIRST_VERSION);
  await migrate(connection);
  expect(await connection.queryAll("SELECT * FROM reports")).toEqual([report()]);
  const tables = await connection.queryAll<{ name: string }>(
    "SELECT name FROM sqlite_schema WHERE type = 'table' ORDER BY name",
  );
  // The list is exact, so a table added by a new migration has to be added here, in name order.
  expect(tables.map(({ name }) => name)).toEqual([
    "catalogue_journals",
    "catalogue_sample_receipts",
    "catalogue_samples",
    "expense_samples",
    "reports",
    "trip_journals",
    "trip_sample_receipts",
    "trip_samples",
  ]);
});

test("a migration that fails changes nothing, and a newer database is left alone", async () => {
  // The stray table has a name that migration wants to create. The version stays 1 and `status`
  // stays absent, so no half-done step remains.
  const connection = await openKeyed(
    createMemorySqlFiles(),
    `${FIRST_VERSION} CREATE TABLE expense_samples (stray TEXT);`,
  );
  await expect(migrate(connection)).rejects.toThrow("table expense_samples already exists");
  expect(await connection.queryFirst("PRAGMA user_version")).toEqual({ user_version: 1 });
  expect(await connection.queryFirst("SELECT * FROM reports")).not.toHaveProperty("status");

  const phone = createMemoryStorage(undefined, new Map([[ITEM, KEY]]));
  // The number has to stay above SCHEMA_VERSION, or this would no longer be a newer database.
  await (await openKeyed(phone.files, "PRAGMA user_version = 6;")).close();
  await expect(createLabDatabase(phone).database()).rejects.toThrow(
    "Unsupported local database version. Preserve this installation.",
  );
  // That the removal succeeds shows that the refused start has closed its own connection.
  await phone.files.remove(FILE); // refused while a connection is open
});
