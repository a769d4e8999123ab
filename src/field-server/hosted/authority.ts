import { isProjectAddress, isPublishableKey } from "../../app-api/hosted-service";
import { bearer, sendRequest, type Fetcher } from "../../app-api/http-request";
import { isUuid } from "../../basics/identifiers";
import { deepFreeze, isRecord } from "../../basics/records";
import { together } from "../../basics/together";
import { toldApart } from "../../basics/told-apart";
import { json } from "../../field-protocol/checks";
import { ensure, FieldError } from "../../field-protocol/field-error";
import { MOST_DRIVERS, type CompanyRole, type DriverFacts } from "../../money-book/model/snapshots";
import type { CompanySessionLease } from "../../session/company-session";
import { isRejectedSessionRead } from "../../session/session-failure";
import { verifiedSessionClaims, type AssuranceLevel } from "../../session/session-token";
import type { FieldSql, FieldTransactionRunner } from "../ports";
import type { TransactionOf } from "./fair-share";

/** The project of the hosted service that the company's people sign in at. */
export interface HostedProvider {
  url: string;
  publishableKey: string;
}

export interface HostedAuthorityOptions {
  provider: HostedProvider;
  fetch: Fetcher;
  /** In milliseconds. */
  now(): number;
  transaction: FieldTransactionRunner;
  /** Replaces `transaction` for questions about a company. */
  transactionOf?: TransactionOf;
}

/** Whom a token belongs to. */
export interface HostedIdentity {
  userId: string;
  /** Names this one sign-in of the user. */
  sessionId: string;
  aal: AssuranceLevel;
  /** In milliseconds. */
  expiresAt: number;
}

export type FieldDriver = DriverFacts;

/** A member of a company, for one request. */
export interface HostedResolution {
  session: CompanySessionLease;
  drivers: readonly FieldDriver[];
  sessionId: string;
  /**
   * Refuses once the sign-in has ended or the membership has changed. When only the company's drivers have changed,
   * the answer is "unavailable": the phone repeats the request, which then finds the new ones.
   */
  recheck(tx: FieldSql): Promise<void>;
}

/** Somebody who works for this software's makers, and opens the server to companies. */
export interface HostedOperator {
  userId: string;
  check(tx: FieldSql): Promise<void>;
}

export interface HostedAuthority {
  operator(token: string): Promise<HostedOperator>;
  resolve(token: string, companyId: string): Promise<HostedResolution>;
}

interface DriverRow extends Pick<FieldDriver, "id" | "label"> {
  phone: string | null;
}

interface Membership {
  role: CompanyRole;
  aal: AssuranceLevel;
}

const TIMEOUT_MS = 10_000;
const ROLES: readonly unknown[] = ["owner", "office", "driver"] satisfies CompanyRole[];
const LEVELS: readonly unknown[] = ["aal1", "aal2"] satisfies AssuranceLevel[];

/** Asks the sign-in service whose a token is, and the database what they may do. Refuses all others as "forbidden". */
export function createSupabaseAuthority({
  provider,
  fetch,
  now,
  transaction,
  transactionOf = () => transaction,
}: HostedAuthorityOptions): HostedAuthority {
  const { publishableKey } = provider;
  const address = URL.canParse(provider.url) && new URL(provider.url);
  if (!address || !isProjectAddress(address, "/") || !isPublishableKey(publishableKey))
    throw new Error("Invalid provider configuration");
  const userAddress = `${address.origin}/auth/v1/user`;
  let resolutions = 0;

  async function identify(token: string): Promise<HostedIdentity> {
    const headers = { apikey: publishableKey, authorization: orForbidden(() => bearer(token)) };
    const user = await askService(() =>
      sendRequest(fetch, userAddress, { headers, timeoutMs: TIMEOUT_MS }, async (reply) => {
        ensure(!(await isRejectedSessionRead(reply)), "forbidden");
        ensure(reply.ok, "unavailable");
        return (await reply.json()) as unknown;
      }),
    );
    ensure(isRecord(user) && isUuid(user["id"]), "forbidden");
    const userId = user["id"];
    // The sign-in service has just accepted the token, so its claims can be trusted.
    const claims = orForbidden(() => verifiedSessionClaims(token, userId, now()));
    const { aud, role, session_id: sessionId, aal, exp } = claims;
    ensure(aud === "authenticated" && role === "authenticated" && isUuid(sessionId), "forbidden");
    return { userId, sessionId, aal: aal as AssuranceLevel, expiresAt: (exp as number) * 1000 };
  }

  const requireCurrent = ({ expiresAt }: HostedIdentity) => ensure(now() < expiresAt, "forbidden");

  return {
    async operator(token) {
      const identity = await identify(token);
      ensure(identity.aal === "aal2", "forbidden");
      requireCurrent(identity);
      return {
        userId: identity.userId,
        async check(tx) {
          const rows = await tx.queryAll<{ ok: unknown }>(
            "SELECT field_private.field_operator(?::uuid,?::uuid)::int ok",
            [identity.userId, identity.sessionId],
          );
          ensure(rows.length === 1 && rows[0]!.ok === 1, "forbidden");
          requireCurrent(identity);
        },
      };
    },

    async resolve(token, anyCompanyId) {
      ensure(isUuid(anyCompanyId), "forbidden");
      // Ids are the same in capital and small letters.
      const companyId = anyCompanyId.toLowerCase();
      const identity = await identify(token);
      const { userId, sessionId, expiresAt } = identity;
      const facts = async (tx: FieldSql) => {
        const [membership, drivers] = await together([
          membershipOf(tx, companyId, identity),
          driversOf(tx, companyId),
        ]);
        return { membership, drivers };
      };
      const { membership, drivers } = await transactionOf(userId, companyId)(facts);
      requireCurrent(identity);

      resolutions += 1;
      const leaseId = `hosted-${resolutions}`;
      return {
        session: deepFreeze({
          companyId,
          userId,
          token,
          expiresAt,
          ...membership,
          active: true,
          online: true,
          leaseId,
        }),
        drivers,
        sessionId,
        async recheck(tx) {
          requireCurrent(identity);
          const current = await facts(tx);
          ensure(json(current.membership) === json(membership), "forbidden");
          ensure(json(current.drivers) === json(drivers), "unavailable");
        },
      };
    },
  };
}

/** Shown to people who were added to the company, but not yet to this server's own list of members. */
const NOT_ENTERED =
  "Your company’s server doesn't let this account in. Ask your Owner: whoever runs the server has to enter you there.";

async function membershipOf(
  tx: FieldSql,
  companyId: string,
  { userId, sessionId, aal: signedInAs }: HostedIdentity,
): Promise<Membership> {
  const rows = await tx.queryAll<Membership>(
    "SELECT role,aal FROM field_private.field_actor(?::uuid,?::uuid,?::uuid)",
    [companyId, userId, sessionId],
  );
  ensure(rows.length > 0, "forbidden", NOT_ENTERED);
  const [row] = rows;
  ensure(row && rows.length === 1 && ROLES.includes(row.role) && LEVELS.includes(row.aal), "forbidden");
  const aal = signedInAs === "aal2" && row.aal === "aal2" ? "aal2" : "aal1";
  ensure(row.role !== "owner" || aal === "aal2", "forbidden");
  return { role: row.role, aal };
}

async function driversOf(tx: FieldSql, companyId: string): Promise<readonly FieldDriver[]> {
  const rows = await tx.queryAll<DriverRow>(
    "SELECT id,label,phone FROM field_private.field_drivers(?::uuid)",
    [companyId],
  );
  ensure(rows.length <= MOST_DRIVERS, "unavailable");
  return deepFreeze(
    toldApart(rows, ({ id, phone }) => phone ?? `account ${id.slice(0, 8)}`).map(({ id, label }) => ({
      id,
      companyId,
      role: "driver" as const,
      label,
      active: true,
    })),
  );
}

/** A failure of the sign-in service is "unavailable", never "forbidden": phones would take that for lost access. */
async function askService<Reply>(ask: () => Promise<Reply>): Promise<Reply> {
  try {
    return await ask();
  } catch (failure) {
    throw failure instanceof FieldError ? failure : new FieldError("unavailable");
  }
}

function orForbidden<Result>(read: () => Result): Result {
  try {
    return read();
  } catch {
    throw new FieldError("forbidden");
  }
}
