import { createGeneration } from "../basics/generation";
import type { JournalStore } from "../basics/journal-row";
import { createObservable } from "../basics/observable";
import { deepFreeze } from "../basics/records";
import { createSingleFlight } from "../basics/single-flight";
import type { SaveEntry, SaveJournal } from "./save-journal";

export interface SavePort<Request> {
  /** Fails when the user may not save for the company now. */
  authorize(): Promise<void>;
  save(request: Request): Promise<unknown>;
  /** What the server stored for this very request; null when it stored nothing. */
  receipt(request: Request): Promise<unknown>;
}

export interface SaveStanding {
  readonly kind: "locked" | "ready" | "pending" | "confirmed" | "blocked";
  /** The sentence that the screen shows. */
  readonly message: string;
}

/** Whether the user may see what is kept. */
export const isOpen = ({ kind }: SaveStanding): boolean => kind !== "locked" && kind !== "blocked";

/** Whether a save can start now. */
export const isReady = ({ kind, busy }: SaveStanding & { busy: boolean }): boolean =>
  kind === "ready" && !busy;

export interface SaveSnapshot<Result> extends SaveStanding {
  readonly busy: boolean;
  /** What the journal holds; null while the workflow is locked or blocked. */
  readonly entry: SaveEntry<Result> | null;
}

/** How the answer to one of two questions is read: to the save itself, or to the look-up of its stored result. */
export interface SaveQuestion<Result> {
  /** Reads the result of the request (`body`) from the reply. Fails when the reply doesn't prove one. */
  parse(reply: unknown, body: string): Result;
  confirmed: string;
  /**
   * What to show when a step failed: asking, reading the reply, or keeping its result. Null blocks the
   * workflow. `refused` means that the server certainly did nothing: the request becomes a draft again.
   */
  unproven(step: SaveStep, failure: unknown): (SaveStanding & { refused?: true }) | null;
}
export type SaveStep = "ask" | "read" | "keep";

/** What differs between the kinds of saves: the checks, and the sentences that users read. */
export interface SaveRules<Request, Result, Journal> {
  /** The stored journal, checked; the empty one for null. */
  parseJournal(stored: unknown): Journal;
  /** The request as the text that is kept and sent. Fails when the request doesn't pass its checks. */
  prepare(request: Request): string;
  save: SaveQuestion<Result>;
  receipt: SaveQuestion<Result>;
  messages: {
    /** Before the first restore, and after a lock. */
    closed: string;
    locked: string;
    /** The sentences after a restore: "ready", "pending" or "restored", by the phase of the kept request. */
    ready: string;
    pending: string;
    restored: string;
    invalid: string;
    cleared: string;
    blocked: string;
  };
}

export interface SaveWorkflow<Request, Result> {
  getSnapshot(): SaveSnapshot<Result>;
  subscribe(listener: () => void): () => void;
  /** Takes effect at once: a running operation writes, sends and shows nothing more. */
  lock(): void;
  /** Reads the journal, and opens the workflow with the request that it holds. */
  restore(): Promise<void>;
  /**
   * Keeps the request as a draft without asking the server, so that it isn't lost when there is no signal to
   * save it.
   */
  keepDraft(request: Request): Promise<void>;
  save(request: Request): Promise<void>;
  /** Settles a pending save by its stored result. Nothing is sent again. */
  reconcile(): Promise<void>;
  /** Clears the kept request, so that the next can begin. A pending one is never cleared. */
  clear(): Promise<void>;
}

/**
 * Saves that are neither lost nor made twice. The request is kept on the phone before it is sent, and sent
 * once. While its outcome is open, no other can start. Operations run one at a time: one that is asked for
 * meanwhile does nothing. None fails to its caller: the snapshot says how it ended.
 */
export function createSaveWorkflow<Request, Result, Journal extends SaveJournal<Result>>(
  { parseJournal, prepare, messages, ...questions }: SaveRules<Request, Result, Journal>,
  store: JournalStore<Journal>,
  port: SavePort<Request>,
): SaveWorkflow<Request, Result> {
  const flight = createSingleFlight();
  const operations = createGeneration();
  let isCurrent = operations.next();
  let journal = parseJournal(null);
  const state = createObservable<SaveSnapshot<Result>>({
    kind: "locked",
    message: messages.closed,
    busy: false,
    entry: null,
  });

  function show(standing: SaveStanding) {
    const { kind, message } = standing;
    state.set({ kind, message, busy: flight.busy(), entry: isOpen(standing) ? journal.entry : null });
  }

  async function operate(operation: () => Promise<SaveStanding>) {
    await flight.run(async () => {
      isCurrent = operations.next();
      show(state.get());
      const blocked = { kind: "blocked", message: messages.blocked } as const;
      const standing = await operation().catch(() => blocked);
      if (isCurrent()) show(standing);
    });
    if (state.get().busy && !flight.busy()) state.set({ ...state.get(), busy: false });
  }

  function requireCurrent() {
    if (!isCurrent()) throw new Error("Locked meanwhile");
  }

  async function authorize() {
    await port.authorize();
    requireCurrent();
  }

  async function keep(entry: SaveEntry<Result> | null) {
    requireCurrent();
    const next = deepFreeze({ ...journal, revision: journal.revision + 1, entry });
    if (!(await store.compareAndSet(journal.revision, next))) throw new Error("Journal changed");
    journal = next;
  }

  /** Asks the server about the kept request, and keeps the result that its reply proves. */
  async function settle(
    body: string,
    { parse, confirmed, unproven }: SaveQuestion<Result>,
    ask: (request: Request) => Promise<unknown>,
  ): Promise<SaveStanding> {
    let step: SaveStep = "ask";
    try {
      const reply = await ask(JSON.parse(body) as Request);
      step = "read";
      const result = parse(reply, body);
      step = "keep";
      await keep({ body, phase: "confirmed", result });
      return { kind: "confirmed", message: confirmed };
    } catch (failure) {
      const standing = unproven(step, failure);
      if (!standing) throw failure;
      if (standing.refused) await keep({ body, phase: "draft" });
      return standing;
    }
  }

  const mayBegin = () => state.get().kind === "ready" && !flight.busy();

  /** Null for a request that fails its checks. */
  function bodyOf(request: Request): string | null {
    try {
      return prepare(request);
    } catch {
      return null;
    }
  }

  return {
    getSnapshot: state.get,
    subscribe: state.subscribe,

    lock() {
      operations.next();
      show({ kind: "locked", message: messages.locked });
    },

    restore: () =>
      operate(async () => {
        await authorize();
        journal = parseJournal(await store.read());
        const phase = journal.entry?.phase;
        if (phase === "pending") return { kind: "pending", message: messages.pending };
        if (phase === "confirmed") return { kind: "confirmed", message: messages.restored };
        return { kind: "ready", message: messages.ready };
      }),

    async keepDraft(request) {
      const body = mayBegin() ? bodyOf(request) : null;
      if (body === null) return;
      const { message } = state.get();
      await operate(async () => {
        await keep({ body, phase: "draft" });
        return { kind: "ready", message };
      });
    },

    async save(request) {
      if (!mayBegin()) return;
      const body = bodyOf(request);
      if (body === null) {
        show({ kind: "ready", message: messages.invalid });
        return;
      }
      await operate(async () => {
        await authorize();
        await keep({ body, phase: "pending" });
        return settle(body, questions.save, async (sent) => {
          // Access may have ended while the request was being kept.
          await authorize();
          return port.save(sent);
        });
      });
    },

    async reconcile() {
      const { kind, entry } = state.get();
      if (kind !== "pending" || !entry) return;
      await operate(async () => {
        await authorize();
        return settle(entry.body, questions.receipt, (sent) => port.receipt(sent));
      });
    },

    async clear() {
      const { kind } = state.get();
      if (kind !== "ready" && kind !== "confirmed") return;
      await operate(async () => {
        await authorize();
        await keep(null);
        return { kind: "ready", message: messages.cleared };
      });
    },
  };
}
