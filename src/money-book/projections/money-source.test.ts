/*
 * Checks the details behind a single money entry: a collection, a cash entry, a driver's cash or a
 * reimbursed expense. Two books serve all tests, one with the collection still pending and one
 * after its approval. The first tests compare whole answers with figures that follow from the
 * events, then come the refusals of the projection. The last ones change valid answers and let the
 * phone's parser judge them, including changes that it must accept.
 */
import { expect, test } from "vitest";
import {
  bookOf,
  cashDriver,
  collectionFacts,
  COMPANY,
  customer,
  driver,
  event,
  inOrder,
  office,
  owner,
  recordDriverCash,
  recordReimbursement,
  reviewCollection,
  reviewExpense,
  submitCollection,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import { applyExpenseCommand } from "../book/book";
import type { MoneyBook } from "../book/money-book";
import {
  parseMoneySourceDetail,
  parseMoneySourceRequest,
  type MoneySourceView,
} from "../messages/money-source";
import { projectMoneySource, type MoneySourceSubjects } from "./money-source";

const asked = (view: MoneySourceView, sourceId: string) =>
  ({ protocol: 1, companyId: COMPANY, view, sourceId }) as const;
/**
 * The collection's trip is active and the expense's trip is not, so an answer that took the state
 * from the wrong one would show.
 */
const subjects: MoneySourceSubjects = {
  driver: cashDriver(),
  collectionTrip: collectionFacts().collectionTrip,
  customer: customer(),
  expenseTrip: trip({ active: false }),
};
/**
 * Reads as the office; `changed` swaps single subjects to test a new name or one that doesn't
 * belong.
 */
const read = (
  book: MoneyBook,
  view: MoneySourceView,
  sourceId: string,
  changed: Partial<MoneySourceSubjects> = {},
) => projectMoneySource(book, office, { ...subjects, ...changed }, asked(view, sourceId));

const facts = { cashDriver: cashDriver() };
/**
 * Seven events, so the book is at revision 7. The reimbursements give running totals: 100 and then
 * 150 pesos mean payments of 100 and 50. The driver is advanced 500 pesos and 480 are counted.
 */
const book = bookOf(
  inOrder([
    event(submitExpense({ amountPesos: "1000", paymentClaim: "personal_funds" }), 0, {
      actor: driver,
      trip: trip(),
    }),
    event(reviewExpense(), 0),
    event(recordReimbursement({ totalReimbursedPesos: "100" }), 0, facts),
    event(
      recordReimbursement({ requestId: "reimbursement-2", totalReimbursedPesos: "150", reference: "RB 2" }),
      0,
      facts,
    ),
    event(recordDriverCash({ amountPesos: "500" }), 0, facts),
    event(
      recordDriverCash({ requestId: "count-1", action: "count", amountPesos: "480", reference: "Count" }),
      0,
      facts,
    ),
    event(submitCollection(), 0, { actor: driver, ...collectionFacts() }),
  ]),
);
/**
 * The review expects revision 7, the state of `book`. That book itself stays as it was, with the
 * collection pending.
 */
const approved = applyExpenseCommand(
  book,
  event(reviewCollection({ expectedRevision: 7 }), 0, collectionFacts()),
);

test("a collection shows the customer by today's name, and the receipt that its approval made", () => {
  // The label differs from the one at the time of the claim, which shows that the name is taken
  // from the customer passed in and not from the record.
  const renamed = { customer: customer({ label: "Santos & Sons" }) };
  const pending = {
    id: "collection-1",
    tripId: "trip-1",
    tripActive: true,
    customer: { id: "customer-1", label: "Santos & Sons" },
    status: "pending",
    version: 1,
    amountCentavos: 25_000,
    receivedDate: "2027-03-01",
    method: "cash",
    reference: "CR 7",
    note: "Paid at the gate",
    reviewNote: null,
    receiptId: null,
  };
  expect(read(book, "collection", "collection-1", renamed)).toEqual({
    ...asked("collection", "collection-1"),
    userId: "office-1",
    role: "office",
    revision: 7,
    driver: { id: "driver-1", label: "Ramon Cruz" },
    source: pending,
  });
  // Approval raises the version to 2 and makes a receipt under the id of the review; the claim's
  // own facts don't change.
  expect(read(approved, "collection", "collection-1", renamed).source).toEqual({
    ...pending,
    status: "approved",
    version: 2,
    reviewNote: "Cash seen",
    receiptId: "collection-review-1",
  });
});

test("a cash entry is shown beside what the driver holds by now", () => {
  // The count found 48,000 where 50,000 was expected, a difference of -2,000 that moves no
  // balance. The current balance is 75,000 because the approved collection added 25,000
  // afterwards.
  expect(read(approved, "cash", "count-1").source).toEqual({
    id: "count-1",
    action: "count",
    amountCentavos: 48_000,
    deltaCentavos: 0,
    expectedBefore: 50_000,
    balanceAfter: 50_000,
    discrepancyCentavos: -2_000,
    currentBalanceCentavos: 75_000,
    occurredDate: "2027-03-01",
    reference: "Count",
    note: "For tolls and loading",
    collectionId: null,
    expenseId: null,
  });
  // The approval also made a cash entry under the review's id, and that entry points back to the
  // collection.
  expect(read(approved, "cash", "collection-review-1").source).toMatchObject({
    collectionId: "collection-1",
  });
  // Three entries: the advance, the count and the collected cash. The count is an entry although
  // it changes nothing.
  const held = { id: "driver-1", currentBalanceCentavos: 75_000, entryCount: 3 };
  expect(read(approved, "driver-cash", "driver-1").source).toEqual(held);
});

test("a driver's own expense is shown with the last of its payments", () => {
  // The last payment is the new total of 15,000 less the 10,000 before it, so 5,000. Of the
  // 100,000 spent, 85,000 is still to be paid back.
  expect(read(book, "reimbursement", "expense-1").source).toEqual({
    id: "expense-1",
    tripId: "trip-1",
    tripActive: false,
    version: 2,
    description: "Diesel",
    incurredDate: "2027-03-01",
    attachmentCount: 0,
    amountCentavos: 100_000,
    reimbursedCentavos: 15_000,
    remainingCentavos: 85_000,
    paymentCount: 2,
    lastPayment: {
      id: "reimbursement-2",
      amountCentavos: 5_000,
      totalCentavos: 15_000,
      paidDate: "2027-03-01",
      method: "cash",
      reference: "RB 2",
      note: "Paid at the yard",
    },
  });
});

test("only the office reads, and only what belongs together", () => {
  // The same expense without `personal_funds`: approved, but with nothing owed to the driver.
  const notPersonal = bookOf([
    event(submitExpense(), 0, { actor: driver, trip: trip() }),
    event(reviewExpense(), 0),
  ]);
  // The driver is a valid one, just not the one whose cash or entry is asked for.
  const otherDriver = { driver: cashDriver({ id: "driver-2" }) };
  // Each case breaks one link: an unknown source, an archived or missing subject, another driver
  // or trip, an expense not paid by the driver, or another company.
  for (const refused of [
    () => read(book, "collection", "collection-2"),
    () => read(book, "collection", "collection-1", { customer: customer({ active: false }) }),
    () => read(book, "collection", "collection-1", { collectionTrip: null }),
    () => read(book, "cash", "cash-1", otherDriver),
    () => read(book, "driver-cash", "driver-1", otherDriver),
    () => read(book, "driver-cash", "driver-1", { driver: cashDriver({ active: false }) }),
    () => read(book, "reimbursement", "expense-1", { expenseTrip: trip({ id: "trip-2" }) }),
    () => read(notPersonal, "reimbursement", "expense-1"),
    () => projectMoneySource(book, office, subjects, { ...asked("cash", "cash-1"), companyId: "south" }),
  ]) {
    expect(refused).toThrow("forbidden");
  }
  // The reader's role is refused with its own message, although every subject matches.
  expect(() => projectMoneySource(book, driver, subjects, asked("cash", "cash-1"))).toThrow(
    "Office review required",
  );
  // "expense" is a view of the cost source messages and not of these; the cast gets it past the
  // compiler.
  expect(() => parseMoneySourceRequest(asked("expense" as never, "expense-1"))).toThrow("invalid_request");
});

/**
 * Valid answers, one or two for each view, that the table below changes.
 */
const collection = read(book, "collection", "collection-1");
const reviewed = read(approved, "collection", "collection-1");
const cash = read(book, "cash", "cash-1");
const count = read(book, "cash", "count-1");
const held = read(book, "driver-cash", "driver-1");
const owed = read(book, "reimbursement", "expense-1");
/**
 * Keeps the other members of the last payment, so that its amount alone disagrees with the total.
 */
const lastPayment = (amountCentavos: number) => ({
  lastPayment: { ...(owed.source as { lastPayment: object }).lastPayment, amountCentavos },
});
/**
 * The largest integer held exactly, for a balance that adds up and still can't be told to the
 * centavo.
 */
const most = Number.MAX_SAFE_INTEGER;

// Null as the last member means that the changed answer is valid. An opening may be zero but an
// advance may not, and a handover may take the balance below zero: 15,000 less 50,000 is -35,000.
// Three payments fit a total of 15,000 with a last one of 5,000, as 10,000 is left for the other
// two. With a last one of 14,999, 1 centavo is left for two payments, so one would be of nothing.
// A single payment has to equal the total.
test.each<[string, typeof cash, object, string | null]>([
  ["a pending claim at version 2", collection, { version: 2 }, "invalid_request"],
  ["an approval without receipt", reviewed, { receiptId: null }, "invalid_request"],
  ["a rejection with a receipt", reviewed, { status: "rejected" }, "invalid_request"],
  ["a rejection", reviewed, { status: "rejected", receiptId: null }, null],
  ["a claim without words", collection, { note: " " }, "Note is required (up to 240 characters)."],
  ["a day that is not", collection, { receivedDate: "2027-02-30" }, "Enter a real incurred date."],
  ["a member too many", cash, { by: "office-1" }, "invalid_request"],
  [
    "an advance of nothing",
    cash,
    { amountCentavos: 0, deltaCentavos: 0, balanceAfter: 0 },
    "invalid_request",
  ],
  [
    "an opening of nothing",
    cash,
    { action: "opening", amountCentavos: 0, deltaCentavos: 0, balanceAfter: 0 },
    null,
  ],
  [
    "an opening after other cash",
    cash,
    { action: "opening", expectedBefore: 1, balanceAfter: 50_001 },
    "invalid_request",
  ],
  [
    "a handover below zero",
    cash,
    { action: "handover", deltaCentavos: -50_000, expectedBefore: 15_000, balanceAfter: -35_000 },
    null,
  ],
  ["a balance that doesn't add up", cash, { balanceAfter: 50_001 }, "invalid_request"],
  [
    "a balance beyond what counts to the centavo",
    cash,
    { amountCentavos: 1, deltaCentavos: 1, expectedBefore: most, balanceAfter: most + 1 },
    "invalid_request",
  ],
  ["a count without its difference", count, { discrepancyCentavos: null }, "invalid_request"],
  [
    "a payment that names no expense",
    cash,
    { action: "expense", deltaCentavos: -50_000, balanceAfter: -50_000 },
    "invalid_request",
  ],
  ["an advance that names an expense", cash, { expenseId: "expense-1" }, "invalid_request"],
  ["another driver's cash", held, { id: "driver-2" }, "unavailable"],
  ["cash from nowhere", held, { entryCount: 0 }, "unavailable"],
  ["no cash at all", held, { entryCount: 0, currentBalanceCentavos: 0 }, null],
  ["payments that don't add up", owed, { remainingCentavos: 1 }, "invalid_request"],
  ["three payments", owed, { paymentCount: 3 }, null],
  ["three payments, two of nothing", owed, { paymentCount: 3, ...lastPayment(14_999) }, "invalid_request"],
  ["one payment of less than was paid", owed, { paymentCount: 1 }, "invalid_request"],
  ["another source", cash, { id: "cash-2" }, "unavailable"],
])("the phone judges %s", (_name, detail, changes, refusal) => {
  // Changes reach the source and not the envelope around it, so a changed id no longer fits the id
  // that was asked for, which makes the answer "unavailable".
  const changed = { ...detail, source: { ...detail.source, ...changes } };
  // Asks for the unchanged view and id, so that a refusal can't come from the request.
  const request = asked(detail.view, detail.sourceId);
  const parse = () => parseMoneySourceDetail(changed, request, "office-1", "office");
  // An accepted answer must come back equal to what was sent, with nothing dropped or corrected.
  if (refusal) expect(parse).toThrow(refusal);
  else expect(parse()).toEqual(changed);
});

test("an answer is for its reader alone", () => {
  // Returns a function, because `toThrow` has to make the call itself to catch the error.
  const parse = (userId: string, role: typeof owner.role) => () =>
    parseMoneySourceDetail(cash, asked("cash", "cash-1"), userId, role);
  // The answer was made for office-1 in the office role. Another user, or the same user in another
  // role that may read, finds it "unavailable"; a driver is refused as a reader.
  expect(parse("office-2", "office")).toThrow("unavailable");
  expect(parse("office-1", "owner")).toThrow("unavailable");
  expect(parse("office-1", "driver")).toThrow("forbidden");
});
