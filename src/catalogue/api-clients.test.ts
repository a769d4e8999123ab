/*
 * Runs the team and catalogue clients through the same situations, to pin down which error each
 * kind of call gives. Reads may simply fail, but a write whose outcome isn't known must end in an
 * "uncertain" error that carries ids, so that it isn't taken for a refusal. `clients` builds the
 * five calls over one fake fetcher and token source, and the tests vary the server's answer, the
 * token or the request. A last test asks the shared API client directly.
 */
import { expect, test, vi } from "vitest";
import { AccessError } from "../app-api/access-error";
import { createApiClient } from "../app-api/api-client";
import type { Fetcher } from "../app-api/http-request";
import { TeamError } from "../app-api/team-error";
import { createTeamHttpClient, UncertainTeamWrite } from "../team/team-client";
import { createCatalogueHttpClient, UncertainCatalogueWrite } from "./catalogue-client";
import type { CatalogueSaveRequest } from "./catalogue-records";

/**
 * Upper case on purpose: paths and uncertain errors are expected with the lower-case `id`, while
 * request bodies keep this spelling.
 */
const ID = "ABCDEF00-0000-4000-8000-000000000001";
const id = ID.toLowerCase();
const save: CatalogueSaveRequest = {
  requestId: ID,
  recordId: null,
  expectedVersion: 0,
  definition: { kind: "truck", label: " ABC 123 ", status: "active", ownership: "owned" },
};
const renaming = { requestId: ID, userId: ID, name: "  Ana  Cruz " };

/**
 * The calls are functions, so nothing is sent until a test calls them. Their order matters, since
 * the expected outcomes and requests below are matched to them by place.
 */
function clients(fetcher: Fetcher, getToken = async (): Promise<string | null> => "a.b-c_d") {
  const options = { origin: "https://api.pantrova.test", getToken, fetcher };
  const team = createTeamHttpClient(options);
  const catalogue = createCatalogueHttpClient(options);
  return {
    "a read": () => team.read(ID),
    "a list": () => catalogue.list(ID, { kind: "truck" }),
    "a look-up": () => catalogue.receipt(ID, save),
    "a team write": () => team.write("rename_member", ID, renaming),
    "a save": () => catalogue.save(ID, save),
  };
}

/**
 * The rejected promise is made only when a token is asked for. Made earlier, it could count as an
 * unhandled rejection.
 */
const refusing = (failure: Error) => () => Promise.reject<string>(failure);
const signedOut = new AccessError("signed_out");
const mfaRequired = new AccessError("mfa_required");
const invalid = new TeamError("invalid_request");
const forbidden = new TeamError("forbidden");
const conflict = new TeamError("conflict");
const unavailable = new TeamError("unavailable");
const teamOpen = new UncertainTeamWrite(id);
const saveOpen = new UncertainCatalogueWrite(id, id);

// Outcomes stand in the order read, list, look-up, team write, save. A 404, for example, makes the
// first three `unavailable` but leaves both writes uncertain, whereas 400 and 413 settle a write
// as `invalid_request`. A 200 with the status "forbidden" is a refusal for the team write alone;
// the save stays open.
test.each([
  [401, "", [signedOut, signedOut, signedOut, signedOut, signedOut]],
  [403, '{"error":"mfa_required"}', [mfaRequired, mfaRequired, mfaRequired, mfaRequired, mfaRequired]],
  [403, "<html>", [forbidden, forbidden, forbidden, forbidden, forbidden]],
  [400, "", [unavailable, unavailable, unavailable, invalid, invalid]],
  [413, "", [unavailable, unavailable, unavailable, invalid, invalid]],
  [409, "", [unavailable, unavailable, conflict, conflict, conflict]],
  [404, "", [unavailable, unavailable, unavailable, teamOpen, saveOpen]],
  [500, "{}", [unavailable, unavailable, unavailable, teamOpen, saveOpen]],
  [200, "<html>", [unavailable, unavailable, unavailable, teamOpen, saveOpen]],
  [200, "{}", [unavailable, unavailable, unavailable, teamOpen, saveOpen]],
  [200, '{"status":"forbidden"}', [unavailable, unavailable, unavailable, forbidden, saveOpen]],
  [null, "", [unavailable, unavailable, unavailable, teamOpen, saveOpen]],
])("status %s with %j: only a certain refusal is reported as one", async (status, body, outcomes) => {
  const calls = clients(async () => {
    // `fetch` rejects with a `TypeError` when the network fails, so there is no status at all.
    if (status === null) throw new TypeError("Failed to fetch");
    return new Response(body, { status });
  });
  for (const [place, call] of Object.values(calls).entries()) {
    // The whole error is compared: its kind, its reason and the ids that it carries.
    await expect(call()).rejects.toStrictEqual(outcomes[place]);
  }
});

test("a refusal whose body never ends is still a refusal", async () => {
  vi.useFakeTimers();
  // This stream never gives a chunk and never closes, so reading the body can't finish by itself.
  const calls = clients(async () => new Response(new ReadableStream(), { status: 403 }));
  // The expectation is attached before the time is moved on, and awaited only after. Awaiting it
  // first would hang, because fake time stands still until the test advances it.
  const refused = expect(Promise.allSettled(Object.values(calls).map((call) => call()))).resolves.toEqual(
    Array.from({ length: 5 }, () => ({ status: "rejected", reason: forbidden })),
  );
  await vi.advanceTimersByTimeAsync(10_000);
  await refused;
  vi.useRealTimers();
});

// An `AccessError` or `TeamError` from the token source reaches the caller as it is; any other
// error becomes `unavailable`. Writes aren't uncertain here, since no request went out.
test.each<[string, () => Promise<string | null>, Error]>([
  ["no token", async () => null, signedOut],
  ["a token of another form", async () => "a+b", signedOut],
  ["a refusal", refusing(mfaRequired), mfaRequired],
  ["a refusal of the company", refusing(forbidden), forbidden],
  ["a store that is locked", refusing(new Error("Locked")), unavailable],
])("with %s nothing is sent", async (_, getToken, outcome) => {
  const fetcher = vi.fn<Fetcher>();
  for (const call of Object.values(clients(fetcher, getToken)))
    await expect(call()).rejects.toStrictEqual(outcome);
  expect(fetcher).not.toHaveBeenCalled();
});

test("a request that fails its checks asks for no token", async () => {
  const getToken = vi.fn<() => Promise<string>>();
  const options = { origin: "https://api.pantrova.test", getToken, fetcher: vi.fn<Fetcher>() };
  const team = createTeamHttpClient(options);
  const catalogue = createCatalogueHttpClient(options);
  const loop: Record<string, unknown> = {};
  // A record that contains itself makes `JSON.stringify` throw, and the caller must get
  // `invalid_request` instead of that error.
  loop["requestId"] = loop;
  // Each call breaks one rule, such as a company id of the wrong form or a missing query. `save`
  // has no record id, so it passes with the expected version 0 but not with 1.
  for (const call of [
    team.read("north"),
    team.write("rename_member", "north", renaming),
    team.write("issue_backup_codes", null, loop as never),
    catalogue.list(ID, { kind: "truck", pageSize: 60 }),
    catalogue.list(ID, null as never),
    catalogue.save(ID, { ...save, expectedVersion: 1 }),
    catalogue.receipt("north", save),
  ])
    await expect(call).rejects.toStrictEqual(invalid);
  expect(getToken).not.toHaveBeenCalled();
});

test("what is sent is the caller's text, to the company's own path", async () => {
  const sent: unknown[] = [];
  const calls = clients(async (address, { method, headers, body }) => {
    sent.push([method, address, headers, body]);
    // The status is of no interest here. Every call fails with it, and the failures are dropped
    // below so that all five requests are recorded.
    return new Response("", { status: 500 });
  });
  for (const call of Object.values(calls)) await call().catch(() => {});
  const company = `https://api.pantrova.test/v1/companies/${id}`;
  const headers = { Authorization: "Bearer a.b-c_d", "Content-Type": "application/json" };
  // The bodies keep the upper-case id and the spaces around the label and name, although the path
  // has the id in lower case. The look-up posts the same body as the save, to a path of its own.
  // An undefined method means GET to `fetch`.
  expect(sent).toEqual([
    [undefined, `${company}/team`, headers, undefined],
    [undefined, `${company}/catalogue?kind=truck`, headers, undefined],
    ["POST", `${company}/catalogue/result`, headers, JSON.stringify(save)],
    ["POST", `${company}/members/name`, headers, JSON.stringify(renaming)],
    ["POST", `${company}/catalogue`, headers, JSON.stringify(save)],
  ]);
});

// With `refusals` set to "none", even 401, 403 and 409 don't count as proof that nothing was
// written, unlike in the table above.
test("a write that no status settles stays open at every one", async () => {
  for (const status of [401, 403, 409]) {
    const fetcher = async () => new Response("{}", { status });
    const api = createApiClient({ origin: "https://api.pantrova.test", getToken: async () => "a", fetcher });
    const call = { path: "/v1/companies", body: "{}", refusals: "none", parse: () => null } as const;
    // `toBe` asks for the very error that `unproven` returned, not just an equal one.
    await expect(api.ask({ ...call, unproven: () => saveOpen })).rejects.toBe(saveOpen);
  }
});
