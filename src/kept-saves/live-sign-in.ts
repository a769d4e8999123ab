import { AccessError } from "../app-api/access-error";
import type { Fetcher } from "../app-api/http-request";
import type { TokenSource } from "../app-api/signed-in";
import { requireTeam } from "../app-api/team-error";
import { createGeneration } from "../basics/generation";
import type { JournalStore } from "../basics/journal-row";
import { parseCompanies } from "../session/access";
import { createHttpAccessGateway } from "../session/access-gateway";
import type { SessionController } from "../session/session-controller";
import { sessionFromToken } from "../session/session-token";
import type { CompanyRole } from "../team/team-records";
import type { SaveJournal } from "./save-journal";

export interface LiveSignInOptions {
  /** Where the app API is. */
  origin: string;
  /** The user and the company that the work belongs to: both ids in lower case. */
  userId: string;
  companyId: string;
  session: SignInSource;
  fetcher: Fetcher;
  /** In whole seconds. */
  now?: (() => number) | undefined;
}

/** The parts of the app's session that are watched. */
export type SignInSource = Pick<SessionController, "getSnapshot" | "subscribe" | "getToken"> &
  Pick<TokenSource, "distrust"> & {
    readonly access: Pick<SessionController["access"], "getSnapshot" | "subscribe">;
  };

type KeptJournal = Pick<SaveJournal<unknown>, "entry">;

/** Whether the user may keep the company's records. "unknown" while the server hasn't answered. */
export type Access = "confirmed" | "unknown" | "refused";

export interface LiveSignIn {
  /** Calls `stopWork` whenever the sign-in or the chosen company has changed, or may have. */
  watch(stopWork: () => void): void;
  /** The user's token. Fails if somebody else is signed in by now, or the session has ended. */
  getToken(): Promise<string>;
  /** Asks the app API again whether the user may keep the company's records. */
  authorize(): Promise<void>;
  /** The answer to the last `authorize`. */
  access(): Access;
  /** The same journal, which fails to be read or written once the sign-in has changed. */
  guard<Journal extends KeptJournal>(store: JournalStore<Journal>): JournalStore<Journal>;
  /** Makes the call and returns its answer. If the sign-in has changed meanwhile, the work is stopped. */
  ask<Result>(call: () => Promise<Result>): Promise<Result>;
  /** Calls `authorize` and then reads. If either fails, the work is stopped. */
  read<Result>(call: () => Promise<Result>): Promise<Result>;
  dispose(): void;
}

/**
 * Ties office work on one company to the sign-in that it was opened under. An answer counts only if the
 * sign-in has not changed since the question. The checks fail with `AccessError` or `TeamError`.
 */
export function createLiveSignIn(options: LiveSignInOptions): LiveSignIn {
  const { origin, userId, companyId, session, fetcher, now = nowInSeconds } = options;
  const gateway = createHttpAccessGateway({ origin, getToken, distrust: session.distrust, fetcher });
  const changes = createGeneration();
  let isUnchanged = changes.next();
  let isDisposed = false;
  let unsubscribers: (() => void)[] = [];
  let stopWork = () => {};
  let standing: Access = "confirmed";

  function invalidate() {
    isUnchanged = changes.next();
    stopWork();
  }

  /** Stops the work, unless a change of the sign-in has done so already: newer work may have begun since. */
  function stopSince(isSame: () => boolean) {
    if (isSame()) invalidate();
  }

  function requireSelected() {
    const access = session.access.getSnapshot();
    requireTeam(
      !isDisposed && session.getSnapshot().kind === "ready" && access.kind === "ready",
      "forbidden",
    );
    requireTeam(access.company.companyId === companyId && isOfficeRole(access.company.role), "forbidden");
  }

  async function getToken() {
    const isSame = isUnchanged;
    requireSelected();
    const token = await session.getToken();
    if (!token || !isSame()) throw new AccessError("signed_out");
    requireSelected();
    const signedIn = sessionFromToken(token);
    if (signedIn.userId.toLowerCase() !== userId || signedIn.expiresAt <= now())
      throw new AccessError("signed_out");
    if (signedIn.aal !== "aal2") throw new AccessError("mfa_required");
    return token;
  }

  async function requireStill(isSame: () => boolean) {
    await getToken();
    if (!isSame()) throw new AccessError("signed_out");
  }

  async function authorize() {
    const isSame = isUnchanged;
    standing = "unknown";
    requireSelected();
    const companies = parseCompanies(await gateway.listCompanies());
    await requireStill(isSame);
    const company = companies.find((membership) => membership.companyId === companyId);
    standing = company && isOfficeRole(company.role) ? "confirmed" : "refused";
    requireTeam(standing === "confirmed", "forbidden");
  }

  /** For writing a draft, which stays on this phone. It needs no token, because without signal there may be none. */
  async function whileSelected<Result>(call: () => Promise<Result>): Promise<Result> {
    const isSame = isUnchanged;
    requireSelected();
    const result = await call();
    if (!isSame()) throw new AccessError("signed_out");
    return result;
  }

  async function guarded<Result>(call: () => Promise<Result>): Promise<Result> {
    const isSame = isUnchanged;
    await requireStill(isSame);
    const result = await call();
    await requireStill(isSame);
    return result;
  }

  return {
    watch(stop) {
      stopWork = stop;
      unsubscribers = [session, session.access].map(({ subscribe }) => subscribe(invalidate));
    },
    getToken,
    authorize,
    access: () => standing,
    guard: (store) => ({
      read: () => guarded(() => store.read()),
      compareAndSet(revision, next) {
        const write = () => store.compareAndSet(revision, next);
        return next.entry?.phase === "draft" ? whileSelected(write) : guarded(write);
      },
    }),
    async ask(call) {
      const isSame = isUnchanged;
      try {
        return await call();
      } finally {
        await requireStill(isSame).catch(() => stopSince(isSame));
      }
    },
    async read(call) {
      const isSame = isUnchanged;
      try {
        await authorize();
        const result = await call();
        await requireStill(isSame);
        return result;
      } catch (failure) {
        stopSince(isSame);
        throw failure;
      }
    },
    dispose() {
      isDisposed = true;
      for (const unsubscribe of unsubscribers) unsubscribe();
      invalidate();
    },
  };
}

function isOfficeRole(role: CompanyRole): boolean {
  return role === "owner" || role === "office";
}

function nowInSeconds(): number {
  return Math.floor(Date.now() / 1000);
}
