import { expect, test } from "vitest";
import { office } from "../../../test-support/records/money";
import { leaseOf } from "../../../test-support/server/field-server";
import { createObservable } from "../../basics/observable";
import type { SendMode } from "../../field-protocol/checks";
import { FieldError } from "../../field-protocol/field-error";
import {
  createKeptOriginal,
  NO_ORIGINAL,
  OriginalRefused,
  type OriginalSnapshot,
  type Settlement,
} from "./kept-original";

/** What happens to one message: it is lost, its answer is lost, or the server answers this. */
type Answer = "lost" | "lost answer" | "taken" | "conflict" | "full" | "invalid" | "none";
interface Original {
  requestId: string;
}

/**
 * Sends a request whose messages get these answers, one after the other. The user always takes the one step
 * offered.
 */
async function send(...answers: readonly Answer[]) {
  const left = [...answers];
  const sent: SendMode[] = [];
  let isHeld = false;
  const original: Original = { requestId: "request-1" };
  const state = createObservable<OriginalSnapshot<Original>>({ ...NO_ORIGINAL, original });
  const { post, settle } = createKeptOriginal<Original, string, OriginalSnapshot<Original>>(state, {
    async send(_original, mode) {
      const answer = left.shift() ?? "lost";
      sent.push(mode);
      if (answer === "taken" || answer === "lost answer") isHeld = true;
      if (answer === "conflict" || answer === "invalid") throw new FieldError(answer);
      if (answer === "full") throw new FieldError("conflict", "500 trips are the most.");
      if (answer.startsWith("lost")) throw new FieldError("unavailable");
      return answer;
    },
    parseResult: (reply) =>
      reply === "none" ? { status: "not_found" } : { status: "committed", receipt: "receipt" },
    complete: async () => {},
    async discard() {
      expect(isHeld).toBe(false);
    },
    confirmed: () => ({ message: "Saved" }),
    isOvertaken: () => false,
    notFoundMessage: "Not found",
  });
  const step = { lease: leaseOf(office), check: () => {} };

  const refused = await post(original, step).then(
    () => false,
    (failure) => failure instanceof OriginalRefused,
  );
  const presses: Settlement[] = [];
  // A press that sends nothing would be repeated for ever.
  while (state.get().original && left.length > 0 && presses.length <= answers.length) {
    const press = state.get().refused ? "discard" : state.get().notFound ? "retry" : "result";
    presses.push(press);
    await settle(press, original, step).catch(() => {});
  }
  const { message, isUnreadable = false, refusal } = state.get();
  return { refused, presses, sent, message, isUnreadable, refusal, isOpen: state.get().original !== null };
}
const DISCARDED = "Refused request discarded. Nothing was saved. New work can continue.";

test.each<[string, Answer[], Settlement[], string | null]>([
  ["was taken", ["taken"], [], "Saved"],
  ["was refused, and is asked for at once", ["conflict", "none", "none"], ["discard"], DISCARDED],
  ["was refused although it had arrived before", ["conflict", "taken"], [], "Saved"],
  [
    "was refused, on a line that then failed",
    ["conflict", "lost", "none", "none"],
    ["result", "discard"],
    DISCARDED,
  ],
  ["arrived, but the answer was lost", ["lost answer", "taken"], ["result"], "Saved"],
  [
    "was lost, and refused when it was sent again",
    ["lost", "none", "conflict", "none", "none"],
    ["result", "retry", "discard"],
    DISCARDED,
  ],
  ["the server can't read", ["invalid", "invalid", "invalid"], ["discard"], DISCARDED],
  [
    "the server can't read, on a line that then failed",
    ["invalid", "lost", "invalid", "invalid"],
    ["result", "discard"],
    DISCARDED,
  ],
  // The server may have taken the lost post when it could still read the request.
  [
    "the server can't look for, after a lost post",
    ["lost answer", "invalid", "invalid"],
    ["result", "result"],
    null,
  ],
  [
    "the server can't read any more, after two posts",
    ["lost answer", "none", "invalid", "invalid", "invalid"],
    ["result", "retry", "result"],
    null,
  ],
  ["was refused, and can't be looked for", ["conflict", "invalid", "invalid"], ["result"], null],
])("a request that %s leads on by %j", async (_, answers, presses, message) => {
  const outcome = await send(...answers);
  expect({ presses: outcome.presses, isOpen: outcome.isOpen }).toEqual({ presses, isOpen: message === null });
  if (message !== null) expect(outcome.message).toBe(message);
});

test("whoever lost to a colleague learns it with the refusal itself", async () => {
  expect(await send("conflict", "none")).toMatchObject({ refused: true, isUnreadable: false, presses: [] });
  expect(await send("invalid", "invalid")).toMatchObject({ refused: true, isUnreadable: true, presses: [] });
  expect(await send("full", "none")).toMatchObject({ refused: true, refusal: "500 trips are the most." });
  expect(await send("conflict", "lost")).toMatchObject({ refused: false });
  expect(await send("lost")).toMatchObject({ refused: false, sent: ["post"] });
});
