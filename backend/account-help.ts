import { Hono } from "hono";
import { requireTeam } from "../src/app-api/team-error";
import type { UnknownRecord } from "../src/basics/records";
import type { Accounts } from "./accounts";
import { isPending, type Company } from "./companies";
import type { KeptState } from "./kept-state";
import type { RequestLog } from "./request-log";
import { bodyOf, textOf } from "./requests";
import { newCode, passwordDigest, typedCodeDigest } from "./secrets";

const MOST_TRIES = 5;
const RESET_MS = 86_400_000;

export interface AccountHelpOptions {
  accounts: Accounts;
  companies: ReadonlyMap<string, Company>;
  requests: RequestLog;
  state: KeptState;
  publishableKey: string;
  now(): number;
}

/** A reset that support allowed, by phone, to somebody it recognised. */
interface AllowedReset {
  codeDigest: string;
  expiresAt: number;
  tries: number;
}

/** Where new members make their accounts with a setup code, and others get a new password. */
export function createAccountHelp(options: AccountHelpOptions) {
  const { accounts, companies, requests, state, publishableKey, now } = options;
  const endpoint = new Hono();
  const resets = state.records<AllowedReset>("reset");

  async function setUp(contact: string, body: UnknownRecord) {
    const waiting = Array.from(companies.values()).flatMap((company) =>
      company.setups
        .filter((setup) => setup.contact === contact && isPending(setup, now()))
        .map((setup) => ({ company, setup })),
    );
    const codeDigest = typedCodeDigest(textOf(body["code"]));
    // Another company may wait for the same person: its setup must not stand in the way.
    const wanted = waiting.find(({ setup }) => setup.codeDigest === codeDigest);
    if (!wanted) {
      for (const { setup } of waiting) {
        setup.tries += 1;
        if (setup.tries >= MOST_TRIES) setup.state = "locked";
      }
    }
    requireTeam(wanted && !accounts.byContact(contact), "forbidden");
    const { company, setup } = wanted;
    setup.state = "consumed";
    await accounts.create(contact, textOf(body["password"]), setup.id);
    company.members.set(setup.id, {
      role: contact.includes("@") ? "office" : "driver",
      status: "active",
      ...(setup.name !== undefined && { name: setup.name }),
    });
    return { status: "created" };
  }

  async function reset(email: string, body: UnknownRecord) {
    const allowed = resets.get(email);
    const account = accounts.byContact(email);
    requireTeam(account && allowed && allowed.tries < MOST_TRIES && allowed.expiresAt > now(), "forbidden");
    const isRight =
      allowed.codeDigest === typedCodeDigest(textOf(body["resetCode"])) &&
      accounts.passesSecondFactor(account, textOf(body["factorCode"]));
    if (!isRight) allowed.tries += 1;
    requireTeam(isRight, "forbidden");
    resets.delete(email);
    account.passwordDigest = await passwordDigest(textOf(body["password"]));
    accounts.endAll(account);
    return { status: "reset" };
  }

  endpoint.post("/", async (context) => {
    requireTeam(context.req.header("apikey") === publishableKey, "forbidden");
    const body = await bodyOf(context);
    const contact = textOf(body["email"] ?? body["phone"]);
    requireTeam(contact !== "" && textOf(body["password"]) !== "" && textOf(body["requestId"]) !== "");
    // The authenticator goes on to other codes while a lost answer is asked for again.
    const { factorCode: _, ...asked } = body;
    const apply = () => ("resetCode" in body ? reset(contact, body) : setUp(contact, body));
    return context.json(await requests.once([textOf(body["requestId"])], JSON.stringify(asked), apply));
  });

  return {
    endpoint,
    /** What support does once it has recognised the caller. The code is told once. */
    allowReset(email: string): string {
      if (!accounts.byContact(email)) throw new Error(`Nobody signs in as ${email}`);
      const code = newCode(2, 5);
      resets.set(email, {
        codeDigest: typedCodeDigest(code),
        expiresAt: now() + RESET_MS,
        tries: 0,
      });
      return code;
    },
  };
}
