import type { SqlConnection } from "../platform/ports";

/**
 * Brings a database to this version in one transaction, or leaves it as it was. `since` gives the script for
 * what an earlier version lacks, and throws for one that nothing leads on from.
 */
export async function bringToVersion(
  connection: SqlConnection,
  version: number,
  since: (found: number) => string,
): Promise<void> {
  const row = await connection.queryFirst<{ user_version: number }>("PRAGMA user_version");
  const found = row?.user_version ?? -1;
  if (found === version) return;
  const missing = since(found);
  await connection.exec("BEGIN IMMEDIATE");
  try {
    await connection.exec(`${missing} PRAGMA user_version=${version}; COMMIT;`);
  } catch (failure) {
    // The engine may have rolled back by itself, and then refuses this. Only the first failure names the cause.
    await connection.exec("ROLLBACK").catch(() => {});
    throw failure;
  }
}
