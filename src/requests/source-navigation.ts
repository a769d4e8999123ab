/*
 * Keeps a member's chosen record and publishes frozen snapshots of what may be seen and done with
 * it. `select`, `refresh` and `open` all lead to `read`, which takes a lease from the session
 * boundary and reads the journal's revision, the record, and the revision again. Only an unchanged
 * revision with nothing pending leads to "ready". A pending request leads to "pending", from where
 * `openRecovery` hands over to the recovery view, and `leaveRecovery` returns to "idle" for a new
 * refresh. Notices from the boundary end all of this and lock the view.
 */
import { createObservable } from "../basics/observable";
import { deepFreeze, rememberFrozen } from "../basics/records";
import { FinancialError } from "../money-book/financial-error";
import type { OperationReceipt } from "../money-book/messages/operation-request";
import {
  sourceActions,
  sourceRequest,
  type ActionIntent,
  type SourceAction,
  type SourceDetail,
  type SourceSelection,
} from "../money-book/messages/source-actions";
import { emptyOperationJournal } from "./operation-journal";
import { createOperationRecoveryView, recoverySession, type RetainedRecoveryView } from "./recovery-view";
import type { RetainedScope } from "./retained-journal";
import { createOfficeSessionBoundary, type WorkLease } from "./session-boundary";
import { createSourceReads, PendingOperation, type SourcePorts } from "./source-reads";

export interface SourceSnapshot {
  readonly phase:
    | "idle"
    | "loading"
    | "ready"
    | "pending"
    | "changed"
    | "error"
    | "recovery"
    | "offline"
    | "locked";
  /**
   * Stays in phases such as "locked" and "offline", which drop the detail, so that a later refresh
   * knows what to read.
   */
  readonly selection: SourceSelection | null;
  /** Null unless the phase is "ready". */
  readonly detail: SourceDetail | null;
  /** What can be done with the record now. */
  readonly actions: readonly SourceAction[];
  /** The sentence that the screen shows. */
  readonly message: string;
}

/**
 * Shows one record of the company's money, and opens what can be done with it. While a request of the member
 * isn't settled, it leads there instead. Operations answer whether they were done.
 */
export interface SourceNavigation {
  /** Settles the kept request, in phase "recovery" alone. */
  readonly recovery: RetainedRecoveryView<OperationReceipt>;
  /**
   * Can answer with a locked form while the stored state still says otherwise, because it checks
   * the session at each call.
   */
  getSnapshot(): SourceSnapshot;
  subscribe(listener: () => void): () => void;
  /**
   * False stands for a refused selection as well as for a reading that failed or was overtaken;
   * the snapshot tells which.
   */
  select(selection: SourceSelection): Promise<boolean>;
  refresh(): Promise<boolean>;
  /** Reads the record again, and calls back if it still allows the action. Nothing is saved by that. */
  open(action: SourceAction, onOpen: (intent: ActionIntent) => void): Promise<boolean>;
  openRecovery(): boolean;
  leaveRecovery(): void;
  suspend(): void;
  resume(): void;
  dispose(): void;
}

const UNAVAILABLE = "Source unavailable. Refresh under current access before continuing.";
const READ_AGAIN = "Refresh to read the source again.";

export function createSourceNavigation(scope: RetainedScope, ports: SourcePorts): SourceNavigation {
  const member = emptyOperationJournal(scope).scope;
  const { session, clock } = ports;
  // The readings and the recovery share this boundary, so the end of a session reaches both.
  const boundary = createOfficeSessionBoundary(member, session, clock);
  const reads = createSourceReads(member.companyId, ports, boundary);
  const state = createObservable<SourceSnapshot>({
    phase: "idle",
    selection: null,
    detail: null,
    actions: [],
    message: "Select a source record.",
  });
  const recovery = createOperationRecoveryView(
    member,
    ports.journal,
    ports.sender,
    recoverySession(boundary, () => state.get().phase === "recovery"),
    clock,
  );
  // Starts out suspended. `openRecovery` alone resumes it, and each `reset` suspends it again.
  recovery.suspend();
  let selection: SourceSelection | null = null;
  // The lease of the latest reading. It is kept after success too, so that `getSnapshot` can tell
  // whether the session behind the shown record still lasts.
  let lease: WorkLease | null = null;

  // Derives the actions from the detail, so they can't disagree. Without a detail, the record and
  // its actions disappear together.
  function show(phase: SourceSnapshot["phase"], message: string, detail: SourceDetail | null = null) {
    const actions = detail ? sourceActions(detail) : [];
    state.set(deepFreeze({ phase, selection, detail, actions, message }));
  }

  /** Ends a reading under way and the recovery. What is shown stays. */
  function reset() {
    // A reading under way compares this with its own lease when it fails. Once they differ, it
    // leaves the screen alone.
    lease = null;
    boundary.end();
    recovery.suspend();
  }

  function close() {
    reset();
    if (boundary.isOffline()) show("offline", "You are offline. Reconnect, then refresh the source.");
    else show("locked", LOCKED);
  }
  boundary.subscribe(close);

  async function read(action?: SourceAction, onOpen?: (intent: ActionIntent) => void): Promise<boolean> {
    // Fixed for the whole reading, since another `select` can replace `selection` during the
    // waits.
    const chosen = selection;
    if (!chosen) return false;
    reset();
    // If `start` throws, this and `lease` are both null. They count as equal in the catch, so the
    // failure is shown.
    let own: WorkLease | null = null;
    try {
      own = lease = boundary.start();
      show("loading", "Reading the current source and checking retained work.");
      // Read before and after the record. A member without a journal gives 0; if a request is kept
      // and settled meanwhile, the second reading gives another number, and the detail may be
      // older than that request.
      const revision = await reads.journalRevision(own);
      const detail = await reads.source(chosen, own);
      if ((await reads.journalRevision(own)) !== revision) {
        show("changed", "Retained work changed while reading. Refresh the source.");
        return false;
      }
      const isAllowed = !action || sourceActions(detail).includes(action);
      const message = isAllowed
        ? "Current source checked. Each action checks it again."
        : "The source changed. Review its current details before continuing.";
      show("ready", message, detail);
      // Showing can run listeners that end this lease. Checked again here, so that no action opens
      // after that.
      boundary.current(own);
      // An error thrown by `onOpen` lands in the catch below and is shown like a failed reading.
      if (action && isAllowed) onOpen?.(deepFreeze({ ...chosen, action }));
      return isAllowed;
    } catch (failure) {
      // Otherwise newer work or a lock has taken over, and what is shown now belongs to that.
      if (lease === own) showFailure(failure);
      return false;
    }
  }

  function showFailure(failure: unknown) {
    // Comes first because without a session the cause of the failure no longer matters: `close`
    // picks "offline" or "locked".
    if (!boundary.session()) close();
    else if (failure instanceof PendingOperation) {
      show(
        "pending",
        "An original request needs checking. Open request recovery before starting another action.",
      );
    } else {
      const isChanged = failure instanceof FinancialError && failure.reason === "conflict";
      show(isChanged ? "changed" : "error", UNAVAILABLE);
    }
  }

  /** A session can end without a word: a phone's timers stand still while it sleeps. */
  const getSnapshot = () => (lease && !boundary.session() ? lockedForm(state.get()) : state.get());

  return {
    recovery,
    getSnapshot,
    subscribe: state.subscribe,

    async select(chosen) {
      if (boundary.isDisposed()) return false;
      try {
        const { view, sourceId } = sourceRequest(member.companyId, chosen);
        // Copies just these two fields, so later changes to the caller's object have no effect
        // here.
        selection = { view, sourceId };
      } catch {
        selection = null;
        // Ends a reading of the former record, whose answer would otherwise replace the error.
        reset();
        show("error", "Choose a valid source record.");
        return false;
      }
      return read();
    },

    async refresh() {
      // Asks `getSnapshot` and not the state: a reading whose session has ended then counts as
      // locked and doesn't block the refresh. During a recovery, a refresh would suspend it.
      const { phase } = getSnapshot();
      return phase !== "loading" && phase !== "recovery" && read();
    },

    async open(action, onOpen) {
      // Outside "ready" the actions are empty, so this refuses without reading.
      return getSnapshot().actions.includes(action) && read(action, onOpen);
    },

    openRecovery() {
      if (getSnapshot().phase !== "pending") return false;
      // Resuming isn't enough by itself: the recovery's session also depends on the phase that the
      // next line sets.
      recovery.resume();
      show("recovery", "Check the original request.");
      return true;
    },

    leaveRecovery() {
      if (boundary.isDisposed()) return;
      // Nothing is read here. The settled request may have changed the record, so the member has
      // to refresh.
      reset();
      show("idle", READ_AGAIN);
    },

    suspend: boundary.suspend,
    resume() {
      if (boundary.isDisposed()) return;
      // A reading that is still under way loses its lease by this, so its answer can't replace
      // "idle".
      boundary.resume();
      show("idle", READ_AGAIN);
    },
    dispose() {
      // Cleared before the boundary is disposed of, so that a `close` set off by that no longer
      // shows the selection.
      selection = null;
      boundary.dispose();
      recovery.dispose();
    },
  };
}

const LOCKED = "Source view locked. Confirm your current account and verification, then refresh.";
/**
 * Remembers the locked form of each snapshot, so that repeated calls of `getSnapshot` return one
 * object and not a new one each time.
 */
const lockedForm = rememberFrozen(({ selection }: SourceSnapshot): SourceSnapshot =>
  deepFreeze({ phase: "locked", selection, detail: null, actions: [], message: LOCKED }),
);
