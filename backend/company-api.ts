import { randomUUID } from "node:crypto";
import { Hono, type Context } from "hono";
import { byCodeUnits } from "../src/money-book/canonical-json";
import { AccessError, type CompanyRole } from "../src/session/access";
import { parseUuid } from "../src/session/api-checks";
import {
  isSameSave,
  parseCatalogueQuery,
  parseCatalogueSave,
  type CatalogueSave,
} from "../src/session/catalogue-records";
import { applyCatalogueSave } from "../src/session/catalogue-rules";
import { requireTeam } from "../src/session/team-error";
import { parseTeamWrite, TEAM_WRITES, type TeamWriteKind } from "../src/session/team-writes";
import type { Accounts, SignIn } from "./accounts";
import type { Company } from "./companies";
import { createRequestLog } from "./request-log";
import { tokenOf } from "./requests";
import { setupListing, teamSnapshot, teamWriteHandlers } from "./team-api";

const MOST_RECORDS = 5000;

export interface CompanyApiOptions {
  accounts: Accounts;
  companies: ReadonlyMap<string, Company>;
  now(): number;
}

type ApiContext = Context<{ Variables: { signIn: SignIn } }>;

/** The app API: what members may see and change of their companies. */
export function createCompanyApi({ accounts, companies, now }: CompanyApiOptions) {
  const api = new Hono<{ Variables: { signIn: SignIn } }>();
  const requests = createRequestLog();

  /** The company of the request's path, for a member in one of these roles who passed the authenticator. */
  function companyFor(context: ApiContext, roles: readonly CompanyRole[]): Company {
    const { account, aal } = context.get("signIn");
    const company = companies.get(parseUuid(context.req.param("company")));
    const member = company?.members.get(account.id);
    requireTeam(company && member?.status === "active" && roles.includes(member.role), "forbidden");
    if (aal !== "aal2") throw new AccessError("mfa_required");
    return company;
  }

  api.use(async (context, next) => {
    const signIn = await accounts.byToken(tokenOf(context));
    if (!signIn) throw new AccessError("signed_out");
    context.set("signIn", signIn);
    return next();
  });

  api.get("/companies", (context) => {
    const { id } = context.get("signIn").account;
    const memberships = Array.from(companies.values()).flatMap((company) => {
      const member = company.members.get(id);
      if (member?.status !== "active") return [];
      return [{ companyId: company.id, companyName: company.name, role: member.role }];
    });
    return context.json({ companies: memberships });
  });

  api.get("/companies/:company/team", (context) =>
    context.json(teamSnapshot(companyFor(context, ["owner"]), now())),
  );
  api.get("/companies/:company/driver-setups", (context) =>
    context.json({ setups: setupListing(companyFor(context, ["owner"]), "phone", now()) }),
  );
  api.get("/companies/:company/office-setups", (context) =>
    context.json({ setups: setupListing(companyFor(context, ["owner"]), "email", now()) }),
  );

  for (const kind of Object.keys(TEAM_WRITES) as TeamWriteKind[]) {
    const { path } = TEAM_WRITES[kind];
    const isOwn = path.startsWith("/");
    api.post(isOwn ? path.replace("/v1", "") : `/companies/:company/${path}`, async (context) => {
      const signIn = context.get("signIn");
      const company = isOwn ? undefined : companyFor(context, ["owner"]);
      if (kind === "issue_backup_codes" && signIn.aal !== "aal2") throw new AccessError("mfa_required");
      const text = await context.req.text();
      const body: unknown = parsed(text);
      const { requestId } = parseTeamWrite(kind, company?.id ?? null, body);
      const apply = () =>
        teamWriteHandlers[kind](body as never, { signIn, accounts, companies, now: now() }, company as never);
      const reply = await requests.once(
        `${signIn.account.id}/${requestId}`,
        `${context.req.path} ${text}`,
        apply,
      );
      return context.json(reply as object);
    });
  }

  api.get("/companies/:company/catalogue", (context) => {
    const company = companyFor(context, ["owner", "office"]);
    const parameters = new URL(context.req.url).searchParams;
    const { kind, afterId, pageSize } = parseCatalogueQuery(company.id, parameters);
    const records = Array.from(company.catalogue.values())
      .filter((record) => record.kind === kind && record.id > (afterId ?? ""))
      .toSorted((a, b) => byCodeUnits(a.id, b.id))
      .slice(0, pageSize);
    const nextAfterId = records.length === pageSize ? records.at(-1)?.id : null;
    return context.json({ records, nextAfterId });
  });

  async function askedSave(
    context: ApiContext,
  ): Promise<{ company: Company; input: object; save: CatalogueSave }> {
    const company = companyFor(context, ["owner", "office"]);
    const input = parsed(await context.req.text());
    return { company, input: input as object, save: parseCatalogueSave(company.id, input) };
  }

  api.post("/companies/:company/catalogue", async (context) => {
    const { company, save, input } = await askedSave(context);
    const earlier = company.catalogueResults.get(save.requestId);
    if (earlier) {
      requireTeam(isSameSave(parseCatalogueSave(company.id, earlier.input), save), "conflict");
      return context.json(earlier.result);
    }
    const record = applyCatalogueSave(save, Array.from(company.catalogue.values()), randomUUID, {
      mostRecords: MOST_RECORDS,
    });
    const result = { recordId: record.id, version: record.version };
    company.catalogue.set(record.id, record);
    const userId = context.get("signIn").account.id;
    company.catalogueResults.set(save.requestId, {
      userId,
      companyId: company.id,
      input: input as never,
      result,
    });
    return context.json(result);
  });

  api.post("/companies/:company/catalogue/result", async (context) => {
    const { company, save } = await askedSave(context);
    const stored = company.catalogueResults.get(save.requestId);
    requireTeam(!stored || isSameSave(parseCatalogueSave(company.id, stored.input), save), "conflict");
    return context.json(stored ?? null);
  });

  return api;
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
