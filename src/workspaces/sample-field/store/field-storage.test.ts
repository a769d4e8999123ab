/*
 * Checks the database that the phone's store and the server's store share: first its upgrades,
 * then its first filling. Phones at a chosen schema version are made by running part of the real
 * steps, then opened again with the real configuration, and the table names and `user_version` are
 * compared. The last test builds the whole storage on such a database and deletes records by hand,
 * to see when `initialize` refuses.
 */
import { expect, test } from "vitest";
import { createMemoryStorage } from "../../../../test-support/phone/storage";
import { createTrip, dispatch } from "../../../../test-support/records/dispatch";
import { digest, driverLease, fieldState, grant } from "../../../../test-support/records/field";
import { COMPANY, office } from "../../../../test-support/records/money";
import { json } from "../../../field-protocol/checks";
import { createEncryptedDatabase } from "../../../storage/encrypted-database";
import { createFieldStorage } from "./create-field-storage";
import { FIELD_DATABASE, FIELD_SCHEMA_STEPS } from "./schema";

/** What each version of the database added. */
const TABLES = [
  "field_initialization field_server field_downloads field_queue field_grants field_review_completed field_review_originals",
  "field_capture_drafts",
  "field_financial_initialization field_financial_books field_financial_admissions operation_client_journals",
  "financial_client_journals",
  "field_setup_initialization field_setup_records field_dispatch_originals field_dispatch_completed",
].map((names) => names.split(" "));

/** A phone on which an earlier app left its database at this version. */
async function phoneAt(version: number) {
  const phone = createMemoryStorage();
  // Version 2 gives the first two steps. Version 0 gives an empty text, so a table that isn't ours
  // is made instead. Version 6 gives all five steps, and only its number is beyond the newest.
  const steps = FIELD_SCHEMA_STEPS.slice(0, version).join("\n") || "CREATE TABLE something (id TEXT);";
  const schema = `${steps} PRAGMA user_version=${version};`;
  const initialize = (connection: { exec(batch: string): Promise<void> }) => connection.exec(schema);
  // The real name and key stay, and only the initializer is replaced. The later opening therefore
  // finds this very database and has to upgrade it.
  await createEncryptedDatabase({ ...FIELD_DATABASE, initialize }, phone).open();
  return phone.afterKill();
}

async function tablesOf(phone = createMemoryStorage()) {
  const connection = await createEncryptedDatabase(FIELD_DATABASE, phone).open();
  const rows = await connection.queryAll<{ name: string }>(
    "SELECT name FROM sqlite_master WHERE type='table' ORDER BY name",
  );
  const version = await connection.queryFirst("PRAGMA user_version");
  return { names: rows.map(({ name }) => name), version };
}

test("every phone comes to the newest tables, under the names that phones hold", async () => {
  const newest = { names: TABLES.flat().toSorted(), version: { user_version: 5 } };
  const phone = createMemoryStorage();
  expect(await tablesOf(phone)).toEqual(newest);
  // The key and the file name are written out instead of taken from `FIELD_DATABASE`, so that a
  // changed constant fails here.
  expect([...phone.items.keys()]).toEqual(["wzsyusly.rbshv-bwqjugwzb.mpq.a2"]);
  expect(await phone.files.exists("pantrova-field-workspace.db")).toBe(true);
  // Version 5 is among them: no step is left for it, and opening it has to change nothing.
  for (const version of [1, 2, 3, 4, 5]) {
    const older = await phoneAt(version);
    expect(await tablesOf(older)).toEqual(newest);
  }
});

test("a database of a later app, or of none, is left as it is", async () => {
  for (const version of [0, 6]) {
    const phone = await phoneAt(version);
    const before = await phone.files.readBytes(FIELD_DATABASE.name);
    await expect(tablesOf(phone)).rejects.toThrow("unavailable");
    // The bytes are compared, so a refusal that had already written something would show.
    expect(await phone.files.readBytes(FIELD_DATABASE.name)).toEqual(before);
  }
});

test("an upgrade that fails leaves the phone at its version", async () => {
  const phone = await phoneAt(2);
  // An initializer that does nothing opens the database without upgrading it, so the version stays
  // 2.
  const older = createEncryptedDatabase({ ...FIELD_DATABASE, initialize: async () => {} }, phone);
  // The upgrade from 2 runs the third and the fourth step. This table belongs to the fourth, which
  // fails on it after the third has made its own tables.
  await (await older.open()).exec("CREATE TABLE financial_client_journals (id TEXT)");
  await expect(tablesOf(await phone.afterKill())).rejects.toThrow("already exists");
  const connection = await createEncryptedDatabase(
    { ...FIELD_DATABASE, initialize: async () => {} },
    await phone.afterKill(),
  ).open();
  expect(await connection.queryFirst("PRAGMA user_version")).toEqual({ user_version: 2 });
  // `field_financial_books` comes from the third step. Its absence shows that the whole upgrade
  // was undone, not just the step that failed.
  expect(
    await connection.queryAll("SELECT name FROM sqlite_master WHERE name='field_financial_books'"),
  ).toEqual([]);
});

test("the server's first records are put beside no work of a phone", async () => {
  const { open, transaction } = createEncryptedDatabase(FIELD_DATABASE, createMemoryStorage());
  const store = createFieldStorage(open, transaction, digest);
  // Before `initialize` the store refuses work.
  await expect(store.grant(grant)).rejects.toThrow("unavailable");
  await store.initialize([fieldState()]);
  await store.financial.initialize([COMPANY]);
  // From here on the database holds a phone's work: a download and a retained dispatch.
  await store.saveDownloads(driverLease, [], { ...grant, enabled: true }, () => {});
  await store.dispatch.retain(office, json(dispatch(createTrip(7))), () => {});

  // Initializing again over complete records is accepted, as happens at a later start of the app.
  await store.initialize([fieldState()]);
  await store.financial.initialize([COMPANY]);
  const connection = await open();
  // Now the setup records are gone while the server's state is still there. Such a half-filled
  // database is refused, not filled up.
  await connection.exec("DELETE FROM field_setup_initialization; DELETE FROM field_setup_records;");
  await expect(store.initialize([fieldState()])).rejects.toThrow("unavailable");
  // With the state gone too, the server's side looks new, but the phone's work remains. The
  // refusal must also leave no new row in `field_server`, which the last line checks.
  await connection.exec("DELETE FROM field_initialization; DELETE FROM field_server;");
  await expect(store.initialize([fieldState()])).rejects.toThrow("unavailable");
  expect(await connection.queryAll("SELECT company_id FROM field_server")).toEqual([]);
});
