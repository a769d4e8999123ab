import { acquireFieldPhoto, fieldEvidence } from "../src/field/field-evidence";
import { appEvents } from "../src/platform/app-events";
import { files } from "../src/platform/files";
import { pictures } from "../src/platform/pictures";
import type { AppState } from "../src/platform/ports";
import { deviceStorage } from "../src/storage/device-storage";
import { createEncryptedDatabase, type EncryptedDatabase } from "../src/storage/encrypted-database";

/** Two of the app's databases, each with a table of jobs and a count of them. */
const databases = ["first", "second"].map((name) =>
  createEncryptedDatabase(
    {
      name: `${name}.db`,
      key: `${name}.key`,
      label: name,
      async initialize(connection, isNew) {
        if (!isNew) return;
        await connection.exec(`
          CREATE TABLE jobs (id TEXT PRIMARY KEY, note TEXT NOT NULL);
          CREATE TABLE total (jobs INTEGER NOT NULL); INSERT INTO total VALUES (0);`);
      },
    },
    deviceStorage,
  ),
);

/** What a journey does in this page: the app's own storage and photos, without a screen. */
const storagePage = {
  /** Adds jobs to both databases at once, one after the other in each. */
  async addJobs(tab: string, count: number) {
    async function addTo(database: EncryptedDatabase) {
      for (let job = 0; job < count; job += 1) {
        await database.transaction(async (connection) => {
          const total = await connection.queryFirst<{ jobs: number }>("SELECT jobs FROM total");
          const note = "Gravel to Biñan ".repeat(20 * job);
          await connection.execute("INSERT INTO jobs VALUES (?, ?)", [`${tab}-${job}`, note]);
          await connection.execute("UPDATE total SET jobs = ?", [(total?.jobs ?? 0) + 1]);
        });
      }
    }
    await Promise.all(databases.map(addTo));
  },

  /** For each database: how many jobs it holds, how many it counted, and whether it is sound. */
  async report() {
    return Promise.all(
      databases.map(async (database) => {
        const connection = await database.open();
        return connection.queryFirst(
          "SELECT (SELECT count(*) FROM jobs) AS held, jobs AS counted, integrity_check AS sound FROM total, pragma_integrity_check",
        );
      }),
    );
  },

  /** Attaches a photo to a report. Tells what is kept of it, and whether the app took the user for away meanwhile. */
  async addPhoto(source: "library" | "sample") {
    const moves: AppState[] = [];
    const stopListening = appEvents.onStateChange((state) => moves.push(state));
    const driver = { companyId: "company", userId: "driver" };
    const photo = await acquireFieldPhoto(driver, "report", source);
    stopListening();
    if (!photo) return { moves };
    const uri = await fieldEvidence(driver, "report").verify(photo);
    const text = bytesAsText(await files.readBytes(uri));
    return { moves, photo, text, size: await pictures.pixelSize(uri), address: await pictures.drawable(uri) };
  },

  /** The databases' keys, and every byte and text that the browser keeps for this site. */
  async secrets() {
    const keys = await Promise.all(
      ["first.key", "second.key"].map((item) => deviceStorage.secureStore.get(item)),
    );
    const kept: string[] = [];
    for (const { name } of await indexedDB.databases()) {
      const database = await done(indexedDB.open(name ?? ""));
      for (const store of database.objectStoreNames) {
        const values = await done(database.transaction(store).objectStore(store).getAll());
        kept.push(JSON.stringify(values, (_key, value: unknown) => bytesAsText(value)));
      }
      database.close();
    }
    return { keys, kept: kept.join("\n") };
  },
};

function done<Result>(request: IDBRequest<Result>) {
  return new Promise<Result>((resolve, reject) => {
    request.addEventListener("success", () => resolve(request.result));
    request.addEventListener("error", () => reject(request.error ?? new Error("IndexedDB failed")));
  });
}

function bytesAsText(value: unknown): unknown {
  const isBytes = value instanceof ArrayBuffer || value instanceof Uint8Array;
  return isBytes ? Array.from(new Uint8Array(value), (byte) => String.fromCharCode(byte)).join("") : value;
}

export type StoragePage = typeof storagePage;
Object.assign(globalThis, { storagePage });
