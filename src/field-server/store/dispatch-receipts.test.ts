/*
 * Checks who gets the stored receipt of a dispatch request back, and what makes a stored row
 * unacceptable. The tests start from one request that an office member has committed in a fresh
 * database. The first then varies the reader, the request and the company; the second rewrites the
 * stored texts and seals them anew, so that the checks behind the seal have to refuse them.
 */
import { expect, test } from "vitest";
import { createTrip, dispatch, dispatchReceipt } from "../../../test-support/records/dispatch";
import { digest, sha256, uuid } from "../../../test-support/records/field";
import { actor, office, owner } from "../../../test-support/records/money";
import { createFieldDatabase } from "../../../test-support/server/field-server";
import { json } from "../../field-protocol/checks";
import type { DispatchRequest } from "../../field-protocol/dispatch/dispatch-messages";
import type { ActorFacts } from "../../money-book/model/snapshots";
import { readDispatchReceipt, requireUnusedDispatchId, saveDispatchReceipt } from "./dispatch-receipts";

const request = dispatch(createTrip(1));
const receipt = dispatchReceipt(request);
/**
 * Carries a token and a lease id besides the actor's facts, to show that saving leaves them out.
 */
const lease = { ...office, aal: "aal1", token: "secret", leaseId: "lease-1" } as const;

/** The office member's committed request. */
async function committed() {
  const database = createFieldDatabase();
  await database.transaction((tx) => saveDispatchReceipt(tx, lease, request, receipt, digest));
  const read = (by: ActorFacts = office, wanted: DispatchRequest = request) =>
    database.transaction((tx) => readDispatchReceipt(tx, by, wanted, digest));
  return { database, read };
}

test("a committed request answers its sender alone, and its id is taken for the whole company", async () => {
  const { database, read } = await committed();
  expect(await read()).toEqual(receipt);
  // The same user id with the owner's role: the present role is not compared with the stored one.
  expect(await read({ ...owner, userId: office.userId })).toEqual(receipt);
  // An id that was never committed gives null, even to somebody else; only a row that exists can
  // conflict.
  expect(await read(owner, dispatch(createTrip(1), { requestId: uuid(901) }))).toBeNull();
  expect(await read(actor("office", { companyId: "south" }))).toBeNull();

  // The id is found within the company, but under another user.
  await expect(read(owner)).rejects.toThrow("conflict");
  // The sender is right here, but the stored bytes are those of the first trip.
  await expect(read(office, dispatch(createTrip(2)))).rejects.toThrow("conflict");
  await database.transaction(async (tx) => {
    await expect(requireUnusedDispatchId(tx, office.companyId, request.requestId)).rejects.toThrow(
      "conflict",
    );
    // A missing id is refused before the table is asked, so it cannot pass as unused.
    await expect(requireUnusedDispatchId(tx, office.companyId, undefined)).rejects.toThrow("unavailable");
    await requireUnusedDispatchId(tx, "south", request.requestId);
  });
  expect(JSON.stringify(await database.rows())).not.toContain("secret");
});

test.each<[string, string, object]>([
  ["a receipt that says something else", "unavailable", { receipt: { ...receipt, version: 7 } }],
  ["a sender with a token", "invalid", { actor: lease }],
  ["a sender who had left", "conflict", { actor: { ...office, active: false } }],
  ["an owner without authenticator", "conflict", { actor: { ...office, role: "owner", aal: "aal1" } }],
])("%s is not believed, even under its own seal", async (_fault, reason, changes) => {
  const { database, read } = await committed();
  const texts = { actor: json(office), bytes: json(request), receipt: json(receipt) };
  for (const [name, value] of Object.entries(changes)) Object.assign(texts, { [name]: json(value) });
  // Changes the row in place; the bytes column keeps the request as it was committed.
  const store = (sha: string) =>
    database.execute("UPDATE field_dispatch_completed SET actor=?,receipt=?,sha256=?", [
      texts.actor,
      texts.receipt,
      sha,
    ]);
  // This digest fits the altered texts, so the read gets past the seal and fails for the reason in
  // the table. The owner with aal1, for example, fails because aal1 is accepted for the office
  // role alone.
  await store(sha256(json(texts)));
  await expect(read()).rejects.toThrow(reason);
  // With a digest that does not fit, the reason is the same in each case, as the seal is compared
  // before the texts are parsed.
  await store(sha256("another text"));
  await expect(read()).rejects.toThrow("unavailable");
});
