import type { Context, Hono } from "hono";
import { AccessError } from "../src/app-api/access-error";
import { parseUuid } from "../src/app-api/api-checks";
import { requireTeam } from "../src/app-api/team-error";
import type { CompanyRole } from "../src/team/team-records";
import type { Accounts, SignIn } from "./accounts";
import type { Company } from "./companies";
import type { RequestLog } from "./request-log";

export type SignedIn = { Variables: { signIn: SignIn } };
export type ApiContext = Context<SignedIn>;

/** What every part of the app API adds its routes to, and works with. */
export interface CompanyApi {
  routes: Hono<SignedIn>;
  accounts: Accounts;
  companies: ReadonlyMap<string, Company>;
  requests: RequestLog;
  now(): number;
}

/** The company of the request's path, for a member in one of these roles who passed the authenticator. */
export function companyOf(context: ApiContext, { companies }: CompanyApi, roles: readonly CompanyRole[]) {
  const { userId, aal } = context.get("signIn");
  const company = companies.get(parseUuid(context.req.param("company")));
  const member = company?.members.get(userId);
  requireTeam(company && member?.status === "active" && roles.includes(member.role), "forbidden");
  if (aal !== "aal2") throw new AccessError("mfa_required");
  const actor = { userId, companyId: company.id, role: member.role, active: true, aal };
  return { company, actor };
}
