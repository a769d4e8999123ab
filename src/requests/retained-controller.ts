import { createGeneration } from "../basics/generation";
import { createObservable } from "../basics/observable";
import { isRecord } from "../basics/records";
import { createSingleFlight } from "../basics/single-flight";
import type { SendMode } from "../field-protocol/checks";
import { reasonOf, sentenceOf } from "../field-protocol/field-error";
import { refusalOf } from "../field-protocol/synchronizer";
import { CostError } from "../money-book/cost-error";
import { FinancialError, requireFinancial } from "../money-book/financial-error";
import type { MoneyRequest } from "../money-book/messages/money-request";
import type { CompanySessionLease } from "../session/company-session";
import {
  emptyRetainedJournal,
  parseRetainedJournal,
  type PendingRequest,
  type RetainedCodec,
  type RetainedJournal,
  type RetainedJournalStore,
  type RetainedScope,
  type RetainedSender,
} from "./retained-journal";

export interface RetainedSnapshot<Receipt = unknown> {
  readonly phase: "loading" | "blocked" | "ready" | "saving" | "uncertain" | "retry_ready";
  /** The journal as it was last read or written. Without it, `read` is the only next step. */
  readonly journal: RetainedJournal<Receipt> | null;
  /** The sentence that the screen shows. */
  readonly message: string;
  /** The member's role doesn't let them send the kept request any more: it can only be given up. */
  readonly isBarred?: true;
  /** The server can't read the kept request: it can only be given up. */
  readonly isUnreadable?: true;
  /** The server has just refused the request. `read` and `reconcile` find out what became of it. */
  readonly isRefused?: true;
  /** This phone didn't keep what was just submitted: nothing of it was sent, and there is nothing to settle. */
  readonly isNotKept?: true;
  /** The journal's confirmed request is the one whose outcome was asked for here, and not an earlier one. */
  readonly isAnswer?: true;
}

/**
 * Sends a member's money requests, each kept on the phone before it is sent. While the outcome of one is open,
 * no other can start. The server is asked for that outcome; the request is never made anew. Operations run one
 * at a time. They answer whether they were done, and the snapshot says how they ended.
 */
export interface RetainedController<Request, Receipt = unknown> {
  getSnapshot(): RetainedSnapshot<Receipt>;
  subscribe(listener: () => void): () => void;
  /** Shows the journal. */
  read(): Promise<boolean>;
  /** Asks the server for its stored result of the kept request. */
  reconcile(): Promise<boolean>;
  /** Gives up a request that the server refused and has no result for. */
  discard(): Promise<boolean>;
  /** Keeps a new request and sends it once. True only when it is confirmed, and the journal says so. */
  submit(request: Request): Promise<boolean>;
  /** Sends the same text again, right after a look-up that found no result for it. */
  retryOriginal(): Promise<boolean>;
  /** Locks at once. An operation under way can then record nothing more than a refusal. */
  suspend(): void;
}

/** Fails unless the lease lets this member work now, and send the command. */
export type SessionRule<Command> = (
  lease: CompanySessionLease,
  scope: RetainedScope,
  now: number,
  command?: Command,
) => unknown;

const LOCKED: RetainedSnapshot<never> = Object.freeze({
  phase: "blocked",
  journal: null,
  message: "Financial view locked. Retained requests are preserved.",
});

export function createRetainedController<Request extends MoneyRequest<unknown>, Receipt>(
  codec: RetainedCodec<Request, Receipt>,
  requireSession: SessionRule<Request["command"]>,
  scope: RetainedScope,
  store: RetainedJournalStore<Receipt>,
  sender: RetainedSender,
  session: () => CompanySessionLease | null,
  now: () => number = Date.now,
): RetainedController<Request, Receipt> {
  type Journal = RetainedJournal<Receipt>;
  type Command = Request["command"];

  const empty: Journal = emptyRetainedJournal(scope);
  const member = empty.scope;
  const state = createObservable<RetainedSnapshot<Receipt>>({ phase: "loading", journal: null, message: "" });
  const flight = createSingleFlight();
  const locks = createGeneration();
  let isUnlocked = locks.next();
  /** What the operation under way depends on: its lease, and that the controller wasn't locked since. */
  let footing: { lease: CompanySessionLease; isUnlocked: () => boolean; command?: Command } | null = null;
  /**
   * The lease under which the last look-up found no result. Under another lease, the request must be looked up
   * again.
   */
  let notFoundUnder: CompanySessionLease | null = null;
  /** The text of the last request that was shown here while its outcome was open. */
  let asked: string | undefined;

  function authorise(command?: Command): CompanySessionLease {
    const lease = session();
    requireFinancial(lease, "forbidden");
    requireSession(lease, member, now(), command);
    return lease;
  }

  function begin(command?: Command): CompanySessionLease {
    const lease = authorise(command);
    footing = { lease, isUnlocked, command };
    return lease;
  }

  /** Called after every wait, and after listeners were called. Fails after a lock, or when the lease has changed. */
  function requireStill(): CompanySessionLease {
    requireFinancial(footing, "forbidden");
    requireFinancial(footing.isUnlocked() && authorise(footing.command) === footing.lease, "forbidden");
    return footing.lease;
  }

  async function operate(work: () => Promise<void>): Promise<boolean> {
    const isDone = await flight.run(async () => {
      footing = null;
      try {
        await work();
        return true;
      } catch (failure) {
        showFailure(failure);
        return false;
      }
    });
    return isDone === true;
  }

  function showFailure(failure: unknown) {
    const isTheirs = holds(requireStill);
    const isRefused = isTheirs && failure instanceof RequestRefused;
    const message = !isTheirs
      ? "Current authorized account and connection required. Retained work has not been deleted."
      : isRefused
        ? "The server refused this request. The original stays retained: check its server result; do not make a new copy."
        : "Result uncertain. Read the retained request, then check its server result. Do not make a new copy.";
    const phase = isTheirs ? "uncertain" : "blocked";
    const isNotKept = isTheirs && failure instanceof RequestNotKept;
    state.set({
      phase,
      journal: null,
      message,
      ...(isRefused && { isRefused }),
      ...(isNotKept && { isNotKept }),
    });
  }

  function publish(phase: RetainedSnapshot["phase"], message: string, journal: Journal) {
    asked = journal.pending?.bytes ?? asked;
    const isAnswer = journal.completed !== null && journal.completed.bytes === asked;
    state.set({ phase, journal, message, ...(isAnswer && { isAnswer }) });
  }

  async function load(): Promise<Journal> {
    const journal = parseRetainedJournal((await store.read()) ?? empty, member, codec);
    requireStill();
    return journal;
  }

  /**
   * Whether the member's role still lets them send a kept request. Even if not, they can learn what became of
   * it, because it holds up all their other work.
   */
  function maySend({ bytes }: PendingRequest): boolean {
    return holds(() => authorise(codec.request(JSON.parse(bytes)).command));
  }

  /** Writes the journal over the revision that was read or shown. Fails if another window has written it since. */
  async function save(journal: Journal, changes: Partial<Journal>): Promise<Journal> {
    const changed = { ...journal, ...changes, revision: journal.revision + 1 };
    const next = parseRetainedJournal(changed, member, codec);
    requireFinancial(await store.compareAndSet(journal.revision, next), "conflict");
    return next;
  }

  async function send(journal: Journal, { bytes }: PendingRequest, mode: SendMode, message: string) {
    requireStill();
    publish("saving", message, journal);
    const { token } = requireStill();
    return sender.send(bytes, member.userId, token, mode);
  }

  /** Writes a new request into the journal, as one that may have been sent. */
  async function keep(shown: Journal, pending: PendingRequest): Promise<Journal> {
    try {
      return await save(shown, { pending, completed: null });
    } catch (failure) {
      // After a "conflict" nothing was written. After any other failure the request may be in the journal all the
      // same, or another window has settled it already: only an unchanged revision proves that it was never kept.
      const isCertain = reasonOf(failure) === "conflict" || (await load()).revision === shown.revision;
      throw isCertain ? new RequestNotKept() : failure;
    }
  }

  /** Sends the request that was just kept, and records the server's answer. */
  async function post(journal: Journal, pending: PendingRequest) {
    let reply: unknown;
    try {
      reply = await send(journal, pending, "post", "Original request retained. Sending once.");
    } catch (failure) {
      if (!isRefusal(failure)) throw failure;
      // If the refusal can't be recorded, the next try is refused again.
      const refusal = sentenceOf(failure);
      const refused = { ...pending, status: "refused", ...(refusal && { refusal }) } as const;
      await save(journal, { pending: refused }).catch(() => {});
      throw new RequestRefused();
    }
    requireFinancial(await confirm(journal, pending, reply), "unavailable");
  }

  /**
   * Whether the reply confirms the request. If so, it is recorded, and the journal's own check proves the
   * receipt.
   */
  async function confirm(journal: Journal, { bytes }: PendingRequest, reply: unknown): Promise<boolean> {
    requireStill();
    if (!isRecord(reply) || reply["status"] !== "committed") return false;
    const completed = { bytes, receipt: reply["receipt"] as Receipt };
    const confirmed = await save(journal, { pending: null, completed });
    requireStill();
    publish("ready", "Original request confirmed by the server.", confirmed);
    return true;
  }

  return {
    getSnapshot() {
      const snapshot = state.get();
      const { phase, journal } = snapshot;
      if (!journal) return snapshot;
      const isTheirs = holds(() => {
        const lease = authorise();
        requireFinancial(phase !== "retry_ready" || lease === notFoundUnder, "forbidden");
      });
      return isTheirs ? snapshot : LOCKED;
    },
    subscribe: state.subscribe,

    read: () =>
      operate(async () => {
        begin();
        const journal = await load();
        const { pending } = journal;
        const message = !pending
          ? "Financial request journal checked."
          : wasRefused(pending)
            ? "The server refused this original request. Check its server result before continuing."
            : "Original request retained. Check its server result before continuing.";
        publish(pending ? "uncertain" : "ready", message, journal);
      }),

    async reconcile() {
      if (!state.get().journal?.pending) return false;
      return operate(async () => {
        begin();
        const journal = await load();
        const { pending } = journal;
        requireFinancial(pending, "conflict");
        let reply: unknown;
        let isUnreadable = false;
        try {
          reply = await send(journal, pending, "result", "Checking the original server result.");
        } catch (failure) {
          isUnreadable = isInvalid(failure) && wasRefused(pending) && pending.attempts === 1;
          if (!isUnreadable) throw failure;
          // The request was posted only once, and refused: nothing of it was saved.
          reply = { status: "not_found" };
        }
        if (await confirm(journal, pending, reply)) return;

        requireFinancial(isRecord(reply) && reply["status"] === "not_found", "unavailable");
        // The server would now refuse this member's request, even if the first post arrived only later.
        const isBarred = !maySend(pending);
        const status = isBarred || wasRefused(pending) ? "refused_not_found" : "not_found";
        const next = await save(journal, { pending: { ...pending, status } });
        notFoundUnder = requireStill();
        const message = isBarred
          ? "The server has no saved result for this request, and your role can no longer send it. You may discard it."
          : isUnreadable
            ? "The server can't read this request, and nothing of it was saved. You may discard it."
            : wasRefused(pending)
              ? "The server refused this request and has no saved result for it. You may discard it, or retry this exact request."
              : "No committed result found. Review before explicitly retrying this exact request.";
        state.set({
          phase: "retry_ready",
          journal: next,
          message,
          ...(isBarred && { isBarred }),
          ...(isUnreadable && { isUnreadable }),
        });
      });
    },

    async discard() {
      const { phase, journal } = state.get();
      if (phase !== "retry_ready" || journal?.pending?.status !== "refused_not_found") return false;
      const { bytes, attempts } = journal.pending;
      return operate(async () => {
        requireFinancial(begin() === notFoundUnder, "forbidden");
        const next = await save(journal, { pending: null, discarded: { bytes, attempts } });
        requireStill();
        publish("ready", "Refused request discarded. Nothing was saved. New work can continue.", next);
      });
    },

    async submit(request) {
      const { phase, journal } = state.get();
      if (phase !== "ready" || !journal) return false;
      return operate(async () => {
        const { companyId, command } = codec.request(request);
        requireFinancial(companyId === member.companyId, "forbidden");
        begin(command);
        const pending = { bytes: codec.prepare(request), status: "uncertain", attempts: 1 } as const;
        await post(await keep(journal, pending), pending);
      });
    },

    async retryOriginal() {
      const { phase, journal, isUnreadable } = state.get();
      // An unreadable request isn't posted a second time: after that, nobody would know whether it was saved.
      if (phase !== "retry_ready" || !journal?.pending || isUnreadable) return false;
      const { bytes, attempts } = journal.pending;
      return operate(async () => {
        const { command } = codec.request(JSON.parse(bytes));
        requireFinancial(begin(command) === notFoundUnder, "forbidden");
        const pending = { bytes, status: "uncertain", attempts: attempts + 1 } as const;
        await post(await save(journal, { pending, completed: null }), pending);
      });
    },

    suspend() {
      isUnlocked = locks.next();
      state.set(LOCKED);
    },
  };
}

/** Ends an operation whose request the server refused for certain. */
class RequestRefused extends Error {}

/** Ends an operation whose request never came into the journal. */
class RequestNotKept extends Error {}

/**
 * When the trip or the report behind the money is the reason, the refusal is a `FieldError`. A server on this
 * device also passes on the money book's own `CostError`.
 */
function isRefusal(failure: unknown): boolean {
  return failure instanceof FinancialError
    ? failure.reason === "conflict" || failure.reason === "invalid_request"
    : failure instanceof CostError || refusalOf(failure) !== undefined;
}

function isInvalid(failure: unknown): boolean {
  const reason = reasonOf(failure);
  return reason === "invalid_request" || reason === "invalid";
}

export function wasRefused({ status }: PendingRequest): boolean {
  return status === "refused" || status === "refused_not_found";
}

function holds(requirement: () => unknown): boolean {
  try {
    requirement();
    return true;
  } catch {
    return false;
  }
}
