import { expect, test, vi } from "vitest";
import { startBackend } from "../backend/backend";
import type { Fetcher } from "../src/app-api/http-request";
import { PILOT_FIELD_LIMITS } from "../src/field-protocol/limits";
import type { FieldState } from "../src/field-protocol/state";
import { postgresFieldTransaction } from "../src/field-server/postgres/postgres-sql";
import { reconcileRows } from "../src/field-server/rows/reconcile";
import { forSeeds, type Random } from "../test-support/random";
import { digest } from "../test-support/records/field";
import { at } from "../test-support/records/money";
import { openBusyCompany, type BusyCompany } from "./busy-company";
import { openStoppableDatabase } from "./stopped-database";

/** What PostgreSQL and its client say of connections that ended, and of a server that stops or starts. */
const BROKEN_LINE = /^(57P0\d|08\d\d\d|CONNECTION_\w+|ECONN\w+|ENOENT|EPIPE)$/;

/** `SEEDS=20` for a long run: some thousand requests each. */
const THINGS = process.env["SEEDS"] ? 40 : 8;

test("through broken connections and a stopped database, companies save everything once, each its own", async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const refusals = vi.spyOn(console, "warn").mockImplementation(() => {});
  await forSeeds(1, async (random) => {
    log.mockClear();
    const stoppable = await openStoppableDatabase();
    const { database } = stoppable;
    const startedAt = Date.now();
    const now = () => Date.parse(at(60)) + Date.now() - startedAt;
    const backend = await startBackend({ database, now });
    const companies: BusyCompany[] = [];
    let answers = 0;
    /** No answer may name a company, or a person, that the asking company doesn't know. */
    const watched: Fetcher = async (address, init) => {
      const reply = await backend.fetcher(address, init);
      const text = await reply.clone().text();
      const others = companies.filter(({ companyId }) => !address.includes(companyId));
      const isLeak = others.flatMap(({ ownIds }) => ownIds).some((id) => text.includes(id));
      if (isLeak) throw new Error(`${address} tells of another company`);
      if (reply.ok) answers += 1;
      return reply;
    };
    try {
      for (let n = 0; n < 20; n += 1) {
        const people = n === 0 ? { drivers: 8, officeUsers: 3 } : { drivers: 1, officeUsers: 1 };
        companies.push(await openBusyCompany({ backend, now, fetcher: watched }, people));
      }
      const work = companies.map((company, n) => company.work(random, n === 0 ? THINGS : THINGS / 2));
      const { companyId } = companies[0]!;
      await disturbUntil(Promise.all(work), random, { ...stoppable, companyId, answers: () => answers });

      await stoppable.reconnect();
      for (const company of companies) await expectAllSavedOnce(company, database.begin);
      // Chance decides which requests get through, so each kind needs to have done so in one company only.
      const kinds = Object.keys(companies[0]!.answered) as (keyof BusyCompany["answered"])[];
      const missing = kinds.filter((kind) =>
        companies.every(({ answered }) => [...answered[kind]].length === 0),
      );
      expect(missing).toEqual([]);
      const codes = log.mock.calls.map((said) => (said.at(-1) as { code?: unknown }).code);
      expect(codes.filter((code) => !BROKEN_LINE.test(String(code)))).toEqual([]);
    } finally {
      await backend.close();
      await stoppable.remove();
    }
  });
  log.mockRestore();
  refusals.mockRestore();
});

/**
 * Breaks connections again and again, and once stops the database for a moment. One company's drivers come and go
 * meanwhile. On a slow machine, too, some requests get through between two disturbances.
 */
async function disturbUntil(
  work: Promise<unknown>,
  random: Random,
  {
    breakConnections,
    restart,
    database,
    companyId,
    answers,
  }: Awaited<ReturnType<typeof openStoppableDatabase>> & { companyId: string; answers(): number },
) {
  const isWorking = work.then(() => false);
  const moment = () =>
    new Promise<boolean>((resolve) => setTimeout(() => resolve(true), 100 + random.below(200)));
  /** False once all work is done. */
  async function pause(): Promise<boolean> {
    for (const enough = answers() + 10; answers() < enough;) {
      if (!(await Promise.race([isWorking, moment()]))) return false;
    }
    return true;
  }
  for (let turn = 1; await pause(); turn += 1) {
    await (turn === 4 ? restart() : breakConnections(random() / 4));
    if (turn % 3 > 0) continue;
    const newcomer = `company_id = '${companyId}' AND name = 'Newcomer'`;
    const change =
      turn % 2 === 0
        ? `DELETE FROM company_private.members WHERE ${newcomer}`
        : `INSERT INTO company_private.members VALUES ('${companyId}', gen_random_uuid(), 'driver', 'active', 'Newcomer')`;
    // Its own connection may be one of the broken.
    await database.run(change).catch(() => {});
  }
}

async function expectAllSavedOnce(
  { companyId, answered }: BusyCompany,
  begin: Parameters<typeof postgresFieldTransaction>[0],
) {
  const transaction = postgresFieldTransaction(begin);
  await transaction(async (tx) => {
    const idsIn = async (table: string, column: string) => {
      const rows = await tx.queryAll<{ id: string }>(`SELECT ${column} id FROM ${table} WHERE company_id=?`, [
        companyId,
      ]);
      return rows.map(({ id }) => id).sort();
    };
    const row = await tx.queryFirst<{ payload: string }>(
      "SELECT payload FROM field_server WHERE company_id=?",
      [companyId],
    );
    const { claims, reviews } = JSON.parse(row!.payload) as FieldState;
    const admitted = await tx.queryAll<{ book_id: string }>(
      "SELECT book_id FROM field_financial_admissions WHERE company_id=?",
      [companyId],
    );
    const fromReports = new Set(admitted.map(({ book_id: id }) => id));
    expect({
      reports: claims.map(({ claim }) => claim.requestId).sort(),
      reviews: reviews.map(({ requestId }) => requestId).sort(),
      plans: await idsIn("field_dispatch_completed", "request_id"),
      money: (await idsIn("field_financial_events", "request_id")).filter((id) => !fromReports.has(id)),
      admitted: await idsIn("field_financial_admissions", "source_id"),
    }).toEqual({
      reports: answered.reports.sort(),
      reviews: answered.reviews.sort(),
      plans: answered.plans.sort(),
      money: answered.money.sort(),
      admitted: [...answered.admitted].sort(),
    });
    expect(await reconcileRows(tx, companyId, PILOT_FIELD_LIMITS, digest)).toMatchObject({ ok: true });
  });
}
