/*
 * Checks the two readers of an access token at their limits. `sessionFromToken` takes the claims
 * as they are written, even a past expiry, while `verifiedSessionClaims` also wants the confirmed
 * user and an expiry still ahead. Their failures differ too: the first throws a SessionFailure,
 * the second turns whatever went wrong into one AccessError.
 */
import { expect, test } from "vitest";
import { token, USER } from "../../test-support/sign-in/tokens";
import { AccessError } from "../app-api/access-error";
import { SessionFailure } from "./session-failure";
import { sessionFromToken, verifiedSessionClaims } from "./session-token";

/**
 * The padding lands in the token's last part, so the claims still read and the length alone
 * decides.
 */
const lengthened = (length: number) => token().padEnd(length, "x");

test("a session is what its token says, expired or not", () => {
  const text = token({ sub: USER.toUpperCase(), aal: "aal2", exp: -5, name: "Peña" });
  const session = sessionFromToken(text);
  expect(session).toEqual({ token: text, userId: USER.toUpperCase(), expiresAt: -5, aal: "aal2" });
  expect(Object.isFrozen(session)).toBe(true);
  expect(sessionFromToken(lengthened(8185)).userId).toBe(USER);
});

test.each([
  ["no text", null],
  ["too long", lengthened(8186)],
  ["two parts", token().slice(0, token().lastIndexOf("."))],
  ["an empty part", token().replace(/[^.]+$/, "")],
  ["a line end", `${token()}\n`],
  ["a payload that is no JSON", "a.abcd.c"],
  ["a payload of one character", "a.a.c"],
  ["a payload that is a list", `a.${btoa("[]")}.c`.replaceAll("=", "")],
  ["another level", token({ aal: "aal3" })],
  ["no user", token({ sub: "root" })],
  ["half a second", token({ exp: 0.5 })],
])("a token is refused: %s", (_, value) => {
  expect(() => sessionFromToken(value)).toThrow(new SessionFailure("unknown"));
});

test("a server believes a token's claims only for the confirmed user, and before its last second", () => {
  // Milliseconds, floored to second 1000: an `exp` of 1001 is still ahead, one of 1000 is refused.
  const now = 1_000_999;
  expect(verifiedSessionClaims(token({ exp: 1001, role: "x" }), USER, now)).toMatchObject({ role: "x" });
  const refused = new AccessError("signed_out");
  const upperCase = token({ exp: 1001, sub: USER.toUpperCase() });
  // The byte 0xff is never valid UTF-8, so the fatal decoder throws and the token is refused
  // although its other claims would pass.
  const brokenText = `a.${btoa(`{"sub":"${USER}","aal":"aal1","exp":1001,"x":"\xff"}`)}.c`.replaceAll(
    "=",
    "",
  );
  for (const value of ["", "a.b", token({ exp: 1000 }), token({ exp: "1001" }), upperCase, brokenText])
    expect(() => verifiedSessionClaims(value, USER, now)).toThrow(refused);
});
