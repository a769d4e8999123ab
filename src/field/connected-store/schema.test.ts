import { expect, test } from "vitest";
import { openFieldPhone } from "../../../test-support/phone/field-phone";
import { createMemoryStorage } from "../../../test-support/phone/storage";
import { driver } from "../../../test-support/records/money";
import { createEncryptedDatabase } from "../../storage/encrypted-database";
import { CONNECTED_FIELD_DATABASE } from "./schema";

const TABLES = [
  "field_downloads",
  "field_queue",
  "field_grants",
  "field_review_completed",
  "field_review_originals",
  "field_dispatch_originals",
  "field_capture_drafts",
  "operation_client_journals",
  "financial_client_journals",
];

test("the phone's tables are made once, under the names that phones hold", async () => {
  const phone = createMemoryStorage();
  for (const start of [async () => phone, phone.afterKill]) {
    const { open, store } = openFieldPhone(await start());
    const connection = await open();
    const tables = await connection.queryAll<{ name: string }>(
      "SELECT name FROM sqlite_master WHERE type='table' ORDER BY rowid",
    );
    expect(tables.map(({ name }) => name)).toEqual(TABLES);
    expect(await connection.queryFirst("PRAGMA user_version")).toEqual({ user_version: 100 });
    await expect(store.downloads(driver)).rejects.toThrow("unavailable");
  }
  expect([...phone.items.keys()]).toEqual(["pantrova.field-connected.key.v1"]);
  expect(await phone.files.exists("pantrova-field-connected.db")).toBe(true);
});

test.each([0, 5, 101])(
  "a database of version %i, which this app never made, is left as it is",
  async (version) => {
    const phone = createMemoryStorage();
    const { name } = CONNECTED_FIELD_DATABASE;
    const initialize = (connection: { exec(batch: string): Promise<void> }) =>
      connection.exec(`CREATE TABLE something (id TEXT); PRAGMA user_version=${version};`);
    await createEncryptedDatabase({ ...CONNECTED_FIELD_DATABASE, initialize }, phone).open();
    const next = await phone.afterKill();
    const before = await next.files.readBytes(name);
    await expect(openFieldPhone(next).open()).rejects.toThrow("unavailable");
    expect(await next.files.readBytes(name)).toEqual(before);
  },
);
