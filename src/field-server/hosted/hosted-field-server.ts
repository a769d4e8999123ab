import type { Fetcher } from "../../app-api/http-request";
import { isUuid } from "../../basics/identifiers";
import { together } from "../../basics/together";
import type { ErrorReport } from "../../error-reporting/error-reporter";
import type { Digest } from "../../field-protocol/checks";
import type { DispatchDirectory } from "../../field-protocol/dispatch/dispatch-messages";
import { ensure, FieldError } from "../../field-protocol/field-error";
import { verifiedEvidence } from "../../field-protocol/hosted/hosted-proof-reads";
import { createFieldIntake, type FieldIntake } from "../../field-protocol/intake";
import { PILOT_FIELD_LIMITS, type FieldLimits } from "../../field-protocol/limits";
import type { ReadProof, StorageEvidence, VerifyEvidence } from "../../field-protocol/server-ports";
import { requireFinancial } from "../../money-book/financial-error";
import { requireFinancialSession } from "../../money-book/financial-session";
import type { CompanySessionLease } from "../../session/company-session";
import { createFieldDispatchService, type FieldDispatchService } from "../dispatch-service";
import { createFieldBillingReads, type FieldBillingReads } from "../money/billing-reads";
import { createFieldBillingService, type FieldBillingService } from "../money/billing-service";
import { createFieldFinancialReaders, type FieldFinancialReaders } from "../money/financial-readers";
import { createFieldFinancialService, type FieldFinancialService } from "../money/financial-service";
import type {
  AuthorizeMember,
  FieldServiceDeps,
  FieldSql,
  FieldTransactionRunner,
  LeaseGuard,
} from "../ports";
import { postgresFieldTransaction, type PostgresBegin } from "../postgres/postgres-sql";
import { MONEY_IN_ROWS } from "../rows/money-in-rows";
import { createServerStore, type MoneyStorage } from "../store/server-store";
import { countRows } from "../store/stored-rows";
import { createSupabaseAuthority, type HostedAuthority, type HostedProvider } from "./authority";
import { createFairShare, createLines } from "./fair-share";

export interface HostedServerOptions {
  begin: PostgresBegin;
  provider: HostedProvider;
  fetch: Fetcher;
  /** In milliseconds. */
  now(): number;
  digest: Digest;
  newId(): string;
  limits?: FieldLimits;
  money?: MoneyStorage;
  /** `verify` and `readProof` are used where there is no `storage` for photos. */
  verify?: VerifyEvidence;
  readProof?: ReadProof;
  storage?(token: string, sessionId: string): StorageEvidence;
}

/** The services of the company's server for one member, and for one request alone. */
export interface HostedRequestServices {
  session: CompanySessionLease;
  /** False when the report was not kept. */
  reportError(report: ErrorReport): Promise<boolean>;
  /** The names of the company's drivers who have left. */
  formerDrivers(): Promise<NonNullable<DispatchDirectory["former"]>>;
  intake: FieldIntake;
  dispatch: FieldDispatchService;
  financial: FieldFinancialService;
  readers: FieldFinancialReaders;
  billing: FieldBillingService;
  billingReads: FieldBillingReads;
}

export interface HostedFieldServer {
  authority: HostedAuthority;
  /** Gives a company its place on this server. For operators alone. */
  onboard(token: string, companyId: string): Promise<{ fieldRows: "added" | "already present" }>;
  request(token: string, companyId: string): Promise<HostedRequestServices>;
}

/** A server that stores no photos takes reports without them, and shows none. */
export const failClosedEvidence: Readonly<{ verify: VerifyEvidence; readProof: ReadProof }> = Object.freeze({
  verify: async (_owner, _sourceId, photos) => ensure(photos.length === 0, "unavailable"),
  async readProof() {
    throw new FieldError("unavailable");
  },
});

/** The most requests of one sign-in whose user is being looked up. Hundreds at once would hold up everybody's. */
const MOST_LOOKED_UP = 5;

/** The companies' field server as it is hosted: over PostgreSQL, for whoever the sign-in service knows. */
export function createHostedFieldServer(options: HostedServerOptions): HostedFieldServer {
  const { begin, provider, fetch, now, digest, limits = PILOT_FIELD_LIMITS, money = MONEY_IN_ROWS } = options;
  const transaction = postgresFieldTransaction(neverStandingStill(begin));
  const transactionOf = createFairShare(transaction);
  const authority = createSupabaseAuthority({ provider, fetch, now, transaction, transactionOf });
  const lookUp = createLines(MOST_LOOKED_UP);
  const createStore = (checked: FieldTransactionRunner) =>
    createServerStore(checked, digest, undefined, limits, money);

  return {
    authority,

    async onboard(token, companyId) {
      ensure(isUuid(companyId));
      const { check } = await authority.operator(token);
      const checked = withCheck(transaction, check);
      const store = createStore(checked);
      if ((await checked((tx) => countRows(tx, "field_initialization"))) === 0) await store.initialize([]);
      const hasMoney = await checked(async (tx) => {
        if ((await countRows(tx, "field_financial_initialization")) > 0) return true;
        // Where companies have no money books, the books were lost: empty ones must not take their place.
        ensure((await countRows(tx, "field_server")) === 0, "unavailable");
        return false;
      });
      if (!hasMoney) await store.financial.initialize([]);
      return { fieldRows: (await store.addCompany(companyId)) ? "added" : "already present" };
    },

    async request(token, anyCompanyId) {
      const resolution = await lookUp(token, () => authority.resolve(token, anyCompanyId));
      const { session, drivers, sessionId, recheck } = resolution;
      const { companyId, userId, role, aal } = session;
      const checked = withCheck(transactionOf(userId, companyId), recheck);
      const store = createStore(checked);
      const current = () => (now() < session.expiresAt ? session : null);
      const authorize: AuthorizeMember = (asking, company) => {
        ensure(asking === token && company === companyId && current(), "forbidden");
        return Object.freeze({ companyId, userId, role, active: true, aal });
      };
      const stored = store.server(authorize, () => new Date(now()).toISOString());

      const hosted = options.storage?.(token, sessionId);
      const { verify = failClosedEvidence.verify, readProof = failClosedEvidence.readProof } = options;
      const deps: FieldServiceDeps = {
        store: store.financial,
        server: {
          async transaction(company, asking, body) {
            // Nothing of another company is read, not even to find out that it isn't the caller's.
            await authorize(asking, company);
            return stored.transaction(company, asking, body);
          },
        },
        session: { getSnapshot: current, subscribe: () => () => {} },
        guard: moneyGuard(current, now),
        digest,
        verify: hosted ? verifiedEvidence : verify,
        readProof,
        ...(hosted && { hosted }),
        limits,
        authorize,
        now,
        driver: (company, id) => (company === companyId && drivers.find((one) => one.id === id)) || null,
        drivers: (company) => (company === companyId ? drivers : []),
      };

      return {
        session,
        reportError: ({ appVersion, screen, message, stack }) =>
          checked(async (tx) => {
            const answer = await tx.queryFirst<{ ok: unknown }>(
              "SELECT field_private.field_report_error(?::uuid,?::uuid,?,?,?,?,?) ok",
              [companyId, userId, role, appVersion, screen, message, stack],
            );
            return answer?.ok === true;
          }),
        formerDrivers: () =>
          checked((tx) =>
            tx.queryAll("SELECT id,label FROM field_private.field_former_drivers(?::uuid)", [companyId]),
          ),
        intake: createFieldIntake(deps.server, digest, deps.verify, options.newId, readProof, hosted, limits),
        dispatch: createFieldDispatchService({ ...deps, store, guard: dispatchGuard(current) }),
        financial: createFieldFinancialService(deps),
        readers: createFieldFinancialReaders(deps),
        billing: createFieldBillingService(deps),
        billingReads: createFieldBillingReads(deps),
      };
    },
  };
}

/**
 * A host may freeze a server in the middle of a transaction, and the company's other requests then wait for its
 * lock. The database ends such a transaction after 5 seconds: phones wait ten for an answer.
 */
function neverStandingStill(begin: PostgresBegin): PostgresBegin {
  return (body) =>
    begin(async (query) => {
      const [, result] = await together([
        query("SET LOCAL idle_in_transaction_session_timeout TO '5s'", []),
        body(query),
      ]);
      return result;
    });
}

/** Every transaction begins and ends with the check: who lost the right meanwhile leaves nothing written. */
function withCheck(
  transaction: FieldTransactionRunner,
  check: (tx: FieldSql) => Promise<void>,
): FieldTransactionRunner {
  return (body) =>
    transaction(async (tx) => {
      await check(tx);
      const result = await body(tx);
      await check(tx);
      return result;
    });
}

type CurrentLease = () => CompanySessionLease | null;

/** Admits owners and office staff who have signed in with their authenticator. */
function moneyGuard(current: CurrentLease, now: () => number): LeaseGuard {
  return guardOf((companyId, userId, role, token) => {
    const lease = current();
    requireFinancialSession(lease, { companyId, userId }, now());
    requireFinancial(lease && lease.token === token && lease.role === role, "forbidden");
    return lease;
  }, current);
}

/** Admits owners and office staff, also without the authenticator. */
function dispatchGuard(current: CurrentLease): LeaseGuard {
  return guardOf((companyId, userId, role, token) => {
    const lease = current();
    const isTheirs =
      lease?.companyId === companyId &&
      lease.userId === userId &&
      lease.role === role &&
      lease.token === token;
    ensure(isTheirs && role !== "driver", "forbidden");
    return lease;
  }, current);
}

function guardOf(capture: LeaseGuard["capture"], current: CurrentLease): LeaseGuard {
  return {
    capture,
    check(lease) {
      ensure(current() === lease, "forbidden");
      return capture(lease.companyId, lease.userId, lease.role, lease.token);
    },
  };
}
