import { expect, test } from "vitest";
import { openFieldPhone } from "../../../test-support/phone/field-phone";
import {
  asPackage,
  createKeptTexts,
  createSecureStoreModule,
} from "../../../test-support/phone/sealed-texts";
import { createMemoryStorage } from "../../../test-support/phone/storage";
import { digest } from "../../../test-support/records/field";
import { driver } from "../../../test-support/records/money";
import { createSecureStore } from "../../platform/create-secure-store";
import { createEncryptedDatabase } from "../../storage/encrypted-database";
import { createConnectedStore } from "./create-connected-store";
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

test("a phone without field work makes its database for its first user, and opens it at every later start", async () => {
  const phone = createMemoryStorage();
  const store = createConnectedStore(phone, digest, async () => {});
  await store.initialize();
  expect([phone.items.size, await phone.files.exists(CONNECTED_FIELD_DATABASE.name)]).toEqual([0, false]);
  // Two screens may need the database at the same moment.
  expect(await Promise.all([store.downloads(driver), store.downloads(driver)])).toEqual([[], []]);

  const { files, items } = await phone.afterKill();
  items.delete(CONNECTED_FIELD_DATABASE.key);
  const next = createConnectedStore({ ...phone, files }, digest, async () => {});
  await expect(next.initialize()).rejects.toThrow("Connected field workspace key unavailable.");
});

test("a phone that has lost its field database, but not the key, says so as soon as it starts", async () => {
  const texts = asPackage(createSecureStoreModule(createKeptTexts()));
  const secureStore = createSecureStore(texts, { enrolledLevel: async () => "credential" });
  const phone = { ...createMemoryStorage(), secureStore };
  await createConnectedStore(phone, digest, async () => {}).downloads(driver);
  const next = createConnectedStore({ ...phone, files: createMemoryStorage().files }, digest, async () => {});
  await expect(next.initialize()).rejects.toThrow("Connected field workspace database unavailable.");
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
