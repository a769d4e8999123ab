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
  return { name: failure.name, ...databaseFault(failure), at: callsOf(failure)?.slice(0, 5) };
}

/** What every refusal goes through, wherever it comes from. */
const ANYWHERE = /\bat (async )?(ensure|requireFinancial|intact|together|Promise\.all) |\(node:/;

/** Where something was refused, in one line. */
export function placeOf(refusal: Error): string {
  const calls = callsOf(refusal)?.filter((call) => !ANYWHERE.test(call)) ?? [];
  return calls
    .slice(0, 3)
    .map((call) => call.trim())
    .join(" ");
}

function callsOf({ stack }: Error) {
  return stack?.split("\n").filter((line) => /^\s+at /.test(line));
}
