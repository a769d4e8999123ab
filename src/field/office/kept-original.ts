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
  /** Called after every wait. Fails once the lease has ended. */
  check(): void;
}

/** What each kind of request has of its own: how it is sent and kept, and what its users read. */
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
   * Asked when the server has no result. True if the company's records have changed, so that the server will
   * never take the original.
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
 * Sends a kept request and settles it. A request that can never be saved must be given up, or it would keep its
 * user from all other work. For that, two things must be known: that no earlier post of it was saved, and that
 * a later one would be refused.
 */
export function createKeptOriginal<
  Original extends { readonly requestId: string },
  Receipt,
  Snapshot extends OriginalSnapshot<Original>,
>(state: Observable<Snapshot>, rules: OriginalRules<Original, Receipt, Snapshot>) {
  /** The id of the request that the last look-up found no result of. */
  let absentId: string | undefined;
  /** The id of the request that the server will not take any more. */
  let refusedId: string | undefined;
  /** The id of a request that was posted only once, and refused as invalid: the server has saved nothing of it. */
  let invalidId: string | undefined;
  /** The id of the request that the server can't even look up. */
  let unreadableId: string | undefined;
  /** The server's own sentence about why it refused the request. */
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
   * Posts the request, and after a certain refusal asks for its result at once. Fails with `OriginalRefused` if
   * the request can then be given up. `isFirst` says that it was never posted before.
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

  /** Asks for the request's result. True when the server has none, or can't have one. */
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
      // The request can't be sent again: after a second post, nobody would know whether it was saved.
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

  /** Whether the screen shows this very original, and offers this step for it now. */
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
    // The result is asked for before a discard, too, because an earlier post may have arrived late.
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
 * Whether the server will never take the request. "forbidden" doesn't mean that: it may be about the sign-in,
 * or a photo that must be looked at again. It can even come after a save, when the sign-in has changed
 * meanwhile.
 */
function isFinal(failure: unknown): boolean {
  return refusalOf(failure) !== undefined || failure instanceof TripError;
}

function isInvalid(failure: unknown): boolean {
  return refusalOf(failure) === "invalid" || failure instanceof TripError;
}
