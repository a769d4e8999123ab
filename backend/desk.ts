import { Hono } from "hono";
import type { Accounts } from "./accounts";
import { authenticatorCode } from "./authenticator";
import { isFault, type Fault } from "./faults";

export interface DeskOptions {
  accounts: Accounts;
  allowReset(email: string): string;
  failNext(fault: Fault, path?: string): void;
  now(): number;
}

/** For the developer at this machine: plays the authenticator, the support, and the bad line. */
export function createDesk({ accounts, allowReset, failNext, now }: DeskOptions) {
  const desk = new Hono();

  desk.get("/code/:contact", (context) => {
    const factor = accounts.byContact(context.req.param("contact"))?.factors.at(-1);
    return factor
      ? context.text(`${authenticatorCode(factor.secret, now())}\n`)
      : context.text("Nobody with an authenticator signs in so.\n", 404);
  });
  desk.get("/reset/:email", (context) => {
    const email = context.req.param("email");
    return accounts.byContact(email)
      ? context.text(`${allowReset(email)}\n`)
      : context.text("Nobody signs in so.\n", 404);
  });
  desk.get("/fail/:fault", (context) => {
    const fault = context.req.param("fault");
    if (!isFault(fault)) return context.text("There is no such fault.\n", 404);
    const path = context.req.query("path") ?? "";
    failNext(fault, path);
    return context.text(`The next request${path && ` to ${path}`} meets it: ${fault}.\n`);
  });

  return desk;
}
