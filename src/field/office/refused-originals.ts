import { refusalOf } from "../../field-protocol/synchronizer";
import { TripError } from "../../trips/checks";

/** What is said once a kept request was refused for good, and the server holds no result of it. */
export const REFUSED =
  "The server refused this request and has no saved result for it. You may discard it, or retry this exact request.";
export const DISCARDED = "Refused request discarded. Nothing was saved. New work can continue.";

/** A post was refused, and its request may be given up now. Its message is for the user. */
export class OriginalRefused extends Error {
  constructor() {
    super(REFUSED);
  }
}

interface Original {
  readonly requestId: string;
}

/**
 * Remembers what the server said of a kept request. Without a way to give one up, a colleague who was
 * faster would keep its user from all other work for good. Both must be known: that no earlier post of
 * it arrived, and that a later one would not be taken.
 */
export function createRefusedOriginals() {
  let absentId: string | undefined;
  let refusedId: string | undefined;

  const mayDiscard = (original: Original | null) =>
    original !== null && original.requestId === absentId && original.requestId === refusedId;

  return {
    mayDiscard,

    /** A look-up found no result of it. */
    markAbsent(original: Original) {
      absentId = original.requestId;
    },

    /** Nothing that is posted of it will be taken any more. */
    markRefused(original: Original) {
      refusedId = original.requestId;
    },

    /** Passes the answer of a post on. Fails with `OriginalRefused` when that leaves nothing to wait for. */
    async post(original: Original, send: () => Promise<unknown>): Promise<unknown> {
      refusedId = undefined;
      try {
        return await send();
      } catch (failure) {
        if (isFinal(failure)) refusedId = original.requestId;
        throw mayDiscard(original) ? new OriginalRefused() : failure;
      }
    },
  };
}

/**
 * "forbidden" is none: it is said of the sign-in, of a photo to be looked at again, and even after a
 * save, when the sign-in has changed meanwhile.
 */
function isFinal(failure: unknown): boolean {
  return refusalOf(failure) !== undefined || failure instanceof TripError;
}
