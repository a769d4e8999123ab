/*
 * Follows money requests through the retained controller: kept in the journal, sent, and then
 * confirmed, asked about, retried or discarded. `openBilling` joins one journal, one line and one
 * server, and the mishaps queued on the line decide what becomes of the next messages. Several
 * tests start a second controller over the same journal, as another window or a restarted app
 * would. Most checks compare three things: the phase and message shown, what the journal holds,
 * and what was sent.
 */
import { expect, test } from "vitest";
import { around } from "../../test-support/around";
import {
  at,
  COMPANY,
  driver,
  office,
  owner,
  recordRefund,
  reverseFuel,
  reviewExpense,
  submitExpense,
} from "../../test-support/records/money";
import {
  createBillingServer,
  createLine,
  createSeat,
  openRequestJournals,
  receiptRequest,
  settle,
  type Mishap,
} from "../../test-support/server/money-requests";
import { FieldError } from "../field-protocol/field-error";
import { FinancialError } from "../money-book/financial-error";
import type { OperationCommand } from "../money-book/messages/operation-request";
import type { ActorFacts } from "../money-book/model/snapshots";
import { prepareFinancialRequest } from "./financial-journal";
import { createFinancialController, createOperationController } from "./money-controllers";
import type { RetainedController } from "./retained-controller";

const now = () => Date.parse(at(0));
const LOCKED = "Financial view locked. Retained requests are preserved.";
const NO_ACCESS = "Current authorized account and connection required. Retained work has not been deleted.";
const UNKNOWN =
  "Result uncertain. Read the retained request, then check its server result. Do not make a new copy.";
const REFUSED =
  "The server refused this request. The original stays retained: check its server result; do not make a new copy.";

async function openBilling(member: ActorFacts = office) {
  const server = createBillingServer();
  const line = createLine(server);
  const seat = createSeat(member);
  const { scope, financials: journal } = openRequestJournals(member);
  // Controllers started here share the journal, line and seat, but not what each has read or shown
  // so far.
  const start = () => createFinancialController(scope, journal, line, seat.getSnapshot, now);
  const controller = start();
  // This goes straight to the server, so it uses up no queued mishap and doesn't appear in
  // `line.sent`. With an empty book it posts "other-0" for revision 0, after which a request made
  // for revision 0 is out of date.
  const colleaguePosts = () => {
    const request = receiptRequest(`other-${server.book.length}`, server.book.length);
    return server.send(prepareFinancialRequest(request), owner.userId, "", "post");
  };
  return { server, line, seat, scope, journal, controller, start, colleaguePosts };
}

const shown = ({ getSnapshot }: Pick<RetainedController<never>, "getSnapshot">) => {
  const { phase, message } = getSnapshot();
  return [phase, message];
};

test("a request is kept before it is sent, and makes room once it is confirmed", async () => {
  const { controller, line, journal, server } = await openBilling();
  expect(shown(controller)).toEqual(["loading", ""]);
  // Before the journal has been read nobody knows whether a request is still open, so a submit is
  // refused.
  expect(await controller.submit(receiptRequest("receipt-1"))).toBe(false);
  expect(await controller.read()).toBe(true);
  expect(shown(controller)).toEqual(["ready", "Financial request journal checked."]);

  const bytes = prepareFinancialRequest(receiptRequest("receipt-1"));
  const seen: unknown[] = [];
  controller.subscribe(() => seen.push(shown(controller)));
  const { send } = line;
  // The checks run at the moment of sending. The request must be in the journal already, with its
  // attempt counted, or a phone that stopped here would not know that it may have been posted. A
  // second operation is turned away while this one runs.
  line.send = async (...message) => {
    expect((await journal.read())?.pending).toEqual({ bytes, status: "uncertain", attempts: 1 });
    expect(await controller.read()).toBe(false);
    return send(...message);
  };
  expect(await controller.submit(receiptRequest("receipt-1"))).toBe(true);
  const confirmed = ["ready", "Original request confirmed by the server."];
  // Two notices are expected, one for the kept request and one for its confirmation. The read that
  // was turned away in between must publish nothing.
  expect(seen).toEqual([["saving", "Original request retained. Sending once."], confirmed]);
  const { receipt } = server.book[0]!;
  expect(controller.getSnapshot().journal).toMatchObject({ pending: null, completed: { bytes, receipt } });
  // This compares identity: a reader that watches for a new object would otherwise see a change
  // where there was none.
  expect(controller.getSnapshot()).toBe(controller.getSnapshot());

  line.send = send;
  expect(await controller.submit(receiptRequest("receipt-2", 1))).toBe(true);
  expect(server.book).toHaveLength(2);
});

test("what was lost on the way is settled by its result, and sent again only where there is none", async () => {
  const { controller, line, server, start } = await openBilling();
  await controller.read();
  // The server has posted the request, but the controller can't tell this from a post that never
  // arrived.
  line.fail("lost answer");
  expect(await controller.submit(receiptRequest("receipt-1"))).toBe(false);
  expect(shown(controller)).toEqual(["uncertain", UNKNOWN]);
  // After an uncertain result the journal has to be read again before the server can be asked.
  expect(await controller.reconcile()).toBe(false);

  const later = start();
  await later.read();
  expect(shown(later)).toEqual([
    "uncertain",
    "Original request retained. Check its server result before continuing.",
  ]);
  // The open request holds the journal, so a second one is refused until the first is settled.
  expect(await later.submit(receiptRequest("receipt-2", 1))).toBe(false);
  expect(await later.reconcile()).toBe(true);
  expect(shown(later)).toEqual(["ready", "Original request confirmed by the server."]);

  line.fail("lost");
  await later.submit(receiptRequest("receipt-2", 1));
  await later.read();
  // A retry needs the server's word that there is no result; reading the journal alone is not
  // enough.
  expect(await later.retryOriginal()).toBe(false);
  await later.reconcile();
  expect(shown(later)).toEqual([
    "retry_ready",
    "No committed result found. Review before explicitly retrying this exact request.",
  ]);
  // That no result was found is no refusal: a post that is merely late could still arrive after
  // the discard. So the request can be retried here, but not given up.
  expect(await later.discard()).toBe(false);
  expect(later.getSnapshot().journal?.pending).toMatchObject({ status: "not_found", attempts: 1 });
  expect(await later.retryOriginal()).toBe(true);
  // The first request takes a post and a result, the second a post, a result and another post. The
  // calls that returned false in between sent nothing.
  expect(line.sent.map(([, mode]) => mode)).toEqual(["post", "result", "post", "result", "post"]);
  expect(new Set(line.sent.map(([bytes]) => bytes))).toEqual(new Set(server.book.map(({ bytes }) => bytes)));
});

test.each([
  ["because a colleague was faster", null, 0],
  ["because a colleague was faster", null, 2],
  ["as malformed", new FinancialError("invalid_request"), 0],
  ["as malformed", new FinancialError("invalid_request"), 1],
  ["because its trip has moved on", new FieldError("conflict"), 1],
])(
  "a request refused %s can be discarded, however often it was lost before",
  async (_, refusal, lostPosts) => {
    const { controller, line, server, colleaguePosts } = await openBilling();
    await controller.read();
    const request = receiptRequest("receipt-1");
    // Each round loses one post, reads the journal and learns that there is no result, which makes
    // the next retry possible. With two lost posts, the refused one is the third attempt.
    for (let lost = 0; lost < lostPosts; lost += 1) {
      line.fail("lost");
      await (lost === 0 ? controller.submit(request) : controller.retryOriginal());
      await controller.read();
      await controller.reconcile();
    }
    // Without a prepared refusal the server refuses by itself: the other member's entry has made
    // the request's revision out of date.
    if (refusal) line.fail({ answer: refusal });
    else await colleaguePosts();
    expect(await (lostPosts ? controller.retryOriginal() : controller.submit(request))).toBe(false);
    expect(shown(controller)).toEqual(["uncertain", REFUSED]);

    // The phase stays the same after reading, but the message now comes from the refusal kept in
    // the journal.
    await controller.read();
    expect(shown(controller)).toEqual([
      "uncertain",
      "The server refused this original request. Check its server result before continuing.",
    ]);
    await controller.reconcile();
    expect(shown(controller)).toEqual([
      "retry_ready",
      "The server refused this request and has no saved result for it. You may discard it, or retry this exact request.",
    ]);
    expect(await controller.discard()).toBe(true);
    expect(shown(controller)).toEqual([
      "ready",
      "Refused request discarded. Nothing was saved. New work can continue.",
    ]);
    // The refused post counts as well, so two lost posts give three attempts.
    const discarded = { bytes: prepareFinancialRequest(request), attempts: lostPosts + 1 };
    expect(controller.getSnapshot().journal).toMatchObject({ pending: null, completed: null, discarded });
    // The discard has freed the journal. The book is empty or holds the other member's entry, so
    // the new request takes its revision from the book's present length.
    expect(await controller.submit(receiptRequest("receipt-2", server.book.length))).toBe(true);
  },
);

test("a request that the server can't even look for is given up only if it was posted once, and refused", async () => {
  const invalid = { answer: new FinancialError("invalid_request") };
  // The mishaps apply to the messages in order, and null lets one through. In the last way the
  // post is lost, the question about its result is answered, and the retry is refused; the first
  // post might still have arrived, so the request can't be given up.
  const ways: [(Mishap | null)[], boolean][] = [
    [[invalid], true],
    // After a lost answer the server may have the request, so it can't be given up.
    [["lost answer"], false],
    [["lost", null, invalid], false],
  ];
  for (const [mishaps, isFree] of ways) {
    const { controller, line } = await openBilling();
    await controller.read();
    line.fail(...mishaps);
    await controller.submit(receiptRequest("receipt-1"));
    await controller.read();
    if (mishaps.length > 1) {
      await controller.reconcile();
      await controller.retryOriginal();
      await controller.read();
    }
    // The question is itself refused, twice over, to show that asking again changes nothing. Where
    // it fails, the journal must be read before the next question.
    for (let look = 0; look < 2; look += 1) {
      line.fail(invalid);
      expect(await controller.reconcile()).toBe(isFree);
      if (!isFree) await controller.read();
    }
    const { length } = line.sent;
    // Neither way opens a retry, since the server has not said that there is no result.
    expect([await controller.retryOriginal(), line.sent.length]).toEqual([false, length]);
    expect(await controller.discard()).toBe(isFree);
    expect(controller.getSnapshot().phase).toBe(isFree ? "ready" : "uncertain");
  }
});

test("an answer that proves nothing leaves the request as it was", async () => {
  const { controller, line, journal, server } = await openBilling();
  await controller.read();
  // "not_found" is an answer to a question about a result, not to a post, so it leaves the request
  // uncertain.
  line.fail({ answer: { status: "not_found" } });
  await controller.submit(receiptRequest("receipt-1"));
  const kept = await journal.read();
  // Posting the kept bytes directly yields a real receipt, from which the list below makes one
  // that belongs to another user. The controller is told nothing of this post.
  await server.send(kept!.pending!.bytes, office.userId, "", "post");
  const receipt = server.book[0]!.receipt as object;
  // In turn: no answer, an unknown status, a commit without a receipt, a receipt for another user,
  // and an error. The error answers a question here, so it must not count as a refusal of the
  // post.
  for (const answer of [
    null,
    { status: "received" },
    { status: "committed" },
    { status: "committed", receipt: { ...receipt, userId: owner.userId } },
    new FinancialError("conflict"),
  ]) {
    await controller.read();
    line.fail({ answer });
    expect(await controller.reconcile()).toBe(false);
    expect(shown(controller)).toEqual(["uncertain", UNKNOWN]);
    // The attempts and the status must be unchanged too, because they decide later whether the
    // request may be retried or discarded.
    expect(await journal.read()).toEqual(kept);
  }
});

test("of two controllers over one journal, the later one writes over nothing and sends nothing", async () => {
  const { controller, line, start, journal } = await openBilling();
  const other = start();
  await controller.read();
  // Both have read the empty journal. When the first one writes, the other's revision is out of
  // date, so its own write is rejected and its request is not sent.
  await other.read();
  line.fail("lost");
  await controller.submit(receiptRequest("receipt-1"));
  expect(await other.submit(receiptRequest("receipt-2"))).toBe(false);
  expect(shown(other)).toEqual(["uncertain", UNKNOWN]);
  // `isNotKept` tells the second user that their request is not in the journal. The first one's
  // request is there, so the flag stays unset for it.
  expect([controller, other].map((each) => each.getSnapshot().isNotKept)).toEqual([undefined, true]);
  expect((await journal.read())?.pending?.bytes).toContain("receipt-1");
  expect(line.sent).toHaveLength(1);
});

test("a write that failed proves nothing once somebody else has written", async () => {
  for (const isWrittenSince of [false, true]) {
    const { seat, scope, journal, line } = await openBilling();
    const store: typeof journal = {
      ...journal,
      async compareAndSet(revision, next) {
        // In the second round the write succeeds before the error is thrown. The journal has then
        // moved on, and the controller may not claim that the request was not kept. In the first
        // round nothing has changed, so it may.
        if (isWrittenSince) await journal.compareAndSet(revision, next);
        throw new Error("The disk is full");
      },
    };
    const controller = createFinancialController(scope, store, line, seat.getSnapshot, now);
    await controller.read();
    expect(await controller.submit(receiptRequest("receipt-1"))).toBe(false);
    expect(controller.getSnapshot().isNotKept).toBe(isWrittenSince ? undefined : true);
    expect(line.sent).toEqual([]);
  }
});

test("of several confirmed requests, the one that was open here is the answer", async () => {
  const { controller, line, start } = await openBilling();
  await controller.read();
  line.fail("lost answer");
  await controller.submit(receiptRequest("receipt-1"));
  // This controller finds the request open when it reads, so the later confirmation answers
  // something it has shown. Reading again must not take the mark away.
  const other = start();
  await other.read();
  await other.reconcile();
  expect(other.getSnapshot().isAnswer).toBe(true);
  await other.read();
  expect(other.getSnapshot().isAnswer).toBe(true);
  // Settled in another window meanwhile.
  await controller.read();
  expect(controller.getSnapshot().isAnswer).toBe(true);
  // This one starts after the request was settled. It finds the completed request in the journal,
  // but had not seen it open, so it must not present it as an answer.
  const later = start();
  await later.read();
  expect([later.getSnapshot().isAnswer, later.getSnapshot().journal?.completed]).toEqual([
    undefined,
    expect.anything(),
  ]);
});

const OPERATIONS = ["read", "submit", "reconcile", "retryOriginal", "discard"] as const;

test.each(OPERATIONS)("a session that ends anywhere in %s stops it, and loses nothing", async (operation) => {
  const request = receiptRequest("receipt-1");
  const moments = [1, 2, 3, 4, 5, 6];
  // Six places with two kinds of ending give twelve runs for each operation. The place is the
  // number of the `pass` call at which the session is renewed or the controller suspended.
  const ends = moments.flatMap((place) => [
    { place, change: "renew" },
    { place, change: "suspend" },
  ]);
  for (const { place, change } of ends) {
    const { line, seat, scope, journal, server, colleaguePosts } = await openBilling();
    // Infinity less one is still Infinity, so the preparation runs undisturbed until a place is
    // set.
    let momentsLeft = Infinity;
    const store = { read: around(pass, journal.read), compareAndSet: around(pass, journal.compareAndSet) };
    const sender = { send: around(pass, line.send) };
    const controller = createFinancialController(scope, store, sender, seat.getSnapshot, now);
    function pass() {
      momentsLeft -= 1;
      // The count goes on below zero, so the session ends at one call and not at those after it.
      if (momentsLeft !== 0) return;
      if (change === "renew") seat.signIn();
      else controller.suspend();
    }

    await controller.read();
    // A discard needs a refusal, so the other member posts first; the remaining operations start
    // from a lost post. The result is also asked for beforehand, except where asking is the
    // operation under test.
    if (operation !== "submit") {
      if (operation === "discard") await colleaguePosts();
      else line.fail("lost");
      await controller.submit(request);
      await controller.read();
      if (operation !== "reconcile") await controller.reconcile();
    }
    const sentBefore = line.sent.length;
    momentsLeft = place;
    // If an operation makes four passes, place 6 leaves 2 and it finishes; place 3 leaves -1, and
    // it must report false.
    const isDone = await controller[operation](request);
    // An operation with fewer waits is done before this one comes.
    expect(isDone).toBe(momentsLeft > 0);
    momentsLeft = Infinity;
    if (!isDone) expect(shown(controller)).toEqual(["blocked", NO_ACCESS]);
    // The journal comes before the line, so an ending at the first or second pass must stop the
    // operation before it sends anything.
    if (place <= 2) expect(line.sent).toHaveLength(sentBefore);

    // Wherever the session ended, the work can still be settled. The request is then in the book
    // once, or not at all in the discard runs, where the other member's entry made it out of date.
    await settle(controller);
    const posted = server.book.filter(({ bytes }) => bytes === prepareFinancialRequest(request));
    expect(posted).toHaveLength(operation === "discard" ? 0 : 1);
  }
});

test("a member whose role has changed learns what became of their request, and can send none like it", async () => {
  const { controller, line, seat, journal } = await openBilling(owner);
  const refund = (requestId: string, expectedRevision: number) =>
    ({ protocol: 1, companyId: COMPANY, command: recordRefund({ requestId, expectedRevision }) }) as const;
  await controller.read();
  line.fail("lost answer");
  await controller.submit(refund("refund-1", 0));
  // The new role may not send a refund but may still ask about one, so the lost answer can be
  // found. A new refund is blocked.
  seat.signIn({ role: "office" });
  await controller.read();
  expect(await controller.reconcile()).toBe(true);
  expect(await journal.read()).toMatchObject({ completed: { receipt: { requestId: "refund-1" } } });
  expect(await controller.submit(refund("refund-2", 1))).toBe(false);
  expect(shown(controller)).toEqual(["blocked", NO_ACCESS]);

  seat.signIn();
  await controller.read();
  // No operation runs between the sign-out and the check, so the snapshot itself has to show the
  // lock.
  seat.signOut();
  expect(shown(controller)).toEqual(["blocked", LOCKED]);
  seat.signIn();
  await controller.read();
  // This refund never arrives, and the role changes before its result is asked for. A retry is
  // barred, so a discard is allowed although the server refused nothing; otherwise the open
  // request would hold the journal for good.
  line.fail("lost");
  await controller.submit(refund("refund-2", 1));
  seat.signIn({ role: "office" });
  await controller.read();
  await controller.reconcile();
  expect(shown(controller)).toEqual([
    "retry_ready",
    "The server has no saved result for this request, and your role can no longer send it. You may discard it.",
  ]);
  expect(controller.getSnapshot().isBarred).toBe(true);
  const sent = line.sent.length;
  expect(await controller.retryOriginal()).toBe(false);
  expect(line.sent).toHaveLength(sent);
  await controller.read();
  await controller.reconcile();
  expect(await controller.discard()).toBe(true);
  // Only the first refund is in the book, so the next request is made for revision 1.
  expect(await controller.submit(receiptRequest("receipt-1", 1))).toBe(true);
});

test("drivers send what they report, the office all else, and only for their company", async () => {
  const submit = async (member: ActorFacts, command: OperationCommand, companyId = COMPANY) => {
    const { scope, operations } = openRequestJournals(member);
    const seat = createSeat({ ...member, aal: "aal2" });
    // Every send fails, so a permitted request ends as "uncertain". One that is not permitted
    // shows "blocked" instead.
    const sender = { send: async () => Promise.reject(new Error("No signal")) };
    const controller = createOperationController(scope, operations, sender, seat.getSnapshot, now);
    await controller.read();
    await controller.submit({ protocol: 1, companyId, command });
    // A blocked request must not have been written to the journal, while an uncertain one must be
    // there.
    expect((await operations.read()) !== null).toBe(controller.getSnapshot().phase === "uncertain");
    return controller.getSnapshot().phase;
  };
  expect(await submit(office, reviewExpense())).toBe("uncertain");
  expect(await submit(driver, submitExpense())).toBe("uncertain");
  expect(await submit(driver, reviewExpense())).toBe("blocked");
  expect(await submit(office, submitExpense())).toBe("blocked");
  expect(await submit(office, reverseFuel())).toBe("blocked");
  expect(await submit(owner, reverseFuel())).toBe("uncertain");
  expect(await submit(office, reviewExpense(), "south")).toBe("blocked");
});
