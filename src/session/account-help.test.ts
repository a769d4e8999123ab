/*
 * Checks the ways into an account without a working password: driver setup, password reset, the
 * sample contacts and the Google token, along with the reading of mobile numbers. A scripted
 * service plays the server: it hands out its replies in order, records each body sent and numbers
 * the request ids, so a test can tell a repeated request from a new one.
 */
import { expect, test, vi } from "vitest";
import type { Fetcher } from "../app-api/http-request";
import { phMobile } from "../basics/ph-mobile";
import type { GoogleSignIn } from "../platform/ports";
import { createDriverSetup, previewDriverSetup } from "./account-setup";
import { createGoogleIdToken } from "./google-id-token";
import { createPasswordReset } from "./password-reset";
import { SAMPLE_SETUP } from "./sample-sign-in";

const ENDPOINT = "https://project1.supabase.co/functions/v1/driver-setup";

/**
 * Replies are used up in order by whoever asks first, even when two clients share the options.
 */
function service(...replies: [status: number, body: string][]) {
  const sent: Record<string, string>[] = [];
  let ids = 0;
  const fetcher: Fetcher = async (_, { body }) => {
    sent.push(JSON.parse(body as string));
    const [status, text] = replies.shift() ?? [];
    // Both a status of 0 and a list that has run out end here, as a fetch does when no reply comes
    // back.
    if (!status) throw new TypeError("Failed to fetch");
    return new Response(text, { status });
  };
  const newRequestId = () => `request-${(ids += 1)}`;
  return { sent, options: { url: ENDPOINT, publishableKey: "sb_publishable_a-B_1", fetcher, newRequestId } };
}

// The same reply can mean different things to the two calls. "created" counts only for a setup,
// and "reset" and "unconfirmed" only for a reset. A good body under status 500 proves nothing, as
// the status must be a success too.
test.each([
  [200, '{"status":"created"}', "created", "unavailable"],
  [200, '{"status":"reset"}', "unavailable", "reset"],
  [200, '{"status":"pending"}', "unavailable", "unavailable"],
  [200, "<html>", "unavailable", "unavailable"],
  [400, "", "refused", "refused"],
  [403, "", "refused", "refused"],
  [409, '{"error":"unconfirmed"}', "unavailable", "unconfirmed"],
  [500, '{"status":"created"}', "unavailable", "unavailable"],
  [0, "", "unavailable", "unavailable"],
] as const)("status %i with %j means %s to a setup and %s to a reset", async (status, body, setup, reset) => {
  // The reply is listed twice because each of the two calls takes one.
  const { options } = service([status, body], [status, body]);
  expect(await createDriverSetup(options)("+639171234567", "code", "password")).toBe(setup);
  expect(await createPasswordReset(options)("a@b.ph", "code", "123456", "password")).toBe(reset);
});

test("each setup is a request of its own, and names the contact by its kind", async () => {
  // No replies are scripted, so both requests fail. Their bodies are recorded before that, and a
  // setup resolves with an outcome instead of rejecting.
  const { sent, options } = service();
  const setup = createDriverSetup(options);
  await setup("a@b.ph", "code", "password");
  await setup("+639171234567", "code", "password");
  expect(sent).toEqual([
    { email: "a@b.ph", code: "code", password: "password", requestId: "request-1" },
    { phone: "+639171234567", code: "code", password: "password", requestId: "request-2" },
  ]);
});

test("without any connection nothing is sent, and nothing can have happened", async () => {
  const { sent, options } = service();
  // With no reply scripted, a request that went out would still leave its body in `sent`, so the
  // empty list proves that the check comes first.
  const offline = { ...options, isOffline: async () => true };
  expect(await createDriverSetup(offline)("+639171234567", "code", "password")).toBe("no_signal");
  expect(await createPasswordReset(offline)("a@b.ph", "code", "123456", "password")).toBe("no_signal");
  expect(sent).toEqual([]);
});

test("a reset keeps its request until its result is known, and lends it to no other", async () => {
  const { sent, options } = service(
    [500, ""],
    [409, '{"error":"unconfirmed"}'],
    [403, ""],
    [500, ""],
    [500, ""],
  );
  const reset = createPasswordReset(options);
  await reset("a@b.ph", "code", "111111", "password");
  await reset("a@b.ph", "code", "222222", "password");
  await reset("a@b.ph", "code", "333333", "password");
  await reset("a@b.ph", "code", "444444", "password");
  await reset("a@b.ph", "code", "444444", "another password");
  await reset("other@b.ph", "code", "444444", "another password");
  // The 500 and the unconfirmed 409 leave the result open, so the first three calls share
  // request-1 even though the six digits change. The 403 settles it, and the fourth call gets
  // request-2. Its 500 leaves that one open, but a new password makes it request-3 and another
  // contact request-4.
  expect(sent.map(({ requestId }) => requestId)).toEqual([1, 1, 1, 2, 3, 4].map((id) => `request-${id}`));
});

test.each([
  { url: `${ENDPOINT}/` },
  { url: "driver-setup" },
  { url: undefined as never },
  { url: ENDPOINT.replace("project1", "Project1") },
  { url: ENDPOINT.replace("https", "http") },
  { url: ENDPOINT.replace("supabase.co", "example.com") },
  { url: `${ENDPOINT}?key=1` },
  { publishableKey: "sb_secret_1" },
  { publishableKey: "sb_publishable_" },
  { publishableKey: undefined as never },
])("the configuration %j is refused", (fault) => {
  // The fault is spread last and replaces the valid value, also when it is undefined. Both
  // factories throw on creation, before anything is asked.
  const options = { ...service().options, ...fault };
  expect(() => createDriverSetup(options)).toThrow("Invalid driver setup configuration");
  expect(() => createPasswordReset(options)).toThrow("Invalid password reset configuration");
});

test("the sample contacts can be set up once each", async () => {
  const setup = previewDriverSetup();
  const { phone, email, code } = SAMPLE_SETUP;
  // The code is compared before the contact is taken off the waiting set, so a wrong code does not
  // use up the contact's one setup.
  expect(await setup(phone, "TRVK-3816-5275", "")).toBe("refused");
  expect(await setup("+639171234567", code, "")).toBe("refused");
  // Case, blanks and dashes in a code do not count. The same contact is refused on the next line
  // because it has left the set, while the e-mail address still has its own turn.
  expect(await setup(phone, code.toLowerCase().replaceAll("-", " "), "")).toBe("created");
  expect(await setup(phone, code, "")).toBe("refused");
  expect(await setup(` ${email.toUpperCase()} `, code, "")).toBe("created");
});

// The accepted forms start with 0, 63 or +63, followed by ten digits that begin with 9. The bare
// ten digits are refused.
test.each([
  ["0917 123-4567", "+639171234567"],
  ["(63) 9171234567", "+639171234567"],
  ["+639171234567", "+639171234567"],
  ["08171234567", null],
  ["091712345678", null],
  ["9171234567", null],
])("the mobile number %s is %s", (text, number) => {
  expect(phMobile(text)).toBe(number);
});

test("a Google account is asked for anew each time, and nothing of it stays", async () => {
  const calls: string[] = [];
  const google: GoogleSignIn = {
    configure: (id) => void calls.push(id),
    requireServices: async () => void calls.push("services"),
    signIn: vi
      .fn<GoogleSignIn["signIn"]>()
      .mockResolvedValueOnce("a.b.c")
      .mockResolvedValueOnce(null)
      .mockRejectedValueOnce(new Error("DEVELOPER_ERROR")),
    async signOut() {
      calls.push("out");
      throw new Error("No account");
    },
  };
  const ask = createGoogleIdToken("client", google);
  // The array awaits its items one after the other, so the first call takes the token and the
  // second the null.
  expect([await ask(), await ask()]).toEqual(["a.b.c", null]);
  await expect(ask()).rejects.toThrow("Google sign-in unavailable");
  // "client" appears once, so configuring is done once for all three calls. `signOut` rejects each
  // time without changing an outcome, and it also runs when the sign-in itself fails.
  expect(calls.join(" ")).toBe("client services out services out services out");
});
