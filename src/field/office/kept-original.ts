import type { Observable } from "../../basics/observable";
import type { SendMode } from "../../field-protocol/checks";
import { ensure, sentenceOf } from "../../field-protocol/field-error";
import { refusalOf } from "../../field-protocol/synchronizer";
import type { CompanySessionLease } from "../../session/company-session";
import { TripError } from "../../trips/checks";

/** What a controller shows of the one request that the phone keeps until its outcome is known. */
export interface OriginalSnapshot<Original> {
  /** The request whose outcome is open. Until it is settled, no other can be made. */
  readonly original: Original | null;
  /** The server has no result of the original: it may be sent again with `retry`. */
  readonly notFound: boolean;
  /** The server will never take the original, and has no result of it: it may be given up with `discard`. */
  readonly refused: boolean;
  /** It was refused because the server can't read it, and not because the records have changed. */
  readonly isUnreadable?: true | undefined;
  /** Why it was refused, in the server's own words, where it has any. */
  readonly refusal?: string | undefined;
  readonly busy: boolean;
  /** The sentence that the screen shows; empty for none. */
  readonly message: string;
}

/** What can be done with an original: ask what became of it, send it again, or give it up. */
export type Settlement = "result" | "retry" | "discard";

/** One operation under way. */
export interface Step {
  readonly lease: CompanySessionLease;
  /** After every wait: refuses once the lease has ended. */
  check(): void;
}

/** What makes one kind of request: how it is sent and kept, and what its users read. */
export interface OriginalRules<Original, Receipt, Snapshot> {
  /** The server's reply as it came. */
  send(original: Original, mode: SendMode, step: Step): Promise<unknown>;
  parseResult(
    reply: unknown,
    original: Original,
    userId: string,
  ): { status: "not_found" } | { status: "reviewed" | "committed"; receipt: Receipt };
  /** Keeps the receipt in the original's place. */
  complete(original: Original, receipt: Receipt, step: Step): Promise<void>;
  discard(original: Original, step: Step): Promise<void>;
  /** What is shown of a request that was confirmed. */
  confirmed(receipt: Receipt): Partial<Snapshot>;
  /**
   * Asked when the server has no result: whether the company's records have moved on, so that it will never
   * take the original.
   */
  isOvertaken(original: Original, step: Step): boolean | Promise<boolean>;
  /** Said when the original may be sent again. */
  notFoundMessage: string;
}

export const NO_ORIGINAL: OriginalSnapshot<never> = {
  original: null,
  notFound: false,
  refused: false,
  busy: false,
  message: "",
};

/** What is said once a kept request was refused for good, and the server holds no result of it. */
export const REFUSED =
  "The server refused this request and has no saved result for it. You may discard it, or retry this exact request.";
const DISCARDED = "Refused request discarded. Nothing was saved. New work can continue.";

/** A post was refused, and its request may be given up now. Its message is for the user. */
export class OriginalRefused extends Error {
  constructor() {
    super(REFUSED);
  }
}

/**
 * Sends a kept request and settles it. One that a colleague forestalled can be given up, or it would keep
 * its user from all other work for good. Both must be known: that no earlier post of it arrived, and that
 * a later one would not be taken.
 */
export function createKeptOriginal<
  Original extends { readonly requestId: string },
  Receipt,
  Snapshot extends OriginalSnapshot<Original>,
>(state: Observable<Snapshot>, rules: OriginalRules<Original, Receipt, Snapshot>) {
  /** A look-up found no result of it. */
  let absentId: string | undefined;
  /** Nothing that is posted of it will be taken any more. */
  let refusedId: string | undefined;
  /** Posted once in its whole life, and called invalid: nothing of it can have arrived. */
  let invalidId: string | undefined;
  /** The server can't even look for it. */
  let unreadableId: string | undefined;
  /** What the server said of it. */
  let refusal: string | undefined;

  function mayDiscard(original: Original | null): boolean {
    return original !== null && original.requestId === absentId && original.requestId === refusedId;
  }

  function publish(changes: Partial<Snapshot> | Partial<OriginalSnapshot<Original>>) {
    const next = { ...state.get(), ...changes };
    const isUnreadable = (next.original !== null && next.original.requestId === unreadableId) || undefined;
    const refused = mayDiscard(next.original);
    state.set({ ...next, refused, isUnreadable, refusal: refused ? refusal : undefined });
  }

  /**
   * For a request that was never posted before. After a certain refusal its result is asked for at once. Fails
   * with `OriginalRefused` when that leaves nothing to wait for.
   */
  async function post(original: Original, step: Step, isFirst = true): Promise<void> {
    refusedId = undefined;
    invalidId = undefined;
    refusal = undefined;
    let reply: unknown;
    try {
      reply = await rules.send(original, "post", step);
    } catch (failure) {
      if (!isFinal(failure)) throw failure;
      refusedId = original.requestId;
      refusal = sentenceOf(failure);
      if (isFirst && isInvalid(failure)) invalidId = original.requestId;
      const isConfirmed = await isAbsent(original, step).then(
        (hasNoResult) => !hasNoResult,
        () => false,
      );
      if (isConfirmed) return;
      throw mayDiscard(original) ? new OriginalRefused() : failure;
    }
    ensure(await confirm(original, reply, step), "unavailable");
  }

  /** True when the server has no result, or can have none. */
  async function isAbsent(original: Original, step: Step): Promise<boolean> {
    let reply: unknown;
    try {
      reply = await rules.send(original, "result", step);
    } catch (failure) {
      if (!isInvalid(failure)) throw failure;
      step.check();
      absentId = undefined;
      if (original.requestId !== invalidId) throw failure;
      absentId = unreadableId = original.requestId;
      // It can't be sent again: after a second post, nobody would know any more what became of it.
      publish({ notFound: false });
      return true;
    }
    unreadableId = undefined;
    if (await confirm(original, reply, step)) return false;
    const isOvertaken = await rules.isOvertaken(original, step);
    absentId = original.requestId;
    if (isOvertaken) refusedId = original.requestId;
    publish({ notFound: true });
    return true;
  }

  /** Keeps and shows the result that the reply has. False when it has none. */
  async function confirm(original: Original, reply: unknown, step: Step): Promise<boolean> {
    const result = rules.parseResult(reply, original, step.lease.userId);
    step.check();
    if (result.status === "not_found") return false;
    await rules.complete(original, result.receipt, step);
    step.check();
    publish({ ...rules.confirmed(result.receipt), original: null, notFound: false });
    return true;
  }

  /** Whether the original is the very one that the screen shows, and this may be done with it now. */
  function isOffered(settlement: Settlement, original: Original): boolean {
    const { original: shown, notFound, refused } = state.get();
    const offers = { result: true, retry: notFound, discard: refused };
    return original !== null && original === shown && offers[settlement];
  }

  async function settle(settlement: Settlement, original: Original, step: Step): Promise<void> {
    ensure(isOffered(settlement, original), "conflict");
    if (settlement === "retry") {
      publish({ notFound: false });
      await post(original, step, false);
      return;
    }
    // Asked also before a discard: an earlier post may have been on its way for long.
    if (!(await isAbsent(original, step))) return;
    if (settlement === "discard") {
      await rules.discard(original, step);
      step.check();
      publish({ original: null, notFound: false, message: DISCARDED });
    } else {
      publish({ message: mayDiscard(original) ? REFUSED : rules.notFoundMessage });
    }
  }

  return { publish, post, isOffered, settle };
}

/**
 * "forbidden" is none: it is said of the sign-in, of a photo to be looked at again, and even after a
 * save, when the sign-in has changed meanwhile.
 */
function isFinal(failure: unknown): boolean {
  return refusalOf(failure) !== undefined || failure instanceof TripError;
}

function isInvalid(failure: unknown): boolean {
  return refusalOf(failure) === "invalid" || failure instanceof TripError;
}
