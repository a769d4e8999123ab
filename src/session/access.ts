import { AccessError, type AccessReason } from "../app-api/access-error";
import { createGeneration } from "../basics/generation";
import { isUuid } from "../basics/identifiers";
import { createObservable } from "../basics/observable";
import { isRecord } from "../basics/records";
import type { CompanyRole } from "../team/team-records";

/** One membership as a source gives it, before anybody checked it. */
export interface CompanyMembershipRow {
  company_id: unknown;
  company_name: unknown;
  role: unknown;
}

export interface CompanyMembership {
  /** In lower case. */
  readonly companyId: string;
  /** As it was received, surrounding blanks included. */
  readonly companyName: string;
  readonly role: CompanyRole;
}

export type AccessSnapshot =
  | { readonly kind: "signed_out" | "checking" | "no_access" | "mfa_required" | "unavailable" }
  | { readonly kind: "ready"; readonly company: CompanyMembership }
  | { readonly kind: "choose_company"; readonly companies: readonly CompanyMembership[] };

export interface AccessGateway {
  /**
   * Fails with an `AccessError`, or another error with such a reason. Whoever uses the rows checks them
   * with `parseCompanies`.
   */
  listCompanies(): Promise<CompanyMembershipRow[]>;
}

export interface AccessController {
  getSnapshot(): AccessSnapshot;
  subscribe(listener: () => void): () => void;
  /** Lists the companies. None is ever chosen by itself, not even the only one. */
  refresh(): Promise<void>;
  /** Lists the companies again, and chooses this one if it is still among them. */
  select(companyId: string): Promise<void>;
  /** Chooses a company from the list that is shown, without asking the service again. */
  choose(companyId: string): void;
  reset(): void;
}

export const MOST_COMPANIES = 100;
const LONGEST_COMPANY_NAME = 120;

/** Which companies the user may act for, and which one is chosen now. */
export function createAccessController(source: AccessGateway): AccessController {
  const state = createObservable<AccessSnapshot>({ kind: "signed_out" });
  const asked = createGeneration();

  async function list(companyId?: string) {
    const current = asked.next();
    state.set({ kind: "checking" });
    const answer = await listed(companyId);
    if (current()) state.set(answer);
  }

  async function listed(companyId?: string): Promise<AccessSnapshot> {
    try {
      const companies = parseCompanies(await source.listCompanies());
      if (companyId) return chosenFrom(companies, companyId);
      return companies.length > 0 ? { kind: "choose_company", companies } : { kind: "no_access" };
    } catch (failure) {
      return { kind: refusalReason(failure) };
    }
  }

  return {
    getSnapshot: state.get,
    subscribe: state.subscribe,
    refresh: () => list(),
    select: (companyId) => list(companyId),
    choose(companyId) {
      const shown = state.get();
      if (shown.kind === "choose_company") state.set(chosenFrom(shown.companies, companyId));
    },
    reset() {
      asked.next();
      state.set({ kind: "signed_out" });
    },
  };
}

function chosenFrom(companies: readonly CompanyMembership[], companyId: string): AccessSnapshot {
  const company = companies.find((membership) => membership.companyId === companyId);
  return company ? { kind: "ready", company } : { kind: "no_access" };
}

/** Why a source gave no companies. Not all refuse with an `AccessError`: the reason counts, not the class. */
export function refusalReason(failure: unknown): AccessReason {
  const reason = failure instanceof Error && "reason" in failure ? failure.reason : undefined;
  return reason === "signed_out" || reason === "mfa_required" ? reason : "unavailable";
}

/** Checks a whole list of memberships. One fault refuses all: half a list would hide a company. */
export function parseCompanies(rows: unknown): readonly CompanyMembership[] {
  if (!Array.isArray(rows) || rows.length > MOST_COMPANIES) throw new AccessError("unavailable");
  const companies = Array.from(rows, parseCompany);
  const ids = new Set(companies.map(({ companyId }) => companyId));
  if (ids.size !== companies.length) throw new AccessError("unavailable");
  return Object.freeze(companies);
}

function parseCompany(row: unknown): CompanyMembership {
  if (
    !isRecord(row) ||
    !isUuid(row["company_id"]) ||
    !isCompanyName(row["company_name"]) ||
    !isRole(row["role"])
  )
    throw new AccessError("unavailable");
  return Object.freeze({
    companyId: row["company_id"].toLowerCase(),
    companyName: row["company_name"],
    role: row["role"],
  });
}

function isCompanyName(value: unknown): value is string {
  return typeof value === "string" && value.trim() !== "" && value.length <= LONGEST_COMPANY_NAME;
}

function isRole(value: unknown): value is CompanyRole {
  return value === "owner" || value === "office" || value === "driver";
}
