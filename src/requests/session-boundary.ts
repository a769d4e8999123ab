import { startExpiryTimer, systemTimers, type TimerPorts } from "../basics/expiry-timer";
import { createObservable } from "../basics/observable";
import { FinancialError, requireFinancial } from "../money-book/financial-error";
import { requireFinancialSession } from "../money-book/financial-session";
import type { CompanySessionBridge, CompanySessionLease } from "../session/company-session";
import type { SessionRule } from "./retained-controller";
import type { RetainedScope } from "./retained-journal";

export type SessionSource = Pick<CompanySessionBridge, "getSnapshot" | "subscribe">;

/**
 * Lets one piece of work go on under the session that it started in. Leases are compared as objects, never by
 * content.
 */
export interface WorkLease {
  readonly session: CompanySessionLease;
}

/** Stops work on money as soon as the session ends in which it was started. */
export interface SessionBoundary {
  /**
   * Starts new work. It replaces the work before, without telling listeners. Fails with "forbidden" while
   * nobody may work.
   */
  start(): WorkLease;
  /**
   * Called after every wait: returns the lease while it lasts. Afterwards it tells listeners, and fails with
   * "forbidden".
   */
  current(lease: WorkLease): WorkLease;
  /** The session of the current work, or null. Asking changes nothing, so a screen may ask while it is drawn. */
  session(): CompanySessionLease | null;
  /** Ends the current work, without telling listeners. */
  end(): void;
  /** Whether the network alone is missing: the member is signed in, and the work not suspended. */
  isOffline(): boolean;
  /**
   * Listeners are called when work must stop: when the session changes or ends, and by the three operations
   * below.
   */
  subscribe(listener: () => void): () => void;
  suspend(): void;
  /** Lets work start again. */
  resume(): void;
  dispose(): void;
  isDisposed(): boolean;
}

/** For work of the owner and the office, which needs the server. */
export function createOfficeSessionBoundary(
  scope: RetainedScope,
  source: SessionSource,
  clock?: TimerPorts,
): SessionBoundary {
  return createSessionBoundary(requireFinancialSession, scope, source, clock);
}

export function createSessionBoundary(
  requireSession: SessionRule<never>,
  scope: RetainedScope,
  source: SessionSource,
  clock: TimerPorts = systemTimers,
): SessionBoundary {
  const stops = createObservable(null);
  let held: WorkLease | null = null;
  let isActive = true;
  let isDisposed = false;
  let stopTimer = () => {};

  function end() {
    stopTimer();
    held = null;
  }

  function invalidate() {
    end();
    stops.set(null);
  }

  function authorise(): CompanySessionLease {
    const session = source.getSnapshot();
    requireFinancial(isActive && session, "forbidden");
    requireSession(session, scope, clock.now());
    return session;
  }

  function lasts(lease: WorkLease): boolean {
    try {
      return lease === held && authorise() === lease.session;
    } catch {
      return false;
    }
  }

  const unsubscribe = source.subscribe(invalidate);

  return {
    start() {
      end();
      const session = authorise();
      held = Object.freeze({ session });
      stopTimer = startExpiryTimer(session.expiresAt, invalidate, clock);
      return held;
    },
    current(lease) {
      if (lasts(lease)) return lease;
      if (lease === held) invalidate();
      throw new FinancialError("forbidden");
    },
    session: () => (held && lasts(held) ? held.session : null),
    end,
    isOffline() {
      const session = source.getSnapshot();
      const isTheirs = session?.companyId === scope.companyId && session.userId === scope.userId;
      return isActive && isTheirs && !session.online;
    },
    subscribe: stops.subscribe,
    suspend() {
      if (isDisposed) return;
      isActive = false;
      invalidate();
    },
    resume() {
      if (isDisposed) return;
      isActive = true;
      invalidate();
    },
    dispose() {
      if (isDisposed) return;
      isDisposed = true;
      isActive = false;
      unsubscribe();
      invalidate();
    },
    isDisposed: () => isDisposed,
  };
}
