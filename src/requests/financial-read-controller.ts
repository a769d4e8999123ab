import { systemTimers, type TimerPorts } from "../basics/expiry-timer";
import { createObservable } from "../basics/observable";
import { isWhole } from "../basics/whole-numbers";
import { FinancialError, requireFinancial } from "../money-book/financial-error";
import { isMemberLease } from "../money-book/financial-session";
import { financialId } from "../money-book/identifier";
import {
  parseFinancialRead,
  parseFinancialReadPage,
  type FinancialReadPage,
  type FinancialReadRequest,
} from "../money-book/messages/financial-read";
import type { CompanyRole } from "../money-book/model/snapshots";
import type { CompanySessionLease } from "../session/company-session";
import type { RetainedScope } from "./retained-journal";
import { createSessionBoundary, type SessionSource, type WorkLease } from "./session-boundary";

export interface FinancialReader {
  /** Answers with a page, which the caller checks. Refuses with `FinancialError`. */
  read(request: FinancialReadRequest, userId: string, role: CompanyRole, token: string): Promise<unknown>;
}

/** One view of the company's money, and the days whose activity is shown. */
export type FinancialSelection = Pick<FinancialReadRequest, "view" | "subjectId" | "from" | "to">;

export interface FinancialReadSnapshot {
  readonly phase: "idle" | "loading" | "ready" | "offline" | "locked" | "changed" | "error";
  /** There in phase "ready" alone: no figure outlasts the session that it was read under. */
  readonly data: FinancialReadPage | null;
  /** The sentence that the screen shows. */
  readonly message: string;
}

/**
 * Reads one view of the company's money, page by page. All pages show the book as the first one found it.
 * Readings answer whether a page is shown now; the snapshot says why not.
 */
export interface FinancialReadController {
  getSnapshot(): FinancialReadSnapshot;
  subscribe(listener: () => void): () => void;
  /** Shows another view, even while one is being read. */
  select(selection: FinancialSelection): Promise<boolean>;
  /** Reads the selection anew, from its first page. */
  refresh(): Promise<boolean>;
  /** Shows this page of the view, counted from 0. */
  page(page: number): Promise<boolean>;
  suspend(): void;
  resume(): void;
  dispose(): void;
}

const without = (phase: FinancialReadSnapshot["phase"], message: string): FinancialReadSnapshot =>
  Object.freeze({ phase, data: null, message });

const IDLE = without("idle", "Refresh to read current financial records.");
const LOADING = without("loading", "Reading current financial records…");
const OFFLINE = without("offline", "You are offline. Reconnect, then refresh. No cached balance is shown.");
const LOCKED = without(
  "locked",
  "Financial view locked. Confirm your current account and verification, then refresh.",
);
const CHANGED = without(
  "changed",
  "Records changed while you were reading. Refresh to start again from the newest page.",
);
const UNREADABLE = without("error", "Financial records could not be safely read. Refresh to try again.");
const NO_SELECTION = without("error", "Check the selected account and calendar dates.");

export function createFinancialReadController(
  scope: RetainedScope,
  reader: FinancialReader,
  session: SessionSource,
  clock: TimerPorts = systemTimers,
): FinancialReadController {
  const { companyId, userId } = scope;
  financialId(companyId);
  financialId(userId);
  const boundary = createSessionBoundary(requireReader, scope, session, clock);
  const state = createObservable(IDLE);
  /** The request for the first page of the selected view. */
  let first: FinancialReadRequest | null = null;
  let lease: WorkLease | null = null;

  const closed = () => (boundary.isOffline() ? OFFLINE : LOCKED);

  boundary.subscribe(() => {
    lease = null;
    state.set(closed());
  });

  async function read(request: FinancialReadRequest): Promise<boolean> {
    let own: WorkLease | null = null;
    lease = null;
    try {
      own = lease = boundary.start();
      const { role, token } = own.session;
      requireFinancial(role !== "driver" || isDriversOwn(request, userId), "forbidden");
      state.set(LOADING);
      boundary.current(own);
      const reply = await reader.read(request, userId, role, token);
      boundary.current(own);
      const data = parseFinancialReadPage(reply, request, userId, role);
      state.set({
        phase: "ready",
        data,
        message: "Current totals include all records. Date filters change activity only.",
      });
      return true;
    } catch (failure) {
      // Otherwise newer work or a lock has taken over, and what is shown now belongs to that.
      if (lease === own) state.set(boundary.session() ? unread(failure) : closed());
      return false;
    }
  }

  function unread(failure: unknown): FinancialReadSnapshot {
    const reason = failure instanceof FinancialError ? failure.reason : null;
    if (reason === "forbidden" || reason === "signed_out" || reason === "mfa_required") return closed();
    return reason === "conflict" ? CHANGED : UNREADABLE;
  }

  /** A session can end without a word: a phone's timers stand still while it sleeps. */
  const getSnapshot = () => (lease && !boundary.session() ? LOCKED : state.get());

  return {
    getSnapshot,
    subscribe: state.subscribe,

    async select({ view, subjectId, from, to }) {
      if (boundary.isDisposed()) return false;
      try {
        const asked = { protocol: 1, companyId, view, subjectId, from, to, page: 0, snapshot: null };
        first = parseFinancialRead(asked);
      } catch {
        first = null;
        lease = null;
        boundary.end();
        state.set(NO_SELECTION);
        return false;
      }
      return read(first);
    },

    async refresh() {
      return first && getSnapshot().phase !== "loading" ? read(first) : false;
    },

    async page(page) {
      const { data } = getSnapshot();
      if (!first || !data || !isWhole(page, 0) || page >= data.pages || page === data.page) return false;
      return read(parseFinancialRead({ ...first, page, snapshot: data.snapshot }));
    },

    suspend: boundary.suspend,
    resume() {
      if (boundary.isDisposed()) return;
      boundary.resume();
      state.set(IDLE);
    },
    dispose() {
      first = null;
      boundary.dispose();
    },
  };
}

/** Everybody may read money that is theirs to see, drivers also without an authenticator. */
function requireReader(lease: CompanySessionLease, scope: RetainedScope, now: number): void {
  const isVerified = lease.aal === "aal2" || lease.role === "driver";
  requireFinancial(isMemberLease(lease, scope, now) && isVerified && lease.online, "forbidden");
}

function isDriversOwn({ view, subjectId }: FinancialReadRequest, userId: string): boolean {
  return view !== "customer" && view !== "trip" && (subjectId === null || subjectId === userId);
}
