import { createObservable } from "../basics/observable";
import { deepFreeze } from "../basics/records";
import { reasonOf } from "../field-protocol/field-error";
import type { Refusal } from "../money-book/cost-error";
import { requireFinancial } from "../money-book/financial-error";
import type { MoneyRequest } from "../money-book/messages/money-request";
import { openWorkWords, OtherWorkOpen, type FindOpenWork, type OpenWork } from "./open-work";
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

/** What screens are shown of an action. What only its kind has stands in `Own`. */
export type ActionSnapshot<Own> = Readonly<Own> & {
  readonly phase: ActionPhase;
  /** The sentence that the screen shows. */
  readonly message: string;
  /** Why the entries were refused, when the next step led back to the form. */
  readonly refusal?: Refusal | undefined;
  /** What has to be settled before anything new is sent, where that is known. */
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
  /** From the confirmation to the form, with all that was entered. */
  backToEdit(): void;
  /** Sends what is on the screen: the snapshot's own confirmation. */
  confirm(confirmation: NonNullable<Own["confirmation"]>): Promise<boolean>;
  openRecovery(): boolean;
  /** The same, if the server has just refused what was confirmed. */
  openRefused(): boolean;
  /** The id of the request that was sent last: the one whose outcome the user asks for. */
  sentId(): string | null;
  leaveRecovery(): void;
  suspend(): void;
  resume(): void;
  dispose(): void;
}

/** What every kind of action goes through by itself. */
type Steps = "open" | "change" | "review" | "confirm";

/** What every kind of action has of its own. */
interface Entries {
  draft: unknown;
  /** Compared as an object: the user confirms what they see, and nothing equal to it. */
  confirmation: unknown;
  /** What was sent, once it is known to be saved. */
  saved: unknown;
}

/** What is said at each turn that all actions have in common. */
interface ActionMessages {
  idle: string;
  loading: string;
  changed: string;
  backToEdit: string;
  recovery: string;
  leftRecovery: string;
  resumed: string;
  locked: string;
  /** Another request of the member's own comes first. */
  pending: string;
  /** Something failed, and the session had ended by then. */
  sessionEnded: string;
}

interface WorkflowParts<Own, Request, Receipt> {
  boundary: SessionBoundary;
  /** Works under the boundary's session. */
  controller: RetainedController<Request, Receipt>;
  createRecovery(session: SessionSource): RetainedRecoveryView<Receipt>;
  /** Of any kind: the phone takes no second request beside it. */
  openWork: FindOpenWork;
  /** What is shown of an action before anything is read. */
  empty: Own;
  messages: ActionMessages;
  /** How a failure is shown. One that leads to no kept request is shown only while the session lasts. */
  explain(failure: unknown): { phase: "pending" | "error"; message: string; fields?: Partial<Common> };
}

type Common = Pick<ActionSnapshot<unknown>, "pendingProtocol" | "isOwn">;

/** What is said once the phone has refused to keep what was confirmed, or before, when nobody answered. */
const NOT_KEPT = {
  unanswered:
    "Nothing was saved: the company did not answer. Your entries are still here. Review them again when you have signal.",
  behindOther:
    "Nothing was saved: another save of yours is not confirmed yet. Check that one first. Your entries are still here.",
  alone:
    "Nothing was saved: this phone could not keep the request. Your entries are still here. Review them again.",
};

/** The open request to lead the user to: from a form any, else only those that money screens can't settle. */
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

const isOfMoney = (work: OpenWork | null) => work === "operation" || work === "billing";

/** Asked after every wait. Refuses once the session has ended, or the work was overtaken. */
type RequireCurrent = () => WorkLease;

/**
 * The way of an action that the office enters, confirms, and has sent once: one operation at a time, all of
 * it under one session. Whatever ends that session hides what was entered, and leaves what was kept.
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
  /** The operation under way. After a lock it may still run, and is nobody's any more. */
  let running: object | null = null;
  let sentId: string | null = null;
  /** What that request was, and was made of. */
  let sent: Own["saved"] | null = null;

  /** Shows nothing but this. */
  function replace(phase: ActionPhase, message: string, fields?: Partial<Own & Common>) {
    state.set(deepFreeze({ ...empty, phase, message, ...fields }));
  }

  /** The next phase clears the refusal that the form has shown, even if nothing was changed for it. */
  function update(changes: Partial<Snapshot>) {
    const answered = changes.phase ? { refusal: undefined } : {};
    state.set(deepFreeze({ ...state.get(), ...answered, ...changes }));
  }

  /** Back to the form. */
  function editAgain(message: string, changes?: Partial<Snapshot>) {
    const form = { phase: "editing", confirmation: null, refusal: undefined, pendingProtocol: null, message };
    update({ ...form, ...changes } as Partial<Snapshot>);
  }

  /** The same, with what keeps the entries from going on. */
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
    // Nothing is kept before "saving": on a bad line the form is all there is of what was typed.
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

  /** What is shown, if it is in this phase and nothing is under way. */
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

  /** Whoever comes back from a recovery that confirmed the save is told what it was, and not to enter it again. */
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

    /** Starts anew, under the session of now. What was entered is gone. */
    async open(work: (current: RequireCurrent) => Promise<boolean>): Promise<boolean> {
      if (running || boundary.isDisposed()) return false;
      return operate(async (current) => {
        replace("loading", messages.loading);
        suspendRequests();
        lease = boundary.start();
        // Before anything is entered: it could not be sent.
        const other = await openWork();
        current();
        if (other) throw new OtherWorkOpen(other);
        return work(current);
      });
    },

    /**
     * Has the request kept, and sent once. Gives its receipt, or "open" while its outcome is. When the phone
     * didn't keep it, the form is back with all that was entered.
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
