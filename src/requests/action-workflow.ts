import { createObservable } from "../basics/observable";
import { deepFreeze } from "../basics/records";
import { reasonOf } from "../field-protocol/field-error";
import type { Refusal } from "../money-book/cost-error";
import { requireFinancial } from "../money-book/financial-error";
import type { MoneyRequest } from "../money-book/messages/money-request";
import { isOfMoney, openWorkWords, OtherWorkOpen, type FindOpenWork, type OpenWork } from "./open-work";
import { recoverySession, type RetainedRecoveryView } from "./recovery-view";
import type { RetainedController } from "./retained-controller";
import type { SessionBoundary, SessionSource, WorkLease } from "./session-boundary";

type ActionPhase =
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

/** What screens show of an action. `Own` has the members that only this kind of action has. */
export type ActionSnapshot<Own> = Readonly<Own> & {
  readonly phase: ActionPhase;
  /** The sentence that the screen shows. */
  readonly message: string;
  /** Why the entries were refused, when the next step led back to the form. */
  readonly refusal?: Refusal | undefined;
  /** The kind of request that must be settled before anything new is sent, where it is known. */
  readonly pendingProtocol: OpenWork | null;
  /** That is what this very action has sent: `message` tells of it. */
  readonly isOwn?: boolean | undefined;
};

/**
 * One action of the office, from its entries to the server's receipt. What the user confirms is sent only if
 * nothing has changed since they saw it, and only once: while its outcome is open, it is settled in
 * `recovery`. Operations answer whether they were done; the snapshot says why not.
 */
export interface OfficeAction<Own extends Entries, Patch, Receipt> {
  /** Settles the kept request, in phase "recovery" alone. */
  readonly recovery: RetainedRecoveryView<Receipt>;
  getSnapshot(): ActionSnapshot<Own>;
  subscribe(listener: () => void): () => void;
  /** Reads what the action is about, and starts from an empty form. */
  open(): Promise<boolean>;
  change(patch: Patch): boolean;
  /** Builds the request that the entries come to, for the user to confirm. */
  review(): Promise<boolean>;
  /** Returns from the confirmation to the form, with all entries. */
  backToEdit(): void;
  /** Sends what is on the screen: `confirmation` must be the snapshot's own object. */
  confirm(confirmation: NonNullable<Own["confirmation"]>): Promise<boolean>;
  openRecovery(): boolean;
  /** Opens the recovery, if the server has just refused what was confirmed. */
  openRefused(): boolean;
  /** The id of the request that was sent last: the one whose outcome the user asks for. */
  sentId(): string | null;
  leaveRecovery(): void;
  suspend(): void;
  resume(): void;
  dispose(): void;
}

/** The operations that each kind of action writes for itself. */
type Steps = "open" | "change" | "review" | "confirm";

/** The members of the snapshot whose form differs for each kind of action. */
interface Entries {
  draft: unknown;
  /** Compared as an object, not by its content: the user confirms only what is on the screen. */
  confirmation: unknown;
  /** What was sent, once it is known to be saved. */
  saved: unknown;
}

/** What the screen says at the steps that all actions share. */
interface ActionMessages {
  idle: string;
  loading: string;
  changed: string;
  backToEdit: string;
  recovery: string;
  leftRecovery: string;
  resumed: string;
  locked: string;
  /** Another request of this member must be settled first. */
  pending: string;
  /** Something failed, and the session had ended by then. */
  sessionEnded: string;
}

interface WorkflowParts<Own, Request, Receipt> {
  boundary: SessionBoundary;
  /** Works under the boundary's session. */
  controller: RetainedController<Request, Receipt>;
  createRecovery(session: SessionSource): RetainedRecoveryView<Receipt>;
  /** Finds an open request of any kind: the phone keeps only one at a time. */
  openWork: FindOpenWork;
  /** What is shown of an action before anything is read. */
  empty: Own;
  messages: ActionMessages;
  /** How a failure is shown. If it doesn't lead to a kept request, it is shown only while the session lasts. */
  explain(failure: unknown): { phase: "pending" | "error"; message: string; fields?: Partial<Common> };
}

type Common = Pick<ActionSnapshot<unknown>, "pendingProtocol" | "isOwn">;

/** What is said when the phone didn't keep a confirmed request, or the company didn't answer before that. */
const NOT_KEPT = {
  unanswered: "Nothing was saved: the company did not answer. Review it again when you have signal.",
  behindOther: "Nothing was saved: another save of yours is not confirmed yet. Check that one first.",
  alone: "Nothing was saved: this phone could not keep the request. Review it again.",
};

/**
 * The open request that the screen leads to: any from a form, elsewhere only those that money screens can't
 * settle.
 */
export function workElsewhere({
  phase,
  pendingProtocol,
}: Pick<ActionSnapshot<unknown>, "phase" | "pendingProtocol">): OpenWork | null {
  return phase === "editing" || (phase === "pending" && !isOfMoney(pendingProtocol)) ? pendingProtocol : null;
}

/**
 * The sentence that the screen shows. While another request comes first, it says which one that is, in place of
 * `message`. What is settled elsewhere is named together with the way there.
 */
export function toldMessage(snapshot: ActionSnapshot<unknown>): string {
  const { phase, message, pendingProtocol, isOwn = false } = snapshot;
  if (phase !== "pending" || !pendingProtocol || isOwn) return message;
  return isOfMoney(pendingProtocol)
    ? `${openWorkWords(pendingProtocol)} Check it before you enter anything new.`
    : "";
}

/** Called after every wait. Fails once the session has ended, or newer work has begun. */
type RequireCurrent = () => WorkLease;

/**
 * The steps of an action that the office enters, confirms and sends once. One operation runs at a time, all of
 * them under one session. When that session ends, the entries are hidden and a kept request stays.
 */
export function createActionWorkflow<
  Own extends Entries,
  Request extends MoneyRequest<{ requestId: string }>,
  Receipt,
>({
  boundary,
  controller,
  createRecovery,
  openWork,
  empty: emptyFields,
  messages,
  explain,
}: WorkflowParts<Own, Request, Receipt>) {
  type Snapshot = ActionSnapshot<Own>;

  const empty = { ...emptyFields, pendingProtocol: null };
  const locked: Snapshot = deepFreeze({ ...empty, phase: "locked", message: messages.locked });
  const state = createObservable<Snapshot>({ ...empty, phase: "idle", message: messages.idle });
  const recovery = createRecovery(recoverySession(boundary, () => state.get().phase === "recovery"));
  recovery.suspend();
  let lease: WorkLease | null = null;
  /** The operation under way. A lock sets it to null: the operation may still run, but no longer changes anything. */
  let running: object | null = null;
  let sentId: string | null = null;
  /** What was sent under `sentId`, with the records that it was made of. */
  let sent: Own["saved"] | null = null;

  /** Shows this phase and message, and clears all other members. */
  function replace(phase: ActionPhase, message: string, fields?: Partial<Own & Common>) {
    state.set(deepFreeze({ ...empty, phase, message, ...fields }));
  }

  /** Changes some members. A new phase clears the refusal that the form has shown, even if no entry was changed. */
  function update(changes: Partial<Snapshot>) {
    const answered = changes.phase ? { refusal: undefined } : {};
    state.set(deepFreeze({ ...state.get(), ...answered, ...changes }));
  }

  function editAgain(message: string, changes?: Partial<Snapshot>) {
    const form = { phase: "editing", confirmation: null, refusal: undefined, pendingProtocol: null, message };
    update({ ...form, ...changes } as Partial<Snapshot>);
  }

  /** Returns to the form, and shows why the entries can't be sent. */
  function refuse({ message, entry }: Refusal, changes?: Partial<Snapshot>): false {
    editAgain(message, { ...changes, refusal: { message, entry } } as Partial<Snapshot>);
    return false;
  }

  function suspendRequests() {
    controller.suspend();
    recovery.suspend();
  }

  boundary.subscribe(() => {
    running = null;
    lease = null;
    sent = null;
    suspendRequests();
    state.set(locked);
  });

  async function operate(work: (current: RequireCurrent) => Promise<boolean>): Promise<boolean> {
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
    // No request is kept before phase "saving": on a bad line, only the form has what was typed.
    const isOnlyEntered = state.get().phase === "reviewing" && reasonOf(failure) === "unavailable";
    if (isOnlyEntered && boundary.session()) {
      refuse({ message: NOT_KEPT.unanswered });
      return;
    }
    const { phase, message, fields } =
      failure instanceof OtherWorkOpen
        ? { phase: "pending" as const, message: messages.pending, fields: { pendingProtocol: failure.work } }
        : explain(failure);
    if (phase === "pending" || boundary.session()) replace(phase, message, fields as Partial<Own & Common>);
    else replace("locked", messages.sessionEnded);
  }

  /** A session can end without a word: a phone's timers stand still while it sleeps. */
  const getSnapshot = () => (lease && !boundary.session() ? locked : state.get());

  /** The snapshot, if it is in one of these phases and no operation is under way. */
  function idleIn(...phases: readonly ActionPhase[]): Snapshot | null {
    const snapshot = getSnapshot();
    return !running && lease && phases.includes(snapshot.phase) ? snapshot : null;
  }

  function openRecovery(): boolean {
    if (!idleIn("pending", "completed")) return false;
    replace("recovery", messages.recovery);
    recovery.resume();
    return true;
  }

  /** When the recovery has confirmed the save, tells the user what was saved, so that they don't enter it again. */
  async function showRecovered() {
    const shown = state.get();
    if (!sent || !(await controller.read()) || state.get() !== shown) return;
    const completed = controller.getSnapshot().journal?.completed;
    if (completed && requestIdIn(completed.bytes) === sentId) update({ saved: sent } as Partial<Snapshot>);
  }

  const controls: Omit<OfficeAction<Own, never, Receipt>, Steps> = {
    recovery,
    getSnapshot,
    subscribe: state.subscribe,
    backToEdit() {
      if (idleIn("confirmation")) editAgain(messages.backToEdit);
    },
    openRecovery,
    sentId: () => sentId,
    openRefused: () => controller.getSnapshot().isRefused === true && openRecovery(),
    leaveRecovery() {
      if (state.get().phase !== "recovery") return;
      replace("idle", messages.leftRecovery);
      recovery.suspend();
      void showRecovered();
    },
    suspend: boundary.suspend,
    resume() {
      if (boundary.isDisposed()) return;
      boundary.resume();
      replace("idle", messages.resumed);
    },
    dispose() {
      boundary.dispose();
      recovery.dispose();
    },
  };

  return {
    controls,
    idleIn,
    replace,
    update,
    refuse,
    operate,

    /** Starts anew under the current session. Earlier entries are cleared. */
    async open(work: (current: RequireCurrent) => Promise<boolean>): Promise<boolean> {
      if (running || boundary.isDisposed()) return false;
      return operate(async (current) => {
        replace("loading", messages.loading);
        suspendRequests();
        lease = boundary.start();
        // Asked before the user enters anything: beside another open request, theirs could not be sent.
        const other = await openWork();
        current();
        if (other) throw new OtherWorkOpen(other);
        return work(current);
      });
    },

    /**
     * Keeps the request on the phone and sends it once. Answers with its receipt, with "open" while its outcome
     * isn't known, or with "not_kept": then the form is back with all entries.
     */
    async send(
      request: Request,
      saved: NonNullable<Own["saved"]>,
      message: string,
      current: RequireCurrent,
    ): Promise<{ receipt: Receipt } | "open" | "not_kept"> {
      const entered = state.get();
      replace("saving", message);
      current();
      sentId = request.command.requestId;
      sent = saved;
      const isConfirmed = await controller.submit(request);
      current();
      const { journal, isNotKept = false } = controller.getSnapshot();
      if (isNotKept) {
        const pendingProtocol = await openWork().catch(() => null);
        current();
        state.set(entered);
        const notKept = { message: pendingProtocol ? NOT_KEPT.behindOther : NOT_KEPT.alone };
        refuse(notKept, { pendingProtocol } as Partial<Snapshot>);
        return "not_kept";
      }
      const completed = isConfirmed ? journal?.completed : null;
      return completed ? { receipt: completed.receipt } : "open";
    },

    /** Takes an edit, unless `change` refuses it: then everything stays as it was. */
    edit(change: (draft: NonNullable<Own["draft"]>) => Own["draft"]): boolean {
      const draft = idleIn("editing", "confirmation")?.draft;
      if (!draft) return false;
      try {
        editAgain(messages.changed, { draft: change(draft) } as Partial<Snapshot>);
        return true;
      } catch {
        return false;
      }
    },
  };
}

const requestIdIn = (bytes: string) =>
  (JSON.parse(bytes) as MoneyRequest<{ requestId: string }>).command.requestId;
