/*
 * Tests the path of a driver's money report from admission to the office's decision and back to
 * the driver, against services built on test records. `reportedDesk` supplies the two reports that
 * many tests start from, `seat` changes who is signed in, and `desk.lease` replaces the sign-in
 * directly. Refusals are often followed by a comparison of all database rows, which shows that
 * nothing was half written. Several tests also swap one dependency for a version that fails after
 * a chosen number of calls, to reach the moments between two steps.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { collectionClaim, expenseClaim, photo } from "../../../test-support/records/field";
import {
  actor,
  allocateFuel,
  at,
  collectionFacts,
  COMPANY,
  driver,
  event,
  inOrder,
  office,
  owner,
  recordDriverCash,
  recordReceipt,
  recordReimbursement,
  reverseFuel,
  reviewCollection,
  reviewExpense,
  setCoverage,
  submitCollection,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import { leaseOf } from "../../../test-support/server/field-server";
import { createMoneyServices } from "../../../test-support/server/money-services";
import type { SendMode } from "../../field-protocol/checks";
import type { FieldClaim } from "../../field-protocol/claim";
import type { FieldDownload } from "../../field-protocol/download";
import { verifiedEvidence } from "../../field-protocol/hosted/hosted-proof-reads";
import type { MoneyCommand } from "../../money-book/model/commands";
import { createFieldFinancialService } from "./financial-service";

/**
 * These are the photos a reviewer claims to have seen. The claim alone doesn't carry an approval:
 * the same user must also have opened them through `look`.
 */
const viewedAttachmentIds = [photo(1).id];

/** ₱1 of fuel from company money, with its photo, and ₱2 from the customer, both reported. */
async function reportedDesk(...options: Parameters<typeof createMoneyServices>) {
  const made = await createMoneyServices(...options);
  await made.report(
    (download) => expenseClaim(download, 1),
    (download) => collectionClaim(download, 2),
  );
  return made;
}

test("a driver's reports enter the book once, and the driver is told what the office decided", async () => {
  const { service, desk, revision, post, look, seat } = await reportedDesk();
  // With `admit` false, a report that isn't in the book is a conflict and leaves no trace: the
  // list stays empty and the revision stays 0.
  await expect(service.prepare("report-1", false)).rejects.toThrow("conflict");
  expect(await service.decisions()).toEqual([]);
  expect(await revision()).toBe(0);

  // Two calls at the same moment must end in one admission, with both callers getting the same
  // book id.
  const [collection, again] = await Promise.all([service.prepare("report-2"), service.prepare("report-2")]);
  expect(again).toEqual(collection);
  expect(collection).toEqual({
    view: "collection",
    sourceId: expect.stringMatching(/^field_[0-9a-f]{64}$/),
    action: "review-collection",
  });
  const fuel = await service.prepare("report-1");
  expect(fuel).toMatchObject({ view: "expense", action: "review" });
  expect(await service.prepare("report-1", false)).toEqual(fuel);
  // Five calls of `prepare` have been made by now, but the revision counts one step for each of
  // the two reports.
  expect(await revision()).toBe(2);

  await post(reviewCollection({ collectionId: collection.sourceId }));
  await look("report-1", photo(1).id);
  await post(reviewExpense({ expenseId: fuel.sourceId, viewedAttachmentIds }));
  // `report-2` comes first because it was opened first. Version 1 is the admission and version 2
  // the review.
  expect(await service.decisions()).toEqual([
    { sourceId: "report-2", status: "approved", version: 2 },
    { sourceId: "report-1", status: "approved", version: 2 },
  ]);

  await expect(service.outcomes()).rejects.toThrow("forbidden");
  seat(driver);
  // Custody is 200 centavos, the ₱2 collected from the customer. The ₱1 of fuel was company money,
  // so nothing is owed to the driver.
  expect(await service.outcomes()).toMatchObject({
    userId: driver.userId,
    rows: [
      { sourceId: "report-1", bookId: fuel.sourceId, status: "approved" },
      { sourceId: "report-2", bookId: collection.sourceId, status: "approved" },
    ],
    totals: { custodyCentavos: 200, personalPayableCentavos: 0, reimbursedCentavos: 0 },
  });
  desk.lease = leaseOf(driver, { online: false });
  await expect(service.outcomes()).rejects.toThrow("forbidden");
});

test("a payment whose reference another one has used is told apart from those that wait", async () => {
  const { service, report } = await createMoneyServices();
  // Only the reference differs from an ordinary collection claim, so whatever sets these payments
  // apart in the results comes from it.
  const withReference = (n: number, reference: string) => (download: FieldDownload) => {
    const claim = collectionClaim(download, n);
    return { ...claim, payload: { ...claim.payload, reference } } as FieldClaim;
  };
  // " Cash" counts as the same reference as "cash" in spite of its space and capital. "OR 7" is
  // used by nobody, so `report-3` just waits and appears in neither list below.
  await report(withReference(1, "cash"), withReference(2, " Cash"), withReference(3, "OR 7"));
  // A clash between two waiting reports doesn't count yet: a reference is used once a record in
  // the book has it.
  expect(await service.decisions()).toEqual([]);
  await service.prepare("report-1");
  expect(await service.decisions()).toEqual([
    { sourceId: "report-1", status: "pending", version: 1 },
    { sourceId: "report-2", status: "reference_used", version: 0 },
  ]);
});

test("an expense is approved by whoever has seen all of its photos", async () => {
  const { service, seat, post, look } = await reportedDesk();
  const { sourceId: expenseId } = await service.prepare("report-1");
  const approve = () => post(reviewExpense({ expenseId, viewedAttachmentIds }));
  await expect(approve()).rejects.toThrow("forbidden");
  await look("report-1", photo(1).id);
  // Having seen a photo belongs to one user. The owner can't approve on the strength of what the
  // office has opened.
  seat(owner);
  await expect(approve()).rejects.toThrow("forbidden");
  seat(office);
  // What was seen is held by the service and can be forgotten, after which the same office member
  // has to look again.
  service.clearProofReads();
  await expect(approve()).rejects.toThrow("forbidden");
  await look("report-1", photo(1).id);
  expect((await approve()).status).toBe("committed");
});

test("a report whose photo is gone is neither taken in nor decided", async () => {
  // With `verifiedEvidence` a photo counts as present when the database has a verified record of
  // it. None is written at first, so the first `prepare` fails.
  const { server, database, service, post } = await reportedDesk({ changes: { verify: verifiedEvidence } });
  await expect(service.prepare("report-1")).rejects.toThrow("unavailable");
  await server.transaction(COMPANY, office.userId, async ({ state, evidence }) => {
    const { claim, wire, authorId } = state.claims[0]!;
    const { id: photoId, ...facts } = claim.evidence[0]!;
    // The record is tied to the author, the report and the hash of the report as it was sent,
    // besides the facts of the photo itself.
    const upload = { authorId, sourceId: claim.sourceId, wireSha256: wire.sha256 };
    await evidence!.addVerified({ ...upload, photoId, ...facts, verifiedAt: at(1) });
  });
  const { sourceId: expenseId } = await service.prepare("report-1");
  await database.execute("DELETE FROM field_evidence_verified");
  // Even a rejection needs the photo to be there, so a report can't be turned down unseen after
  // its proof was lost.
  const reject = reviewExpense({ expenseId, decision: "rejected" });
  await expect(post(reject)).rejects.toThrow("unavailable");
  // Being in the book already doesn't help, because `prepare` tests the photos before it looks for
  // an earlier admission.
  await expect(service.prepare("report-1")).rejects.toThrow("unavailable");
});

test("hosted photos are tested by what was written down of them, and by nothing else", async () => {
  const { deps } = await createMoneyServices();
  const hosted = { sessionId: "session-1", check: async () => {}, sign: async () => "" };
  // The wrong pairing fails when the service is made, before it could answer a single request.
  expect(() => createFieldFinancialService({ ...deps, hosted })).toThrow("unavailable");
  createFieldFinancialService({ ...deps, hosted, verify: verifiedEvidence });
});

test("a post or an answer that is lost is made good by asking for the result, or by posting again", async () => {
  const { service, database, request } = await reportedDesk();
  const { sourceId: collectionId } = await service.prepare("report-2");
  const bytes = await request(reviewCollection({ collectionId }));
  const send = (mode: SendMode) => service.send(bytes, office.userId, office.userId, mode);
  const rows = await database.rows();

  // Asking for the result doesn't set off the armed fault; it strikes at the post, before anything
  // is stored.
  service.arm("before-post");
  expect(await send("result")).toEqual({ status: "not_found" });
  await expect(send("post")).rejects.toThrow("Synthetic interruption before field financial decision");
  expect(await database.rows()).toEqual(rows);

  // Here the decision is stored and just the answer is lost. The sender learns the outcome from
  // "result", and a second post returns the same receipt without touching a row.
  service.arm("lost-reply");
  await expect(send("post")).rejects.toThrow("Synthetic reply loss after field financial commit");
  const after = await database.rows();
  const committed = await send("result");
  expect(committed).toEqual({
    status: "committed",
    receipt: {
      protocol: 1,
      companyId: COMPANY,
      requestId: "collection-review-1",
      kind: "review-collection",
      userId: office.userId,
      postedAt: expect.any(String),
    },
  });
  expect(await send("post")).toEqual(committed);
  expect(await database.rows()).toEqual(after);
});

test("of two colleagues, the faster one decides", async () => {
  // Warnings are silenced for this test alone, and `onTestFinished` restores them even when an
  // expectation fails.
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  onTestFinished(() => warn.mockRestore());
  const { service, database, seat, post, request } = await reportedDesk();
  const { sourceId: collectionId } = await service.prepare("report-2");
  const decision = reviewCollection({ collectionId });
  // The office's request is built while the collection is still undecided, and sent after the
  // owner has decided.
  const bytes = await request(decision);
  seat(owner);
  expect((await post(reviewCollection({ collectionId, requestId: "faster" }))).status).toBe("committed");
  const rows = await database.rows();

  seat(office);
  await expect(service.send(bytes, office.userId, office.userId, "post")).rejects.toThrow("conflict");
  await expect(post(decision)).rejects.toThrow("conflict");
  // A request id that another member has used can't be used again, or asked about.
  const taken = await request({ ...decision, requestId: "faster" });
  for (const mode of ["post", "result"] as const) {
    await expect(service.send(taken, office.userId, office.userId, mode)).rejects.toThrow("conflict");
  }
  // The owner's own id is no freer than a colleague's: it stands for one exact request, so other
  // words under it are a conflict and not a repeat.
  seat(owner);
  await expect(post({ ...decision, requestId: "faster", note: "Other words" })).rejects.toThrow("conflict");
  expect(await database.rows()).toEqual(rows);
});

/** What waits for the office, of one driver on one trip: reports to decide, and approved ones to act on. */
const byDriver = { actor: driver, trip: trip() };
const approved = (expenseId: string) => event(reviewExpense({ requestId: `${expenseId}-ok`, expenseId }), 3);
/**
 * "fuel" reaches version 3 here: 1 when submitted, 2 when approved, 3 when split over `trip-2`.
 * The commands below that act on it have to name that version. "new" and "collected" stay
 * undecided, and "own" is approved but not yet paid back.
 */
const waiting = inOrder([
  event(submitExpense({ requestId: "fuel" }), 1, byDriver),
  event(submitExpense({ requestId: "own", paymentClaim: "personal_funds" }), 1, byDriver),
  event(submitExpense({ requestId: "new" }), 1, byDriver),
  event(submitCollection({ requestId: "collected" }), 2, { actor: driver, ...collectionFacts() }),
  approved("fuel"),
  approved("own"),
  event(allocateFuel({ requestId: "split", expenseId: "fuel" }), 4, {
    allocationTrips: [trip({ id: "trip-2" })],
  }),
]);

// Each case builds its command from a function that turns the ids above into book ids, since those
// are known only after the events have been loaded into a new company.
test.each<[string, (bookId: (id: string) => string) => MoneyCommand]>([
  ["reviewed", (id) => reviewExpense({ expenseId: id("new") })],
  ["reviewed as a collection", (id) => reviewCollection({ collectionId: id("collected") })],
  ["split", (id) => allocateFuel({ expenseId: id("own"), lines: [{ tripId: "trip-2", amountPesos: "5" }] })],
  [
    "taken back from another trip",
    (id) => reverseFuel({ expenseId: id("fuel"), expectedVersion: 3, allocationRequestId: "split" }),
  ],
  ["reimbursed", (id) => recordReimbursement({ expenseId: id("own") })],
  [
    "paid from the driver's cash",
    (id) =>
      recordDriverCash({
        action: "expense",
        amountPesos: "1500",
        expenseId: id("fuel"),
        expectedExpenseVersion: 3,
      }),
  ],
])("a report is not %s once its trip was assigned anew", async (_done, commandOf) => {
  // Each command runs twice, in a company of its own. The run without a new assignment must
  // succeed, which proves that the refusal in the other comes from the assignment and not from a
  // faulty command.
  for (const isChanged of [true, false]) {
    const { bookIds, database, reassign, seat, post } = await createMoneyServices({ events: waiting });
    seat(owner);
    const command = commandOf((id) => bookIds.get(id)!);
    if (!isChanged) {
      expect((await post(command)).status).toBe("committed");
      continue;
    }
    await reassign();
    // The rows are taken after the trip was assigned anew, so the comparison shows what the post
    // changed and nothing else.
    const rows = await database.rows();
    await expect(post(command)).rejects.toThrow("conflict");
    expect(await database.rows()).toEqual(rows);
  }
});

test("a report is not taken in once its trip was assigned anew, and the trip's costs are checked off even so", async () => {
  const { service, reassign, post } = await reportedDesk();
  await reassign();
  await expect(service.prepare("report-1")).rejects.toThrow("conflict");
  // This command is about the trip's costs and not about a driver's report, so the new assignment
  // doesn't stand in its way.
  expect((await post(setCoverage({ category: "toll", state: "not_applicable" }))).status).toBe("committed");
});

test("a sign-in that ends at any moment stops the change, or leaves it to be asked for", async () => {
  const { deps, desk, seat, revision, request, service } = await reportedDesk();
  // Builds a service that lets `looks` checks of the sign-in pass and ends it at the next one.
  // With 0 the very first check finds nobody signed in.
  const endingAfter = (looks: number) =>
    createFieldFinancialService({
      ...deps,
      guard: {
        ...deps.guard,
        check(lease) {
          // The sign-in is cleared before the real guard is asked, so this same check already has
          // to fail.
          if ((looks -= 1) < 0) desk.lease = null;
          return deps.guard.check(lease);
        },
      },
    });

  let moment = 0;
  // Moments 0 to 6 are refused and leave the revision at 0. At 7 the call succeeds, the revision
  // rises and the loop ends with `moment` at 8. So `prepare` checks the sign-in seven times, and
  // adding or removing a check means changing both numbers. The limit of 100 stops the loop if
  // nothing gets stored.
  for (; moment < 100 && (await revision()) === 0; moment += 1) {
    const preparing = endingAfter(moment).prepare("report-2");
    if (moment < 7) await expect(preparing).rejects.toThrow("forbidden");
    else await preparing;
    // Restores the sign-in that the last try ended, or the next try would fail at once.
    seat();
  }
  expect(moment).toBe(8);

  const { sourceId: collectionId } = await service.prepare("report-2");
  const bytes = await request(reviewCollection({ collectionId }));
  let isStored = false;
  // Here even the try that stores the decision is answered with "forbidden", because the sign-in
  // ends after the commit. Asking for the result is how the test learns which try that was.
  for (moment = 0; !isStored && moment < 100; moment += 1) {
    const posting = endingAfter(moment).send(bytes, office.userId, office.userId, "post");
    await expect(posting).rejects.toThrow("forbidden");
    seat();
    isStored = (await service.send(bytes, office.userId, office.userId, "result")).status === "committed";
  }
  // Revision 1 is the admission and 2 the review, so all those tries stored one decision.
  expect(await revision()).toBe(2);
  // At least six tries were needed, so five or more moments before the commit stop the post.
  expect(moment).toBeGreaterThan(5);
});

test("cash is given to nobody who stops being a driver meanwhile", async () => {
  const { deps, database, request, post } = await createMoneyServices();
  const bytes = await request(recordDriverCash());
  const rows = await database.rows();
  // The driver is found `left` times and is gone from then on. A conflict for each of 0 to 3 shows
  // that a post looks the driver up at least four times, the last while it can still be undone.
  for (let left = 0; left < 4; left += 1) {
    let looks = left;
    const leaving = createFieldFinancialService({
      ...deps,
      driver: (...wanted) => ((looks -= 1) < 0 ? null : deps.driver(...wanted)),
    });
    await expect(leaving.send(bytes, office.userId, office.userId, "post")).rejects.toThrow("conflict");
    expect(await database.rows()).toEqual(rows);
  }
  // The same command goes through while the driver stays, so nothing else in it caused the
  // conflicts.
  expect((await post(recordDriverCash())).status).toBe("committed");
});

test.each([
  ["an owner", "may", leaseOf(owner)],
  ["office staff", "may", leaseOf(office)],
  ["office staff without authenticator", "may not", leaseOf(actor("office", { aal: "aal1" }))],
  ["office staff without signal", "may not", leaseOf(office, { online: false })],
  ["a driver", "may not", leaseOf(driver)],
  ["nobody", "may not", null],
])("%s %s work with the company's money", async (_who, allowed, lease) => {
  const { service, desk, request } = await reportedDesk();
  // The request is made before the sign-in is replaced, so that it is the same good request for
  // everyone in the table.
  const bytes = await request(recordDriverCash());
  desk.lease = lease;
  // Without a sign-in the office's own id and token are sent, which shows that knowing them is no
  // substitute for being signed in.
  const { userId, token } = lease ?? leaseOf(office);
  for (const ask of [
    () => service.send(bytes, userId, token, "result"),
    () => service.send(bytes, userId, token, "post"),
    () => service.prepare("report-1"),
    () => service.decisions(),
  ]) {
    await (allowed === "may" ? ask() : expect(ask()).rejects.toThrow("forbidden"));
  }
});

test("what is no office request is refused before anything is read", async () => {
  const { deps, request } = await createMoneyServices();
  // Reaching the store fails with "read". Another error therefore proves that the request was
  // turned away earlier, and the last line proves that a proper one does get this far.
  const store = { ...deps.store, transaction: () => Promise.reject(new Error("read")) };
  const service = createFieldFinancialService({ ...deps, store });
  const send = async (command: MoneyCommand, mode: unknown = "post") =>
    service.send(await request(command), office.userId, office.userId, mode as SendMode);
  await expect(send(submitExpense())).rejects.toThrow("forbidden");
  // The mode is cast from `unknown` so that a word outside `SendMode` can be tried.
  await expect(send(recordDriverCash(), "again")).rejects.toThrow("forbidden");
  await expect(send(reverseFuel())).rejects.toThrow("forbidden");
  await expect(send(recordReceipt())).rejects.toThrow("invalid_request");
  await expect(send(recordDriverCash())).rejects.toThrow("read");
});
