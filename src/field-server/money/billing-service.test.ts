/*
 * These tests send billing requests through the service and check what is stored, what is
 * answered, and what is refused. A request is built at the book's current revision, then posted or
 * asked about with "result". Comparing the database rows before and after shows whether a step
 * wrote anything. Interruptions, lost replies, ended sign-ins and vanished drivers are brought
 * about on purpose to show that a request is stored whole or not at all, and that its fate can
 * still be learned.
 */
import { expect, test } from "vitest";
import { actor, driver, office, owner } from "../../../test-support/records/money";
import { createBilledCompany, ENTRIES, type EntryName } from "../../../test-support/server/billed-company";
import { leaseOf } from "../../../test-support/server/field-server";
import { json } from "../../field-protocol/checks";
import { createFieldBillingService } from "./billing-service";

/** What each entry leaves of its customer's or driver's money, in centavos. */
const balancesAfter: Readonly<Record<EntryName, object>> = {
  opening: { openingDebt: 50_000, openingDeposit: 10_000, openingCredit: 5000, outstanding: 50_000 },
  custody: { opening: 100_000, balance: 100_000 },
  charge: { charges: 200_000, outstanding: 250_000 },
  correction: { charges: 150_000, outstanding: 200_000 },
  receipt: { received: 90_000, unapplied: 105_000 },
  application: { applied: 60_000, outstanding: 140_000 },
  refund: { refunded: 30_000, unapplied: 15_000 },
  writeoff: { writtenOff: 40_000, outstanding: 100_000 },
  reversal: { writtenOff: 0, outstanding: 140_000 },
};

test("requests of every kind are shown as they turn out, and posted once", async () => {
  const { request, reads, send, database, revision: bookRevision } = await createBilledCompany();
  let revision = 0;
  // The order of the entries matters, as the balances add up. Outstanding goes from 50,000 to
  // 250,000 with the charge, to 200,000 when corrected, to 140,000 after 60,000 is applied, to
  // 100,000 after the write-off, and back to 140,000.
  for (const name of Object.keys(ENTRIES) as EntryName[]) {
    const wanted = await request(name);
    const rows = await database.rows();
    const preview = await reads.preview(wanted);
    expect(preview.after).toMatchObject(balancesAfter[name]);
    // Previewing twice gives the same answer, fingerprint included, and the rows compared below
    // prove that neither preview nor the question for a result wrote anything.
    expect(await reads.preview(wanted)).toEqual(preview);
    expect(await send(wanted, "result")).toEqual({ status: "not_found" });
    expect(await database.rows()).toEqual(rows);

    revision += 1;
    // Both posts race with the same request id. They must get the same receipt, and the revision
    // may rise by one only.
    const [committed, repeated] = await Promise.all([send(wanted), send(wanted)]);
    expect(committed).toMatchObject({ status: "committed", receipt: { requestId: name, revision } });
    expect(repeated).toEqual(committed);
  }
  expect(await bookRevision()).toBe(revision);
});

test("a post or an answer that is lost is made good by asking for the result, also after others wrote", async () => {
  const { service, request, send, enter, database } = await createBilledCompany();
  const receipt = await request("receipt");
  const rows = await database.rows();
  // Asking for the result does not trigger the armed interruption. It strikes the post that
  // follows, before anything is stored.
  service.arm("before-post");
  expect(await send(receipt, "result")).toEqual({ status: "not_found" });
  await expect(send(receipt)).rejects.toThrow("Synthetic interruption before field billing commit");
  expect(await database.rows()).toEqual(rows);

  // Here the post is stored and only its answer is lost, so the sender can't tell this failure
  // from the one above without asking.
  service.arm("lost-reply");
  await expect(send(receipt)).rejects.toThrow("Synthetic reply loss after field billing commit");
  // The charge takes the book to revision 2. The receipt is still reported with its own revision
  // 1, and posting it again returns that answer instead of a conflict over the old revision.
  await enter("charge");
  const after = await database.rows();
  const committed = await send(receipt, "result");
  expect(committed).toMatchObject({ status: "committed", receipt: { requestId: "receipt", revision: 1 } });
  expect(await send(receipt)).toEqual(committed);
  expect(await database.rows()).toEqual(after);
});

test("whoever is no owner any more still learns what became of what they sent as one", async () => {
  const { service, request, send, members, seat } = await createBilledCompany();
  const opening = await request("opening");
  service.arm("lost-reply");
  await expect(send(opening)).rejects.toThrow("Synthetic reply loss");
  // The user id stays the same and only the role drops. That is enough to ask about the earlier
  // request, but no longer to post it.
  const demoted = { ...owner, role: "office" } as const;
  members.set(owner.userId, demoted);
  seat(demoted);
  expect(await send(opening, "result")).toMatchObject({ status: "committed" });
  await expect(send(opening)).rejects.toThrow("forbidden");
});

test("what was built on an older reading is refused, and so is an id that is taken", async () => {
  const { request, send, seat, enter, database } = await createBilledCompany();
  const stale = await request("receipt");
  await enter("charge");
  // Built after the charge, so its revision is current and only its id collides. Asking for its
  // result is refused too, rather than answered with the charge's receipt.
  const taken = await request("receipt", { requestId: "charge" });
  const rows = await database.rows();
  await expect(send(stale)).rejects.toThrow("conflict");
  for (const member of [owner, office]) {
    seat(member);
    await expect(send(taken)).rejects.toThrow("conflict");
    await expect(send(taken, "result")).rejects.toThrow("conflict");
  }
  expect(await database.rows()).toEqual(rows);
});

test("a sign-in that ends at any moment stops the change, or leaves it to be asked for", async () => {
  const { deps, desk, seat, request, send } = await createBilledCompany();
  const charge = await request("charge");
  let moment = 0;
  let isStored = false;
  // Each round lets one more check pass before the sign-in ends. The post is refused every time,
  // and the loop stops at the first round whose charge was stored all the same. The cap of 100
  // prevents an endless loop.
  for (; !isStored && moment < 100; moment += 1) {
    let looks = moment;
    const guard = {
      ...deps.guard,
      check(lease: Parameters<typeof deps.guard.check>[0]) {
        // With moment at 2, two checks pass and the third finds no lease.
        if ((looks -= 1) < 0) desk.lease = null;
        return deps.guard.check(lease);
      },
    };
    const ending = createFieldBillingService({ ...deps, guard });
    await expect(send(charge, "post", ending)).rejects.toThrow("forbidden");
    seat(owner);
    isStored = (await send(charge, "result")).status === "committed";
  }
  expect(isStored).toBe(true);
  // The counter equals the rounds run, so at least six ended with nothing stored before one was
  // committed.
  expect(moment).toBeGreaterThan(6);
});

test("nobody is billed who leaves meanwhile, or whom the company has archived", async () => {
  const { deps, database, request, send, changeCustomer } = await createBilledCompany();
  const custody = await request("custody");
  const receipt = await request("receipt");
  const charge = await request("charge");
  const rows = await database.rows();
  // The driver is found a given number of times and is then gone. Even after three successful
  // lookups the post must still fail, so it has to look a fourth time.
  for (let left = 0; left < 4; left += 1) {
    let looks = left;
    const leaving = createFieldBillingService({
      ...deps,
      driver: (...wanted) => ((looks -= 1) < 0 ? null : deps.driver(...wanted)),
    });
    await expect(send(custody, "post", leaving)).rejects.toThrow("conflict");
  }
  expect(await database.rows()).toEqual(rows);
  // Both requests were built while the customer was still active.
  await changeCustomer({ status: "archived" });
  for (const wanted of [receipt, charge]) await expect(send(wanted)).rejects.toThrow("conflict");
});

test.each([
  ["an owner", "may", leaseOf(owner)],
  ["an owner without authenticator", "may not", leaseOf(actor("owner", { aal: "aal1" }))],
  ["office staff", "may not", leaseOf(office)],
  ["a driver", "may not", leaseOf(driver)],
  ["nobody", "may not", null],
])("%s %s set an opening balance", async (_who, allowed, lease) => {
  const { desk, service, reads, request } = await createBilledCompany();
  const opening = await request("opening");
  // Without a sign-in there is no user id or token to send, so the owner's are borrowed. The
  // missing lease must still lead to a refusal.
  const { userId, token } = lease ?? leaseOf(owner);
  desk.lease = lease;
  // The post comes last: for the owner it succeeds and moves the book on, after which the preview
  // would be a conflict.
  for (const ask of [
    () => reads.context(ENTRIES.opening.intent),
    () => reads.preview(opening),
    () => service.send(json(opening), userId, token, "post"),
  ]) {
    await (allowed === "may" ? ask() : expect(ask()).rejects.toThrow("forbidden"));
  }
});
