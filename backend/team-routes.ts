/*
 * Serves the owner's view of a company's team and takes in the writes that change it. The reads
 * answer straight from the company record as of the present time. The write routes are built from
 * the TEAM_WRITES table. A request's body is parsed there, and its request ID then guards the call
 * to the matching handler.
 */
import { AccessError } from "../src/app-api/access-error";
import { parsedJson } from "../src/basics/json";
import { parseTeamWrite, TEAM_WRITES, type TeamWriteCommand } from "../src/team/team-writes";
import { companyOf, type ApiContext, type CompanyApi } from "./company-access";
import { setupListing, teamSnapshot, teamWriteHandlers } from "./team-writes";

/**
 * The company's team, which only its owner may see and change. Each write is applied once, however often it
 * arrives.
 */
export function addTeamRoutes(api: CompanyApi): void {
  const { routes, accounts, companies, requests, now } = api;
  const ownedCompany = (context: ApiContext) => companyOf(context, api, ["owner"]).company;

  routes.get("/companies/:company/team", (context) =>
    context.json(teamSnapshot(ownedCompany(context), now())),
  );
  routes.get("/companies/:company/driver-setups", (context) =>
    context.json({ setups: setupListing(ownedCompany(context), "phone", now()) }),
  );
  routes.get("/companies/:company/office-setups", (context) =>
    context.json({ setups: setupListing(ownedCompany(context), "email", now()) }),
  );

  for (const kind of Object.keys(TEAM_WRITES) as TeamWriteCommand[]) {
    const { path } = TEAM_WRITES[kind];
    // A path with a leading slash concerns the user's own account: it loses "/v1" and gets no
    // company. The others hang under the company and need its owner.
    const isOwn = path.startsWith("/");
    routes.post(isOwn ? path.replace("/v1", "") : `/companies/:company/${path}`, async (context) => {
      const signIn = context.get("signIn");
      const company = isOwn ? undefined : ownedCompany(context);
      if (kind === "issue_backup_codes" && signIn.aal !== "aal2") throw new AccessError("mfa_required");
      const text = await context.req.text();
      const body = parsedJson(text);
      const { requestId } = parseTeamWrite(kind, company?.id ?? null, body);
      const handler = teamWriteHandlers[kind];
      // The user and request ID form the key, so two users may use the same ID. Path and raw text
      // go along as what was asked.
      const reply = await requests.once([signIn.userId, requestId], `${context.req.path} ${text}`, () =>
        handler(body as never, { signIn, accounts, companies, now: now() }, company as never),
      );
      return context.json(reply);
    });
  }
}
