/**
 * What a log may say of a failed statement: where it failed, and nothing of the row. Hosts name the table and
 * the constraint in two ways.
 */
export function databaseFault(failure: unknown) {
  const { code, table, table_name, constraint, constraint_name } = Object(failure) as Record<string, unknown>;
  return { code, table: table ?? table_name ?? null, constraint: constraint ?? constraint_name ?? null };
}

/** What a log may say of any failure. Its own words can quote a company's records, and are left out. */
export function faultFacts(failure: Error) {
  const calls = failure.stack?.split("\n").filter((line) => /^\s+at /.test(line));
  return { name: failure.name, ...databaseFault(failure), at: calls?.slice(0, 5) };
}
