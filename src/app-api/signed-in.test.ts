/*
 * Runs `askSignedIn` against a fake token source and records every token it asks with. The fake
 * server refuses only the token "first", so a row ends in an answer exactly when a second token is
 * asked with.
 */
import { expect, test } from "vitest";
import { AccessError, type AccessReason } from "./access-error";
import { askSignedIn } from "./signed-in";

test.each<[refused: AccessReason, tokens: string[], asked: string[]]>([
  // The device's clock is behind: for the server, the first token has ended.
  ["signed_out", ["first", "second"], ["first", "second"]],
  // There is no second token.
  ["signed_out", ["first"], ["first"]],
  ["mfa_required", ["first", "second"], ["first"]],
])("a refusal as %s with the tokens %j is met with %j", async (reason, tokens, expected) => {
  const asked: unknown[] = [];
  const getToken = async () => tokens[0];
  // With one token left this is false and removes nothing, so the refusal reaches the caller.
  const distrust = () => tokens.length > 1 && tokens.shift() !== undefined;
  const answer = askSignedIn({ getToken, distrust }, async (token) => {
    asked.push(token);
    if (token === "first") throw new AccessError(reason);
    return "answer";
  });
  await (expected.length > 1
    ? expect(answer).resolves.toBe("answer")
    : expect(answer).rejects.toThrow(reason));
  expect(asked).toEqual(expected);
});
