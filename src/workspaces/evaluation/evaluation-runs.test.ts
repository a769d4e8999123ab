/*
 * Runs random work on one phone, disturbs it with failures, lost access and restarts, and then
 * compares two witnesses: the money book and the journals of its members. Each step picks a
 * member, may arm a fault in the service, works, may restart the app, and then reads the journals.
 * After ten steps whatever is still open gets settled without disturbance. The requests in the
 * book must then be exactly those that the journals call posted.
 */
import { expect, test } from "vitest";
import { createMemoryPhone } from "../../../test-support/phone/phone";
import { forSeeds, type Random } from "../../../test-support/random";
import { settle } from "../../../test-support/server/money-requests";
import { createEvaluationDesk } from "../../../test-support/workspaces/evaluation-desk";
import type { MoneyBook } from "../../money-book/book/money-book";
import { parseOperationRequest } from "../../money-book/messages/operation-request";
import { sqlOperationJournal } from "../../requests/sql-journals";
import type { EvaluationRuntime } from "./evaluation";
import { EVALUATION_TABLES } from "./evaluation-database";
import { evaluationModes } from "./evaluation-session";
import { evaluationCompany as companyId } from "./fixtures";

const ADVANCE = { view: "cash", sourceId: "eval-advance" } as const;
const MEMBERS = ["evaluation-owner", "evaluation-office"].map((userId) => ({ companyId, userId }));

/** Gives the driver more cash, or settles the request that is still open: the screens ask for that first. */
async function work({ session, navigation, action }: EvaluationRuntime, random: Random, step: number) {
  // The scope is read once, before the work. If the session switches halfway, the rest of the work
  // goes on with the scope of the lease that has ended.
  const scope = session.getSnapshot()!;
  const record = navigation(scope);
  await record.select(ADVANCE);
  if (record.openRecovery()) {
    const { recovery } = record;
    await recovery.read();
    await recovery.reconcile();
    // In about seven of ten cases it tries to discard, and sends the original again only if that
    // did not succeed. Otherwise a request that reconciling did not settle stays open for a later
    // step.
    if (random.chance(0.7)) await ((await recovery.discard()) || recovery.retryOriginal());
  } else if (record.getSnapshot().phase === "ready") {
    const advance = action(scope, { ...ADVANCE, action: "record-driver-cash" });
    await advance.open();
    advance.change({
      action: "advance",
      amount: "100",
      date: "2027-01-04",
      reference: `CA ${step}`,
      note: "Tolls",
    });
    advance.change({ verified: true });
    await advance.review();
    const { confirmation } = advance.getSnapshot();
    // There is no confirmation when the review did not get through, and then nothing is sent.
    if (confirmation) await advance.confirm(confirmation);
    advance.dispose();
  }
  record.dispose();
}

test("however saves, access and the app end, each request is in the book once or never, and its member knows", async () => {
  const outcomes = new Set<string>();
  await forSeeds(20, async (random) => {
    const phone = createMemoryPhone();
    // Requests are told apart by their exact bytes: `kept` has those ever seen pending, `settled`
    // those with a known outcome.
    const kept = new Set<string>();
    const settled = new Map<string, "posted" | "discarded">();
    // Disturbances strike only while this is false, so that setup, restarts and the reading of the
    // journals do not fail by chance.
    let isCalm = true;
    let desk = createEvaluationDesk({ phone, moment: disturb });
    let { runtime } = desk;
    await runtime.initialize();

    // Each call has a small chance to throw, and otherwise a small chance to switch the session,
    // which ends the lease that the work began with.
    function disturb() {
      if (isCalm) return;
      if (random.chance(0.004)) throw new Error("The database failed");
      if (random.chance(0.004)) runtime.session.select(random.pick(evaluationModes));
    }
    // Takes over only what the storage holds after a kill, and builds a new desk on it. `desk` and
    // `runtime` are replaced, so later steps must read them anew.
    async function restart() {
      const storage = await desk.storage.afterKill();
      desk = createEvaluationDesk({ phone, storage, moment: disturb });
      ({ runtime } = desk);
      await runtime.initialize();
    }
    // A journal shows one completed and one discarded request at a time. It is therefore read
    // after each step, and the outcomes are gathered here.
    async function look() {
      for (const scope of MEMBERS) {
        const journal = await sqlOperationJournal(desk.database.open, scope).read();
        if (journal?.pending) kept.add(journal.pending.bytes);
        if (journal?.completed) settled.set(journal.completed.bytes, "posted");
        if (journal?.discarded) settled.set(journal.discarded.bytes, "discarded");
      }
    }

    for (let step = 0; step < 10; step += 1) {
      runtime.session.select(random.chance(0.5) ? "Owner" : "Office");
      if (random.chance(0.5)) runtime.service.arm(random.pick(["before-post", "lost-reply"]));
      isCalm = false;
      const working = work(runtime, random, step);
      // The app may be killed in the middle of this work, or when it is done.
      if (!random.chance(0.15)) await working;
      isCalm = true;
      if (random.chance(0.3)) await restart();
      else await working;
      await look();
    }

    // The order of these modes must match that of MEMBERS, since the place in one list picks the
    // scope from the other.
    for (const [place, mode] of (["Owner", "Office"] as const).entries()) {
      runtime.session.select(mode);
      const record = runtime.navigation(MEMBERS[place]!);
      await record.select(ADVANCE);
      if (record.openRecovery()) await settle(record.recovery);
    }
    await look();
    const row = await (
      await desk.database.open()
    ).queryFirst<{ payload: string }>(`SELECT payload FROM ${EVALUATION_TABLES.books}`);
    const { events } = JSON.parse(row!.payload) as MoneyBook;
    // The first eleven events are the opening book, so the work of this test begins at index 11.
    const requestIds = events.slice(11).map(({ command }) => command.requestId);
    const idOf = (bytes: string) => parseOperationRequest(JSON.parse(bytes)).command.requestId;
    const posted = [...settled].filter(([, outcome]) => outcome === "posted").map(([bytes]) => idOf(bytes));
    // Sorted lists are compared, not sets: a request that was posted twice would appear twice in
    // the book and fail here.
    expect(requestIds.toSorted()).toEqual(posted.toSorted());
    // Whatever was once pending must have an outcome by now, or its member would never learn what
    // became of it.
    expect([...kept].filter((bytes) => !settled.has(bytes))).toEqual([]);
    for (const outcome of settled.values()) outcomes.add(outcome);
  });
  // Over all seeds both outcomes must have come up, or the test would have proved nothing about
  // one of them. A run with SEED set is not held to this.
  if (!process.env["SEED"]) expect([...outcomes].sort()).toEqual(["discarded", "posted"]);
});
