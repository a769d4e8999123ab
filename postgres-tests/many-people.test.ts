import { expect, onTestFinished, test, vi } from "vitest";
import { createCompany } from "../backend/companies";
import type { PostgresDatabase } from "../backend/postgres";
import type { Fetcher } from "../src/app-api/http-request";
import type { FieldState } from "../src/field-protocol/state";
import type { PostgresBegin, PostgresQuery } from "../src/field-server/postgres/postgres-sql";
import { deferred } from "../test-support/deferred";
import { definition } from "../test-support/records/dispatch";
import { uuid } from "../test-support/records/field";
import { firstPlans } from "../test-support/records/first-plans";
import { until } from "../test-support/until";
import { saveReport } from "../test-support/workspaces/preview-workspace";
import { openConnectedPhone } from "./connected-phone";
import { copyTemplate } from "./databases";
import { openHostedCompany, signInPhone } from "./hosted-company";

const BEN = uuid(77);
/** What becomes of a company's drivers while its people work. */
const CHANGES = {
  "a driver joins": `INSERT INTO company_private.members (company_id, user_id, role, status, name)
    SELECT company_id, '${BEN}', 'driver', 'active', 'Ben' FROM company_private.members WHERE role = 'owner'`,
  "a driver is renamed": `UPDATE company_private.members SET name = 'Ben Reyes' WHERE user_id = '${BEN}'`,
  "a driver leaves": `DELETE FROM company_private.members WHERE user_id = '${BEN}'`,
};

test("drivers come and go while others work: nobody is signed out, and everything is saved once", async () => {
  quiet("warn");
  const { database, afterNext } = await openWatchedDatabase();
  const company = await openHostedCompany({ database });
  const office = await openConnectedPhone(company, company.office, 1);
  const { dispatch, dispatchService } = office.runtime;
  const plans = firstPlans(company);
  for (const plan of plans) await dispatchService.send(plan, "post");
  const driver = await openConnectedPhone(company, company.driver, 2);
  const { field } = driver.runtime;
  await field.download();

  let records = 100;
  const works = {
    async "the office reads"(change: () => Promise<void>) {
      afterNext(/FOR UPDATE/, change);
      expect(await dispatch.refresh(office.lease)).toBe(true);
    },
    async "the office saves"(change: () => Promise<void>) {
      const recordId = uuid((records += 1));
      const truck = definition({ kind: "truck", label: "Truck 8", ownership: "owned" });
      await dispatch.preview(
        { kind: "save-setup", recordId, expectedVersion: 0, definition: truck },
        office.lease,
      );
      afterNext(/INSERT INTO field_dispatch_completed/, change);
      expect(await dispatch.confirm(dispatch.getSnapshot().preview!)).toBe(false);
      const original = dispatch.getSnapshot().original!;
      expect(await dispatch.result(original, office.lease)).toBe(true);
      expect(await dispatch.retry(original, office.lease)).toBe(true);
      expect(dispatch.getSnapshot()).toMatchObject({ original: null, receipt: { recordId } });
    },
    async "a driver reports"(change: () => Promise<void>) {
      afterNext(/UPDATE field_server/, change);
      await saveReport(driver.runtime, 0, { kind: "expense", amount: "250", photos: 0 });
      const isOpen = () => field.getSnapshot().queue.some(({ transfer }) => transfer === "uncertain");
      await until(field, isOpen);
      // Refused until the phone has ended what it sends by itself.
      await expect.poll(field.sync).toBe(true);
      expect(isOpen()).toBe(false);
    },
  };
  for (const work of Object.values(works)) {
    for (const [change, statement] of Object.entries(CHANGES)) {
      const happened = vi.fn(() => database.run(statement));
      await work(happened);
      const leases = [office, driver].map(({ runtime }) => runtime.session.getSnapshot());
      expect([change, happened.mock.calls.length, leases]).toEqual([change, 1, [office.lease, driver.lease]]);
    }
  }
  const { field_server: servers, field_dispatch_completed: saves } = await company.rows();
  const { claims } = JSON.parse((servers as [{ payload: string }])[0].payload) as FieldState;
  expect([claims.length, saves]).toMatchObject([3, { length: plans.length + 3 }]);
});

test.each(["dispatch-preview", "dispatch-validate", "dispatch-send"])(
  "a trip for a driver who leaves before %s is refused in words, and the office goes on",
  async (operation) => {
    const company = await openHostedCompany();
    const { backend, database } = company;
    let isLeaving = false;
    const fetcher: Fetcher = async (address, init) => {
      if (isLeaving && address.split("?")[0]!.endsWith(operation))
        await database.run("UPDATE company_private.members SET status = 'suspended' WHERE role = 'driver'");
      return backend.fetcher(address, init);
    };
    const reached = { ...company, backend: { ...backend, fetcher } };
    const { lease, runtime } = await openConnectedPhone(reached, company.office, 1);
    const { dispatch, dispatchService, session } = runtime;
    const plans = firstPlans(company);
    const { command } = plans.pop()!;
    for (const plan of plans) await dispatchService.send(plan, "post");
    await dispatch.preview(command, lease);

    isLeaving = true;
    expect(await dispatch.confirm(dispatch.getSnapshot().preview!)).toBe(false);
    const { original, message } = dispatch.getSnapshot();
    if (operation === "dispatch-send") {
      // The phone keeps the request, since its answer could have been lost: it has to ask the server before it
      // gives it up.
      await dispatch.result(original!, lease);
      expect(dispatch.getSnapshot().message).toContain("The server refused this request");
      expect(await dispatch.discard(original!, lease)).toBe(true);
    } else {
      expect([original, message]).toEqual([null, expect.stringContaining("Refresh and review again.")]);
    }
    expect(session.getSnapshot()).toBe(lease);
    expect(await dispatch.refresh(lease)).toBe(true);
    expect(dispatch.getSnapshot()).toMatchObject({
      original: null,
      directory: { drivers: [], trips: [{ driverId: null }] },
    });
  },
);

test("a company behind a server that froze keeps no other company waiting, and waits for it no longer itself", async () => {
  quiet("warn");
  const log = quiet("error");
  const { database, afterNext, open } = await openWatchedDatabase();
  const { download, readOther } = await openNeighbours(database);

  const thawed = deferred();
  const longest = "idle_in_transaction_session_timeout";
  const frozen = new Promise<unknown>((resolve) =>
    afterNext(/FOR UPDATE/, async (query) => {
      const { rows } = await query(`SHOW ${longest}`, []);
      // Shortened, so that the test needn't wait for 5 seconds.
      await query(`SET LOCAL ${longest} TO 100`, []);
      resolve(rows);
      return thawed.promise;
    }),
  );
  const first = download();
  expect(await frozen).toEqual([{ [longest]: "5s" }]);
  const others = Array.from({ length: 20 }, download);
  for (let n = 0; n < 5; n += 1) await readOther();
  expect(open.most).toBeLessThanOrEqual(3);

  // The database has ended the frozen transaction, and nobody waits for the server that began it.
  expect((await Promise.all(others)).flat()).toEqual([]);
  thawed.resolve();
  expect(await first).toEqual([]);
  expect(log.mock.calls).toMatchObject([["field request failed", "download", {}]]);
});

test("while a driver's phone asks without end, another company waits for a few of its questions at most", async () => {
  quiet("warn");
  const { download, readOther } = await openNeighbours(await copyTemplate());
  const phone = { isOn: true, answers: 0 };
  const flood = Array.from({ length: 100 }, async () => {
    while (phone.isOn) {
      const isAnswered = await download().then(
        () => true,
        // A refusal needs no network. Without this pause, the phone's next questions would leave nothing else a
        // turn.
        () => new Promise<false>((resolve) => setTimeout(resolve, 0, false)),
      );
      if (isAnswered) phone.answers += 1;
    }
  });
  const waits: number[] = [];
  for (let times = 0; times < 15; times += 1) {
    const before = phone.answers;
    await readOther();
    waits.push(phone.answers - before);
  }
  phone.isOn = false;
  await Promise.all(flood);
  // The other company usually waits for four questions. Without `createFairShare` it waited for some ninety.
  expect(waits.sort((a, b) => a - b)[7]).toBeLessThan(9);
});

/** The driver of one company, and the owner of another. */
async function openNeighbours(database: PostgresDatabase) {
  const company = await openHostedCompany({ database });
  const { backend, clock, companyId } = company;
  const other = createCompany("Another company");
  backend.companies.set(other.id, other);
  const owner = await backend.accounts.create("owner@another.example", "password");
  other.members.set(owner.id, { role: "owner", status: "active" });
  await backend.onboard(other.id);
  const desk = await signInPhone({ backend, company: other, now: clock.now }, owner);
  const driver = await company.phoneOf(company.driver);
  return {
    download: () => driver.intake.download(companyId, driver.token),
    readOther: () => desk.dispatch.directory(),
  };
}

function quiet(kind: "warn" | "error") {
  const log = vi.spyOn(console, kind).mockImplementation(() => {});
  onTestFinished(() => log.mockRestore());
  return log;
}

/** A database on which a test can do something right after the server's next statement of a kind. */
async function openWatchedDatabase() {
  const database = await copyTemplate();
  let next: [after: RegExp, work: (query: PostgresQuery) => Promise<void>] | undefined;
  const open = { now: 0, most: 0 };
  const begin: PostgresBegin = async (body) => {
    open.now += 1;
    open.most = Math.max(open.most, open.now);
    const ended = database.begin((query) =>
      body(async (text, parameters) => {
        const result = await query(text, parameters);
        if (next?.[0].test(text)) {
          const [, work] = next;
          next = undefined;
          await work(query);
        }
        return result;
      }),
    );
    return ended.finally(() => (open.now -= 1));
  };
  return {
    database: { ...database, begin },
    /** How many transactions are open now, and how many were at most. */
    open,
    afterNext(statement: RegExp, work: (query: PostgresQuery) => Promise<void>) {
      next = [statement, work];
    },
  };
}
