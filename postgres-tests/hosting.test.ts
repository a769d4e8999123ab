import { expect, onTestFinished, test, vi } from "vitest";
import { PILOT_FIELD_LIMITS as limits } from "../src/field-protocol/limits";
import type { FieldFinancialStorage, FieldTransactionRunner } from "../src/field-server/ports";
import { MONEY_IN_ROWS } from "../src/field-server/rows/money-in-rows";
import { createServerStore } from "../src/field-server/store/server-store";
import { companyEvents } from "../test-support/records/big-books";
import { digest } from "../test-support/records/field";
import { COMPANY, customer, event, recordReceipt } from "../test-support/records/money";
import { createBookedCompany } from "../test-support/server/booked-company";
import { createFieldDatabase, createFieldStore } from "../test-support/server/field-server";

/** Posts a payment of the customer, to a book of this revision. */
function post(financial: FieldFinancialStorage, requestId: string, expectedRevision: number) {
  const payment = recordReceipt({ requestId, expectedRevision, reference: requestId });
  const posted = event(payment, 1e8, { receiptCustomer: customer() });
  return financial.transaction(
    COMPANY,
    () => ({ result: requestId, event: posted }),
    () => {},
  );
}

test("a transaction that went on after a failed statement has not committed, and says so", async () => {
  const { transaction, rows } = createFieldDatabase();
  const marked = transaction(async (tx) => {
    await tx.execute("INSERT INTO field_initialization(id) VALUES (1)");
    await tx.execute("INSERT INTO field_initialization(id) VALUES (2)").catch(() => {});
    return "done";
  });
  await expect(marked).rejects.toThrow();
  expect((await rows())["field_initialization"]).toEqual([]);
});

test("of payments posted at the same time to one reading of the book, one is taken", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  onTestFinished(() => warn.mockRestore());
  const { store } = await createFieldStore();
  const posted = await Promise.allSettled(
    Array.from({ length: 8 }, (_, n) => post(store.financial, `receipt-${n}`, 0)),
  );
  const refusals = posted.filter((outcome) => outcome.status === "rejected");
  expect(refusals.map(({ reason }) => (reason as Error).message)).toEqual(Array(7).fill("conflict"));
});

test("a row that is there already refuses the payment, and the log tells its key alone", async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  onTestFinished(() => log.mockRestore());
  const { store, database } = await createFieldStore();
  await database.execute(
    "INSERT INTO field_financial_entities(company_id,kind,id,revision,payload,sha256) VALUES (?,'receipt','receipt-1',1,'secret','')",
    [COMPANY],
  );
  await expect(post(store.financial, "receipt-1", 0)).rejects.toThrow("unavailable");
  expect(log.mock.calls).toEqual([
    [
      "money book row write refused",
      {
        marker: "M8A1_ROW_UNIQUE",
        table: "field_financial_entities",
        constraint: "field_financial_entities_pkey",
      },
    ],
  ]);
});

test("a payment costs the same in a small book and in a large one", async () => {
  const costs = await Promise.all(
    [100, 5000].map(async (size) => {
      const events = companyEvents(size, { customers: 2, drivers: 2 });
      const { database } = await createBookedCompany(events, { limits });
      const cost = { trips: 0, statements: 0, rows: 0 };
      const transaction = counted(database.transaction, cost);
      const { financial } = createServerStore(transaction, digest, undefined, limits, MONEY_IN_ROWS);
      await post(financial, "receipt-1", size);
      return cost;
    }),
  );
  expect(costs[1]).toEqual(costs[0]);
  expect(costs[0]!.rows).toBeLessThan(20);
  // One wait to read what the company has, one for what the step needs, and one to write.
  expect(costs[0]!.trips).toBe(3);
});

/** Counts the statements, the rows that they return, and how often the database is waited for. */
function counted(
  transaction: FieldTransactionRunner,
  cost: { trips: number; statements: number; rows: number },
): FieldTransactionRunner {
  let underWay = 0;
  async function ask<Answer>(answer: () => Promise<Answer>): Promise<Answer> {
    if (underWay === 0) cost.trips += 1;
    cost.statements += 1;
    underWay += 1;
    try {
      return await answer();
    } finally {
      underWay -= 1;
    }
  }
  return (body) =>
    transaction((tx) => {
      const queryAll: typeof tx.queryAll = async (...query) => {
        const rows = await ask(() => tx.queryAll(...query));
        cost.rows += rows.length;
        return rows as never;
      };
      return body({
        dialect: "postgres",
        queryAll,
        queryFirst: async (...query) => ((await queryAll(...query))[0] as never) ?? null,
        execute: (...query) => ask(() => tx.execute(...query)),
      });
    });
}
