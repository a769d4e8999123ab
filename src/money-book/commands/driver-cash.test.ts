/*
 * Checks the running balance of a driver's cash and the rules for entering it. Cash records,
 * expense payments and reviewed collections are applied to a book, and driverCashBalance then
 * gives the position with its entries. Amounts are entered in pesos and read back in centavos, so
 * "500" turns into 50,000. Time, revision and reference all matter to the order of events, which
 * is why many tests set them by hand.
 */
import { expect, test } from "vitest";
import {
  actor,
  at,
  bookOf,
  cashDriver,
  collectionFacts,
  COMPANY,
  driver,
  driverOpening,
  event,
  inOrder,
  office,
  owner,
  recordDriverCash,
  reviewCollection,
  reviewExpense,
  submitCollection,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import { applyExpenseCommand, parseExpenseBook } from "../book/book";
import { memoryOf } from "../book/memory-book";
import type { RecordDriverCash, SubmitCollection } from "../model/commands";
import type { MoneyEvent } from "../model/events";
import { driverCashBalance, historicalDriverCashBalance } from "../views/driver-cash";

/**
 * Without overrides this is an advance of 1,000 pesos. The facts are spread last, so a test can
 * replace the driver, the actor or the time.
 */
const cash = (
  command: Partial<RecordDriverCash> = {},
  facts: Partial<MoneyEvent> = {},
  seconds = 60,
): MoneyEvent => event(recordDriverCash(command), seconds, { cashDriver: cashDriver(), ...facts });
/**
 * A claim of 300 pesos by the driver and its approval. Together they bring the book to revision 2
 * and the expense to version 2, the two numbers that payment expects.
 */
const expense = [
  event(submitExpense({ amountPesos: "300" }), 0, { actor: driver, trip: trip() }),
  event(reviewExpense(), 0),
];
const payment = (command: Partial<RecordDriverCash> = {}) =>
  cash({
    requestId: "cash-paid",
    reference: "Paid",
    action: "expense",
    amountPesos: "300",
    expenseId: "expense-1",
    expectedExpenseVersion: 2,
    expectedRevision: 2,
    ...command,
  });
/**
 * The claim alone doesn't move the driver's balance. The office review does, so both are needed
 * for an entry.
 */
const collected = (claim: Partial<SubmitCollection> = {}) => [
  event(submitCollection(claim), 60, { actor: driver, ...collectionFacts() }),
  event(reviewCollection(), 60, collectionFacts()),
];
const positionOf = (book: ReturnType<typeof bookOf>) => driverCashBalance(book, office, cashDriver());

test("a driver's cash is tracked from the opening on, and a count only compares with it", () => {
  // In pesos: 1,000 at the opening, 500 more makes 1,500, and the expense of 300 leaves 1,200. The
  // count of 1,150 changes nothing, the handover leaves 200, and the collection of 250 brings it
  // to 450.
  const book = bookOf(
    inOrder([
      event(driverOpening(), 0, { actor: owner, cashDriver: cashDriver() }),
      ...expense,
      cash({ amountPesos: "500" }),
      payment(),
      cash({ requestId: "cash-count", action: "count", amountPesos: "1150", reference: "Count" }),
      cash({ requestId: "cash-back", action: "handover", amountPesos: "1000", reference: "Back" }),
      ...collected(),
    ]),
  );
  const position = positionOf(book);
  expect(position).toMatchObject({
    opening: 100_000,
    balance: 45_000,
    collections: 25_000,
    advances: 50_000,
    handovers: 100_000,
    expenses: 30_000,
    unverifiedExpenses: [],
  });
  expect(position.entries.map((entry) => [entry.action, entry.deltaCentavos, entry.balanceAfter])).toEqual([
    ["opening", 100_000, 100_000],
    ["advance", 50_000, 150_000],
    ["expense", -30_000, 120_000],
    ["count", 0, 120_000],
    ["handover", -100_000, 20_000],
    ["collection", 25_000, 45_000],
  ]);
  // Counts that differ from the tracked balance are listed as discrepancies. The only count here
  // is 50 pesos short, so both lists are the same.
  expect(position.discrepancies).toEqual(position.counts);
  expect(position.counts).toEqual([
    {
      id: "cash-count",
      driverId: "driver-1",
      action: "count",
      amountCentavos: 115_000,
      deltaCentavos: 0,
      expectedBefore: 120_000,
      balanceAfter: 120_000,
      discrepancyCentavos: -5_000,
      reference: "Count",
      note: "For tolls and loading",
      occurredDate: "2027-03-01",
      by: "office-1",
      at: at(60),
    },
  ]);
  // The entry carries the id of the review, which moved the money, and names the collection
  // separately.
  expect(position.entries[5]).toMatchObject({ id: "collection-review-1", collectionId: "collection-1" });
  // The opening isn't part of the totals: advances stand at 50,000 although the balance began at
  // 100,000. The count adds no total either.
  expect(memoryOf(book).entity("driver-cash", "driver-1")?.totals).toEqual({
    advance: 50_000,
    expense: 30_000,
    handover: 100_000,
    collection: 25_000,
  });

  // The first position comes from folds that are worked out from the journal afterwards, the second from
  // folds that took in each event.
  const stored = JSON.parse(JSON.stringify(book)) as typeof book;
  expect(positionOf(stored)).toEqual(position);
  expect(positionOf(parseExpenseBook(stored, COMPANY))).toEqual(position);
});

// 17:00 UTC is one in the morning in Manila.
const night = { at: "2027-03-01T17:00:00.000Z" };
/**
 * The date is left out when none is given. Passing it as undefined would overwrite the default
 * day.
 */
const countOf = (amountPesos: string, occurredDate?: string) =>
  cash({ action: "count", amountPesos, ...(occurredDate && { occurredDate }) });

// A number is the expected balance in centavos, a text is part of the expected error. The handover
// row shows that the balance may go below zero, since cash from before the tracking can come back.
test.each<[string, MoneyEvent, string | number]>([
  ["a handover of more than was tracked", cash({ action: "handover" }), -100_000],
  ["an empty count", countOf("0"), 0],
  ["a count of yesterday", countOf("0", "2027-02-28"), "Cash counts must be observed today"],
  ["the new day in Manila", cash({ occurredDate: "2027-03-02" }, night), 100_000],
  ["the day after", cash({ occurredDate: "2027-03-03" }, night), "Cash date cannot be in the future"],
  ["an advance of nothing", cash({ amountPesos: "0" }), "Cash movement must be greater than zero"],
  ["a collection", cash({ action: "collection" as never }), "Choose driver and cash action"],
  ["another driver", cash({ driverId: "driver-2" }), "Choose driver and cash action"],
  ["a driver who left", cash({}, { cashDriver: cashDriver({ active: false }) }), "Active company driver"],
  ["a driver's own record", cash({}, { actor: driver }), "Office review required"],
  ["a bad reference", cash({ reference: "-1" }), "Use a cash reference of 1–60 letters"],
  ["unseen cash", cash({ verified: false }), "Confirm the actual cash evidence"],
  ["an advance for an expense", cash({ expenseId: "expense-1" }), "Expense source belongs only to expense"],
  ["a stale revision", cash({ expectedRevision: 1 }), "Cash records changed. Read local records"],
])("judges %s", (_name, asked, result) => {
  // Building the book is part of the function, so that a refusal while the event is applied is
  // caught by the expectation as well.
  const record = () => positionOf(bookOf([asked])).balance;
  if (typeof result === "string") expect(record).toThrow(result);
  else expect(record()).toBe(result);
});

test("cash pays an approved expense of the driver once, and whole", () => {
  const book = bookOf(expense);
  // Returns the open expectation, so each line can name its own error. A refused event leaves the
  // book as it was, and the same one serves for all attempts.
  const refused = (next: MoneyEvent, onto = book) => expect(() => applyExpenseCommand(onto, next));
  // An approved expense from company cash stays in this list until a cash payment names it.
  expect(positionOf(book).unverifiedExpenses).toEqual([
    { id: "expense-1", tripId: "trip-1", description: "Diesel", amountCentavos: 30_000, version: 2 },
  ]);
  const exact = "Approved same-driver company-cash expense and exact full amount required";
  // 299.99 pesos are 29,999 centavos against an expense of 30,000. One centavo less is already a
  // part payment.
  refused(payment({ amountPesos: "299.99" })).toThrow(exact);
  refused(payment({ expenseId: "expense-2" })).toThrow(exact);
  // Version 1 was the claim before its approval, so this payment rests on an outdated view of it.
  refused(payment({ expectedExpenseVersion: 1 })).toThrow("Expense source changed. Review current records");
  refused(payment({ occurredDate: "2027-02-28" })).toThrow("Cash payment cannot precede expense date");

  const unpaid = bookOf([
    event(submitExpense({ amountPesos: "300", paymentClaim: "unpaid" }), 0, { actor: driver, trip: trip() }),
    event(reviewExpense(), 0),
  ]);
  refused(payment(), unpaid).toThrow(exact);
  // The office entered this claim, so the driver isn't its author and his cash can't pay it,
  // though the amount and approval are right.
  const byOffice = bookOf([event(submitExpense({ amountPesos: "300" }), 0, { trip: trip() }), expense[1]!]);
  refused(payment(), byOffice).toThrow(exact);

  const paid = applyExpenseCommand(book, payment());
  // No advance was recorded before, so paying the 300 pesos takes the balance from 0 to -30,000.
  expect(positionOf(paid)).toMatchObject({ balance: -30_000, unverifiedExpenses: [] });
  // The request id, reference and revision are all fresh, which leaves the earlier payment as the
  // only reason to refuse.
  const again = payment({ requestId: "cash-2", reference: "Again", expectedRevision: 3 });
  refused(again, paid).toThrow("Expense cash payment already recorded or approval missing");
});

test("an opening balance speaks for all the cash before it", () => {
  const opening = event(driverOpening(), 0, { actor: owner, cashDriver: cashDriver() });
  // The day the money moved is what counts here, not the day of posting, which is after the
  // opening.
  const earlier = cash({ expectedRevision: 1, occurredDate: "2027-02-27" });
  expect(() => bookOf([opening, earlier])).toThrow("Transaction date precedes the approved cutover");
  // The other way round fails too: once cash is recorded for the driver, an opening can't be
  // placed behind it.
  expect(() => bookOf(inOrder([cash(), opening]))).toThrow("Opening must be approved before");
});

test("cash is posted in the order of time", () => {
  // The book already holds a cash record of second 90, while the events passed in are of second
  // 60.
  const after = (...events: MoneyEvent[]) => expect(() => bookOf(inOrder([cash({}, {}, 90), ...events])));
  // It has its own id and reference, so that the time is what gets it refused and not a duplicate.
  const second = cash({ requestId: "cash-2", reference: "CA 2" });
  after(second).toThrow("Cash event precedes recorded evidence");
  after(...collected()).toThrow("Collection cannot precede recorded evidence");
});

test("a cash reference serves one record of the whole company", () => {
  const book = bookOf([cash()]);
  // References are compared without regard to case or extra spaces, and across drivers: " ca   1"
  // of driver-2 is the same as "CA 1" of driver-1.
  const second = cash(
    { requestId: "cash-2", expectedRevision: 1, driverId: "driver-2", reference: " ca   1" },
    { cashDriver: cashDriver({ id: "driver-2" }) },
  );
  expect(() => applyExpenseCommand(book, second)).toThrow("Cash history revision or duplicate mismatch");
  // Collections share these references with cash records, so a number used for an advance can't be
  // used for a collection.
  expect(() => bookOf(inOrder([cash(), ...collected({ reference: "CA 1" })]))).toThrow(
    "Collection cash reference already recorded",
  );
});

test("money that went to the bank never was in the driver's hands", () => {
  const book = bookOf(collected({ method: "bank_transfer" }));
  // The customer's payment is on record all the same. Only the driver's position leaves it out.
  expect(book.customerReceipts).toHaveLength(1);
  expect(positionOf(book)).toMatchObject({ balance: 0, entries: [] });
});

test("drivers read their own cash, and the office that of drivers who left", () => {
  const book = bookOf([cash()]);
  const left = cashDriver({ active: false });
  // The historical view accepts a driver who is no longer active, while the current view refuses
  // the same driver.
  expect(historicalDriverCashBalance(book, office, left).balance).toBe(100_000);
  expect(() => driverCashBalance(book, office, left)).toThrow("Active company driver required");
  expect(driverCashBalance(book, driver, cashDriver()).balance).toBe(100_000);
  const other = actor("driver", { userId: "driver-2" });
  expect(() => driverCashBalance(book, other, cashDriver())).toThrow(
    "Only your own driver cash is available",
  );
});

test("each action fills up by itself, and a repeat is known by all its details", () => {
  // Ids and references differ, so that nothing but the number of advances can stop the next one.
  const advances = Array.from({ length: 200 }, (_, index) =>
    cash({ requestId: `a-${index}`, reference: `A ${index}` }),
  );
  const full = bookOf(inOrder(advances));
  const next = (command: Partial<RecordDriverCash>) =>
    applyExpenseCommand(full, cash({ expectedRevision: 200, ...command }));
  expect(() => next({})).toThrow("Local sample expense capacity reached. Preserve this installation.");
  // Handovers are counted apart from advances, so cash can still be returned when no further
  // advance fits.
  expect(next({ action: "handover" }).revision).toBe(201);

  const book = bookOf([cash()]);
  // A repeat gives back the very same book. It isn't refused as stale, although it still expects
  // the revision from before its first posting.
  expect(applyExpenseCommand(book, cash())).toBe(book);
  // The time is part of the signature, so the same command one second later counts as another
  // request under a used id.
  for (const other of [cash({ amountPesos: "2" }), cash({}, {}, 61)]) {
    expect(() => applyExpenseCommand(book, other)).toThrow(
      "Request ID reused with different expense details",
    );
  }
});
