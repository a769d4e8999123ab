import { expect, test } from "vitest";
import { isRejectedSessionRead } from "./session-failure";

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
