import { expect, test } from "vitest";
import { postgresFieldTransaction, postgresText, type PostgresResult } from "./postgres-sql";

test.each([
  ["SELECT a FROM t WHERE b=? AND c=?", "SELECT a FROM t WHERE b=$1 AND c=$2"],
  ["SELECT rowids FROM t ORDER BY rowid LIMIT ?", "SELECT rowids FROM t ORDER BY seq LIMIT $1"],
])("%s is %s over PostgreSQL", (statement, text) => {
  expect(postgresText(statement)).toBe(text);
});

test("a transaction works under the server's role, and counts in plain numbers", async () => {
  const asked: unknown[][] = [];
  const answers: PostgresResult[] = [
    { rows: [] },
    { rows: [] },
    { rows: [{ count: 1n, payload: "{}" }], rowCount: 1 },
    { rows: [], affectedRows: 2, rowCount: 0 },
    { rows: [], rowCount: 3 },
    { rows: [] },
    { rows: [{ revision: 2n ** 53n }] },
  ];
  const transaction = postgresFieldTransaction((body) =>
    body(async (...query) => {
      asked.push(query);
      return answers[asked.length - 1]!;
    }),
  );
  await transaction(async ({ dialect, queryFirst, execute }) => {
    expect(dialect).toBe("postgres");
    expect(await queryFirst("SELECT ?", ["x"])).toEqual({ count: 1, payload: "{}" });
    expect([await execute("A"), await execute("B"), await execute("C")]).toEqual([
      { changes: 2 },
      { changes: 3 },
      { changes: 0 },
    ]);
    await expect(queryFirst("SELECT revision")).rejects.toThrow("unavailable");
  });
  expect(asked.slice(0, 3)).toEqual([
    ["SET LOCAL ROLE field_server", []],
    ["SET LOCAL search_path TO field_private", []],
    ["SELECT $1", ["x"]],
  ]);
});
