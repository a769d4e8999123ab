import { startExpiryTimer, systemTimers, type TimerPorts } from "../basics/expiry-timer";
import { createObservable } from "../basics/observable";
import type { CompanyRole } from "../team/team-records";
import type { SessionController } from "./session-controller";
import { sessionFromToken, type AssuranceLevel, type Session } from "./session-token";
import type { WorkspaceAvailability } from "./workspace-availability";

/**
 * Who may act now, in which company. Whoever captured a lease compares it, as an object, with the
 * current one: while they are the same, nothing has changed.
 */
export interface CompanySessionLease {
  readonly companyId: string;
  readonly userId: string;
  readonly token: string;
  /** In milliseconds since the epoch. */
  readonly expiresAt: number;
  readonly aal: AssuranceLevel;
  readonly role: CompanyRole;
  readonly active: true;
  /** An offline workspace has a lease too; what needs the network asks for this as well. */
  readonly online: boolean;
  /** New with every lease. */
  readonly leaseId: string;
}

export interface CompanySessionBridge {
  getSnapshot(): CompanySessionLease | null;
  subscribe(listener: () => void): () => void;
  /** Ends the current lease and derives a new one. True when that new lease is the current one at the end. */
  refresh(): Promise<boolean>;
  dispose(): void;
}

type SessionSource = Pick<SessionController, "access" | "getSnapshot" | "subscribe" | "getToken">;

let bridgesMade = 0;

/**
 * Holds the lease of one workspace. A lease ends when its token does, or when the sign-in, the chosen company
 * or the workspace's availability changes; a new one follows where the user may still act.
 */
export function createCompanySessionBridge(
  session: SessionSource,
  availability: WorkspaceAvailability,
  clock: TimerPorts = systemTimers,
): CompanySessionBridge {
  bridgesMade += 1;
  const bridgeNumber = bridgesMade;
  const state = createObservable<CompanySessionLease | null>(null);
  let generation = 0;
  let isDisposed = false;
  let stopTimer = () => {};

  /** Ends the lease, and returns the generation that begins here. A listener may begin the next one at once. */
  function clear(): number {
    generation += 1;
    const begun = generation;
    stopTimer();
    state.set(null);
    return begun;
  }

  async function refresh(): Promise<boolean> {
    if (isDisposed) return false;
    const begun = clear();
    const access = session.access.getSnapshot();
    const { kind, busy } = session.getSnapshot();
    const { foreground, online } = availability.getSnapshot();
    if (kind !== "ready" || busy || access.kind !== "ready" || !foreground) return false;

    const signedIn = await currentSession();
    if (!signedIn || begun !== generation) return false;
    const { token, userId, aal } = signedIn;
    const { companyId, role } = access.company;
    const expiresAt = signedIn.expiresAt * 1000;
    if (aal !== "aal2" && role === "owner") return false;
    if (!Number.isSafeInteger(expiresAt) || !(clock.now() < expiresAt)) return false;

    const leaseId = `company-${bridgeNumber}-${begun}`;
    const lease = { companyId, userId, token, expiresAt, aal, role, active: true, online, leaseId } as const;
    // When the token ends, `refresh` asks for the next one. Where there is none, `getToken` locks the session.
    stopTimer = startExpiryTimer(expiresAt, () => void refresh(), clock);
    state.set(lease);
    return state.get() === lease;
  }

  /** Null when no token can be had, or none that makes sense. */
  async function currentSession(): Promise<Session | null> {
    try {
      return sessionFromToken(await session.getToken());
    } catch {
      return null;
    }
  }

  const unsubscribes = [session, session.access, availability].map((source) =>
    source.subscribe(() => void refresh()),
  );

  return {
    getSnapshot() {
      const lease = state.get();
      // The timer may be late: a phone's timers stand still while it sleeps.
      return lease && clock.now() < lease.expiresAt ? lease : null;
    },
    subscribe: state.subscribe,
    refresh,
    dispose() {
      if (isDisposed) return;
      isDisposed = true;
      for (const unsubscribe of unsubscribes) unsubscribe();
      clear();
    },
  };
}
