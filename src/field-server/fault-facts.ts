/**
 * What a log may say of a failed statement: the table and the constraint, never what the row holds. Some hosts call
 * them `table` and `constraint`, others `table_name` and `constraint_name`.
 */
export function databaseFault(failure: unknown) {
  const { code, table, table_name, constraint, constraint_name } = Object(failure) as Record<string, unknown>;
  return { code, table: table ?? table_name ?? null, constraint: constraint ?? constraint_name ?? null };
}

/** What a log may say of any failure. The failure's message is left out: it can quote a company's records. */
export function faultFacts(failure: Error) {
  return { name: failure.name, ...databaseFault(failure), at: callsOf(failure)?.slice(0, 5) };
}

/** Calls that say nothing of where a refusal came from: any refusal can pass through them. */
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
