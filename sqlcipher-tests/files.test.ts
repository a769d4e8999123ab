import { spawnSync } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { createLabDatabase } from "../src/storage/create-lab-database";
import { createMemoryStorage, MEMORY_KEY } from "../test-support/phone/storage";

const FILE = "pantrova-lab.db";
const folder = mkdtempSync(join(tmpdir(), "sqlcipher-"));
afterAll(() => rmSync(folder, { recursive: true }));

/** What the phone's engine answers, row by row, or why it refused. */
function sqlCipher(file: string, sql: string, key = MEMORY_KEY) {
  const program = process.env["SQLCIPHER"];
  if (!program) throw new Error("`npm test` builds SQLCipher and names its program in SQLCIPHER.");
  const input = `PRAGMA key = "x'${key}'"; ${sql}`;
  const { stdout, stderr } = spawnSync(program, [join(folder, file)], { input, encoding: "utf8" });
  return stderr.trim() || stdout.trim().split("\n").slice(1).join("\n"); // the key's own row says "ok"
}

const report = {
  id: "report-1",
  trip_id: "trip-1",
  payload: `{"note":"${"Biñan ₱ ".repeat(2000)}"}`,
  payload_hash: "5e".repeat(32),
  photo_uri: "file:///photos/1.jpg",
  created_at: "2026-03-02T01:00:00.000Z",
  status: "local_only" as const,
};

test("the phone's engine reads and continues what the browser's wrote, and refuses a wrong key", async () => {
  const phone = createMemoryStorage();
  await createLabDatabase(phone).insertReport(report);
  writeFileSync(join(folder, "from-browser.db"), await phone.files.readBytes(FILE));

  expect(sqlCipher("from-browser.db", "SELECT payload FROM reports", "1b".repeat(32))).toMatch(
    /file is not a database$/,
  );
  expect(sqlCipher("from-browser.db", "PRAGMA cipher_version")).toMatch(/^4\./);
  expect(sqlCipher("from-browser.db", "PRAGMA cipher_integrity_check; PRAGMA integrity_check")).toBe("ok");
  expect(sqlCipher("from-browser.db", "SELECT payload FROM reports")).toBe(report.payload);

  expect(sqlCipher("from-browser.db", "UPDATE reports SET photo_uri = 'moved'")).toBe("");
  const back = createMemoryStorage(undefined, phone.items);
  await back.files.writeBytes(FILE, readFileSync(join(folder, "from-browser.db")));
  expect(await createLabDatabase(back).listReports()).toEqual([{ ...report, photo_uri: "moved" }]);
});

test("the browser's engine reads what the phone's wrote, and refuses a wrong key", async () => {
  const written = sqlCipher(
    "from-phone.db",
    `CREATE TABLE reports (
      id TEXT PRIMARY KEY NOT NULL, trip_id TEXT NOT NULL UNIQUE, payload TEXT NOT NULL,
      payload_hash TEXT NOT NULL, photo_uri TEXT NOT NULL, created_at TEXT NOT NULL
    );
    INSERT INTO reports VALUES ('report-1', 'trip-1', '${report.payload}', '${report.payload_hash}',
      '${report.photo_uri}', '${report.created_at}');
    PRAGMA user_version = 1;`,
  );
  expect(written).toBe("");
  const bytes = readFileSync(join(folder, "from-phone.db"));

  const phone = createMemoryStorage(undefined, new Map([["pantrova.lab.database-key.v1", MEMORY_KEY]]));
  await phone.files.writeBytes(FILE, bytes);
  const lab = createLabDatabase(phone);
  expect(await lab.listReports()).toEqual([report]);
  expect(await lab.wrongKeyIsRejected()).toBe(true);
});
