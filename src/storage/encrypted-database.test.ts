/*
 * Checks how an encrypted database starts, restarts and fails, over storage held in memory. Each
 * call of `fieldDatabase` has its own remembered opening, so a second call on the same storage
 * acts as another window, and a call on what `afterKill` returns acts as the next run. The tests
 * write jobs through `transaction` and read them back through `open`, which uses a different
 * connection, so a job that is found was committed. The failure tests also compare the error
 * objects or the stored key and file with what was there before.
 */
import { expect, test } from "vitest";
import { startEndingAfter } from "../../test-support/phone/ended-run";
import { createMemoryStorage, MEMORY_KEY as KEY } from "../../test-support/phone/storage";
import { PassingFailure } from "../basics/passing-failure";
import type { SqlConnection } from "../platform/ports";
import { createEncryptedDatabase, type EncryptedDatabaseConfiguration } from "./encrypted-database";
import type { StoragePorts } from "./keyed-connection";

const FILE = "pantrova-field-workspace.db";
const ITEM = "field.key";

/** The field database as one run of the app opens it. */
const fieldDatabase = (phone: StoragePorts, initialize = createJobs) =>
  createEncryptedDatabase({ name: FILE, key: ITEM, label: "Field workspace", initialize }, phone);

/**
 * `fieldDatabase` may name this constant above its declaration, because a default parameter is
 * evaluated only at the call. Without the test of `isNew`, the second start would fail on a table
 * that already exists.
 */
const createJobs: EncryptedDatabaseConfiguration["initialize"] = async (connection, isNew) => {
  if (isNew) await connection.exec("CREATE TABLE jobs (id TEXT PRIMARY KEY)");
};
const addJob = (id: string) => (connection: SqlConnection) =>
  connection.execute("INSERT INTO jobs VALUES (?)", [id]);
/**
 * Sorted by id, so that the expected lists don't depend on the order in which transactions were
 * committed.
 */
const jobs = async (connection: SqlConnection) =>
  (await connection.queryAll<{ id: string }>("SELECT id FROM jobs ORDER BY id")).map(({ id }) => id);

test("the first start makes a key and a database, and later runs find them", async () => {
  const phone = createMemoryStorage();
  const database = fieldDatabase(phone);
  expect([await phone.files.exists(FILE), phone.items.size]).toEqual([false, 0]);
  // Both calls come before the opening has ended. They must share one promise, and so get the very
  // same connection.
  const [opened, again] = await Promise.all([database.open(), database.open()]);
  expect(again).toBe(opened);
  // The item is compared whole, so this also shows that the `first-start:` prefix was taken off
  // once the start had ended.
  expect(phone.items.get(ITEM)).toBe(KEY);
  await database.transaction(addJob("job-1"));

  const nextRun = fieldDatabase(await phone.afterKill());
  expect(await jobs(await nextRun.open())).toEqual(["job-1"]);

  // Latin-1 turns each byte into one character, so plain ASCII text in the file would be found
  // wherever it stands.
  const stored = Buffer.from(await phone.files.readBytes(FILE)).toString("latin1");
  expect(stored).not.toMatch(/SQLite format|jobs|job-1/);
});

test("two windows that start at once share one key and one database", async () => {
  const phone = createMemoryStorage();
  // The two share no state but the storage. Only `files.exclusively` makes the second wait, and it
  // then finds the key and the file that the first has made.
  const windows = [fieldDatabase(phone), fieldDatabase(phone)];
  await Promise.all(windows.map((window, index) => window.transaction(addJob(`job-${index}`))));
  expect(await jobs(await fieldDatabase(phone).open())).toEqual(["job-0", "job-1"]);
});

test.each(["killed", "disk full"] as const)(
  "a first start that ended at any moment (%s) is taken up again",
  async (end) => {
    // Each round lets the start get further before it ends: 0, 1, 2 and so on. The loop stops
    // after the first round in which the start was not cut short.
    for (let calls = 0, hasEnded = true; hasEnded; calls += 1) {
      const phone = createMemoryStorage();
      hasEnded = await startEndingAfter(calls, phone, end, (storage) => fieldDatabase(storage).open());

      const nextRun = fieldDatabase(await phone.afterKill());
      await nextRun.transaction(addJob("job-1"));
      expect(await jobs(await nextRun.open())).toEqual(["job-1"]);
      // Neither a second key nor the `field.key.first-start` item may remain.
      expect(Array.from(phone.items.keys())).toEqual([ITEM]);
    }
  },
);

const KEY_UNAVAILABLE = "Field workspace key unavailable. Preserve this installation.";
// `isKey` refuses the capitals, though they are 64 digits, and the short key, which has 63. The
// last key has the right form, so it gets past that check and the engine itself must refuse it.
test.each([
  ["the file is lost", KEY, false, "Field workspace database unavailable. Preserve this installation."],
  ["the key is lost", undefined, true, KEY_UNAVAILABLE],
  ["the key is in capitals", "AB".repeat(32), true, KEY_UNAVAILABLE],
  ["the key is too short", KEY.slice(1), true, KEY_UNAVAILABLE],
  ["the key is another's", "1b".repeat(32), true, "file is not a database"],
])(
  "when %s, the database stays closed for the run, and all stays as it was",
  async (_case, key, hasFile, message) => {
    const phone = createMemoryStorage();
    await fieldDatabase(phone).transaction(addJob("job-1"));
    const { files, items } = await phone.afterKill();
    const bytes = await files.readBytes(FILE);
    // An undefined key stands for a lost item. The check after the failure then expects
    // `items.get` to give undefined too, which shows that no new key was made.
    if (key === undefined) items.delete(ITEM);
    else items.set(ITEM, key);
    if (!hasFile) await files.remove(FILE);

    const database = fieldDatabase({ ...phone, files });
    const failure: unknown = await database.open().catch((error: unknown) => error);
    expect(failure).toHaveProperty("message", message);
    // The same error object, not just the same message: the failure was remembered and the opening
    // was not tried again.
    await expect(database.open()).rejects.toBe(failure);
    await expect(database.transaction(addJob("job-2"))).rejects.toBe(failure);

    expect(items.get(ITEM)).toBe(key);
    expect(await files.exists(FILE)).toBe(hasFile);
    if (hasFile) expect(Buffer.compare(await files.readBytes(FILE), bytes)).toBe(0);
  },
);

test("a key that the phone gives no access to at the moment is asked for again, without a new run", async () => {
  const phone = createMemoryStorage();
  await fieldDatabase(phone).transaction(addJob("job-1"));
  let isSilent = true;
  // Only the reading of the key is replaced. It throws before the opening has changed anything,
  // and `openOnce` forgets a `PassingFailure`, so the next call reads the key again.
  const get: typeof phone.secureStore.get = async (...item) => {
    if (isSilent) throw new PassingFailure();
    return phone.secureStore.get(...item);
  };
  const database = fieldDatabase({ ...phone, secureStore: { ...phone.secureStore, get } });
  await expect(database.transaction(addJob("job-2"))).rejects.toThrow(PassingFailure);
  isSilent = false;
  await database.transaction(addJob("job-3"));
  // job-2 is missing because `transaction` waits for the opening before it runs any work.
  expect(await jobs(await database.open())).toEqual(["job-1", "job-3"]);
});

test("a failed schema step is remembered, and leaves no connection open", async () => {
  const phone = createMemoryStorage();
  const database = fieldDatabase(phone, () => Promise.reject(new Error("Unsupported field storage")));
  await expect(database.open()).rejects.toThrow("Unsupported field storage");
  await expect(database.open()).rejects.toThrow("Unsupported field storage");
  await phone.files.remove(FILE); // refused while a connection is open
});

test("an engine without encryption is refused", async () => {
  const { files, ...phone } = createMemoryStorage();
  // The connection stays real except for its cipher version, which is asked for before
  // `initialize` runs, so a refused engine gets no schema.
  const open = async (name: string) => ({ ...(await files.open(name)), cipherVersion: async () => "" });
  const database = fieldDatabase({ ...phone, files: { ...files, open } });
  await expect(database.open()).rejects.toThrow("Encrypted field workspace storage unavailable.");
});

test("a transaction is kept whole or not at all, and its first failure is the one told", async () => {
  const database = fieldDatabase(createMemoryStorage());
  // The work's own result is passed on after the COMMIT.
  expect(await database.transaction(addJob("job-1"))).toEqual({ changes: 1 });

  const lost = new Error("lost");
  const failing = database.transaction(async (connection) => {
    await addJob("job-2")(connection);
    // The engine rolls back by itself when the disk is full. The ROLLBACK that follows then fails, too.
    await connection.exec("ROLLBACK");
    throw lost;
  });
  await expect(failing).rejects.toBe(lost);
  // A failure in the work is not remembered as a failed opening is, so the next transaction gets a
  // new connection and succeeds.
  await database.transaction(addJob("job-3"));
  expect(await jobs(await database.open())).toEqual(["job-1", "job-3"]);
});
