import { startExpiryTimer, systemTimers, type TimerPorts } from "../basics/expiry-timer";
import { createGeneration } from "../basics/generation";
import type { FinancialReceipt } from "../money-book/messages/financial-request";
import type { OperationReceipt } from "../money-book/messages/operation-request";
import type { CompanySessionLease } from "../session/company-session";
import { createFinancialController, createOperationController } from "./money-controllers";
import { wasRefused, type RetainedController } from "./retained-controller";
import type { RetainedJournalStore, RetainedScope, RetainedSender } from "./retained-journal";
import type { SessionBoundary, SessionSource } from "./session-boundary";

/**
 * Settles a kept request, but can't send a new one. It locks when the session changes or ends, and when it is
 * suspended or resumed. After that the user reads the journal again.
 */
export interface RetainedRecoveryView<Receipt = unknown> extends Omit<
  RetainedController<never, Receipt>,
  "submit"
> {
  /**
   * Reads the journal. If the server refused the request, its result is asked for at once: a member whose
   * colleague was faster has nothing else to do first.
   */
  look(): Promise<boolean>;
  resume(): void;
  dispose(): void;
}

/** The controller is given a session only while the view is active. */
export function createRetainedRecoveryView<Receipt>(
  source: SessionSource,
  createController: (session: () => CompanySessionLease | null) => RetainedController<never, Receipt>,
  clock: TimerPorts = systemTimers,
): RetainedRecoveryView<Receipt> {
  let isActive = true;
  let isDisposed = false;
  let stopTimer = () => {};
  const locks = createGeneration();
  let isUnlocked = locks.next();
  const session = () => (isActive ? source.getSnapshot() : null);
  const controller = createController(session);

  function lock() {
    isUnlocked = locks.next();
    stopTimer();
    controller.suspend();
  }

  const unsubscribe = source.subscribe(lock);

  async function read(): Promise<boolean> {
    const isSame = isUnlocked;
    const isRead = await controller.read();
    const lease = session();
    if (!isRead || !isSame() || !lease) return false;
    stopTimer();
    stopTimer = startExpiryTimer(lease.expiresAt, lock, clock);
    return true;
  }

  return {
    getSnapshot: controller.getSnapshot,
    subscribe: controller.subscribe,
    read,
    async look() {
      if (!(await read())) return false;
      const pending = controller.getSnapshot().journal?.pending;
      return pending && wasRefused(pending) ? controller.reconcile() : true;
    },
    reconcile: controller.reconcile,
    retryOriginal: controller.retryOriginal,
    discard: controller.discard,
    suspend() {
      isActive = false;
      lock();
    },
    resume() {
      if (isDisposed) return;
      isActive = true;
      lock();
    },
    dispose() {
      if (isDisposed) return;
      isDisposed = true;
      isActive = false;
      unsubscribe();
      lock();
    },
  };
}

/** The session of a piece of work, but only while the user settles a request within it. */
export function recoverySession(boundary: SessionBoundary, isRecovering: () => boolean): SessionSource {
  return {
    getSnapshot: () => (isRecovering() ? boundary.session() : null),
    subscribe: boundary.subscribe,
  };
}

/** Settles the requests that workspaces and screens call "finance". */
export function createOperationRecoveryView(
  scope: RetainedScope,
  store: RetainedJournalStore<OperationReceipt>,
  sender: RetainedSender,
  source: SessionSource,
  clock: TimerPorts = systemTimers,
): RetainedRecoveryView<OperationReceipt> {
  return createRetainedRecoveryView(
    source,
    (session) => createOperationController(scope, store, sender, session, clock.now),
    clock,
  );
}

/** Settles the requests that workspaces and screens call "billing". */
export function createFinancialRecoveryView(
  scope: RetainedScope,
  store: RetainedJournalStore<FinancialReceipt>,
  sender: RetainedSender,
  source: SessionSource,
  clock: TimerPorts = systemTimers,
): RetainedRecoveryView<FinancialReceipt> {
  return createRetainedRecoveryView(
    source,
    (session) => createFinancialController(scope, store, sender, session, clock.now),
    clock,
  );
}
