import type { HttpBindings } from "@hono/node-server";
import { RESPONSE_ALREADY_SENT } from "@hono/node-server/utils/response";
import type { MiddlewareHandler } from "hono";

type Handler = MiddlewareHandler<{ Bindings: HttpBindings }>;

/** What can go wrong between a phone and its server. */
const FAULTS = {
  /** Applied, but the connection closes before the answer. */
  "lost-reply": async (context, next) => {
    await next();
    context.env.outgoing.destroy();
    context.res = RESPONSE_ALREADY_SENT;
  },
  /** Not applied. */
  unavailable: async (context) => context.json({ error: "unavailable" }, 503),
  /** Applied, but the answer never ends. */
  "endless-body": async (context, next) => {
    await next();
    const { outgoing } = context.env;
    outgoing.writeHead(context.res.status, Object.fromEntries(context.res.headers)).write("{");
    context.res = RESPONSE_ALREADY_SENT;
  },
  /** Not applied: the app must not follow with its token. */
  redirect: async (context) => context.redirect("/elsewhere", 307),
} satisfies Record<string, Handler>;

export type Fault = keyof typeof FAULTS;

export function isFault(name: string): name is Fault {
  return Object.hasOwn(FAULTS, name);
}

export function createFaults() {
  const planned: { fault: Fault; path: string }[] = [];
  const middleware: Handler = async (context, next) => {
    const place = planned.findIndex(({ path }) => context.req.path.endsWith(path));
    const [plan] = place < 0 ? [] : planned.splice(place, 1);
    return plan ? FAULTS[plan.fault](context, next) : next();
  };
  return {
    middleware,
    /** The next request to a path that ends so meets this fault, once. */
    failNext: (fault: Fault, path = "") => void planned.push({ fault, path }),
  };
}
