/*
 * Sets up, for one test, a sample company on a running backend with its own Postgres database, and
 * signs its people in as phones that speak to the hosted field server. The backend, the servers
 * built without HTTP and the leases of the phones all read the same `now`, so a test moves them
 * through time together. Members must exist before they sign in, because a phone's role is looked
 * up at that moment and then stays fixed in its lease.
 */
import { randomUUID } from "node:crypto";
import { onTestFinished } from "vitest";
import type { Account } from "../backend/accounts";
import { startBackend, type Backend } from "../backend/backend";
import type { Company } from "../backend/companies";
import type { PostgresDatabase } from "../backend/postgres";
import { addSampleCompany } from "../backend/sample-company";
import session from "../backend/session.json";
import type { Fetcher } from "../src/app-api/http-request";
import { parseDownload, type FieldDownload } from "../src/field-protocol/download";
import { createHostedFieldClient } from "../src/field-protocol/hosted/hosted-client";
import {
  createHostedFieldServer,
  type HostedServerOptions,
} from "../src/field-server/hosted/hosted-field-server";
import type { ExpenseAttachment } from "../src/money-book/costs/photos";
import type { AssuranceLevel } from "../src/session/session-token";
import { createClock } from "../test-support/clock";
import { digest, sha256, uuid } from "../test-support/records/field";
import { firstPlans } from "../test-support/records/first-plans";
import { at } from "../test-support/records/money";
import { copyTemplate } from "./databases";

export type HostedCompany = Awaited<ReturnType<typeof openHostedCompany>>;
export type HostedPhone = Awaited<ReturnType<typeof signInPhone>>;

/** The sample company on its hosted field server, and the phones of its people. */
export async function openHostedCompany(options: { database?: PostgresDatabase; now?: () => number } = {}) {
  const database = options.database ?? (await copyTemplate());
  const clock = createClock(Date.parse(at(60)));
  // With a `now` of the caller's own, the returned clock moves nothing in the backend.
  const now = options.now ?? clock.now;
  const backend = await startBackend({ database, now });
  // The backend closes first because it still uses the database. A database that was passed in is
  // ended here as well, so its caller must not end it or use it after the test.
  onTestFinished(async () => {
    await backend.close();
    await database.end();
  });
  const { company, ...accounts } = await addSampleCompany(backend);
  const companyId = company.id;
  const phoneOf = (account: Account, aal?: AssuranceLevel, fetcher?: Fetcher) =>
    signInPhone({ backend, company, now }, account, aal, fetcher);

  return {
    database,
    clock,
    backend,
    company,
    companyId,
    ...accounts,

    /** What the company's field server has stored. */
    rows: () =>
      database.begin(async (query) => {
        // Table names come from the catalog, so a new table in this schema joins the
        // before-and-after comparisons by itself.
        const tables = await query(
          "SELECT tablename FROM pg_catalog.pg_tables WHERE schemaname = 'field_private' ORDER BY 1",
          [],
        );
        const stored: Record<string, unknown> = {};
        for (const { tablename } of tables.rows as readonly { tablename: string }[]) {
          stored[tablename] = (await query(`SELECT * FROM field_private.${tablename}`, [])).rows;
        }
        return stored;
      }),

    /** The same server without HTTP, and with these changes to its options. */
    createServer: (changes: Partial<HostedServerOptions> = {}) =>
      createHostedFieldServer({
        begin: database.begin,
        provider: { url: session.authUrl, publishableKey: session.publishableKey },
        fetch: backend.fetcher,
        now,
        digest,
        newId: randomUUID,
        ...changes,
      }),

    /** A new sign-in, and the client that works under it. */
    phoneOf,

    /** Has the office enter what it works with, and give the driver a first trip. */
    async planFirstTrip() {
      const { dispatch } = await phoneOf(accounts.office);
      for (const plan of firstPlans({ companyId, driver: accounts.driver }))
        await dispatch.send(plan, "post");
    },
  };
}

/** A member's new sign-in at the backend, and the client that works under it. */
export async function signInPhone(
  { backend, company, now }: { backend: Backend; company: Company; now: () => number },
  account: Account,
  wantedAal?: AssuranceLevel,
  fetcher: Fetcher = backend.fetcher,
) {
  // An account that is not a member throws here.
  const { role } = company.members.get(account.id)!;
  const aal = wantedAal ?? (role === "driver" ? "aal1" : "aal2");
  // The level is set before the grant, so that the token is asked for a sign-in that already has
  // it.
  const signIn = Object.assign(backend.accounts.signIn(account), { aal });
  const { access_token: token } = await backend.accounts.grant(signIn);
  await backend.save();
  // The lease runs for one hour, 3,600,000 ms, from the moment of sign-in.
  const lease = { companyId: company.id, userId: account.id, token, role, aal, expiresAt: now() + 3_600_000 };
  const client = createHostedFieldClient({
    origin: session.apiOrigin,
    publishableKey: session.publishableKey,
    fetcher,
    // The same token is handed out at every call. Nothing renews it, so a test can watch it expire
    // or be refused.
    lease: () => ({ ...lease, active: true, online: true, leaseId: signIn.id }),
    sleep: async () => {},
  });
  // The lease's fields lie flat beside the client, so the phone itself can be passed where a lease
  // is wanted, as downloadTrips does.
  return { ...client, signIn, ...lease };
}

/** The trips that a driver is given now. */
export async function downloadTrips(driver: HostedPhone): Promise<FieldDownload[]> {
  const downloads = await driver.intake.download(driver.companyId, driver.token);
  return downloads.map((download) => parseDownload(download, driver));
}

/** A photo's record, and the file that it is of. */
export function photoFile(n: number, mime: ExpenseAttachment["mime"] = "image/jpeg") {
  const start = mime === "image/jpeg" ? [255, 216, 255] : [137, 80, 78, 71, 13, 10, 26, 10];
  // The number is part of the content, so different photos have different digests. Photo 1 as a
  // JPEG has 3 + 12 = 15 bytes.
  const bytes = Uint8Array.from([...start, ...new TextEncoder().encode(`The ${n}. photo`)]);
  return { photo: { id: uuid(n), sha256: sha256(bytes), bytes: bytes.length, mime }, bytes };
}
