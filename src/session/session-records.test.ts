import { expect, test } from "vitest";
import { token, USER } from "../../test-support/session";
import { AccessError } from "../app-api/access-error";
import {
  credentials,
  isRejectedSessionRead,
  keptSignIn,
  sessionFromToken,
  SessionFailure,
  storedSession,
  verifiedSessionClaims,
} from "./session-records";

const unknown = new SessionFailure("unknown");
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
  expect(() => sessionFromToken(value)).toThrow(unknown);
});

test.each([
  ["email", "  Ana@Office.PH ", "ana@office.ph"],
  ["phone", " +639171234567 ", "+639171234567"],
  ["phone", "+123456789012345", "+123456789012345"],
  ["email", "ana@office", null],
  ["email", "ana @office.ph", null],
  ["email", `${"a".repeat(250)}@b.ph`, null],
  ["phone", "09171234567", null],
  ["phone", "+09171234567", null],
  ["phone", "+1234567890123456", null],
] as const)("%s %j signs in as %j", (kind, value, expected) => {
  if (expected === null)
    expect(() => credentials(kind, value, "secret")).toThrow(new SessionFailure("rejected"));
  else expect(credentials(kind, value, "secret")).toEqual({ kind, value: expected, password: "secret" });
});

test("a password has 1 to 1024 characters", () => {
  expect(credentials("email", "a@b.ph", " ".repeat(1024)).password).toHaveLength(1024);
  for (const password of ["", "x".repeat(1025)])
    expect(() => credentials("email", "a@b.ph", password)).toThrow(new SessionFailure("rejected"));
});

test("a stored record is read again from its token, and loses what does not belong there", () => {
  const stored = { version: 1, audience: "here", pending: "verify", extra: 1 };
  const session = { token: token(), userId: "forged", aal: "aal2", refresh: "refresh-token" };
  expect(storedSession({ ...stored, session }, "here")).toEqual({
    version: 1,
    audience: "here",
    session: sessionFromToken(token()),
    pending: "verify",
  });
  expect(storedSession({ ...stored, session: null }, "here").session).toBeNull();
  for (const change of [
    { session: undefined },
    { session: {} },
    { version: 2 },
    { audience: "there" },
    { pending: "enrol" },
  ])
    expect(() => storedSession({ ...stored, session: null, ...change }, "here")).toThrow(unknown);
});

test("a kept sign-in is five sound values and nothing else", () => {
  const kept = { version: 1, audience: "here", userId: USER, signedInAt: 1, refresh: "r-_.1234" };
  expect(keptSignIn({ ...kept, extra: 1 }, "here")).toEqual(kept);
  for (const change of [
    { version: 2 },
    { audience: "there" },
    { userId: "root" },
    { signedInAt: 0 },
    { refresh: "r-_.123" },
    { refresh: "refresh token" },
    { refresh: "r".repeat(2049) },
  ])
    expect(() => keptSignIn({ ...kept, ...change }, "here")).toThrow(unknown);
});

test.each([
  [401, "", true],
  [403, `{"error_code":"session_not_found"}`, true],
  [403, `{"error_code":null,"code":"session_not_found"}`, true],
  [403, `{"error_code":"other","code":"session_not_found"}`, false],
  [403, `<html>`, false],
  [400, `{"code":"session_not_found"}`, false],
])("a user read answered %i %s means that the session is gone: %s", async (status, body, gone) => {
  const reply = new Response(body, { status });
  expect(await isRejectedSessionRead(reply)).toBe(gone);
  expect(await reply.text()).toBe(body);
});

test("a server believes a token's claims only for the confirmed user, and before its last second", () => {
  const now = 1_000_999;
  expect(verifiedSessionClaims(token({ exp: 1001, role: "x" }), USER, now)).toMatchObject({ role: "x" });
  const refused = new AccessError("signed_out");
  const upperCase = token({ exp: 1001, sub: USER.toUpperCase() });
  const brokenText = `a.${btoa(`{"sub":"${USER}","aal":"aal1","exp":1001,"x":"\xff"}`)}.c`.replaceAll(
    "=",
    "",
  );
  for (const value of ["", "a.b", token({ exp: 1000 }), token({ exp: "1001" }), upperCase, brokenText])
    expect(() => verifiedSessionClaims(value, USER, now)).toThrow(refused);
});
