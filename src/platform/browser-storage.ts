/** The browser's storage of this app: one database, a table for each kind of thing. */
const NAME = "pantrova";
const VERSION = 2;
const TABLES = ["keys", "secrets", "files", "blocks"] as const;
export type BrowserTable = (typeof TABLES)[number];

/**
 * Runs one transaction, and settles when it is on the disk. The steps may only wait for the
 * table's own requests (`done`): a transaction ends by itself as soon as nothing is asked of it.
 */
export async function inBrowserTable<Result>(
  name: BrowserTable,
  mode: "readonly" | "readwrite",
  steps: (table: IDBObjectStore) => Promise<Result>,
): Promise<Result> {
  // Opened anew each time: a connection that is kept blocks newer versions of the app in other tabs.
  const database = await open();
  try {
    const transaction = database.transaction(name, mode, { durability: "strict" });
    const ended = new Promise<void>((resolve, reject) => {
      transaction.addEventListener("complete", () => resolve());
      transaction.addEventListener("abort", () =>
        reject(transaction.error ?? new Error("The browser stored nothing.")),
      );
    });
    // Waits for the steps and for the transaction: if a step fails, all that the earlier ones wrote is undone.
    const result = steps(transaction.objectStore(name)).catch((failure: unknown) => {
      // On a full disk the browser has ended the transaction already, and its own error names the reason.
      if (transaction.error) throw transaction.error;
      transaction.abort();
      throw failure;
    });
    const [value] = await Promise.all([result, ended]);
    return value;
  } finally {
    database.close();
  }
}

export function done<Result>(request: IDBRequest<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    request.addEventListener("success", () => resolve(request.result));
    request.addEventListener("error", () =>
      reject(request.error ?? new Error("The browser refused a request.")),
    );
  });
}

function open(): Promise<IDBDatabase> {
  const request = indexedDB.open(NAME, VERSION);
  request.addEventListener("upgradeneeded", () => {
    const { result: database } = request;
    const missing = TABLES.filter((table) => !database.objectStoreNames.contains(table));
    for (const name of missing) {
      const table = database.createObjectStore(name);
      if (name === "blocks") table.createIndex("version", ["path", "version"]);
    }
  });
  return done(request);
}
