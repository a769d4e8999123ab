/*
 * Measures how the hosted field server's requests slow down as a company's field work grows
 * towards its limits, against a real PostgreSQL. A company is opened, given its first plans and
 * two reports through the server itself, and the state that this leaves is copied until it fills
 * the asked share of the limits. That filled state is put back before a request is prepared, so
 * rounds don't build on one another's field work. The preparation happens outside the yielded
 * function, which then sends the request. A bare handler that replays the writes of one payment
 * gives the floor to compare with.
 */
import { randomUUID } from "node:crypto";
import { Hono } from "hono";
import type { Account } from "../../../backend/accounts";
import { startBackend } from "../../../backend/backend";
import { openHostedDatabase, openPostgres } from "../../../backend/postgres";
import { startPostgres } from "../../../backend/postgres-server";
import { addSampleCompany } from "../../../backend/sample-company";
import session from "../../../backend/session.json";
import type { Benchmark } from "../../../test-support/benchmark";
import {
  deliveryClaim,
  digest,
  expenseClaim,
  reviewOf,
  sealed,
  uuid,
} from "../../../test-support/records/field";
import { CUSTOMER, firstPlans, TRIP } from "../../../test-support/records/first-plans";
import { at, recordReceipt } from "../../../test-support/records/money";
import { json } from "../../field-protocol/checks";
import type { FieldDownload } from "../../field-protocol/download";
import { PILOT_FIELD_LIMITS as limits } from "../../field-protocol/limits";
import { seal } from "../../field-protocol/sealed-row";
import type { FieldState } from "../../field-protocol/state";
import type { SqlValue } from "../../platform/ports";
import type { PostgresBegin } from "../postgres/postgres-sql";
import { createFieldFront } from "./field-front";
import { createHostedFieldServer } from "./hosted-field-server";

/**
 * One call of the query function, kept as its arguments so that it can be run again.
 */
type Statement = readonly [text: string, parameters: readonly SqlValue[]];

/** A hosted company whose field work has come to this share of its limits, and the front that serves it. */
async function openCompany(share: number) {
  // The company has a database server to itself. The backend and the field server share a clock
  // that stands still, so by that clock no sign-in runs out while samples are taken.
  const { folder, stop } = await startPostgres();
  const admin = openPostgres(folder, "postgres");
  await admin.run("CREATE DATABASE field");
  await admin.end();
  const database = await openHostedDatabase(folder, "field");
  const now = () => Date.parse(at(60));
  const backend = await startBackend({ database, now });
  const { company, owner, driver } = await addSampleCompany(backend);
  const companyId = company.id;

  // What the field server sends through `begin`, in order. The reads and refills below go straight
  // to the database and are not recorded.
  const statements: Statement[] = [];
  const begin: PostgresBegin = (body) =>
    database.begin((query) =>
      body((...statement) => {
        statements.push(statement);
        return query(...statement);
      }),
    );
  const users = new Map<string, string>();
  const front = createFieldFront(
    createHostedFieldServer({
      begin,
      provider: { url: session.authUrl, publishableKey: session.publishableKey },
      // The sign-in service's own time is left out.
      fetch: async (_address, { headers }) =>
        Response.json({ id: users.get(new Headers(headers).get("authorization")!) }),
      now,
      digest,
      newId: randomUUID,
    }),
  );
  // The sign-in is raised to "aal2" before its token is granted, because the money services refuse
  // members who came without their authenticator. The function returned sends one operation as
  // this member; its default body is enough for operations that need no more than the company.
  async function signIn(account: Account) {
    const granted = Object.assign(backend.accounts.signIn(account), { aal: "aal2" as const });
    const authorization = `Bearer ${(await backend.accounts.grant(granted)).access_token}`;
    users.set(authorization, account.id);
    return async (operation: string, request: object = { protocol: 1, companyId }) => {
      const reply = await front.request(`/field/v1/companies/${companyId}/field/${operation}`, {
        method: "POST",
        headers: { authorization },
        body: json(request),
      });
      // A refusal ends the benchmark, or a quick error would pass for a quick answer.
      if (!reply.ok) throw new Error(`${operation}: ${reply.status}`);
      return reply.json() as Promise<unknown>;
    };
  }
  const office = await signIn(owner);
  const phone = await signIn(driver);
  await backend.save();

  // The order matters: the driver can download a trip only once it has been sent, and both reports
  // are built from that download.
  for (const plan of firstPlans({ companyId, driver })) await office("dispatch-send", plan);
  const [download] = (await phone("download")) as [FieldDownload];
  const named = (name: string) => ({ sourceId: `${name}-0`, requestId: `${name}-request-0`, evidence: [] });
  await phone("intake", sealed({ ...expenseClaim(download, 1), ...named("expense") }));
  await phone("intake", sealed(deliveryClaim(download, 1, named("delivery"))));

  // Taken as the server itself stored it, so the copies have the shape that it will read back.
  const stored = await database.begin((query) =>
    query("SELECT payload FROM field_private.field_server WHERE company_id = $1", [companyId]),
  );
  // Sealed once here, so a refill has only to write. The hash must belong to exactly this payload.
  const full = filled(JSON.parse(stored.rows[0]!["payload"] as string) as FieldState, share);
  const { payload, sha256 } = await seal(full, digest);

  return {
    companyId,
    database,
    download,
    office,
    phone,
    statements,
    /** Stores the company's field work as it was at the start. */
    refill: () =>
      database.begin((query) =>
        query(
          "UPDATE field_private.field_server SET revision = $1, payload = $2, sha256 = $3 WHERE company_id = $4",
          [full.revision, payload, sha256, companyId],
        ),
      ),
    // In the opposite order to opening: the backend still needs the database, and the database its
    // server.
    async close() {
      await backend.close();
      await database.end();
      await stop();
    },
  };
}

/** The first trip and its reports again and again, up to this share of the limits, with room for one more. */
function filled(state: FieldState, share: number): FieldState {
  // For a limit of 100, a share of 0.1 gives 9 rows and a share of 1 gives 99, so one more row
  // still fits.
  const sizeAt = (limit: number) => limit * share - 1;
  const copies = <Row>(rows: readonly Row[], limit: number): Row[] =>
    Array.from({ length: sizeAt(limit) }, (_, n) => {
      // Ids are replaced in the row's text, wherever they stand in it. With 3 rows, n = 7 copies
      // row 1 in place 2: its receipt becomes uuid(200002) and "expense-request-0" becomes
      // "expense-request-2". Trip numbers start again at the number of trips, so longer lists keep
      // to the same trips.
      const row = json(rows[n % rows.length]);
      const place = Math.floor(n / rows.length);
      return JSON.parse(
        row
          .replaceAll(TRIP, uuid(100_000 + (place % sizeAt(limits.trips))))
          .replaceAll(state.downloads[0]!.receiptId, uuid(200_000 + place))
          .replaceAll(/\b(expense|delivery)(-request)?-0\b/g, `$1$2-${place}`),
      ) as Row;
    });
  const trips = copies(state.trips, limits.trips);
  return {
    ...state,
    // The last three trips are still to be driven.
    trips: trips.map((trip, n) => (n < trips.length - 3 ? trip : { ...trip, state: "assigned" })),
    assignments: copies(state.assignments, limits.trips),
    downloads: copies(state.downloads, limits.downloads),
    claims: copies(state.claims, limits.claims),
    audit: copies(state.audit, limits.audit),
  };
}

type OpenCompany = Awaited<ReturnType<typeof openCompany>>;

/** One request after another, each to a company at the same share of its limits. */
const requests = (share: number, request: (company: OpenCompany, n: number) => () => Promise<unknown>) =>
  async function* () {
    // A generator's body runs only when its first value is asked for, so building the table of
    // benchmarks starts no database.
    const company = await openCompany(share);
    try {
      for (let n = 0; ; n += 1) {
        // Without this, the report named "new" or the approval of "delivery-0" would be a repeat
        // from the second round on.
        await company.refill();
        // By now a server at work has read the company's field work.
        await company.office("dispatch-directory");
        yield request(company, n);
      }
    } finally {
      await company.close();
    }
  };

/**
 * The refill leaves the receipts alone, so their revision goes on rising: round 3 sends
 * "receipt-3" and expects revision 3, which receipts 0 to 2 have left. The function must therefore
 * run exactly once in each round.
 */
function receipt({ companyId, office }: OpenCompany, n: number) {
  const command = recordReceipt({
    requestId: `receipt-${n}`,
    reference: `OR ${n}`,
    expectedRevision: n,
    customerId: CUSTOMER,
  });
  return () => office("billing-send", { protocol: 1, companyId, command });
}

/** The least that a payment can take: its writes alone, in one transaction behind one handler. */
async function* bareHandler() {
  const company = await openCompany(0.1);
  try {
    await company.refill();
    company.statements.length = 0;
    await receipt(company, 0)();
    // Reads are dropped and the order is kept. SET is included for the timeout that the server
    // sets in its transactions.
    const writes = company.statements.filter(([text]) => /^(INSERT|UPDATE|SET)\b/.test(text));
    const bare = new Hono().post("/", async (context) => {
      const { companyId } = await context.req.json<{ companyId: string }>();
      await company.database.begin(async (query) => {
        for (const [text, parameters] of writes) {
          await query(
            text,
            parameters.map((value) => (value === company.companyId ? companyId : value)),
          );
        }
      });
      return context.json({ status: "committed" });
    });
    // The new id replaces parameters equal to the recorded company's id, so rows kept by company
    // don't collide with those of earlier rounds.
    for (;;) {
      const body = json({ companyId: randomUUID() });
      yield async () => {
        const reply = await bare.request("/", { method: "POST", body });
        if (!reply.ok) throw new Error(`Bare handler: ${reply.status}`);
      };
    }
  } finally {
    await company.close();
  }
}

/**
 * From the first run to the last the field work grows about tenfold, and so may a linear cost.
 */
const atShares = (request: (company: OpenCompany, n: number) => () => Promise<unknown>) => ({
  "at 10 % of the limits": requests(0.1, request),
  "at 50 % of the limits": requests(0.5, request),
  "at all of the limits": requests(1, request),
});

export const benchmarks: Benchmark[] = [
  {
    work: "A customer's payment recorded by the hosted server",
    mustHold: "linear at most: the database seals the company's field work anew",
    runs: { "a bare handler with the same writes": bareHandler, ...atShares(receipt) },
  },
  {
    work: "A driver's trips read again, with nothing new, from the hosted server",
    mustHold: "linear at most, and nothing is written: the database proves the company's field work",
    runs: atShares(
      ({ phone }) =>
        () =>
          phone("download"),
    ),
  },
  {
    work: "A driver's report taken in by the hosted server",
    mustHold: "linear at most: the company's field work is written whole",
    runs: atShares(({ phone, download }) => {
      // The filled state no longer has the ids of the real download, so the report names those of
      // the copy in place 0. "new" matches none of the copied reports, and the place left free by
      // the filling takes it.
      const report = { sourceId: "new", requestId: "new-request", evidence: [] };
      const copied = { ...download, receiptId: uuid(200_000), tripId: uuid(100_000) };
      return () => phone("intake", sealed({ ...expenseClaim(copied, 2), ...report }));
    }),
  },
  {
    work: "A delivery approved on the hosted server",
    mustHold: "linear at most: the company's field work is written whole",
    runs: atShares(({ companyId, office }) => {
      // The copy in place 0 keeps the name "delivery-0". Its report came without photos, so none
      // were viewed and a reason is given instead.
      const review = { companyId, claimId: "delivery-0", viewedPhotoIds: [], exceptionReason: "No camera" };
      return () => office("delivery-review", reviewOf(review));
    }),
  },
];
