import type { HttpBindings } from "@hono/node-server";
import { Hono, type MiddlewareHandler } from "hono";
import { cors } from "hono/cors";
import { routePath } from "hono/route";
import { AccessError } from "../src/app-api/access-error";
import { TeamError } from "../src/app-api/team-error";
import { createTurns } from "../src/basics/turns";
import { faultFacts } from "../src/field-server/fault-facts";
import { TripError } from "../src/trips/checks";
import { createAccountHelp } from "./account-help";
import { createAccounts } from "./accounts";
import type { Company } from "./companies";
import { createCompanyApi } from "./company-api";
import { createDesk } from "./desk";
import { createFaults } from "./faults";
import { createFieldServices } from "./field-services";
import { createGoogleAccounts } from "./google-accounts";
import { openState } from "./kept-state";
import { listen } from "./loopback";
import type { PostgresDatabase } from "./postgres";
import { createRequestLog } from "./request-log";
import session from "./session.json";
import { createSignInService } from "./sign-in-service";

const STATUSES = { invalid_request: 400, forbidden: 403, conflict: 409, unavailable: 503 } as const;

export interface BackendOptions {
  /** A free one unless it is given. */
  port?: number;
  /** In milliseconds. */
  now?(): number;
  /** Keeps everything. Without it the backend forgets all when it stops, and has no field server. */
  database?: PostgresDatabase;
}

export type Backend = Awaited<ReturnType<typeof startBackend>>;

/** Stands in for the hosted service on this machine: sign-in, the app API, help for accounts, and field work. */
export async function startBackend({ port, now = Date.now, database }: BackendOptions = {}) {
  const { publishableKey } = session;
  const state = await openState(database);
  const accounts = createAccounts(state, now);
  const google = createGoogleAccounts(now);
  const companies = state.records<Company>("company");
  const requests = createRequestLog(state);
  const faults = createFaults();
  const help = createAccountHelp({ accounts, companies, requests, state, publishableKey, now });

  const service = new Hono<{ Bindings: HttpBindings }>();
  service.use(cors());
  service.use("/:service{auth|functions|storage|v1}/*", faults.middleware);
  // What a request changes is stored before its answer goes out, and before the next request is looked at.
  const inTurn = createTurns();
  const stored: MiddlewareHandler = (_context, next) =>
    inTurn(async () => {
      await next();
      await state.save();
    });
  for (const path of ["/auth/*", "/functions/v1/driver-setup", "/desk/*", "/v1/*"]) service.use(path, stored);

  service.route("/auth/v1", createSignInService({ accounts, google, publishableKey, now }));
  service.route("/functions/v1/driver-setup", help.endpoint);
  service.route("/desk", createDesk({ accounts, now, ...help, ...faults }));
  service.route("/v1", createCompanyApi({ accounts, companies, requests, now }));

  const field =
    database &&
    createFieldServices({ database, accounts, now, fetch: async (url, init) => service.request(url, init) });
  if (field) {
    service.mount("/functions/v1", field.front.fetch);
    service.route("/storage/v1", field.photos);
  }

  service.onError((failure, context) => {
    if (failure instanceof TeamError)
      return context.json({ error: failure.reason }, STATUSES[failure.reason]);
    if (failure instanceof AccessError)
      return context.json({ error: failure.reason }, failure.reason === "signed_out" ? 401 : 403);
    if (failure instanceof TripError) return context.json({ error: failure.message }, 400);
    // Logs the pattern of the route: the path itself can name people, and hold codes that open their accounts.
    console.error("request failed", context.req.method, routePath(context), faultFacts(failure));
    return context.json({ error: "unavailable" }, 500);
  });

  return {
    ...(await listen(service, port)),
    accounts,
    companies,
    google,
    allowReset: help.allowReset,
    failNext: faults.failNext,
    /** To be called after a change of accounts or companies that no request made: the field server asks the database. */
    save: state.save,
    /** Gives a company its place on the field server. */
    onboard: async (companyId: string) => field?.onboard(companyId),
  };
}
