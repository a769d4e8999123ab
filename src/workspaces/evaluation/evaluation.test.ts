/*
 * Tests the evaluation as a whole, from its opening book to the actions and forms offered on its
 * records, and then how its database starts. The first tests work through a desk with a session in
 * a chosen mode. The last two build a second desk on the storage that a killed app left behind, to
 * see what the next start makes of it.
 */
import { expect, test } from "vitest";
import { startEndingAfter } from "../../../test-support/phone/ended-run";
import { createMemoryStorage } from "../../../test-support/phone/storage";
import { createEvaluationDesk } from "../../../test-support/workspaces/evaluation-desk";
import type { ActionIntent } from "../../money-book/messages/source-actions";
import { createEncryptedDatabase } from "../../storage/encrypted-database";
import { EVALUATION_DATABASE } from "./evaluation-database";
import type { EvaluationMode } from "./evaluation-session";
import { evaluationRecords, initialEvaluationBook } from "./fixtures";

/**
 * The scope is read after the mode is chosen, because each choice replaces the lease and a scope
 * from before would be out of date.
 */
async function openEvaluation(mode: EvaluationMode = "Owner") {
  const desk = createEvaluationDesk();
  await desk.runtime.initialize();
  desk.runtime.session.select(mode);
  return { ...desk, scope: desk.runtime.session.getSnapshot()! };
}

/**
 * One row for each entry of `evaluationRecords`, in the same order. A record added there needs a
 * row here.
 */
const OFFICE_ACTIONS = [
  ["review"],
  ["allocate-fuel"],
  ["set-coverage"],
  ["review-collection"],
  ["record-driver-cash"],
  ["record-reimbursement"],
];
// `with` copies the list and replaces only the second row, that of the fuel purchase: the owner
// may also reverse an allocation, the office may not.
test.each<[EvaluationMode, string[][]]>([
  ["Owner", OFFICE_ACTIONS.with(1, ["allocate-fuel", "reverse-fuel"])],
  ["Office", OFFICE_ACTIONS],
])("there is one record for each kind of action, for the %s too", async (mode, actions) => {
  const { runtime, scope } = await openEvaluation(mode);
  const record = runtime.navigation(scope);
  const found = [];
  for (const { view, sourceId } of evaluationRecords) {
    await record.select({ view, sourceId });
    found.push(record.getSnapshot().actions);
  }
  expect(found).toEqual(actions);
});

test("the book begins with eleven events of one day", async () => {
  const { events, revision } = await initialEvaluationBook();
  // Eleven events give revision 11, and the set has one entry because they all share one time.
  expect([revision, new Set(events.map(({ at }) => at))]).toEqual([
    11,
    new Set(["2026-10-28T04:00:00.000Z"]),
  ]);
  expect(events.map(({ command }) => command.requestId)).toEqual([
    "eval-claim",
    "eval-fuel",
    "eval-fuel-review",
    "eval-personal",
    "eval-personal-review",
    "eval-company-toll",
    "eval-company-toll-review",
    "eval-fuel-allocation",
    "eval-collection",
    "eval-advance",
    "eval-payment",
  ]);
  // The ninth event expects revision 8, the number of events before it.
  expect(events[8]!.command).toMatchObject({ expectedRevision: 8, reference: "EVAL-COL-1" });
});

test("the forms offer all trips for fuel, and what the driver paid with company cash", async () => {
  const { runtime, scope } = await openEvaluation();
  const contextOf = async (intent: ActionIntent) => {
    const action = runtime.action(scope, intent);
    await action.open();
    return action.getSnapshot().bundle!.context;
  };
  const split = await contextOf({ view: "expense", sourceId: "eval-fuel", action: "allocate-fuel" });
  expect(split.trips.map(({ label }) => label)).toEqual([
    "EVAL-001 · Evaluation trip",
    "EVAL-002 · Evaluation trip",
    "EVAL-003 · Evaluation trip",
  ]);
  const cash = await contextOf({ view: "cash", sourceId: "eval-advance", action: "record-driver-cash" });
  // Only two purchases are offered against the cash. The personal toll and the claim that is still
  // pending are not among them.
  expect(cash.cashExpenses.map(({ id }) => id)).toEqual(["eval-fuel", "eval-company-toll"]);
});

test.each([
  [0, "Evaluation initialization is incomplete. Preserve this installation."],
  [2, "Unsupported evaluation database. Preserve this installation."],
])("a database that holds something under version %i is left as it is", async (version, refusal) => {
  // The first desk sets the database up fully. Only its version number is then overwritten, so the
  // next start finds tables under a version that does not fit them.
  const { database, storage } = await openEvaluation();
  await (await database.open()).exec(`PRAGMA user_version=${version}`);
  const next = createEvaluationDesk({ storage: await storage.afterKill() });
  await expect(next.runtime.initialize()).rejects.toThrow(refusal);
});

test("a first start that was killed at any moment bars nobody from the next", async () => {
  // Each round allows one more call than the last before the app is killed, and begins with empty
  // storage. The loop ends with the first round in which the opening ran to its end, so each point
  // of the start has been cut once. After each cut a normal start must succeed.
  for (let calls = 0, hasEnded = true; hasEnded; calls += 1) {
    const phone = createMemoryStorage();
    hasEnded = await startEndingAfter(calls, phone, "killed", (storage) =>
      createEncryptedDatabase(EVALUATION_DATABASE, storage).open(),
    );
    await createEvaluationDesk({ storage: await phone.afterKill() }).runtime.initialize();
  }
});
