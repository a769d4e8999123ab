import { manilaDate } from "../../basics/dates";
import { createObservable } from "../../basics/observable";
import { deepFreeze } from "../../basics/records";
import { financialJson } from "../../money-book/canonical-json";
import { requireFinancial } from "../../money-book/financial-error";
import type { ActionContext } from "../../money-book/messages/action-context";
import type { CostSourceDetail } from "../../money-book/messages/cost-source";
import { parseOperationRequest, type OperationReceipt } from "../../money-book/messages/operation-request";
import { parseActionIntent, type ActionIntent } from "../../money-book/messages/source-actions";
import { createOperationController } from "../money-controllers";
import { emptyOperationJournal, prepareOperationRequest } from "../operation-journal";
import { createOperationRecoveryView, recoverySession, type RetainedRecoveryView } from "../recovery-view";
import type { RetainedScope } from "../retained-journal";
import { createOfficeSessionBoundary, type WorkLease } from "../session-boundary";
import { createSourceReads, PendingOperation, type SourcePorts } from "../source-reads";
import { changeActionDraft, emptyActionDraft, type ActionDraft, type ActionPatch } from "./action-draft";
import { SourceActionError, type ActionBundle, type PreviewLine } from "./action-form";
import { createActionReads, type LoadedAction } from "./action-reads";
import { buildSourceAction } from "./build-source-action";

export interface SourceActionPorts extends SourcePorts {
  newRequestId(): string;
  /** How many trips the server offers for a split at the most. */
  mostTrips?: number;
}

/** What the user confirms: the very text that is sent, and what it does to the money. Compared as an object. */
export interface ActionConfirmation {
  readonly bytes: string;
  readonly preview: readonly PreviewLine[];
}

export interface SourceActionSnapshot {
  readonly phase:
    | "idle"
    | "loading"
    | "editing"
    | "reviewing"
    | "confirmation"
    | "saving"
    | "completed"
    | "pending"
    | "recovery"
    | "error"
    | "locked";
  /** The sentence that the screen shows. */
  readonly message: string;
  readonly bundle: ActionBundle | null;
  readonly draft: ActionDraft | null;
  readonly confirmation: ActionConfirmation | null;
  /** Of the action, once it is completed. */
  readonly receipt: OperationReceipt | null;
  /** The photos that the user opened, in order. */
  readonly viewedIds: readonly string[];
}

/**
 * One action on one record, from its entries to the server's receipt. What the user confirms is sent only if
 * nothing has changed since they saw it, and only once: any other outcome than its receipt is settled in
 * `recovery`. Operations answer whether they were done; the snapshot says why not.
 */
export interface SourceActionWorkflow {
  readonly intent: ActionIntent;
  /** Settles the kept request, in phase "recovery" alone. */
  readonly recovery: RetainedRecoveryView<OperationReceipt>;
  /** Reads the record, and starts from an empty form. */
  open(): Promise<boolean>;
  /** Builds the request that the entries come to, for the user to confirm. */
  review(): Promise<boolean>;
  /** Sends what is on the screen: the snapshot's own confirmation. */
  confirm(confirmation: ActionConfirmation): Promise<boolean>;
  getSnapshot(): SourceActionSnapshot;
  subscribe(listener: () => void): () => void;
  change(patch: ActionPatch): boolean;
  /** Notes that a photo of this context was opened, or could not be proven after all. */
  viewed(photoId: string, context: ActionContext, isSeen?: boolean): boolean;
  backToEdit(): void;
  openRecovery(): boolean;
  leaveRecovery(): void;
  suspend(): void;
  resume(): void;
  dispose(): void;
}

const EMPTY = { bundle: null, draft: null, confirmation: null, receipt: null, viewedIds: [] };
const LOCKED: SourceActionSnapshot = deepFreeze({
  ...EMPTY,
  phase: "locked",
  message: "Action locked. Confirm your current account, connection and verification, then read again.",
});

export function createSourceAction(
  scope: RetainedScope,
  given: ActionIntent,
  ports: SourceActionPorts,
): SourceActionWorkflow {
  const member = emptyOperationJournal(scope).scope;
  const intent = parseActionIntent(given);
  const { journal, sender, session, clock, newRequestId, mostTrips } = ports;
  const now = clock?.now ?? Date.now;
  const boundary = createOfficeSessionBoundary(member, session, clock);
  const reads = createActionReads(intent, createSourceReads(member.companyId, ports, boundary), mostTrips);
  const controller = createOperationController(member, journal, sender, boundary.session, now);
  const state = createObservable<SourceActionSnapshot>({
    ...EMPTY,
    phase: "idle",
    message: "Read the current source before entering an action.",
  });
  const recovery = createOperationRecoveryView(
    member,
    journal,
    sender,
    recoverySession(boundary, () => state.get().phase === "recovery"),
    clock,
  );
  recovery.suspend();
  let lease: WorkLease | null = null;
  /** The operation under way. After a lock it may still run, and is nobody's any more. */
  let running: object | null = null;
  /** What the shown confirmation was made of. */
  let basis: ConfirmedBasis | null = null;

  function replace(
    phase: SourceActionSnapshot["phase"],
    message: string,
    fields: Partial<SourceActionSnapshot> = {},
  ) {
    state.set({ ...EMPTY, phase, message, ...fields });
  }

  function update(changes: Partial<SourceActionSnapshot>) {
    state.set({ ...state.get(), ...changes });
  }

  boundary.subscribe(() => {
    running = null;
    lease = null;
    controller.suspend();
    recovery.suspend();
    state.set(LOCKED);
  });

  /** Runs the work, which asks after every wait whether it is still wanted, and under which lease. */
  async function operate(work: (current: () => WorkLease) => Promise<boolean>): Promise<boolean> {
    const own = (running = {});
    try {
      return await work(() => {
        requireFinancial(running === own && lease, "forbidden");
        return boundary.current(lease);
      });
    } catch (failure) {
      if (running === own) showFailure(failure);
      return false;
    } finally {
      if (running === own) running = null;
    }
  }

  function showFailure(failure: unknown) {
    if (failure instanceof PendingOperation) {
      replace("pending", "An original request needs recovery. Do not make another copy.");
    } else if (!boundary.session()) {
      replace("locked", "Action locked. Confirm current access and connection, then read again.");
    } else {
      const isForUser = failure instanceof SourceActionError;
      replace(
        "error",
        isForUser
          ? failure.message
          : "Current source or supporting details are unavailable. Read again before continuing.",
      );
    }
  }

  /** Back to the form, with the sentence that says why. */
  function editAgain(message: string, changes: Partial<SourceActionSnapshot> = {}): false {
    update({ phase: "editing", confirmation: null, message, ...changes });
    return false;
  }

  /** Once for the user to see, and once more before it is sent: both must be the same. */
  function build(
    { loaded, related, draft }: ConfirmedBasis,
    requestId: string,
    viewedIds: readonly string[],
  ) {
    const facts = { ...loaded.bundle, related, viewedIds, today: manilaDate(now()) };
    const { request, preview } = buildSourceAction(intent, draft, requestId, facts);
    return deepFreeze({ bytes: prepareOperationRequest(request), preview });
  }

  async function isUnchanged(
    { loaded, related, draft }: ConfirmedBasis,
    fresh: LoadedAction,
    own: WorkLease,
  ) {
    if (financialJson(fresh) !== financialJson(loaded)) return false;
    return financialJson(await reads.related(draft, fresh, own)) === financialJson(related);
  }

  /** A session can end without a word: a phone's timers stand still while it sleeps. */
  const getSnapshot = () => (lease && !boundary.session() ? LOCKED : state.get());

  return {
    intent,
    recovery,

    async open() {
      if (running || boundary.isDisposed()) return false;
      return operate(async (current) => {
        replace("loading", "Reading the current source and retained work.");
        controller.suspend();
        recovery.suspend();
        lease = boundary.start();
        const { bundle } = await reads.load(current());
        current();
        const draft = emptyActionDraft(intent.action);
        replace("editing", "Enter the action details, then review.", { bundle, draft });
        return true;
      });
    },

    async review() {
      const { phase, draft, bundle, viewedIds } = getSnapshot();
      if (running || phase !== "editing" || !draft || !bundle) return false;
      return operate(async (current) => {
        update({ phase: "reviewing", message: "Checking the current sources before confirmation." });
        const loaded = await reads.load(current());
        const seen = {
          bundle: loaded.bundle,
          viewedIds: isSameEvidence(bundle, loaded.bundle) ? viewedIds : [],
        };
        try {
          const related = await reads.related(draft, loaded, current());
          current();
          const built = { loaded, related, draft };
          const confirmation = build(built, newRequestId(), seen.viewedIds);
          basis = built;
          update({
            ...seen,
            phase: "confirmation",
            confirmation,
            message: "Review this exact action before saving.",
          });
          current();
          return true;
        } catch (failure) {
          if (!(failure instanceof SourceActionError)) throw failure;
          current();
          return editAgain(failure.message, seen);
        }
      });
    },

    async confirm(confirmation) {
      const { phase, confirmation: shown, viewedIds } = getSnapshot();
      if (running || phase !== "confirmation" || confirmation !== shown || !basis) return false;
      const confirmed = basis;
      const { bytes } = confirmation;
      return operate(async (current) => {
        update({ phase: "reviewing", message: "Checking that the confirmed sources are still current." });
        const loaded = await reads.load(current());
        const isSame = await isUnchanged(confirmed, loaded, current());
        current();
        if (!isSame) {
          const changes = { bundle: loaded.bundle, viewedIds: [] };
          return editAgain("Records changed. Review your entries again before saving.", changes);
        }

        requireFinancial(await controller.read(), "unavailable");
        await reads.requireJournalAt(loaded.journalRevision, current());
        const request = parseOperationRequest(JSON.parse(bytes));
        try {
          const rebuilt = build(confirmed, request.command.requestId, viewedIds);
          requireFinancial(rebuilt.bytes === bytes, "conflict");
        } catch (failure) {
          // What was right when it was confirmed can be wrong by now: a cash count is of its own day alone.
          if (failure instanceof SourceActionError) return editAgain(failure.message);
          throw failure;
        }

        replace("saving", "Retaining and sending this original action once.");
        current();
        const isSent = await controller.submit(request);
        current();
        const completed = controller.getSnapshot().journal?.completed;
        if (!isSent || completed?.bytes !== bytes) {
          replace(
            "pending",
            "Save outcome needs checking. Open the original request recovery; do not create another copy.",
          );
          return false;
        }
        const { receipt } = completed;
        const message = "Original action confirmed. Return to source records for current totals.";
        replace("completed", message, { receipt });
        return true;
      });
    },

    getSnapshot,
    subscribe: state.subscribe,

    change(patch) {
      const { phase, draft } = getSnapshot();
      if (running || !draft || (phase !== "editing" && phase !== "confirmation")) return false;
      try {
        const changed = changeActionDraft(draft, patch);
        editAgain("Review the updated details before saving.", { draft: changed });
        return true;
      } catch {
        return false;
      }
    },

    viewed(photoId, context, isSeen = true) {
      const { phase, bundle, viewedIds } = getSnapshot();
      const isCurrent = phase === "editing" && context === bundle?.context;
      if (!isCurrent || !context.attachments.some(({ id }) => id === photoId)) return false;
      const others = viewedIds.filter((id) => id !== photoId);
      if (!isSeen) update({ viewedIds: others });
      else if (!viewedIds.includes(photoId)) update({ viewedIds: [...viewedIds, photoId] });
      return true;
    },

    backToEdit() {
      if (!running && getSnapshot().phase === "confirmation") editAgain("Review again after any changes.");
    },

    openRecovery() {
      const { phase } = getSnapshot();
      if (running || !lease || (phase !== "pending" && phase !== "completed")) return false;
      replace("recovery", "Check the original request.");
      recovery.resume();
      return true;
    },

    leaveRecovery() {
      if (state.get().phase !== "recovery") return;
      replace("idle", "Read the source again before entering another action.");
      recovery.suspend();
    },

    suspend: boundary.suspend,
    resume() {
      if (boundary.isDisposed()) return;
      boundary.resume();
      replace("idle", "Read the current source to continue.");
    },
    dispose() {
      boundary.dispose();
      recovery.dispose();
    },
  };
}

interface ConfirmedBasis {
  readonly loaded: LoadedAction;
  readonly related: readonly CostSourceDetail[];
  readonly draft: ActionDraft;
}

/** What the user saw of the photos holds only for the same photos of the same claim. */
function isSameEvidence(seen: ActionBundle, now: ActionBundle): boolean {
  const evidenceOf = ({ detail, context }: ActionBundle) =>
    financialJson([detail.view === "expense" ? detail.expense.version : null, context.attachments]);
  return evidenceOf(seen) === evidenceOf(now);
}
