import { expect, onTestFinished, test, vi } from "vitest";
import { createMemorySqlFiles } from "../../test-support/phone/sql-engine";
import type { SqlConnection, SqlFiles } from "./ports";
import { waitForLocks } from "./sql-waiting";

/**
 * The key goes first in the batch, because SQLCipher needs it before anything touches the
 * database.
 */
async function openBook(files: SqlFiles, batch = "") {
  const connection = await files.open("book.db");
  await connection.exec(`PRAGMA key = "x'${"ab".repeat(32)}'"; ${batch}`);
  return connection;
}

async function newBook(files: SqlFiles) {
  const connection = await openBook(files);
  await connection.exec("CREATE TABLE book (revision INTEGER NOT NULL); INSERT INTO book VALUES (0);");
  return connection;
}

test("overlapping transactions wait for each other, and lose nothing", async () => {
  const files = createMemorySqlFiles();
  const longLived = await newBook(files);

  async function addOne() {
    const connection = await openBook(files, "PRAGMA busy_timeout = 60000;");
    // Takes the lock before the read. Otherwise two transactions could both read 7 and both write
    // 8, and the final count would fall short of 20.
    await connection.exec("BEGIN IMMEDIATE");
    const row = await connection.queryFirst<{ revision: number }>("SELECT revision FROM book");
    // The other work that a transaction waits for must be able to go on meanwhile.
    await new Promise((resolve) => setTimeout(resolve, 2));
    // This connection has no busy_timeout, so a refused read would fail the test at once.
    await longLived.queryAll("SELECT * FROM book");
    await connection.execute("UPDATE book SET revision = ?", [(row?.revision ?? 0) + 1]);
    await connection.exec("COMMIT");
    await connection.close();
  }

  await Promise.all(Array.from({ length: 20 }, addOne));
  expect(await longLived.queryFirst("SELECT revision FROM book")).toEqual({ revision: 20 });
});

test("however many wait to begin, the one with the lock gets on with its work", async () => {
  let holder: number | undefined;
  let calls = 0;
  let opened = 0;
  const files = waitForLocks({
    exists: async () => true,
    remove: async () => {},
    async open() {
      const connection = (opened += 1);
      const exec: SqlConnection["exec"] = async (batch) => {
        calls += 1;
        // A free lock goes to the first connection that begins; while holder is 1, connection 2 is
        // refused until 1 commits.
        if (batch === "COMMIT") holder = undefined;
        else if (batch === "BEGIN IMMEDIATE" && (holder ??= connection) !== connection)
          throw new Error("database is locked");
      };
      return { exec } as SqlConnection;
    },
  });

  async function transact() {
    const connection = await files.open("book.db");
    for (const batch of ["PRAGMA busy_timeout = 5000", "BEGIN IMMEDIATE", "work", "COMMIT"])
      await connection.exec(batch);
  }
  await Promise.all(Array.from({ length: 100 }, transact));
  // 100 connections with 4 batches make 400 calls, and up to 99 first refusals make 499. If all
  // waiters tried again at every COMMIT, refusals alone could reach 99 + 98 + … + 1 = 4950.
  expect(calls).toBeLessThan(600);
});

test("a connection waits as long as it was told, and not at all when it wasn't", async () => {
  let now = 0;
  const files = createMemorySqlFiles({
    now: () => now,
    setTimer(callback, delayMs) {
      // Time passes only when a timer is set, by its full delay, so five seconds of patience take
      // hardly any real time.
      now += delayMs;
      return setTimeout(callback);
    },
    clearTimer: (timer) => clearTimeout(timer as NodeJS.Timeout),
  });
  const impatient = await newBook(files);
  const patient = await openBook(files, "PRAGMA busy_timeout = 5000;");
  const writer = await openBook(files, "BEGIN IMMEDIATE;");

  await expect(impatient.execute("UPDATE book SET revision = 1")).rejects.toThrow("database is locked");
  expect(now).toBe(0);
  await expect(patient.exec("BEGIN IMMEDIATE")).rejects.toThrow("database is locked");
  // The wait is cut into 100 steps of 50 ms. After the last one no time is left, and the refusal
  // is thrown.
  expect(now).toBe(5000);

  await writer.exec("ROLLBACK");
  await patient.exec("BEGIN IMMEDIATE");
  expect(now).toBe(5000);
});

test("a clock that is set while a connection waits ends no wait", async () => {
  const files = createMemorySqlFiles();
  const writer = await newBook(files);
  const patient = await openBook(files, "PRAGMA busy_timeout = 5000;");
  await writer.exec("BEGIN IMMEDIATE");
  const begun = patient.exec("BEGIN IMMEDIATE");
  // The jump comes after exec has fixed its deadline. Measured by Date.now, the 5000 ms would be
  // long over at the next refusal.
  const hourLater = Date.now() + 3_600_000;
  const clock = vi.spyOn(Date, "now").mockReturnValue(hourLater);
  onTestFinished(() => clock.mockRestore());
  setTimeout(() => void writer.exec("ROLLBACK"), 100);
  await begun;
});

test("the phone's refusal, which has its own code, is waited for too", async () => {
  // This code is a text and not the number 5, so only the message can mark the error as busy.
  const refusal = Object.assign(new Error("→ Caused by: Error code \u0005: database is locked"), {
    code: "ERR_INTERNAL_SQLITE_ERROR",
  });
  const exec = vi.fn<SqlConnection["exec"]>().mockRejectedValueOnce(refusal).mockResolvedValue();
  const phone = waitForLocks({
    exists: async () => true,
    open: async () => ({ exec }) as unknown as SqlConnection,
    remove: async () => {},
  });
  const connection = await phone.open("book.db");
  await connection.exec("PRAGMA busy_timeout = 5000; BEGIN IMMEDIATE;");
  const batch = ["PRAGMA busy_timeout = 0; BEGIN IMMEDIATE;"];
  // The engine gets a timeout of 0 both times, while the 5000 stays with the connection. The
  // refused batch is repeated whole.
  expect(exec.mock.calls).toEqual([batch, batch]);
});

test("a file with open connections isn't removed, and a closed connection is of no use", async () => {
  const files = createMemorySqlFiles();
  const connection = await newBook(files);
  await expect(files.remove("book.db")).rejects.toThrow("Close every connection to book.db first.");
  await connection.close();
  await expect(connection.queryAll("SELECT * FROM book")).rejects.toThrow("This connection was closed.");
  await files.remove("book.db");
  expect(await files.exists("book.db")).toBe(false);
});

test("values come back as they were stored", async () => {
  const connection = await openBook(createMemorySqlFiles());
  // Without a declared type the column converts nothing, so typeof shows how each value was bound.
  await connection.exec("CREATE TABLE kept (value)");
  const values = [
    null,
    "Biñan ₱1,250 🚚",
    "",
    0,
    -1,
    2 ** 31,
    1_790_000_000_000,
    Number.MAX_SAFE_INTEGER,
    0.1,
    new Uint8Array([0, 255]),
  ];
  for (const value of values) {
    expect(await connection.execute("INSERT INTO kept VALUES (?)", [value])).toEqual({ changes: 1 });
  }
  const rows = await connection.queryAll("SELECT value, typeof(value) AS type FROM kept");
  expect(rows.map((row) => row["value"])).toEqual(values);
  // JavaScript can't tell a whole number stored as real from an integer; these type names can.
  expect(rows.map((row) => row["type"]).join(" ")).toBe(
    "null text text integer integer integer integer integer real blob",
  );
});
