/*
 * Drives the recovery view over a journal that already holds an unsettled request. A plain
 * controller first keeps the request and loses its post; the view is then built on the same scope,
 * journal, line, seat and clock. The tests follow that request through settling, refusal and
 * discarding, and check that a lock stops the view until the journal is read again.
 */
import { expect, test } from "vitest";
import { createClock } from "../../test-support/clock";
import { owner } from "../../test-support/records/money";
import {
  createBillingServer,
  createLine,
  createSeat,
  openRequestJournals,
  receiptRequest,
  settle,
} from "../../test-support/server/money-requests";
import { prepareFinancialRequest } from "./financial-journal";
import { createFinancialController } from "./money-controllers";
import { createFinancialRecoveryView } from "./recovery-view";

/** A member whose request was kept, and never arrived. */
async function openRecovery() {
  const clock = createClock();
  const server = createBillingServer();
  const line = createLine(server);
  const seat = createSeat();
  const { scope, financials } = openRequestJournals();
  const controller = createFinancialController(scope, financials, line, seat.getSnapshot, clock.now);
  await controller.read();
  // The failure is set after the read, so it hits the post. The request is in the journal by then,
  // but the server's book stays empty.
  line.fail("lost");
  await controller.submit(receiptRequest("receipt-1"));
  const view = createFinancialRecoveryView(scope, financials, line, seat, clock);
  return { clock, server, line, seat, view };
}

test("settles what was kept, and can send nothing new", async () => {
  const { view, server } = await openRecovery();
  await settle(view);
  expect(server.book).toHaveLength(1);
  expect(view.getSnapshot().journal?.completed?.receipt).toMatchObject({ requestId: "receipt-1" });
  // The type leaves `submit` out already; this checks the object itself.
  expect(view).not.toHaveProperty("submit");
});

test("asks at once what is left of a request that was refused, and of no other", async () => {
  const { view, line, server } = await openRecovery();
  // Taking the messages out of the list makes each call return only those sent since the last one.
  // The bare call below drops the post made by `openRecovery`.
  const modes = () => line.sent.splice(0).map(([, mode]) => mode);
  modes();
  expect([await view.look(), modes(), view.getSnapshot().phase]).toEqual([true, [], "uncertain"]);

  // Finding no result allows a retry. The other member's post then lengthens the book, so the
  // retry, made for the shorter book, is refused.
  await view.reconcile();
  await server.send(prepareFinancialRequest(receiptRequest("other")), owner.userId, "", "post");
  await view.retryOriginal();
  expect(view.getSnapshot()).toMatchObject({ phase: "uncertain", isRefused: true });
  modes();
  line.fail("lost");
  // Array elements are evaluated in order, so the modes and the phase are those after `look`. The
  // question is lost here, the request stays refused, and the next `look` asks again.
  expect([await view.look(), modes(), view.getSnapshot().phase]).toEqual([false, ["result"], "uncertain"]);
  expect([await view.look(), modes(), view.getSnapshot().phase]).toEqual([true, ["result"], "retry_ready"]);
  expect([await view.discard(), await view.look(), modes()]).toEqual([true, true, []]);
});

test("locks whenever the session changes or ends, and when it is left or taken up again", async () => {
  const { view, seat, clock, line } = await openRecovery();
  const endSession = () => clock.advance(seat.getSnapshot()!.expiresAt - clock.now());
  // `dispose` has to be last, because `resume` does nothing after it and the next round could not
  // begin.
  for (const lock of [seat.signIn, endSession, view.resume, view.suspend, view.dispose]) {
    // `endSession` moves the clock to the end of the lease, so each round needs a new lease,
    // counted from the present time: thirty days of 86,400,000 ms.
    seat.signIn({ expiresAt: clock.now() + 30 * 86_400_000 });
    view.resume();
    expect(await view.read()).toBe(true);
    expect(await view.reconcile()).toBe(true);
    expect(view.getSnapshot().phase).toBe("retry_ready");
    lock();
    expect(view.getSnapshot()).toMatchObject({
      phase: "blocked",
      message: "Financial view locked. Retained requests are preserved.",
    });
    const { length } = line.sent;
    expect([await view.retryOriginal(), line.sent.length]).toEqual([false, length]);
  }
  view.resume();
  expect(await view.read()).toBe(false);
});

test("a reading that is overtaken by a lock shows nothing", async () => {
  const { view } = await openRecovery();
  // The read is not awaited yet, so the suspension falls in the middle of it. The lock starts a
  // new generation, and the read returns false when it finds its own is out of date.
  const reading = view.read();
  view.suspend();
  expect(await reading).toBe(false);
  expect(view.getSnapshot().phase).toBe("blocked");
});
