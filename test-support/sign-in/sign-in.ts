import { AccessError } from "../../src/app-api/access-error";
import { type CompanyMembershipRow } from "../../src/session/access";
import { createDeviceKeep } from "../../src/session/device-keep";
import { createSessionController, type SessionController } from "../../src/session/session-controller";
import { SessionFailure } from "../../src/session/session-failure";
import type { AuthenticatorFactor, BackupCodePort, SessionPort } from "../../src/session/session-records";
import type { SessionKind } from "../../src/session/session-snapshot";
import { sessionFromToken, type AssuranceLevel, type Session } from "../../src/session/session-token";
import { createSessionVault } from "../../src/session/session-vault";
import { createMemoryPhone } from "../phone/phone";
import { token, USER } from "./tokens";

export const PASSWORD = "secret-password";
export const CODE = "271828";
export const BACKUP_CODE = "BACK-UP-1";
export const COMPANY = "00000000-0000-4000-8000-0000000000c0";

/** A membership of the company with this number. */
export function membership(role: string, company = 0): CompanyMembershipRow {
  return { company_id: COMPANY.replace(/0$/, String(company)), company_name: "Dela Cruz Hauling", role };
}
export function authenticator(
  number: number,
  status: AuthenticatorFactor["status"] = "verified",
): AuthenticatorFactor {
  return { id: `00000000-0000-4000-8000-0000000000f${number}`, status };
}

/** What the app asks of the service. "companies" stands for the app API. */
export type Call = keyof SessionPort | keyof BackupCodePort | "companies";

export interface SignInService {
  port: Required<SessionPort>;
  backupCodes: BackupCodePort;
  companies(accessToken: string | null): Promise<CompanyMembershipRow[]>;

  userId: string;
  factors: readonly AuthenticatorFactor[];
  memberships: CompanyMembershipRow[];
  /** The sign-in that the access token belongs to. Fails once that has ended. */
  signedIn(accessToken: string): Session & { sessionId: string };
  /** How many sign-ins the service holds open. */
  openSessions(): number;
  /** What a changed password or a reset authenticator does to the sign-ins of other phones. */
  endSessions(): void;
  /** How far the phone's clock is ahead of the service's. */
  phoneAheadS: number;
  calls: Call[];
  /** Runs on every way there and back: a test can wait here, or lose the message. */
  onWay(call: Call, way: "there" | "back"): Promise<void> | void;
  loseNext(call: Call, way: "there" | "back"): void;
}

/** A sign-in service with one user. Each refresh token works once, and none after a sign-out. */
export function createSignInService(phoneNow: () => number): SignInService {
  const now = () => phoneNow() - service.phoneAheadS;
  const sessions = new Map<string, { refresh: string; aal: AssuranceLevel }>();
  let grants = 0;

  function grant(id: string, aal: AssuranceLevel): Session {
    grants += 1;
    const refresh = `refresh-token-${grants}`;
    sessions.set(id, { refresh, aal });
    const claims = { sub: service.userId, aal, exp: now() + 3600, session_id: id, grant: grants };
    return { ...sessionFromToken(token(claims)), refresh };
  }
  function openSession(accessToken: string): string {
    const { session_id: id, exp } = JSON.parse(atob(accessToken.split(".")[1]!)) as Record<string, unknown>;
    if (typeof id !== "string" || !sessions.has(id) || Number(exp) <= now())
      throw new SessionFailure("expired");
    return id;
  }
  /** Calls `onWay` before and after the operation. */
  function onTheWay<Parameters extends unknown[], Result>(
    call: Call,
    work: (...parameters: Parameters) => Result,
  ) {
    return async (...parameters: Parameters): Promise<Awaited<Result>> => {
      service.calls.push(call);
      await service.onWay(call, "there");
      const result = await work(...parameters);
      await service.onWay(call, "back");
      return result;
    };
  }

  const service: SignInService = {
    userId: USER,
    factors: [authenticator(1)],
    memberships: [membership("owner")],
    signedIn: (accessToken) => ({
      sessionId: openSession(accessToken),
      ...sessionFromToken(accessToken),
    }),
    openSessions: () => sessions.size,
    endSessions: () => sessions.clear(),
    phoneAheadS: 0,
    calls: [],
    onWay: () => {},
    loseNext(call, way) {
      service.onWay = (passing, passingWay) => {
        if (passing !== call || passingWay !== way) return;
        service.onWay = () => {};
        throw new SessionFailure("unknown");
      };
    },

    port: {
      signin: onTheWay("signin", ({ password }) => {
        if (password !== PASSWORD) throw new SessionFailure("rejected");
        return grant(`session-${grants}`, "aal1");
      }),
      google: onTheWay("google", (idToken) => {
        if (idToken !== "google")
          throw new SessionFailure(idToken === "stranger" ? "no_account" : "rejected");
        return grant(`session-${grants}`, "aal1");
      }),
      refresh: onTheWay("refresh", (refreshToken) => {
        const open = Array.from(sessions).find(([, { refresh }]) => refresh === refreshToken);
        if (!open) throw new SessionFailure("expired");
        return grant(open[0], open[1].aal);
      }),
      inspect: onTheWay("inspect", (session) => {
        openSession(session.token);
        return service.factors;
      }),
      challenge: onTheWay("challenge", (session, factorId) => {
        openSession(session.token);
        return factorId;
      }),
      verify: onTheWay("verify", (session, factorId, _, code) => {
        const id = openSession(session.token);
        if (code !== CODE) throw new SessionFailure("rejected");
        service.factors = service.factors.map((factor) =>
          factor.id === factorId ? { ...factor, status: "verified" } : factor,
        );
        return grant(id, "aal2");
      }),
      enroll: onTheWay("enroll", (session) => {
        openSession(session.token);
        const factor = authenticator(9, "unverified");
        service.factors = [...service.factors, factor];
        return { factorId: factor.id, secret: "ABCDEFGHIJKLMNOP", uri: "otpauth://totp/Pantrova" };
      }),
      unenroll: onTheWay("unenroll", (session, factorId) => {
        openSession(session.token);
        service.factors = service.factors.filter(({ id }) => id !== factorId);
      }),
      logout: onTheWay("logout", (session) => void sessions.delete(openSession(session.token))),
    },
    backupCodes: {
      issue: onTheWay("issue", () => [BACKUP_CODE]),
      use: onTheWay("use", (_, code) => {
        if (code !== BACKUP_CODE) return "refused";
        service.factors = [];
        return "reset";
      }),
    },
    companies: onTheWay("companies", (accessToken) => {
      try {
        openSession(accessToken!);
      } catch {
        throw new AccessError("signed_out");
      }
      return service.memberships;
    }),
  };
  return service;
}

export type SignInWorld = ReturnType<typeof createSignInWorld>;

/** A phone, the service it signs in to, and the app on it, which can be started again. */
export function createSignInWorld({ screenLock = true, keeps = true } = {}) {
  const phone = createMemoryPhone();
  if (screenLock) phone.enrolLock("credential");
  const now = () => Math.floor(phone.clock.now() / 1000);
  const service = createSignInService(now);

  const world = {
    phone,
    service,
    /** A test may replace the phone's store at any time. */
    store: phone.secureStore,
    pass: (seconds: number) => phone.clock.advance(seconds * 1000),
    /** Starts the app. `reach` gets each of its ports, and may return one that fails or waits. */
    start(reach: <Port extends object>(port: Port) => Port = (port) => port): SessionController {
      const store = reach<typeof phone.secureStore>({
        get: (...item) => world.store.get(...item),
        set: (...item) => world.store.set(...item),
        delete: (...item) => world.store.delete(...item),
      });
      const { port, companies } = reach({ port: service.port, companies: service.companies });
      return createSessionController({
        audience: "here",
        vault: createSessionVault(store, "session", "here"),
        keep: keeps ? createDeviceKeep({ store, lock: phone.deviceLock, audience: "here" }) : undefined,
        auth: port,
        backupCodes: service.backupCodes,
        access: (getToken) => ({ listCompanies: async () => companies(await getToken()) }),
        isOffline: phone.network.isOffline,
        now,
      });
    },
    /** Starts the app again, and opens the phone's lock if it asks for that. */
    async restart() {
      const app = world.start();
      await app.restore();
      const met = app.getSnapshot();
      await app.unlock();
      return { app, met, kind: app.getSnapshot().kind };
    },
  };
  return world;
}

export type Operation = (app: SessionController, world: SignInWorld) => unknown;

export const signin: Operation = (app) => app.signin("email", "ana@office.ph", PASSWORD);

export const settle: Operation = (app) => app.settle();

/** Where a sign-in stands: in a state, or in a step whose request was lost and that no check settles. */
export type Standing = SessionKind | "lost_sign_in" | "lost_sign_out";

/** How to get to each of these. The user is an owner with an authenticator, unless the state needs somebody else. */
export const ROADS: Record<Standing, (world: SignInWorld) => Promise<SessionController>> = {
  checking: async (world) => world.start(),
  async signed_out(world) {
    const app = world.start();
    await app.restore();
    return app;
  },
  async ready(world) {
    world.service.memberships = [membership("driver")];
    return ROADS.challenge(world);
  },
  async locked(world) {
    const app = await ROADS.ready(world);
    app.lock();
    return app;
  },
  async challenge(world) {
    const app = await ROADS.signed_out(world);
    await signin(app, world);
    return app;
  },
  async setup_required(world) {
    world.service.factors = [];
    return ROADS.challenge(world);
  },
  async enrol(world) {
    const app = await ROADS.setup_required(world);
    await app.enrol();
    return app;
  },
  async backup_codes(world) {
    const app = await ROADS.enrol(world);
    await app.confirmEnrolment(CODE);
    return app;
  },
  async recovery_required(world) {
    const app = await ROADS.challenge(world);
    world.service.loseNext("verify", "there");
    await app.verify(CODE);
    return app;
  },
  async lost_sign_in(world) {
    const app = await ROADS.signed_out(world);
    world.service.loseNext("signin", "there");
    await signin(app, world);
    return app;
  },
  async lost_sign_out(world) {
    const app = await ROADS.ready(world);
    world.service.loseNext("logout", "there");
    await app.signout();
    return app;
  },
  async unavailable(world) {
    const app = await ROADS.challenge(world);
    world.service.loseNext("inspect", "there");
    await app.restore();
    return app;
  },
};
