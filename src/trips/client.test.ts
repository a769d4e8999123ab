/*
 * Runs the trips client against a fake fetcher, so that addresses, bodies and errors can be
 * compared without a network. The main contrast is between questions and writes: the same bad
 * answer gives a read a definite refusal, but leaves a write uncertain. The other tests cover what
 * is sent, what is stopped before sending, and which origins are refused.
 */
import { expect, test, vi } from "vitest";
import {
  assignment,
  cancellation,
  COMPANY,
  creation,
  id,
  ID,
  TRIP,
} from "../../test-support/records/trip-requests";
import { AccessError } from "../app-api/access-error";
import type { Fetcher } from "../app-api/http-request";
import { TeamError } from "../app-api/team-error";
import { createTripHttpClient, UncertainTripWrite } from "./client";

const ORIGIN = "https://api.pantrova.test";
const client = (fetcher: Fetcher, token = "a.b-c_d", origin = ORIGIN) =>
  createTripHttpClient({ origin, getToken: async () => token, fetcher });

const signedOut = new AccessError("signed_out");
const mfaRequired = new AccessError("mfa_required");
const forbidden = new TeamError("forbidden");
const conflict = new TeamError("conflict");
const unavailable = new TeamError("unavailable");
/**
 * Expected with the company id as `COMPANY` has it, although the save below passes it in capitals.
 */
const open = new UncertainTripWrite(id(1), COMPANY);

// For a 403 the body decides: a readable "mfa_required" has its own error, and anything else is
// "forbidden". A 200 doesn't suffice either, as the last three such rows have bodies that fail the
// check. A null status stands for a request that got no answer.
test.each([
  [401, "", signedOut],
  [403, '{"error":"mfa_required"}', mfaRequired],
  [403, "<html>", forbidden],
  [409, "", conflict],
  [400, "", unavailable],
  [500, "", unavailable],
  [200, "<html>", unavailable],
  [200, '{"records":[]}', unavailable],
  [200, '{"tripId":"","version":2}', unavailable],
  [null, "", unavailable],
])("status %s with %j refuses a read, and leaves a write open", async (status, body, refusal) => {
  const trips = client(async () => {
    if (status === null) throw new TypeError("Failed to fetch");
    // A response body can be read once, so each of the three calls below needs a new `Response`.
    return new Response(body, { status });
  });
  // The whole error is compared: its kind, its reason and the ids that it carries.
  await expect(trips.list(COMPANY)).rejects.toStrictEqual(refusal);
  await expect(trips.receipt(COMPANY, assignment())).rejects.toStrictEqual(refusal);
  // Even a 401 or 409 is not taken as proof that the write was left undone.
  await expect(trips.save(COMPANY.toUpperCase(), assignment())).rejects.toStrictEqual(open);
});

test("each question has its own address, and carries the request as it was checked", async () => {
  const asked: unknown[] = [];
  // Answers are handed out in order, so this list must keep the order of the calls below. The null
  // is the reply for a receipt that isn't there.
  const answers = [
    { records: [], nextAfterId: null },
    { records: [], nextAfterId: null },
    null,
    { tripId: id(9), version: 1, state: "draft" },
    { tripId: TRIP, version: 2, state: "assigned" },
    { tripId: TRIP, version: 3, state: "cancelled" },
  ];
  const trips = client(async (address, { method = "GET", body }) => {
    asked.push([method, address.replace(`${ORIGIN}/v1/companies/${COMPANY}/`, ""), body]);
    return Response.json(answers.shift());
  });
  const upper = COMPANY.toUpperCase();
  await trips.list(upper);
  await trips.list(upper, ID(1));
  await expect(trips.receipt(upper, creation())).resolves.toBeNull();
  // Awaited one by one, since both the answers and the record in `asked` depend on order. A save
  // sends the `command` alone, while the receipt above sends the whole request.
  for (const request of [creation(), assignment(), cancellation()]) await trips.save(upper, request);
  expect(asked).toEqual([
    ["GET", "trips?pageSize=50", undefined],
    ["GET", `trips?pageSize=50&afterId=${ID(1)}`, undefined],
    ["POST", "trips/result", JSON.stringify(creation())],
    ["POST", "trips", JSON.stringify(creation().command)],
    ["POST", "trips/assign", JSON.stringify(assignment().command)],
    ["POST", "trips/cancel", JSON.stringify(cancellation().command)],
  ]);
});

test("what could only be refused is not sent", async () => {
  const fetcher = vi.fn<Fetcher>();
  await expect(client(fetcher).list(COMPANY, "trip-1")).rejects.toThrow("invalid_request");
  await expect(client(fetcher).save(COMPANY, cancellation({ reason: " " }))).rejects.toThrow("Invalid text");
  // A token with a space in it counts as signed out. The error is not the uncertain one, because
  // nothing was sent.
  await expect(client(fetcher, "a b").save(COMPANY, assignment())).rejects.toStrictEqual(signedOut);
  expect(fetcher).not.toHaveBeenCalled();
});

// Each entry departs from a bare HTTPS origin in some way, such as a port, a path, a query, a user
// or a missing scheme. The refusal comes when the client is made, before any request.
test.each([
  "http://api.pantrova.test",
  "https://api.pantrova.test:8443",
  "https://api.pantrova.test/api",
  "https://api.pantrova.test/?a",
  "https://user@api.pantrova.test",
  "https://abc123.supabase.co/functions/v1/api",
  "api.pantrova.test",
])("the trips API is not served at %s", (origin) => {
  expect(() => client(vi.fn<Fetcher>(), "a", origin)).toThrow("A canonical HTTPS API origin is required");
});
