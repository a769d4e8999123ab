import type { HttpBindings } from "@hono/node-server";
import { Hono } from "hono";
import { cors } from "hono/cors";
import { AccessError } from "../src/app-api/access-error";
import { TeamError } from "../src/app-api/team-error";
import { TripError } from "../src/trips/checks";
import { createAccountHelp } from "./account-help";
import { createAccounts } from "./accounts";
import type { Company } from "./companies";
import { createCompanyApi } from "./company-api";
import { createDesk } from "./desk";
import { createFaults } from "./faults";
import { createGoogleAccounts } from "./google-accounts";
import { listen } from "./loopback";
import session from "./session.json";
import { createSignInService } from "./sign-in-service";

const STATUSES = { invalid_request: 400, forbidden: 403, conflict: 409, unavailable: 503 } as const;

export interface BackendOptions {
  /** A free one unless it is given. */
  port?: number;
  /** In milliseconds. */
  now?(): number;
}

export type Backend = Awaited<ReturnType<typeof startBackend>>;

/**
 * Stands in for the hosted service on this machine: sign-in, the app API, and the help for accounts.
 * It holds everything in memory, and forgets it when it stops.
 */
export async function startBackend({ port, now = Date.now }: BackendOptions = {}) {
  const { publishableKey } = session;
  const accounts = createAccounts(now);
  const google = createGoogleAccounts(now);
  const companies = new Map<string, Company>();
  const faults = createFaults();
  const help = createAccountHelp({ accounts, companies, publishableKey, now });

  const service = new Hono<{ Bindings: HttpBindings }>();
  service.use(cors());
  service.use("/:service{auth|functions|v1}/*", faults.middleware);
  service.route("/auth/v1", createSignInService({ accounts, google, publishableKey, now }));
  service.route("/functions/v1/driver-setup", help.endpoint);
  service.route("/desk", createDesk({ accounts, now, ...help, ...faults }));
  service.route("/v1", createCompanyApi({ accounts, companies, now }));
  service.onError((failure, context) => {
    if (failure instanceof TeamError)
      return context.json({ error: failure.reason }, STATUSES[failure.reason]);
    if (failure instanceof AccessError)
      return context.json({ error: failure.reason }, failure.reason === "signed_out" ? 401 : 403);
    if (failure instanceof TripError) return context.json({ error: failure.message }, 400);
    console.error(failure);
    return context.json({ error: "unavailable" }, 500);
  });

  return {
    ...(await listen(service, port)),
    accounts,
    companies,
    google,
    allowReset: help.allowReset,
    failNext: faults.failNext,
  };
}
