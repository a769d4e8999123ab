/*
 * Runs source actions from opening the form to the server's receipt, against a book server, a
 * line, a seat and a clock from the test support. Tables cover what gets saved and which sentence
 * refuses an entry; single tests cover photos, changed records, lost answers and requests kept by
 * another controller. The last group repeats a step again and again and lets something happen one
 * call later in each round, until the step ends undisturbed. Most tests go through `openAction`,
 * whose helpers share one countdown for that interruption.
 */
import { expect, test } from "vitest";
import { around } from "../../../test-support/around";
import { createClock } from "../../../test-support/clock";
import {
  allocateFuel,
  at,
  bookOf,
  cashDriver,
  collectionFacts,
  driver,
  event,
  inOrder,
  office,
  owner,
  recordDriverCash,
  recordReimbursement,
  reviewExpense,
  submitCollection,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import { createBookServer } from "../../../test-support/server/book-server";
import {
  createLine,
  createSeat,
  openRequestJournals,
  settle,
} from "../../../test-support/server/money-requests";
import { FieldError } from "../../field-protocol/field-error";
import type { ExpenseAttachment } from "../../money-book/costs/photos";
import { FinancialError } from "../../money-book/financial-error";
import type { ActionIntent } from "../../money-book/messages/source-actions";
import type { MoneyEvent } from "../../money-book/model/events";
import { createOperationController } from "../money-controllers";
import type { ActionPatch } from "./action-draft";
import { createSourceAction } from "./source-action";

/**
 * Two photos that differ in id and hash but not in size or type, so a test can tell which of them
 * was opened and in which order.
 */
const photos = ["a", "b"].map<ExpenseAttachment>((digit) => ({
  id: `${digit.repeat(8)}-0000-4000-8000-000000000000`,
  sha256: digit.repeat(64),
  bytes: 1200,
  mime: "image/jpeg",
}));
/**
 * The claim is a function because tests vary it: its amount, payment claim, request id or photos.
 * The tables' sums show that it is for ₱1,500.00 unless overridden.
 */
const claim = (overrides: Parameters<typeof submitExpense>[0] = {}) =>
  event(submitExpense(overrides), 0, { actor: driver, trip: trip() });
const approval = event(reviewExpense(), 0, { trip: trip() });
/**
 * Takes ₱500.00 of the claim for trip-2. That leaves ₱1,000.00, and makes trip-2 a trip that can't
 * be chosen for a second allocation.
 */
const split = event(allocateFuel(), 0, { trip: trip(), allocationTrips: [trip({ id: "trip-2" })] });
const collected = event(submitCollection(), 0, { actor: driver, ...collectionFacts() });
const advanced = event(recordDriverCash(), 0, { cashDriver: cashDriver() });
/**
 * The same claim paid from the driver's own money. Such a claim can be reimbursed, and is refused
 * as an expense from company cash.
 */
const personal = [claim({ paymentClaim: "personal_funds" }), approval];
/**
 * Repays ₱300.00 of the claim, which is why a later total of 300 counts as no increase.
 */
const repaid = event(recordReimbursement(), 0, { cashDriver: cashDriver() });

/**
 * `satisfies` checks each intent but keeps the keys, so a misspelt name such as INTENTS.splits
 * fails to compile.
 */
const INTENTS = {
  review: { view: "expense", sourceId: "expense-1", action: "review" },
  split: { view: "expense", sourceId: "expense-1", action: "allocate-fuel" },
  reverse: { view: "expense", sourceId: "expense-1", action: "reverse-fuel" },
  coverage: { view: "trip", sourceId: "trip-1", action: "set-coverage" },
  collection: { view: "collection", sourceId: "collection-1", action: "review-collection" },
  cash: { view: "driver-cash", sourceId: driver.userId, action: "record-driver-cash" },
  repay: { view: "reimbursement", sourceId: "expense-1", action: "record-reimbursement" },
} satisfies Record<string, ActionIntent>;

/**
 * Builds an action with its own server, journal and seat, so no state passes from one test or
 * round to the next. The default member is from the office; the tables pass the owner instead.
 */
function openAction(
  intent: ActionIntent,
  events: readonly MoneyEvent[],
  member = office,
  mostTrips?: number,
) {
  const clock = createClock(Date.parse(at(60)));
  const server = createBookServer(events);
  const line = createLine(server);
  const seat = createSeat(member);
  const { scope, operations: journal } = openRequestJournals(member);
  let requests = 0;
  // Infinity minus one is still Infinity, so the countdown reaches zero only after `renewAt` or
  // `saveAt` has set it. With 1, the first run of `pass` fires the event.
  let momentsLeft = Infinity;
  // Signing in anew is the event until `saveAt` puts another in its place.
  let happen: () => void = seat.signIn;
  // The comparison with exactly zero makes the event fire once: later runs take the count below
  // zero, which the helpers read as a hit.
  const pass = () => {
    momentsLeft -= 1;
    if (momentsLeft === 0) happen();
  };
  const { cost, money, context } = server.readers;
  // Every port that does work is wrapped with `pass`, so an interruption can fall on any of them.
  // The arrow functions around `context.read` and `compareAndSet` look the method up at the time
  // of the call. Tests that replace one of these two after the action was created depend on that;
  // a method handed over directly would stay the old one.
  const action = createSourceAction(scope, intent, {
    readers: {
      cost: { read: around(pass, cost.read) },
      money: { read: around(pass, money.read) },
      context: { read: around(pass, (...request) => context.read(...request)) },
    },
    journal: {
      read: around(pass, journal.read),
      compareAndSet: around(pass, (...write) => journal.compareAndSet(...write)),
    },
    sender: { send: around(pass, line.send) },
    session: seat,
    clock,
    // Numbers the requests in the order in which they were asked for, so a test can tell from the
    // id how many reviews got as far as building a request.
    newRequestId: () => `request-${(requests += 1)}`,
    ...(mostTrips && { mostTrips }),
  });
  const shown = () => {
    const { phase, message } = action.getSnapshot();
    return [phase, message];
  };
  /** Fills the form in, and asks for the confirmation. */
  async function enter(patch: ActionPatch, isVerified = false) {
    await action.open();
    expect(action.change(patch)).toBe(true);
    // Ticking comes as a second edit, and only on request, because not every form has this entry.
    if (isVerified) action.change({ verified: true });
    return action.review();
  }
  /** Does the work, during which the member signs in anew. False when the work was over before that moment. */
  async function renewAt(moment: number, work: () => Promise<boolean>) {
    momentsLeft = moment;
    // The work must succeed exactly when the new sign-in didn't fall into it. So a step that
    // finishes with the answers of the former session fails here.
    const isDone = await work();
    const isHit = momentsLeft <= 0;
    // Stops the countdown, or calls made later in the same round could set the event off.
    momentsLeft = Infinity;
    expect(isDone).toBe(!isHit);
    return isHit;
  }
  /** Does the work, during which a colleague saves an event. False when the work was over before that moment. */
  async function saveAt(moment: number, saved: MoneyEvent, work: () => Promise<boolean>) {
    const { desk } = server;
    // Builds a whole new book from the old events and the saved one, as a save by someone else
    // would leave it. The revision then differs from the one the action has read.
    happen = () => {
      desk.book = bookOf(inOrder([...desk.book.events, saved]));
    };
    momentsLeft = moment;
    // The result is ignored on purpose: depending on the moment, the step may succeed or be
    // refused, and the callers check what follows.
    await work();
    const isHit = momentsLeft <= 0;
    momentsLeft = Infinity;
    return isHit;
  }
  return { ...server, renewAt, saveAt, line, seat, clock, journal, scope, action, shown, enter };
}

/**
 * By the test clock this date is today, the latest that a payment may have and the only one that a
 * cash count may have.
 */
const payment = { date: "2027-03-01", reference: "N 1", note: "Counted" };

// The columns are name, intent, earlier events, entries and expected preview. The split gives 1000
// + 500 of 1500, so nothing remains; the reversal adds 500 to the remaining 1000. An expense takes
// the claim's own 123.45 from the cash, 1000 - 123.45 = 876.55, whatever amount was typed. A count
// of 0 leaves the tracked 1000 alone and shows the difference of -1000. A reimbursement is entered
// as the new total, so 1500 after 300 pays 1200.
test.each<[string, ActionIntent, MoneyEvent[], ActionPatch, string[]]>([
  ["an approval", INTENTS.review, [claim()], { decision: "approved", note: "Seen" }, []],
  [
    "a split",
    INTENTS.split,
    [claim(), approval],
    {
      lines: [
        { tripId: "trip-2", amountPesos: "1000" },
        { tripId: "trip-3", amountPesos: "500" },
      ],
      note: "Shared",
    },
    ["Remaining fuel after this allocation: ₱0.00"],
  ],
  [
    "a reversal",
    INTENTS.reverse,
    [claim(), approval, split],
    { allocationRequestId: "split-1", tripId: "trip-2", reason: "Wrong trip" },
    ["Full allocation being reversed: ₱500.00", "Remaining fuel after reversal: ₱1,500.00"],
  ],
  [
    "a checked category",
    INTENTS.coverage,
    [claim(), approval],
    { category: "fuel", state: "complete", reason: "All in" },
    [],
  ],
  ["a collection", INTENTS.collection, [collected], { decision: "approved", note: "Cash seen" }, []],
  [
    "an advance",
    INTENTS.cash,
    [],
    { ...payment, action: "advance", amount: "50.5" },
    ["Current tracked cash: ₱0.00", "Tracked cash after this record: ₱50.50"],
  ],
  [
    "an expense from the driver's cash",
    INTENTS.cash,
    [advanced, claim({ amountPesos: "123.45" }), approval],
    { ...payment, action: "expense", amount: "7", expenseId: "expense-1" },
    ["Current tracked cash: ₱1,000.00", "Tracked cash after this record: ₱876.55"],
  ],
  [
    "a count",
    INTENTS.cash,
    [advanced],
    { ...payment, action: "count", amount: "0" },
    [
      "Current tracked cash: ₱1,000.00",
      "Tracked cash after this record: ₱1,000.00",
      "Observed difference: -₱1,000.00",
    ],
  ],
  [
    "a reimbursement",
    INTENTS.repay,
    [...personal, repaid],
    { ...payment, total: "1500", method: "cash" },
    ["New payment in this record: ₱1,200.00", "Remaining payable after this record: ₱0.00"],
  ],
])("the book takes %s as the user confirmed it", async (_, intent, events, patch, preview) => {
  const { action, desk, enter, line } = openAction(intent, events, owner);
  // Payments are recognised by their reference. They and collections have the box to tick; the
  // other forms are reviewed without it.
  expect(await enter(patch, "reference" in patch || intent === INTENTS.collection)).toBe(true);
  const { phase, confirmation } = action.getSnapshot();
  expect([phase, confirmation!.preview.map(({ label, value }) => `${label}: ${value}`)]).toEqual([
    "confirmation",
    preview,
  ]);
  // Read before confirming, as the server's book moves on with the save.
  const { revision } = desk.book;
  expect(await action.confirm(confirmation!)).toBe(true);
  expect(action.getSnapshot()).toMatchObject({
    phase: "completed",
    receipt: { requestId: "request-1" },
    draft: null,
  });
  expect(desk.book.revision).toBe(revision + 1);
  // The text sent is the very one that was confirmed, and it went out a single time.
  expect(line.sent).toEqual([[confirmation!.bytes, "post"]]);
});

const row = (tripId: string, amountPesos: string) => ({ tripId, amountPesos });
const fuel = [claim(), approval];
/**
 * Complete but for the tick, so a case that overrides one field is refused for that field. `as
 * const` keeps "advance" a literal type that fits the patch.
 */
const cash = { ...payment, action: "advance", amount: "50" } as const;
const repayment = { ...payment, total: "1500", method: "cash" } as const;

// The first column is both the test's name and the sentence expected. Limits are tried just past
// their edge: 1500.01 against a balance of 1500, 2027-03-02 when today is the 1st, and a total of
// 300 when 300 is already repaid. "01" fails for its leading zero, and two rows for trip-2 fail
// together although 5 + 6 would fit the balance.
test.each<[string, ActionIntent, MoneyEvent[], ActionPatch]>([
  ["Choose approval or rejection.", INTENTS.review, [claim()], { note: "Seen" }],
  [
    "Review note is required (up to 240 characters).",
    INTENTS.review,
    [claim()],
    { decision: "rejected", note: " " },
  ],
  ["Choose a current trip for each allocation row.", INTENTS.split, fuel, { note: "Shared" }],
  [
    "Use plain nonnegative pesos with at most two decimals",
    INTENTS.split,
    fuel,
    { note: "S", lines: [row("trip-2", "01")] },
  ],
  [
    "Each fuel allocation must be greater than zero.",
    INTENTS.split,
    fuel,
    { note: "S", lines: [row("trip-2", "0")] },
  ],
  [
    "Allocation exceeds the remaining fuel balance.",
    INTENTS.split,
    fuel,
    { note: "S", lines: [row("trip-2", "1500.01")] },
  ],
  [
    "Choose a current unused allocation trip.",
    INTENTS.split,
    [...fuel, split],
    { note: "S", lines: [row("trip-2", "5")] },
  ],
  [
    "Check the selected fields and references before review.",
    INTENTS.split,
    fuel,
    { note: "S", lines: [row("trip-2", "5"), row("trip-2", "6")] },
  ],
  [
    "Choose the original allocation line to reverse.",
    INTENTS.reverse,
    [...fuel, split],
    { tripId: "trip-2", reason: "R" },
  ],
  ["Choose a cost category.", INTENTS.coverage, fuel, { reason: "All in" }],
  [
    "Review pending claims before confirming this category.",
    INTENTS.coverage,
    [claim()],
    { category: "fuel", state: "complete", reason: "R" },
  ],
  [
    "No approved costs are recorded for this category.",
    INTENTS.coverage,
    fuel,
    { category: "toll", state: "complete", reason: "R" },
  ],
  [
    "Approved costs conflict with Not applicable.",
    INTENTS.coverage,
    fuel,
    { category: "fuel", state: "not_applicable", reason: "R" },
  ],
  [
    "Verify payment, customer and cash custodian first.",
    INTENTS.collection,
    [collected],
    { decision: "approved", note: "Seen" },
  ],
  ["Choose the cash record.", INTENTS.cash, [], payment],
  ["Use an incurred date in YYYY-MM-DD format.", INTENTS.cash, [], { ...cash, date: "1 March" }],
  [
    "The date cannot be in the future. By the clock, today is 2027-03-01.",
    INTENTS.cash,
    [],
    { ...cash, date: "2027-03-02" },
  ],
  [
    "Use a reference of 1–60 letters, numbers, spaces, /, _ or -.",
    INTENTS.cash,
    [],
    { ...cash, reference: " /1" },
  ],
  ["Verification note is required (up to 240 characters).", INTENTS.cash, [], { ...cash, note: "" }],
  ["Verify the actual payment or cash evidence first.", INTENTS.cash, [], cash],
  ["Cash movement must be greater than zero.", INTENTS.cash, [], { ...cash, amount: "0" }],
  [
    "Cash counts must be observed today. By the clock, today is 2027-03-01.",
    INTENTS.cash,
    [],
    { ...cash, action: "count", date: "2027-02-28" },
  ],
  [
    "Choose a current approved company-cash expense.",
    INTENTS.cash,
    personal,
    { ...cash, action: "expense", expenseId: "expense-1" },
  ],
  [
    "Cash payment cannot precede the expense date.",
    INTENTS.cash,
    fuel,
    { ...cash, action: "expense", expenseId: "expense-1", date: "2027-02-28" },
  ],
  ["Choose the payment method.", INTENTS.repay, personal, { ...repayment, method: null }],
  ["Payment cannot precede the expense date.", INTENTS.repay, personal, { ...repayment, date: "2027-02-28" }],
  [
    "The total must increase and stay within the approved expense.",
    INTENTS.repay,
    [...personal, repaid],
    { ...repayment, total: "300" },
  ],
  [
    "The total must increase and stay within the approved expense.",
    INTENTS.repay,
    personal,
    { ...repayment, total: "1500.01" },
  ],
])("says %s", async (sentence, intent, events, patch) => {
  const { action, enter, shown, line } = openAction(intent, events, owner);
  // The box is ticked for all other payments, or this sentence would hide the one that the case is
  // about.
  const isVerified = sentence !== "Verify the actual payment or cash evidence first.";
  expect(await enter(patch, "reference" in patch && isVerified)).toBe(false);
  expect(shown()).toEqual(["editing", sentence]);
  const { draft, refusal } = action.getSnapshot();
  // A refusal leaves the entries in the form.
  expect(draft).toMatchObject(patch);
  // The refusal names the entry that the form marks.
  expect(refusal?.entry === undefined).toBe(sentence.startsWith("Check the selected fields"));
  expect(line.sent).toEqual([]);
});

test("a claim is approved only with all its photos opened, as they are now", async () => {
  const { action, desk, shown, enter } = openAction(INTENTS.review, [claim({ attachments: photos })]);
  // This review fails, but it also puts a freshly read bundle into the form. The context taken
  // below is therefore that of the review.
  await enter({ decision: "approved", note: "Seen" });
  const unseen = ["editing", "Open every supporting photo before approval."];
  expect(shown()).toEqual(unseen);
  const open = (id: string, isSeen?: boolean) =>
    action.viewed(id, action.getSnapshot().bundle!.context, isSeen);
  const { context: former } = action.getSnapshot().bundle!;
  // An id that isn't among the attachments is not noted.
  expect(open("photo-3")).toBe(false);
  for (const { id } of photos) expect(open(id)).toBe(true);
  // Taking a photo back succeeds too, and leaves the first as the only one opened.
  expect(open(photos[1]!.id, false)).toBe(true);
  expect(await action.review()).toBe(false);
  // The review has read the records again, but claim and photos were equal, so the remaining mark
  // was kept.
  expect(action.getSnapshot().viewedIds).toEqual([photos[0]!.id]);
  // The context is compared as an object. After another review the former one no longer counts,
  // even with equal contents.
  expect(action.viewed(photos[1]!.id, former)).toBe(false);

  open(photos[1]!.id);
  // Only the order of the photos changes here. The comparison covers the list as it stands, so b,
  // a is other evidence than a, b and all marks are dropped.
  desk.book = {
    ...desk.book,
    records: desk.book.records.map((record) => ({ ...record, attachments: photos.toReversed() })),
  };
  expect(await action.review()).toBe(false);
  expect([shown(), action.getSnapshot().viewedIds]).toEqual([unseen, []]);
  for (const { id } of photos) open(id);
  expect(await action.review()).toBe(true);
  // The command lists the photos as they were opened, a then b, although the claim now holds them
  // as b, a.
  expect(JSON.parse(action.getSnapshot().confirmation!.bytes)).toMatchObject({
    command: { viewedAttachmentIds: photos.map(({ id }) => id) },
  });
  expect(await action.confirm(action.getSnapshot().confirmation!)).toBe(true);
});

test("what changed since the review is reviewed again, as a new request", async () => {
  const { action, desk, shown, enter, line } = openAction(INTENTS.split, fuel);
  await enter({ note: "Shared", lines: [row("trip-2", "5")] });
  // Kept to show further down that a replaced confirmation can't be used any more.
  const { confirmation: former } = action.getSnapshot();
  const [first, second] = [desk.trips[0]!, desk.trips[1]!];
  // First a trip that wasn't chosen is gone. Then the chosen one has ended.
  for (const trips of [
    [first, second],
    [first, { ...second, active: false }],
  ]) {
    // Either change makes the confirmation stale. After the first, the review succeeds with a new
    // confirmation; after the second it is refused, as the chosen trip is no longer active.
    desk.trips = trips;
    expect(await action.confirm(action.getSnapshot().confirmation!)).toBe(false);
    expect(shown()).toEqual(["editing", "Records changed. Review your entries again before saving."]);
    await action.review();
  }
  expect(shown()).toEqual(["editing", "Choose a current unused allocation trip."]);
  desk.trips = [first, second];
  await action.review();

  const { confirmation } = action.getSnapshot();
  // The phase is right and the entries are equal, but this is another object than the one shown.
  expect(await action.confirm(former!)).toBe(false);
  // Two taps at once: the first takes the action out of its confirmation phase, so the second
  // finds nothing to confirm and returns false.
  const outcomes = await Promise.all([action.confirm(confirmation!), action.confirm(confirmation!)]);
  expect([outcomes, line.sent]).toEqual([[true, false], [[confirmation!.bytes, "post"]]]);
  // Four reviews got as far as asking for an id: the first, the two in the loop and the last. The
  // refused one used up its number as well.
  expect(JSON.parse(confirmation!.bytes)).toMatchObject({ command: { requestId: "request-4" } });
});

test("a cash count that was reviewed before midnight can't be sent after it", async () => {
  const { action, clock, seat, shown, enter, line } = openAction(INTENTS.cash, []);
  // The session is made to last a whole day, so that after 15 hours it is the date that refuses
  // and not an expired session.
  seat.signIn({ expiresAt: clock.now() + 86_400_000 });
  await enter({ ...payment, action: "count", amount: "0" }, true);
  // No record has changed, so the check for changed sources passes. The refusal comes from
  // building the request once more with the new day.
  clock.advance(15 * 3_600_000);
  expect(await action.confirm(action.getSnapshot().confirmation!)).toBe(false);
  expect([shown(), line.sent]).toEqual([
    ["editing", expect.stringMatching(/^Cash counts must be observed today\./)],
    [],
  ]);
});

test("an edit takes the confirmation back, and a wrong one changes nothing", async () => {
  const { action, enter, shown } = openAction(INTENTS.review, [claim()]);
  // Before `open` there is no form that could take an entry.
  expect(action.change({ note: "Seen" })).toBe(false);
  await enter({ decision: "approved", note: "Seen" });
  const { confirmation } = action.getSnapshot();
  // A category doesn't belong to a review. The patch is refused as a whole, and the confirmation
  // stays the same object and thus usable.
  expect(action.change({ category: "fuel" })).toBe(false);
  expect(action.getSnapshot().confirmation).toBe(confirmation);
  action.backToEdit();
  expect(shown()).toEqual(["editing", "Review again after any changes."]);
  await action.review();
  // The edit is made from the confirmation itself, without going back first, and has to withdraw
  // it.
  expect(action.change({ decision: "rejected" })).toBe(true);
  expect(shown()).toEqual(["editing", "Review the updated details before saving."]);
  expect(await action.confirm(confirmation!)).toBe(false);
  // Opening again starts an empty form; the entries of the former one are not carried over.
  await action.open();
  expect(action.getSnapshot().draft).toEqual({ kind: "review", decision: null, note: "" });
});

test("an action whose answer is lost is settled in its recovery, and sent no second time", async () => {
  const { action, desk, shown, enter, line } = openAction(INTENTS.review, [claim()]);
  await enter({ decision: "approved", note: "Seen" });
  line.fail("lost answer");
  // There is no recovery to open as long as no request is pending.
  expect(action.openRecovery()).toBe(false);
  expect(await action.confirm(action.getSnapshot().confirmation!)).toBe(false);
  expect(shown()).toEqual([
    "pending",
    "Save outcome needs checking. Open the original request recovery; do not create another copy.",
  ]);
  // The journal still holds the request, so a second form is refused before anything can be
  // entered twice.
  expect(await action.open()).toBe(false);
  expect(shown()).toEqual(["pending", "An original request needs recovery. Do not make another copy."]);

  // The recovery view answers only between `openRecovery` and `leaveRecovery`; the same read fails
  // again after leaving.
  expect(await action.recovery.read()).toBe(false);
  expect(action.openRecovery()).toBe(true);
  await settle(action.recovery);
  expect(action.recovery.getSnapshot().journal?.completed).toMatchObject({
    receipt: { requestId: "request-1" },
  });
  action.leaveRecovery();
  expect(shown()).toEqual(["idle", "Read the source again before entering another action."]);
  expect(await action.recovery.read()).toBe(false);
  // The recovery asked for the result of the first request instead of posting it again. The claim
  // is approved all the same, because only the answer had been lost.
  expect(line.sent.map(([, mode]) => mode)).toEqual(["post", "result"]);
  expect(desk.book.records[0]!.status).toBe("approved");
  // The claim has been decided by now, so there is nothing left to review.
  await action.open();
  expect(shown()).toEqual(["error", "This action is no longer available. Return to current source records."]);
});

test("a request that was kept meanwhile comes first", async () => {
  const { action, shown, enter, line, scope, journal, seat, clock } = openAction(INTENTS.review, [claim()]);
  await enter({ decision: "approved", note: "Seen" });
  // A second controller on the same journal, as another screen of the same member would have. Its
  // request is kept after this action was reviewed but before it is confirmed.
  const other = createOperationController(scope, journal, line, seat.getSnapshot, clock.now);
  await other.read();
  line.fail("lost");
  await other.submit({ protocol: 1, companyId: scope.companyId, command: reviewExpense() });
  expect(await action.confirm(action.getSnapshot().confirmation!)).toBe(false);
  expect(shown()).toEqual(["pending", "An original request needs recovery. Do not make another copy."]);
  // The one request sent is the other controller's; this action added none.
  expect(line.sent).toHaveLength(1);
});

test("what the phone refuses to keep is not saved, and costs neither entry nor photo", async () => {
  const { action, journal, shown, line } = openAction(INTENTS.review, [claim({ attachments: photos })]);
  await action.open();
  const { context } = action.getSnapshot().bundle!;
  for (const { id } of photos) action.viewed(id, context);
  action.change({ decision: "approved", note: "Seen" });
  expect(await action.review()).toBe(true);
  const { draft, viewedIds } = action.getSnapshot();
  // Kept so that storage can work again further down.
  const { compareAndSet } = journal;
  // A request has to be kept before it is sent. When keeping fails, nothing may reach the line.
  journal.compareAndSet = () => Promise.reject(new FieldError("conflict"));
  expect(await action.confirm(action.getSnapshot().confirmation!)).toBe(false);
  expect(shown()).toEqual(["editing", expect.stringMatching(/^Nothing was saved: /)]);
  // The confirmation is gone, so saving takes another review, but neither the entries nor the
  // opened photos have to be repeated.
  expect(action.getSnapshot()).toMatchObject({ draft, viewedIds, confirmation: null });
  expect(line.sent).toEqual([]);

  journal.compareAndSet = compareAndSet;
  expect(await action.review()).toBe(true);
  expect(await action.confirm(action.getSnapshot().confirmation!)).toBe(true);
});

// A wrong role, a lower sign-in level and a missing connection each suffice to lock the action.
test.each([{ role: "driver" }, { aal: "aal1" }, { online: false }] as const)(
  "reads nothing for a session with %j",
  async (lease) => {
    const { action, seat, shown, desk } = openAction(INTENTS.review, [claim()]);
    seat.signIn(lease);
    expect(await action.open()).toBe(false);
    expect(shown()).toEqual([
      "locked",
      "Action locked. Confirm current access and connection, then read again.",
    ]);
    // The lock comes before the first read: the server wasn't asked anything.
    expect(desk.asked).toEqual([]);
  },
);

test("whoever opens a report of an earlier assignment reads why it can't be decided", async () => {
  for (const [intent, events, sentence] of [
    [INTENTS.review, [claim()], /^This report can't be decided any more: .* from a trip of this customer/],
    [INTENTS.split, fuel, /^Nothing more can be recorded here: /],
  ] as const) {
    const { action, readers, shown } = openAction(intent, [...events]);
    // The same conflict gives a different sentence for a review than for a split, so both intents
    // are tried.
    readers.context.read = () => Promise.reject(new FinancialError("conflict"));
    expect(await action.open()).toBe(false);
    expect(shown()).toEqual(["error", expect.stringMatching(sentence)]);
  }
});

test("fuel can be split to as many trips as the server offers", async () => {
  const trips = Array.from({ length: 500 }, (_, n) => trip({ id: `trip-${n + 1}` }));
  // Without a limit of its own, the action treats 500 trips as an error on opening. With 500
  // allowed it opens, and the last trip can be chosen.
  for (const mostTrips of [undefined, 500]) {
    const { action, desk, enter } = openAction(INTENTS.split, fuel, office, mostTrips);
    desk.trips = trips;
    await action.open();
    expect(action.getSnapshot().phase).toBe(mostTrips ? "editing" : "error");
    if (mostTrips) expect(await enter({ note: "Shared", lines: [row("trip-500", "5")] })).toBe(true);
  }
});

test.each(["open", "review", "confirm"] as const)(
  "a session that ends anywhere in %s locks the action, and its answers are nobody's",
  async (step) => {
    // The loop needs no upper bound: it ends at the first moment that lies behind the step's last
    // call.
    for (let moment = 1; ; moment += 1) {
      const { action, journal, desk, renewAt } = openAction(INTENTS.review, [claim()]);
      if (step !== "open") {
        await action.open();
        action.change({ decision: "approved", note: "Seen" });
      }
      if (step === "confirm") await action.review();
      const { confirmation } = action.getSnapshot();
      // `open` and `review` take no argument and ignore this one, which is null in their rounds.
      const isHit = await renewAt(moment, () => action[step](confirmation!));
      if (!isHit) break;
      expect(action.getSnapshot()).toMatchObject({ phase: "locked", bundle: null, draft: null });

      await action.open();
      const stored = await journal.read();
      // What the journal kept decides how the action opens again. A pending request needs
      // recovery, a completed one has already decided the claim, and with neither the form opens.
      const phase = stored?.pending ? "pending" : stored?.completed ? "error" : "editing";
      expect(action.getSnapshot().phase).toBe(phase);
      // Revision 1 is the claim alone. If no request was kept, the server can't have saved a
      // review.
      if (phase === "editing") expect(desk.book.revision).toBe(1);
    }
  },
);

test.each(["open", "review", "confirm"] as const)(
  "whatever a colleague saves anywhere in %s, no entry is lost",
  async (step) => {
    const entries = { note: "Shared", lines: [row("trip-2", "5"), row("trip-3", "6")] };
    // A claim with its own request id, so it is saved next to the first and doesn't touch the
    // entries or their trips.
    const other = claim({ requestId: "other-1" });
    for (let moment = 1; ; moment += 1) {
      const { action, desk, saveAt } = openAction(INTENTS.split, fuel);
      if (step !== "open") {
        await action.open();
        action.change(entries);
      }
      if (step === "confirm") await action.review();
      const { confirmation } = action.getSnapshot();
      if (!(await saveAt(moment, other, () => action[step](confirmation!)))) break;
      // In this step the entries come after the interruption, and the form must still take them.
      if (step === "open") expect(action.change(entries)).toBe(true);

      // Three turns are enough for the longest way: a review that passed on old records needs a
      // refused confirmation, another review and the confirmation that saves.
      for (let turn = 0; turn < 3 && action.getSnapshot().phase !== "completed"; turn += 1) {
        expect(action.getSnapshot()).toMatchObject({ draft: entries });
        if (action.getSnapshot().phase === "editing") await action.review();
        else await action.confirm(action.getSnapshot().confirmation!);
      }
      // The moment is part of the comparison so that a failure tells in which round it happened.
      expect([moment, action.getSnapshot().phase]).toEqual([moment, "completed"]);
      // Claim and approval make 2, the colleague's claim 3 and the split 4. A split saved twice
      // would give 5.
      expect(desk.book.revision).toBe(4);
    }
  },
);

test("whoever was second is led to what is left of their decision, and free after giving it up", async () => {
  // The colleague's decision on the same claim, with another request id and the opposite result.
  const rejection = event(reviewExpense({ requestId: "faster", decision: "rejected" }), 0, { trip: trip() });
  let refusals = 0;
  for (let moment = 1; ; moment += 1) {
    const { action, desk, enter, saveAt, shown } = openAction(INTENTS.review, [claim()]);
    await enter({ decision: "approved", note: "Seen" });
    const { confirmation } = action.getSnapshot();
    if (!(await saveAt(moment, rejection, () => action.confirm(confirmation!)))) break;
    // True if the approval reached the book before the rejection did. The server then holds it,
    // whatever the action itself has learnt.
    const isApproved = desk.book.records[0]!.status === "approved";
    if (action.openRefused()) {
      refusals += 1;
      await action.recovery.look();
      // The refused request can be given up only if the server has saved nothing of it.
      expect(await action.recovery.discard()).toBe(!isApproved);
      action.leaveRecovery();
    }
    if (isApproved) continue;
    // The rejection has won and any refused request is given up, so nothing pending stands in the
    // way and the action can report that the claim is decided.
    await action.open();
    expect(shown()).toEqual([
      "error",
      "This action is no longer available. Return to current source records.",
    ]);
  }
  // Guards the loop itself: without a round that was refused, the expectations on giving up would
  // have passed unused.
  expect(refusals).toBeGreaterThan(0);
});

test("an answer that was lost leads nowhere by itself", async () => {
  const { action, enter, line } = openAction(INTENTS.review, [claim()]);
  await enter({ decision: "approved", note: "Seen" });
  line.fail("lost answer");
  await action.confirm(action.getSnapshot().confirmation!);
  // A lost answer is not a refusal. The outcome is unknown, so the action stays pending until the
  // user opens the recovery.
  expect([action.openRefused(), action.getSnapshot().phase]).toEqual([false, "pending"]);
});
