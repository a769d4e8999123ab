/** What the journal's statements need of a database's connection. */
export interface JournalConnection {
  execute(statement: string, parameters?: readonly (string | number)[]): Promise<{ changes: number }>;
  queryFirst<Row>(statement: string, parameters?: readonly (string | number)[]): Promise<Row | null>;
}

/**
 * Gives the connection for one call: a database's own, opened when it is first needed, or that of a
 * transaction in progress, whose other checks then hold for the write too.
 */
export type ConnectionSource = () => Promise<JournalConnection>;

export interface JournalStore<Journal> {
  read(): Promise<Journal | null>;
  /** Stores the next journal over the one of that revision only: false when another writer came first. */
  compareAndSet(expectedRevision: number, next: Journal): Promise<boolean>;
}

export interface JournalRow<Journal> {
  /** Becomes part of the statements: never a name that came from outside. */
  table: string;
  key: string;
  parse(stored: unknown): Journal;
  refusals: {
    /** The row's column and its text name two revisions. */
    mismatch: string;
    /** What is to be written is not the revision after the expected one. */
    notNext: string;
  };
}

/**
 * One journal as a row of its table. What is written is checked like what is read, so that no journal
 * is stored which the next run of the app would refuse.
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
