/*
 * Plays thirty random steps for each of 100 seeds with a financial controller whose line, store
 * and session fail at random, then checks the journal against the server's book. Each step picks
 * its action from the phase that the controller shows, and `look` notes what the journal holds
 * afterwards. When the steps are over, the controller is started once more with no disturbance and
 * sends straight to the server, so that open work can be settled. Then the late posts arrive, and
 * the outcome noted for each submitted request must agree with the number of its entries in the
 * book.
 */
import { expect, test } from "vitest";
import { around } from "../../test-support/around";
import { createMemoryStorage } from "../../test-support/phone/storage";
import { forSeeds, type Random } from "../../test-support/random";
import { at, office, owner } from "../../test-support/records/money";
import {
  createBillingServer,
  createSeat,
  openRequestJournals,
  receiptRequest,
  settle,
} from "../../test-support/server/money-requests";
import { FinancialError } from "../money-book/financial-error";
import { prepareFinancialRequest } from "./financial-journal";
import { createFinancialController } from "./money-controllers";
import type { RetainedSender } from "./retained-journal";

type Message = Parameters<RetainedSender["send"]>;

/** Loses messages and answers, and brings posts late: when the phone has long given up on them. */
function createLossyLine(server: RetainedSender, random: Random) {
  const late: Message[] = [];
  return {
    async deliverLate() {
      // The queue is emptied before the first wait, so a later call can't deliver the same entries
      // again. Refusals are swallowed, because nobody waits for the answer to a late message.
      for (const message of late.splice(0)) await server.send(...message).catch(() => {});
    },
    async send(...message: Message) {
      if (random.chance(0.2)) await this.deliverLate();
      // The draws are independent. A message that is queued here and lost below reaches the server
      // only later, while one that is queued and not lost reaches it twice. Its bytes may still
      // stand in the book only once.
      if (random.chance(0.2)) late.push(message);
      if (random.chance(0.3)) throw new FinancialError("unavailable");
      const reply = await server.send(...message);
      // By now the server has acted, so this error tells the phone nothing about whether the
      // request was posted.
      if (random.chance(0.2)) throw new Error("The answer is lost");
      return reply;
    },
  };
}

test("however line, phone and session fail, each request is posted once or never, and the journal knows", async () => {
  const outcomes = new Set<string>();
  await forSeeds(100, async (random) => {
    const server = createBillingServer();
    const line = createLossyLine(server, random);
    const seat = createSeat();
    let storage = createMemoryStorage();
    let phone = start();

    function start(happen = disturb, sender: RetainedSender = line) {
      const { scope, financials: journal, remove } = openRequestJournals(office, storage);
      const controller = createFinancialController(
        scope,
        { read: around(happen, journal.read), compareAndSet: around(happen, journal.compareAndSet) },
        { send: around(happen, (...message) => sender.send(...message)) },
        seat.getSnapshot,
        () => Date.parse(at(0)),
      );
      return { journal, controller, remove };
    }
    function disturb() {
      // A throw ends the function, so the session and the controller are disturbed only when the
      // database did not fail.
      if (random.chance(0.03)) throw new Error("The database failed");
      if (random.chance(0.03)) seat.signIn();
      if (random.chance(0.03)) phone.controller.suspend();
    }

    const submitted: string[] = [];
    const kept = new Set<string>();
    const settled = new Map<string, string>();
    async function look() {
      // The journal has one place for each of the three, so it is read after every step, before a
      // later request can take the place of an earlier one.
      const { pending, completed, discarded } = (await phone.journal.read()) ?? {};
      if (pending) kept.add(pending.bytes);
      if (completed) settled.set(completed.bytes, "posted");
      if (discarded) settled.set(discarded.bytes, "discarded");
    }

    for (let step = 0; step < 30; step += 1) {
      const { controller } = phone;
      const { phase, journal } = controller.getSnapshot();
      // A request names the length of the book it was made for. With three entries it expects 3;
      // if the other member posts below, the book has four, and the phone's request is refused as
      // out of date.
      const revision = server.book.length;
      const request = receiptRequest(`receipt-${step}`, revision);
      if (random.chance(0.2)) {
        const other = prepareFinancialRequest(receiptRequest(`other-${step}`, revision));
        await server.send(other, owner.userId, "", "post");
      }
      if (random.chance(0.1)) {
        // `start` opens its journals over whatever `storage` holds, so the storage has to be
        // replaced before the new start.
        storage = await storage.afterKill();
        await phone.remove();
        phone = start();
      } else if (phase === "ready") {
        // Noted before the submit, so that a request that fails before it reaches the journal is
        // checked too, as "never kept".
        submitted.push(prepareFinancialRequest(request));
        await controller.submit(request);
      } else if (phase === "retry_ready") {
        await (random.chance(0.5) ? controller.discard() : controller.retryOriginal());
      } else {
        await (journal?.pending ? controller.reconcile() : controller.read());
      }
      await look();
    }

    // At last there is signal, and nobody interrupts.
    storage = await storage.afterKill();
    await phone.remove();
    phone = start(() => {}, server);
    await settle(phone.controller);
    // The late posts come after everything is settled. A copy of a discarded request that arrives
    // now must be refused, or the book would hold an entry that the journal reports as discarded.
    await line.deliverLate();
    await look();
    await phone.remove();
    for (const bytes of submitted) {
      const times = server.book.filter((entry) => entry.bytes === bytes).length;
      const outcome = settled.get(bytes) ?? (kept.has(bytes) ? "lost" : "never kept");
      expect(outcome).not.toBe("lost");
      // The outcome stands on both sides so that a failure names it: "posted" demands one entry,
      // "discarded" and "never kept" demand none.
      expect([outcome, times]).toEqual([outcome, outcome === "posted" ? 1 : 0]);
      outcomes.add(outcome);
    }
  });
  // Without this check the test could pass although the random steps had missed one of the three
  // outcomes. It is left out when `SEED` is set.
  if (!process.env["SEED"]) expect([...outcomes].sort()).toEqual(["discarded", "never kept", "posted"]);
});
