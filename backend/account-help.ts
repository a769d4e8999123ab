import { Hono } from "hono";
import { requireTeam } from "../src/app-api/team-error";
import type { UnknownRecord } from "../src/basics/records";
import type { Accounts } from "./accounts";
import type { Company, Setup } from "./companies";
import type { KeptState } from "./kept-state";
import type { RequestLog } from "./request-log";
import { bodyOf, textOf } from "./requests";
import { newCode, passwordDigest, typedCodeDigest } from "./secrets";

const MOST_TRIES = 5;
const DAY_MS = 86_400_000;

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

/** Wrong passwords for one account that were sent with setup codes of one company. */
interface WrongPasswords {
  tries: number;
  endsAt: number;
}

/** Where new members make their accounts with a setup code, and others get a new password. */
export function createAccountHelp(options: AccountHelpOptions) {
  const { accounts, companies, requests, state, publishableKey, now } = options;
  const endpoint = new Hono();
  const resets = state.records<AllowedReset>("reset");
  const guesses = state.records<WrongPasswords>("wrong-passwords");

  async function setUp(contact: string, body: UnknownRecord) {
    const offered = Array.from(companies.values()).flatMap((company) =>
      company.setups
        .filter((setup) => setup.contact === contact && isOffered(setup, now()))
        .map((setup) => ({ company, setup })),
    );
    const codeDigest = typedCodeDigest(textOf(body["code"]));
    // Several companies may have set up the same person: the code tells which one is meant.
    const wanted = offered.find(({ setup }) => setup.codeDigest === codeDigest);
    const password = textOf(body["password"]);
    const known = accounts.byContact(contact);
    // Checked first, since it takes long: otherwise a fast refusal would tell that nobody has this account.
    const hasPassword = await accounts.hasPassword(known, password);
    requireTeam(wanted, "forbidden");
    const { company, setup } = wanted;
    if (known) requireGuess(`${known.id} ${company.id}`, hasPassword);
    else requireTeam(setup.state === "pending", "forbidden");
    const { id } = known ?? (await accounts.create(contact, password, setup.id));
    // Somebody who has been taken off the company since can't come back with a code that was used.
    if (setup.state === "pending") join(company, id, setup);
    setup.state = "consumed";
    return { status: "created" };
  }

  /**
   * Limits how many passwords can be tried with valid setup codes. Tries count for each account and company: new
   * codes of the same company don't help, and one company's tries don't lock the account for another.
   */
  function requireGuess(whose: string, isRight: boolean) {
    const earlier = guesses.get(whose);
    const { tries, endsAt } =
      earlier && earlier.endsAt > now() ? earlier : { tries: 0, endsAt: now() + DAY_MS };
    if (!isRight) guesses.set(whose, { tries: tries + 1, endsAt });
    requireTeam(isRight && tries < MOST_TRIES, "forbidden");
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
    // The authenticator's code is left out: it may have changed when the phone repeats a request whose answer was
    // lost.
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
        expiresAt: now() + DAY_MS,
        tries: 0,
      });
      return code;
    },
  };
}

/** A used code is taken again until it expires: the answer to its first use may have been lost. */
const isOffered = ({ state, expiresAt }: Setup, now: number) =>
  (state === "pending" || state === "consumed") && expiresAt > now;

/** Whoever is a member already keeps their role. */
function join({ members }: Company, userId: string, { contact, name }: Setup) {
  members.set(userId, {
    role: contact.includes("@") ? "office" : "driver",
    ...(name !== undefined && { name }),
    ...members.get(userId),
    status: "active",
  });
}
