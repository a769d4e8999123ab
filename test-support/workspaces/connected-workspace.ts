import session from "../../backend/session.json";
import type { Fetcher } from "../../src/app-api/http-request";
import { createErrorReporter } from "../../src/error-reporting/error-reporter";
import { FieldError } from "../../src/field-protocol/field-error";
import { createFieldEvidence } from "../../src/field/create-field-evidence";
import { createConnectedFieldWorkspace } from "../../src/field/runtime/connected-field-workspace";
import type { FieldRuntime } from "../../src/field/runtime/field-runtime";
import { createRuntimeOwner } from "../../src/field/runtime/runtime-owner";
import type { ActorFacts } from "../../src/money-book/model/snapshots";
import { SessionFailure } from "../../src/session/session-failure";
import { eventful, type Happening } from "../moments";
import { openFieldPhone } from "../phone/field-phone";
import { startHostedServer } from "../server/hosted-server";
import { CODE, createSignInWorld, membership, PASSWORD } from "../sign-in/sign-in";
import { USER } from "../sign-in/tokens";
import { until } from "../until";

export type ConnectedWorkspace = Awaited<ReturnType<typeof createConnectedWorkspace>>;

/** The second driver of every company; the first is the user whom the sign-in service begins with. */
export const USER_2 = USER.replace(/aa$/, "bb");

/** Field work of a connected build: the real runtime, on a phone in memory that keeps its driver's sign-in. */
export async function createConnectedWorkspace() {
  const world = createSignInWorld();
  const { phone, service } = world;
  const { clock, crypto } = phone;
  service.memberships = [membership("driver")];
  service.onWay = () => {
    if (!workspace.hasSignal) throw new SessionFailure("unknown");
  };

  function memberOf(token: string, companyId: string): ActorFacts & { sessionId: string } {
    let signedIn: ReturnType<typeof service.signedIn>;
    try {
      signedIn = service.signedIn(token);
    } catch {
      // The field server doesn't tell why a token is refused.
      throw new FieldError("forbidden");
    }
    const { userId, aal, sessionId } = signedIn;
    if (workspace.refusal) throw new FieldError("forbidden", workspace.refusal);
    const place = service.memberships.find(({ company_id: id }) => id === companyId);
    if (!place || userId !== service.userId) throw new FieldError("forbidden");
    return { userId, companyId, role: place.role as ActorFacts["role"], active: true, aal, sessionId };
  }
  const driverIds = [USER, USER_2];
  const company = await startHostedServer({
    companyIds: [0, 1].map((n) => String(membership("driver", n).company_id)),
    driverIds,
    memberOf,
    now: clock.now,
  });
  const overNetwork: Fetcher = async (address, init) => {
    const { paths } = JSON.parse(typeof init.body === "string" ? init.body : "{}") as { paths?: string[] };
    // The name of the operation, without the query that asks for newer members of its answer.
    const operation = (paths?.[0] ?? address).split("?")[0]!.split("/").at(-1)!;
    await workspace.onWay(operation, "there");
    if (!workspace.hasSignal) throw new Error("No signal");
    workspace.asked.push(paths ? `whether ${operation} is there` : operation);
    const reply = await workspace.line(company.fetcher)(address, init);
    await workspace.onWay(operation, "back");
    return reply;
  };

  const workspace = {
    ...world,
    company,
    /** Who drives for every company now. */
    driverIds,
    database: openFieldPhone(),
    hasSignal: true,
    /** The sentence that the company's server gives to everybody, once it isn't empty: it then refuses them all. */
    refusal: "",
    /** The way to the company's server, which takes no time unless a test has it do so. */
    line: (server: Fetcher): Fetcher => server,
    /** What reached the company's server: the last part of each address. */
    asked: [] as string[],
    /** How often a driver's trips were downloaded. */
    downloads: () => workspace.asked.filter((operation) => operation === "download").length,
    /** Runs on every way to the company's server and back: a test can wait here, or lose the message. */
    onWay: (() => {}) as (operation: string, way: "there" | "back") => Promise<void> | void,
    /** The server does what it is asked next by this name, and the phone never hears of it. */
    loseReply(lost: string) {
      workspace.onWay = (operation, way) => {
        if (operation !== lost || way === "there") return;
        workspace.onWay = () => {};
        throw new Error("No signal");
      };
    },

    /** Starts the app on what its last run has left. `happening` is called around each call of its ports. */
    startField(happening?: Happening) {
      const reach = <Port extends object>(port: Port) => (happening ? eventful(port, happening) : port);
      const { journal, billingJournal, ...store } = workspace.database.store;
      const { fieldEvidence, ...evidence } = createFieldEvidence(phone);
      const { fetcher, companies } = reach({ fetcher: overNetwork, companies: service.companies });
      const owners = createRuntimeOwner({
        appEvents: phone.appEvents,
        isPreview: false,
        open: () =>
          createConnectedFieldWorkspace({
            account: world.start(reach),
            store: { ...reach(store), journal, billingJournal },
            digest: crypto.sha256,
            newId: crypto.randomUuid,
            evidence: { ...reach(evidence), fieldEvidence },
            origin: session.authUrl,
            publishableKey: session.publishableKey,
            companies,
            fetcher,
            sleep: async () => {},
            setErrorSink: reporter.setErrorSink,
            network: phone.network,
            clock,
          }),
      });
      return owners.fieldRuntimeOwner(true)!;
    },
    /** Ends the app at this moment. A request of the ended run must never get its answer. */
    async kill() {
      const left = await workspace.database.storage.afterKill();
      // Thousands of open databases are more than one engine holds.
      await (await workspace.database.open()).close();
      workspace.database = openFieldPhone(left);
    },

    /** Starts the app, signs the user in, and chooses their company. Returns the lease, too. */
    async enter(role: ActorFacts["role"] = "driver", userId = USER) {
      const { runtime } = workspace.startField();
      await runtime.initialize();
      await runtime.account.restore();
      const lease = await workspace.signIn(runtime, role, userId);
      return { runtime, lease };
    },
    async signIn(
      { account, session: leases }: FieldRuntime,
      role: ActorFacts["role"] = "driver",
      userId = USER,
    ) {
      service.userId = userId;
      service.memberships = [membership(role)];
      await account.signin("email", "ana@office.ph", PASSWORD);
      if (role !== "driver") {
        if (account.getSnapshot().kind === "ready") account.stepUp();
        await account.verify(CODE);
      }
      await account.access.select(String(membership(role).company_id));
      return until(leases, leases.getSnapshot);
    },
  };
  const reporter = createErrorReporter({
    uncaughtErrors: phone.uncaughtErrors,
    versionName: "1.0.0",
    versionCode: 1,
  });
  reporter.installErrorReporting();
  return workspace;
}
