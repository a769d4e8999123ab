import { startInterval, type TimerPorts } from "../basics/expiry-timer";
import { isDriverOnline } from "../field-protocol/driver-lease";
import type { CompanySessionBridge } from "../session/company-session";
import type { FieldController } from "./controller/field-controller";

/**
 * Sends the driver's saved reports by itself: when the driver comes within reach of the server, and when
 * a report was saved there. It does not try again what failed: `keepTrying` asks it to.
 */
export interface FieldSyncCoordinator {
  /** Answers whether the queue was gone through. While a report is being entered, that waits for its end. */
  syncNow(): Promise<boolean>;
  dispose(): void;
}

/** Tells of each connection that the phone gets. Returns what ends that. */
export type OnConnection = (listener: () => void) => () => void;

const TRY_AGAIN_MS = 60_000;

/**
 * Nobody tells of the end of a dead spot, unless the phone had no connection at all: while a report waits, sending
 * is tried again with each connection, and every minute. Nothing is sent unless the app is in front and its driver
 * signed in. Returns what ends that.
 */
export function keepTrying(
  field: Pick<FieldController, "send" | "hasDue" | "hurry">,
  clock: TimerPorts,
  onConnection: OnConnection,
): () => void {
  function tryAgain() {
    // Not through the coordinator: it waits while the next report lies half entered, which can take hours, and
    // reads what came of the money after each vain try. Without signal, or a sign-in, there is another one.
    if (field.hasDue()) field.send().catch(() => {});
  }
  function tryAnew() {
    field.hurry();
    tryAgain();
  }
  const ends = [startInterval(tryAgain, TRY_AGAIN_MS, clock), onConnection(tryAnew)];
  return () => {
    for (const end of ends) end();
  };
}

export function createFieldSyncCoordinator(
  field: Pick<FieldController, "getSnapshot" | "subscribe" | "send">,
  session: Pick<CompanySessionBridge, "getSnapshot" | "subscribe">,
  /** Reads how the office judged the driver's money, once their reports have arrived. */
  refresh: () => Promise<unknown>,
  now: () => number = Date.now,
): FieldSyncCoordinator {
  let isDisposed = false;
  let isRunning = false;
  /** The first half of that: what arrives after it was not counted in. */
  let isSending = false;
  let isScheduled = false;
  /** A drain is wanted, and waits until the controller is free for it. */
  let isOwed = false;
  let lastKey: string | null = null;
  let last = { saved: new Set<string>(), waiting: 0 };

  /** The driver, when their lease and their grant both allow sending. */
  function driver() {
    const lease = session.getSnapshot();
    const { grant } = field.getSnapshot();
    const mayWork = grant !== null && grant.expiresAt > now() && isDriverOnline(lease, now(), grant);
    if (!mayWork) return null;
    const key = [lease.companyId, lease.userId, lease.leaseId, grant.leaseId].join("/");
    return { lease, grant, key };
  }

  function look() {
    const key = driver()?.key ?? null;
    const { queue } = field.getSnapshot();
    const saved = new Set(
      queue.filter(({ transfer }) => transfer === "saved").map(({ wire }) => wire.sha256),
    );
    const waiting = saved.size + queue.filter(({ transfer }) => transfer === "uncertain").length;
    // Not by their number: the one before may arrive at the same moment.
    const isOneNew = Array.from(saved).some((sha256) => !last.saved.has(sha256));
    if (key !== lastKey) isOwed = key !== null;
    // One more was saved, or a drain settled some and did not reach them all. Without signal it settles none.
    else if (key !== null && (isOneNew || (saved.size > 0 && waiting < last.waiting))) isOwed = true;
    // One with photos arrived beside all drains: what became of its money is read now.
    else if (key !== null && !isSending && waiting < last.waiting) isOwed = true;
    lastKey = key;
    last = { saved, waiting };
    if (isOwed) schedule();
  }

  /** Not at once: the change has to reach all who listen first. */
  function schedule() {
    if (isDisposed || isScheduled || isRunning) return;
    isScheduled = true;
    queueMicrotask(() => void drain());
  }

  async function drain(): Promise<boolean> {
    isScheduled = false;
    const before = driver();
    const { busy, draft, checkpointRecovery, photoRecovery } = field.getSnapshot();
    if (isDisposed || isRunning || !isOwed || !before) return false;
    if (busy || draft || checkpointRecovery || photoRecovery) return false;

    isOwed = false;
    isRunning = true;
    try {
      isSending = true;
      await field.send().finally(() => {
        isSending = false;
      });
      const after = driver();
      const isSame = after?.lease === before.lease && after.grant === before.grant;
      if (isSame && !isDisposed) await refresh();
      return true;
    } catch {
      return false;
    } finally {
      isRunning = false;
      if (isOwed) schedule();
    }
  }

  const unsubscribes = [field.subscribe(look), session.subscribe(look)];
  look();

  return {
    async syncNow() {
      if (isDisposed || isRunning || !driver()) return false;
      isOwed = true;
      return drain();
    },
    dispose() {
      isDisposed = true;
      isOwed = false;
      for (const unsubscribe of unsubscribes) unsubscribe();
    },
  };
}
