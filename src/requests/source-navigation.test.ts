/*
 * Drives one source navigation through changes of book, journal, session and clock, and checks its
 * phase, message and return values after each step. `openNavigation` builds the navigation over a
 * book server that holds a single submitted expense, and hands back the parts that the tests then
 * disturb. Several tests replace `readers.cost.read` after the navigation was made. That works
 * because the method is looked up on the shared reader at each question, so work can be slipped in
 * between a question and its answer.
 */
import { expect, test } from "vitest";
import { createClock } from "../../test-support/clock";
import { deferred } from "../../test-support/deferred";
import {
  bookOf,
  driver,
  event,
  office,
  reviewExpense,
  submitExpense,
  trip,
} from "../../test-support/records/money";
import { createBookServer } from "../../test-support/server/book-server";
import {
  createLine,
  createSeat,
  openRequestJournals,
  settle,
} from "../../test-support/server/money-requests";
import { FinancialError } from "../money-book/financial-error";
import type { SourceSelection } from "../money-book/messages/source-actions";
import type { CompanySessionLease } from "../session/company-session";
import { createOperationController } from "./money-controllers";
import { createSourceNavigation } from "./source-navigation";

const CLAIM: SourceSelection = { view: "expense", sourceId: "expense-1" };
const claimed = event(submitExpense(), 0, { actor: driver, trip: trip() });
/**
 * Not in the book at the start. The first test adds it to change the record after it was shown.
 */
const approved = event(reviewExpense(), 1, { trip: trip() });

function openNavigation(member = office) {
  const clock = createClock();
  const server = createBookServer([claimed]);
  const line = createLine(server);
  const seat = createSeat(member);
  const { scope, operations: journal } = openRequestJournals(member);
  const ports = { readers: server.readers, journal, sender: line, session: seat, clock };
  const navigation = createSourceNavigation(scope, ports);
  // Goes through `getSnapshot`, so an ended session shows here as locked even if no event
  // announced it.
  const shown = () => {
    const { phase, message } = navigation.getSnapshot();
    return [phase, message];
  };

  /** Another screen of the same member sends a request meanwhile. */
  async function review(arrives = true) {
    // Shares the journal and the sender with the navigation, which can notice this work only by
    // reading the journal. With `arrives` false, the sending fails and the request stays pending
    // there.
    const controller = createOperationController(scope, journal, line, seat.getSnapshot, clock.now);
    await controller.read();
    if (!arrives) line.fail("lost");
    await controller.submit({ protocol: 1, companyId: scope.companyId, command: reviewExpense() });
  }
  return { ...server, clock, seat, ports, navigation, shown, review };
}

test("shows a record with what it allows, and opens an action that it still allows", async () => {
  const { navigation, shown, desk, clock, seat } = openNavigation();
  expect(shown()).toEqual(["idle", "Select a source record."]);
  // Nothing is selected yet, so `read` returns before it ends or starts any work.
  expect(await navigation.refresh()).toBe(false);
  expect(await navigation.select(CLAIM)).toBe(true);
  expect(shown()).toEqual(["ready", "Current source checked. Each action checks it again."]);
  expect(navigation.getSnapshot()).toMatchObject({
    selection: CLAIM,
    detail: { expense: { status: "pending" } },
    actions: ["review"],
  });
  // The same object must come back while nothing changes, or a listener that compares snapshots by
  // identity would see a change on each call.
  expect(navigation.getSnapshot()).toBe(navigation.getSnapshot());

  const opened: unknown[] = [];
  // This action isn't among those shown, so `open` refuses without a question: the server has
  // still been asked only once, by `select`.
  expect(await navigation.open("allocate-fuel", (intent) => opened.push(intent))).toBe(false);
  expect(desk.asked).toEqual(["expense"]);
  expect(await navigation.open("review", (intent) => opened.push(intent))).toBe(true);
  expect(opened).toEqual([{ ...CLAIM, action: "review" }]);

  // The snapshot still offers `review`, so `open` passes its first check. Only the second reading
  // finds that the approved expense allows `allocate-fuel` instead, and the callback count stays
  // at 1.
  desk.book = bookOf([claimed, approved]);
  expect(await navigation.open("review", (intent) => opened.push(intent))).toBe(false);
  expect(shown()).toEqual(["ready", "The source changed. Review its current details before continuing."]);
  expect([navigation.getSnapshot().actions, opened.length]).toEqual([["allocate-fuel"], 1]);

  // The phone slept past the session's end, and its timers with it.
  clock.now = () => seat.getSnapshot()!.expiresAt;
  // Only `now` has moved, so no timer has reported the end. `getSnapshot` must find out by itself
  // that the session is over, which it is at `expiresAt` exactly.
  const locked = navigation.getSnapshot();
  expect(locked).toMatchObject({ phase: "locked", selection: CLAIM, detail: null, actions: [] });
  expect(navigation.getSnapshot()).toBe(locked);
});

test("a kept request comes first, also one that was kept while the record was read", async () => {
  const { navigation, shown, desk, readers, review } = openNavigation();
  const { read } = readers.cost;
  // Puts the real `read` back before it asks, so only one question is interrupted. The work runs
  // when the reply exists but hasn't been handed over, which is between the two readings of the
  // journal's revision.
  const interrupted = (work: () => Promise<void>) => {
    readers.cost.read = async (...asked) => {
      readers.cost.read = read;
      const reply = await read(...asked);
      await work();
      return reply;
    };
  };
  expect(navigation.openRecovery()).toBe(false);
  // The first reading of the journal finds nothing pending and the second one does, so the result
  // is "pending" and not "changed".
  interrupted(() => review(false));
  expect(await navigation.select(CLAIM)).toBe(false);
  const pending = [
    "pending",
    "An original request needs checking. Open request recovery before starting another action.",
  ];
  expect(shown()).toEqual(pending);
  // Empties the log, so that the next check proves that `refresh` stops at the journal, before it
  // asks for the record.
  desk.asked.length = 0;
  expect(await navigation.refresh()).toBe(false);
  expect([shown(), desk.asked]).toEqual([pending, []]);

  // The recovery does nothing until `openRecovery` has set the phase, and again nothing after
  // `leaveRecovery`.
  expect(await navigation.recovery.read()).toBe(false);
  expect(navigation.openRecovery()).toBe(true);
  expect(shown()).toEqual(["recovery", "Check the original request."]);
  // A refresh would suspend the recovery under way, so it is refused in this phase.
  expect(await navigation.refresh()).toBe(false);
  await settle(navigation.recovery);
  navigation.leaveRecovery();
  expect(shown()).toEqual(["idle", "Refresh to read the source again."]);
  expect(await navigation.recovery.read()).toBe(false);
  expect(await navigation.refresh()).toBe(true);
});

test("a request that was settled while the record was read makes it worthless", async () => {
  const { navigation, shown, readers, review } = openNavigation();
  const { read } = readers.cost;
  // Here the request is also settled in time. Nothing is pending at the second reading, and only
  // the different revision shows that the record may be out of date.
  readers.cost.read = async (...asked) => {
    const reply = await read(...asked);
    await review();
    return reply;
  };
  expect(await navigation.select(CLAIM)).toBe(false);
  expect(shown()).toEqual(["changed", "Retained work changed while reading. Refresh the source."]);
});

test.each<[string, Partial<CompanySessionLease>]>([
  ["locked", { role: "driver" }],
  ["locked", { aal: "aal1" }],
  ["offline", { online: false }],
])("is %s for a session with %j, and reads nothing", async (phase, lease) => {
  const { navigation, seat, desk } = openNavigation();
  seat.signIn(lease);
  expect(await navigation.select(CLAIM)).toBe(false);
  expect([navigation.getSnapshot().phase, desk.asked]).toEqual([phase, []]);
  // Suspending outranks being offline: the third row goes from "offline" to "locked" too. The
  // selection stays, for a refresh after `resume`.
  navigation.suspend();
  expect(navigation.getSnapshot()).toMatchObject({ phase: "locked", selection: CLAIM });
});

test.each<[string, unknown]>([
  ["changed", new FinancialError("conflict")],
  ["error", new FinancialError("forbidden")],
  ["error", new Error("No signal")],
  ["error", {}],
])("shows %s when the server says %s", async (phase, answer) => {
  const { navigation, shown, readers } = openNavigation();
  // The empty object isn't an `Error`, so it is returned as a reply and fails when that is parsed.
  // The screen shows the same as for a refusal.
  readers.cost.read = async () => {
    if (answer instanceof Error) throw answer;
    return answer;
  };
  expect(await navigation.select(CLAIM)).toBe(false);
  expect(shown()).toEqual([phase, "Source unavailable. Refresh under current access before continuing."]);
});

test("a selection that names no record is forgotten", async () => {
  const { navigation, shown } = openNavigation();
  // A good selection comes first, so that the refused `refresh` in the first round proves that it
  // was dropped.
  await navigation.select(CLAIM);
  for (const wrong of [
    { ...CLAIM, sourceId: "" },
    { ...CLAIM, view: "customer" },
    { ...CLAIM, action: "review" },
  ]) {
    expect(await navigation.select(wrong as SourceSelection)).toBe(false);
    expect(shown()).toEqual(["error", "Choose a valid source record."]);
    expect(await navigation.refresh()).toBe(false);
  }
});

test("a record is shown for as long as its session lasts, and answers of a former one are nobody's", async () => {
  const { navigation, seat, clock, readers } = openNavigation();
  const { read } = readers.cost;
  const endSession = () => clock.advance(seat.getSnapshot()!.expiresAt - clock.now());
  // Each row ends the work in another way while a question is out. `dispose` has to come last,
  // because `resume` does nothing after it.
  for (const [end, phase] of [
    [seat.signIn, "locked"],
    [() => seat.signIn({ online: false }), "offline"],
    [endSession, "locked"],
    [navigation.suspend, "locked"],
    [navigation.resume, "idle"],
    [navigation.dispose, "locked"],
  ] as const) {
    // Counts from the present time, since `endSession` moves the clock for the later rounds.
    // `resume` then undoes the suspension of an earlier round.
    seat.signIn({ expiresAt: clock.now() + 30 * 86_400_000 });
    navigation.resume();
    await navigation.select(CLAIM);
    const line = deferred();
    // Holds the question back until `line` resolves, so that `end` takes effect first.
    readers.cost.read = async (...asked) => line.promise.then(() => read(...asked));
    const opening = navigation.open("review", () => expect.unreachable());
    expect(navigation.getSnapshot()).toMatchObject({ phase: "loading", detail: null, actions: [] });
    end();
    line.resolve();
    expect(await opening).toBe(false);
    // The late answer must leave the phase as `end` set it.
    expect(navigation.getSnapshot()).toMatchObject({ phase, detail: null, actions: [] });
    readers.cost.read = read;
  }
  expect(await navigation.select(CLAIM)).toBe(false);
});
