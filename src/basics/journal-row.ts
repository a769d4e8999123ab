/** What the journal's statements need of a database's connection. */
export interface JournalConnection {
  execute(statement: string, parameters?: readonly (string | number)[]): Promise<{ changes: number }>;
  queryFirst<Row>(statement: string, parameters?: readonly (string | number)[]): Promise<Row | null>;
}

/**
 * Gives the connection for one call: the database's own, or that of a running transaction. There, the write
 * takes effect only if the transaction's other checks pass.
 */
export type ConnectionSource = () => Promise<JournalConnection>;

export interface JournalStore<Journal> {
  read(): Promise<Journal | null>;
  /** Replaces the journal if it still has the expected revision. False when another writer came first. */
  compareAndSet(expectedRevision: number, next: Journal): Promise<boolean>;
}

export interface JournalRow<Journal> {
  /** Becomes part of the statements: never a name that came from outside. */
  table: string;
  key: string;
  parse(stored: unknown): Journal;
  refusals: {
    /** The error's text when the revision in the row's column differs from that in the journal. */
    mismatch: string;
    /** The error's text when the new journal's revision isn't the one after the expected. */
    notNext: string;
  };
}

/**
 * Keeps one journal in a row of the table. It is checked before it is written, too, so that no journal is
 * stored which the next run of the app would refuse to read.
 */
export function createJournalRow<Journal extends { readonly revision: number }>(
  connection: ConnectionSource,
  { table, key, parse, refusals }: JournalRow<Journal>,
): JournalStore<Journal> {
  return {
    async read() {
      const database = await connection();
      const statement = `SELECT revision, payload FROM ${table} WHERE scope_key = ?`;
      const row = await database.queryFirst<{ revision: number; payload: string }>(statement, [key]);
      if (!row) return null;
      const journal = parse(JSON.parse(row.payload));
      if (journal.revision !== row.revision) throw new Error(refusals.mismatch);
      return journal;
    },

    async compareAndSet(expectedRevision, next) {
      const isNext = Number.isSafeInteger(expectedRevision) && next.revision === expectedRevision + 1;
      if (!isNext || expectedRevision < 0) throw new Error(refusals.notNext);
      const payload = JSON.stringify(parse(next));
      const database = await connection();
      const { changes } =
        expectedRevision === 0
          ? await database.execute(
              `INSERT OR IGNORE INTO ${table} (scope_key, revision, payload) VALUES (?, ?, ?)`,
              [key, next.revision, payload],
            )
          : await database.execute(
              `UPDATE ${table} SET revision = ?, payload = ? WHERE scope_key = ? AND revision = ?`,
              [next.revision, payload, key, expectedRevision],
            );
      return changes === 1;
    },
  };
}
