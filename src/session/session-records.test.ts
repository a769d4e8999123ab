import { expect, test } from "vitest";
import { token, USER } from "../../test-support/sign-in/tokens";
import { SessionFailure } from "./session-failure";
import { credentials, keptSignIn, storedSession } from "./session-records";
import { sessionFromToken } from "./session-token";

const unknown = new SessionFailure("unknown");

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
