import { startInterval, type TimerPorts } from "../basics/expiry-timer";
import { isDriverOnline } from "../field-protocol/driver-lease";
import type { CompanySessionBridge } from "../session/company-session";
import type { FieldController } from "./controller/field-controller";

/**
 * Sends the driver's saved reports by itself: when the driver comes within reach of the server, and when a
 * report was saved there. It doesn't repeat what failed: `keepTrying` does.
 */
export interface FieldSyncCoordinator {
  /** Answers whether the queue was gone through. While a report is being entered, sending waits for its end. */
  syncNow(): Promise<boolean>;
  dispose(): void;
}

/** Tells of each connection that the phone gets. Returns what ends that. */
export type OnConnection = (listener: () => void) => () => void;

const TRY_AGAIN_MS = 60_000;

/**
 * Tries to send waiting reports every minute, and with each new connection. Nothing tells a phone that a dead
 * spot has ended, unless it had no connection at all. Nothing is sent unless the app is in front and its driver
 * signed in. Returns what ends that.
 */
export function keepTrying(
  field: Pick<FieldController, "send" | "hasDue" | "hurry">,
  clock: TimerPorts,
  onConnection: OnConnection,
): () => void {
  function tryAgain() {
    // The coordinator isn't used here. It waits while the next report is half entered, which can take hours,
    // and it reads the results of the driver's money after each try, even in vain. If this try fails, the next
    // one follows.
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
  /**
   * True in the first half of a run, while reports are sent. The results that are read in the second half may
   * miss a report that arrives then.
   */
  let isSending = false;
  let isScheduled = false;
  /** Reports should be sent as soon as the controller is free for it. */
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
    // Compared by hash and not by number: when one is saved, another may arrive at the same moment.
    const isOneNew = Array.from(saved).some((sha256) => !last.saved.has(sha256));
    if (key !== lastKey) isOwed = key !== null;
    // A report was saved, or a run settled some and didn't reach them all. Without signal, a run settles none.
    else if (key !== null && (isOneNew || (saved.size > 0 && waiting < last.waiting))) isOwed = true;
    // A report with photos arrived outside of a run: the results of its money are read now.
    else if (key !== null && !isSending && waiting < last.waiting) isOwed = true;
    lastKey = key;
    last = { saved, waiting };
    if (isOwed) schedule();
  }

  /** Waits until the change has reached all listeners. */
  function schedule() {
    if (isDisposed || isScheduled || isRunning) return;
    isScheduled = true;
    queueMicrotask(() => void drain());
  }

  async function drain(isAsked = false): Promise<boolean> {
    isScheduled = false;
    const before = driver();
    const { busy, draft, checkpointRecovery, photoRecovery } = field.getSnapshot();
    if (isDisposed || isRunning || !isOwed || !before) return false;
    if (busy || draft || checkpointRecovery || photoRecovery) return false;

    isOwed = false;
    isRunning = true;
    try {
      isSending = true;
      await field.send(isAsked).finally(() => {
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
      return drain(true);
    },
    dispose() {
      isDisposed = true;
      isOwed = false;
      for (const unsubscribe of unsubscribes) unsubscribe();
    },
  };
}
