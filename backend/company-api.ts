import { Hono } from "hono";
import { AccessError } from "../src/app-api/access-error";
import { addCatalogueRoutes } from "./catalogue-routes";
import type { CompanyApi, SignedIn } from "./company-access";
import { tokenOf } from "./requests";
import { addTeamRoutes } from "./team-routes";
import { addTripRoutes } from "./trip-routes";

/** The app API: what members may see and change of their companies. */
export function createCompanyApi(options: Omit<CompanyApi, "routes">) {
  const { accounts, companies } = options;
  const routes = new Hono<SignedIn>();

  routes.use(async (context, next) => {
    const signIn = await accounts.byToken(tokenOf(context));
    if (!signIn) throw new AccessError("signed_out");
    context.set("signIn", signIn);
    return next();
  });

  routes.get("/companies", (context) => {
    const { userId } = context.get("signIn");
    const memberships = Array.from(companies.values()).flatMap((company) => {
      const member = company.members.get(userId);
      if (member?.status !== "active") return [];
      return [{ companyId: company.id, companyName: company.name, role: member.role }];
    });
    return context.json({ companies: memberships });
  });

  for (const addRoutes of [addTeamRoutes, addCatalogueRoutes, addTripRoutes])
    addRoutes({ ...options, routes });
  return routes;
}
