/*
 * Signs in the workspace accounts and answers which companies and drivers they may reach, all
 * within the process. A password gives a token of level aal1, and the authenticator code exchanges
 * it for one of level aal2, which the company calls demand. The token itself carries the account,
 * level, audience and end, so no list of open sessions is kept. Only sign-outs are remembered, and
 * every call that takes a token passes the same check first.
 */
import { base64Url } from "../../basics/bytes";
import { FinancialError, requireFinancial } from "../../money-book/financial-error";
import type { ActorFacts, DriverFacts } from "../../money-book/model/snapshots";
import type { CompanyMembershipRow } from "../../session/access";
import { requireAccepted, SessionFailure } from "../../session/session-failure";
import type { SessionPort } from "../../session/session-records";
import {
  sessionFromToken,
  verifiedSessionClaims,
  type AssuranceLevel,
  type Session,
} from "../../session/session-token";
import type { PreviewSettings } from "../../session/settings";
import {
  driversOf,
  isCompany,
  workspaceAccounts,
  workspaceCompanies,
  type WorkspaceAccount,
} from "./accounts";
import type { CompanyAuthority } from "./company-guard";

/** Marks the tokens of the money workspace. Every workspace takes only its own. */
export const companyWorkspaceAudience = "pantrova-company-workspace-local-v1";

/**
 * Serves as the id of the only factor and also as the id of its challenge.
 */
const FACTOR_ID = "bbbbbbbb-bbbb-4bbb-8bbb-bbbbbbbbbbbb";
/** Stands in the token where a real one has its signature. */
const UNSIGNED = "ekzufgrauhpn";

export interface LocalCompanyAuthority extends CompanyAuthority {
  port: Pick<SessionPort, "signin" | "inspect" | "challenge" | "verify" | "logout">;
  /** The account's companies. It lists them to nobody before the authenticator. */
  companies(token: string): CompanyMembershipRow[];
  /** Null for anybody who is no driver of that company. */
  driver(companyId: string, id: string): DriverFacts | null;
  drivers(companyId: string): readonly DriverFacts[];
}

export interface LocalAuthorityOptions {
  settings: Pick<PreviewSettings, "workspacePassword" | "workspaceAuthenticatorCode">;
  /** In milliseconds. */
  now?: () => number;
  audience?: string;
}

/** Stands in for the sign-in service and the company's member list in workspaces that ask no server. */
export function createLocalCompanyAuthority({
  settings,
  now = Date.now,
  audience = companyWorkspaceAudience,
}: LocalAuthorityOptions): LocalCompanyAuthority {
  const { workspacePassword, workspaceAuthenticatorCode } = settings;
  // Holds whole tokens, not accounts, so signing out one session leaves others of the same account
  // open.
  const loggedOut = new Set<string>();
  // Part of each nonce. Without it, two sign-ins of one account in the same millisecond would
  // share a token, and one sign-out would end both.
  let issued = 0;

  // At time 1_700_000_000_500 the first token gets the end 1_700_003_600, in seconds, and the
  // nonce "1700000000500-1". Rounding down means that it may end up to a second early, but never
  // late.
  function issue({ id }: WorkspaceAccount, aal: AssuranceLevel): Session {
    issued += 1;
    const time = now();
    const header = { alg: "none", typ: "LOCAL_ONLY" };
    const payload = {
      sub: id,
      aal,
      aud: audience,
      exp: Math.floor(time / 1000) + 3600,
      nonce: `${time}-${issued}`,
    };
    const parts = [header, payload].map((part) => base64Url(JSON.stringify(part)));
    return sessionFromToken([...parts, UNSIGNED].join("."));
  }

  function accepted(token: string): { account: WorkspaceAccount; aal: AssuranceLevel } {
    const { userId, expiresAt, aal } = sessionFromToken(token);
    const account = workspaceAccounts.find(({ id }) => id === userId);
    // Text that is no token has already thrown above. Every check that fails here gives the same
    // "expired". As the constant begins with the account, the compiler knows after the throw that
    // there is one.
    const isCurrent =
      account &&
      token.endsWith(`.${UNSIGNED}`) &&
      expiresAt * 1000 > now() &&
      verifiedSessionClaims(token, userId, now())["aud"] === audience &&
      !loggedOut.has(token);
    if (!isCurrent) throw new SessionFailure("expired");
    return { account, aal };
  }

  function acceptedMember(token: string): WorkspaceAccount {
    const { account, aal } = accepted(token);
    // Comes after the token check, so an ended token reports "expired" whatever its level.
    requireFinancial(aal === "aal2", "mfa_required");
    return account;
  }

  return {
    port: {
      async signin({ value, password }) {
        const account = workspaceAccounts.find(({ email }) => email === value);
        requireAccepted(account && password === workspacePassword);
        return issue(account, "aal1");
      },
      async inspect({ token }) {
        accepted(token);
        return [{ id: FACTOR_ID, status: "verified" }];
      },
      // Nothing is stored for a challenge. The factor's id goes back as the challenge's id, and
      // verify expects it in both places.
      async challenge({ token }, factorId) {
        accepted(token);
        requireAccepted(factorId === FACTOR_ID);
        return factorId;
      },
      async verify({ token }, factorId, challengeId, code) {
        const { account } = accepted(token);
        requireAccepted(
          factorId === FACTOR_ID && challengeId === FACTOR_ID && code === workspaceAuthenticatorCode,
        );
        return issue(account, "aal2");
      },
      async logout({ token }) {
        accepted(token);
        // From here on the check refuses this token, also in a second sign-out.
        loggedOut.add(token);
      },
    },

    companies(token) {
      const { companies, role } = acceptedMember(token);
      // An account keeps places in the company list, not ids. Places 0 and 1 give two rows, and an
      // empty list gives none.
      return companies.map((place) => {
        const { id, name } = workspaceCompanies[place]!;
        return { company_id: id, company_name: name, role };
      });
    },

    authorize(token, companyId): ActorFacts {
      const { id, role, companies } = acceptedMember(token);
      if (!companies.some(isCompany(companyId))) throw new FinancialError("forbidden");
      // The level can be written out, since a token below aal2 was refused above.
      return Object.freeze({ companyId, userId: id, role, active: true, aal: "aal2" });
    },

    driver: (companyId, id) => driversOf(companyId).find((driver) => driver.id === id) ?? null,
    drivers: driversOf,
  };
}
