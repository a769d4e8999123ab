/*
 * Tests the follow-up list of customers and drivers whose money needs attention. The order of rows
 * and the checks on the registry are tested with made-up figures, without any book. The other
 * cases build books from events, and so also cover how figures are read from a book and which
 * subjects it requires. Both the list of active subjects and the historical one are tried.
 */
import { expect, test } from "vitest";
import {
  actor,
  allocateReceipt,
  bookOf,
  cashDriver,
  chargeSource,
  collectionFacts,
  COMPANY,
  customer,
  customerOpening,
  driver,
  event,
  inOrder,
  office,
  owner,
  recordCharges,
  recordDriverCash,
  recordReceipt,
  reviewExpense,
  submitCollection,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import { emptyExpenseBook } from "../book/book";
import {
  financialFollowUp,
  followUpFilters,
  followUpRequiredIds,
  historicalFinancialFollowUp,
  historicalFollowUpOf,
  type FollowUpFacts,
  type RegisteredSubject,
} from "./follow-up";

const empty = emptyExpenseBook(COMPANY);
/**
 * Starts every filter at 0 and overrides those that are given, so a test names just the counts
 * that differ. A filter added later is expected to be 0 without a change here.
 */
const counts = (found: object = {}) => ({
  ...Object.fromEntries(followUpFilters.map((filter) => [filter, 0])),
  ...found,
});
/**
 * The label is the id unless a test of the order needs another name.
 */
const subject = (id: string, label = id): RegisteredSubject => ({
  id,
  companyId: COMPANY,
  label,
  active: true,
});

/** Everybody's figures by id; who is not listed has none. */
function facts(figures: Record<string, Partial<Record<string, number>>>, required = {}): () => FollowUpFacts {
  // Everything is 0 by default, and a subject with such figures gets no row. The required lists
  // are empty by default, so no registry counts as incomplete.
  const customerFigures = { outstanding: 0, unapplied: 0, cashAvailable: 0, creditAvailable: 0 };
  const driverFigures = { cash: 0, differences: 0, unverified: 0, personalPayable: 0 };
  return () => ({
    required: { customers: [], drivers: [], ...required },
    pendingCollections: 2,
    // The given figures come last in the spread, so they replace the zeros.
    customer: ({ id }) => ({ ...customerFigures, ...figures[id] }),
    driver: ({ id }) => ({ ...driverFigures, ...figures[id] }),
  });
}

test("missing cash comes first, then debts, then the rest by name", () => {
  const customers = ["owes-b", "holds", "settled", "owes-a"].map((id) => subject(id));
  // Two drivers share the label "frank", and "Élan" and "Zed" differ from the rest in accent and
  // case, to test the order by name.
  const drivers = [
    subject("paid-himself", "Élan"),
    subject("unverified", "frank"),
    subject("unverified-2", "frank"),
    subject("differs"),
    subject("below-zero"),
    subject("nothing"),
    subject("has-cash", "Zed"),
  ];
  const list = historicalFollowUpOf(
    COMPANY,
    customers,
    drivers,
    facts({
      "owes-b": { outstanding: 5, unapplied: 7 },
      "owes-a": { outstanding: 1 },
      holds: { unapplied: 9 },
      "paid-himself": { personalPayable: 3 },
      unverified: { unverified: 1 },
      "unverified-2": { unverified: 1 },
      differs: { cash: 10, differences: 1 },
      "below-zero": { cash: -10 },
      "has-cash": { cash: 10 },
    }),
  );
  // A negative balance and a cash difference put the first two rows on top. The debts follow by
  // name, so "owes-a" with 1 comes before "owes-b" with 5. The rest mixes customers and drivers:
  // Élan, frank, frank, holds, Zed. A plain comparison of character codes would put Zed first and
  // Élan last.
  expect(list.rows.map((row) => row.id)).toEqual([
    "below-zero",
    "differs",
    "owes-a",
    "owes-b",
    "paid-himself",
    "unverified",
    "unverified-2",
    "holds",
    "has-cash",
  ]);
  expect(list.pendingCollections).toBe(2);
  // Nine of the eleven subjects have a row, as "settled" and "nothing" have no figures. One row
  // can count for several filters: "owes-b" is both outstanding and unapplied. Cash counts
  // balances of either sign, so "below-zero" is one of the three.
  expect(list.counts).toEqual({
    all: 9,
    outstanding: 2,
    unapplied: 2,
    cash: 3,
    differences: 1,
    unverified: 2,
    payables: 1,
  });
});

test("a book gives each subject its figures, and no row to who has settled", () => {
  // Gives each customer a charge on a trip of their own. The site has to carry the same customer
  // as the trip, and the request id, such as "charge-trip-2", is what the allocation below refers
  // to.
  const chargeOf = (id: string, customerId: string) => {
    const { site } = chargeSource();
    const chargeTrip = chargeSource({
      id,
      customer: { id: customerId, companyId: COMPANY, label: customerId },
      site: { ...site, customerId },
    });
    return event(recordCharges({ requestId: `charge-${id}`, tripId: id }), 0, { chargeTrip });
  };
  // This customer is charged 1050 pesos, pays 1050 and has all of it applied, so nothing is owed
  // or left over.
  const settled = customer({ id: "customer-2", label: "customer-2" });
  const late = { ...collectionFacts(), actor: driver };
  // The driver's personal-funds expense becomes the payable, and the second expense is the
  // unverified one. Handing over 20 pesos without having received any brings the cash to -2000
  // centavos, and the count that follows differs from it. The collection is not reviewed, so it
  // stays pending.
  const book = bookOf(
    inOrder([
      event(customerOpening({ customerId: "customer-3" }), 0, {
        actor: owner,
        receiptCustomer: customer({ id: "customer-3" }),
      }),
      chargeOf("trip-1", "customer-1"),
      chargeOf("trip-2", "customer-2"),
      event(recordReceipt({ customerId: "customer-2", amountPesos: "1050" }), 0, {
        receiptCustomer: settled,
      }),
      event(
        allocateReceipt({ customerId: "customer-2", chargeId: "charge-trip-2", totalAppliedPesos: "1050" }),
        0,
        { receiptCustomer: settled, chargeTrip: chargeOf("trip-2", "customer-2").chargeTrip! },
      ),
      event(submitExpense({ paymentClaim: "personal_funds" }), 0, { actor: driver, trip: trip() }),
      event(reviewExpense(), 0),
      event(submitExpense({ requestId: "expense-2" }), 0, { actor: driver, trip: trip() }),
      event(reviewExpense({ requestId: "review-2", expenseId: "expense-2" }), 0),
      event(recordDriverCash({ action: "handover", amountPesos: "20" }), 0, { cashDriver: cashDriver() }),
      event(recordDriverCash({ requestId: "cash-2", action: "count", reference: "Count" }), 0, {
        cashDriver: cashDriver(),
      }),
      event(submitCollection(), 0, late),
    ]),
  );
  const customers = ["customer-1", "customer-2", "customer-3"].map((id) => customer({ id, label: id }));
  const list = financialFollowUp(book, office, customers, [cashDriver()]);
  // The driver leads because of the negative cash, ahead of larger debts. The customer who has
  // settled is missing here, though the registry named all three.
  expect(list).toEqual({
    rows: [
      {
        kind: "driver",
        id: "driver-1",
        label: "Ramon Cruz",
        cash: -2000,
        differences: 1,
        unverified: 1,
        personalPayable: 150_000,
      },
      {
        kind: "customer",
        id: "customer-1",
        label: "customer-1",
        outstanding: 105_000,
        unapplied: 0,
        cashAvailable: 0,
        creditAvailable: 0,
      },
      {
        kind: "customer",
        id: "customer-3",
        label: "customer-3",
        outstanding: 50_000,
        unapplied: 15_000,
        cashAvailable: 10_000,
        creditAvailable: 5000,
      },
    ],
    pendingCollections: 1,
    counts: counts({
      all: 3,
      outstanding: 2,
      unapplied: 1,
      cash: 1,
      differences: 1,
      unverified: 1,
      payables: 1,
    }),
  });
  // The settled customer is required as well: having records in the book is enough, even when no
  // balance is open.
  expect(followUpRequiredIds(book)).toEqual({
    customers: ["customer-3", "customer-1", "customer-2"],
    drivers: ["driver-1"],
  });

  // A driver who has left may still hold the company's money.
  const left = cashDriver({ active: false });
  // The historical list accepts the inactive driver and marks each row with the active flag, while
  // the other list refuses the same registry.
  expect(historicalFinancialFollowUp(book, office, customers, [left]).rows).toMatchObject([
    { id: "driver-1", active: false },
    { id: "customer-1", active: true },
    { id: "customer-3", active: true },
  ]);
  expect(() => financialFollowUp(book, office, customers, [left])).toThrow("Active company driver required");
});

// Both books hold the same approved expense and are read with an empty registry. Sent by the
// office, it requires no driver and gives no row. Sent by a driver, it makes that driver required,
// and the list stops because the registry lacks them.
test("an expense makes its author a driver only when a driver sent it", () => {
  const expenses = (sender: typeof driver) =>
    bookOf([
      event(submitExpense({ paymentClaim: "personal_funds" }), 0, { actor: sender, trip: trip() }),
      event(reviewExpense(), 0),
    ]);
  expect(financialFollowUp(expenses(office), office, [], []).rows).toEqual([]);
  expect(() => financialFollowUp(expenses(driver), office, [], [])).toThrow(
    "Financial subject registry incomplete",
  );
});

test("a list of nothing is a list", () => {
  expect(financialFollowUp(empty, office, [], [])).toEqual({
    rows: [],
    pendingCollections: 0,
    counts: counts(),
  });
});

test("refuses readers and registries that it cannot trust, before it reads the book", () => {
  // Stands in for the facts. If they were read before the registry was checked, this message would
  // appear in place of the expected one, and the case would fail.
  const neverRead = () => {
    throw new Error("The facts were read");
  };
  // Returns a function, because expect has to make the call itself to catch the error.
  const list =
    (customers: unknown, drivers: unknown = []) =>
    () =>
      historicalFollowUpOf(
        COMPANY,
        customers as RegisteredSubject[],
        drivers as RegisteredSubject[],
        neverRead,
      );
  // A valid entry; the cases below spoil one field of it at a time.
  const one = subject("a");
  expect(list({})).toThrow("Subject registry required");
  expect(list([], [null])).toThrow("Subject unavailable");
  expect(list([{ ...one, id: "a b" }])).toThrow("Invalid expense identifier");
  expect(list([{ ...one, label: " " }])).toThrow("Subject name is required (up to 240 characters).");
  expect(list([{ ...one, companyId: "south" }])).toThrow("Same company subject required");
  // The flag must be a real boolean: a text is refused, with the same message as a wrong company.
  expect(list([{ ...one, active: "yes" }])).toThrow("Same company subject required");
  expect(list([one, one])).toThrow("Duplicate customer registry entry");
  // The single customer passes, and the error names the list in which the id occurs twice.
  expect(list([one], [one, one])).toThrow("Duplicate driver registry entry");
  // A driver is refused by both lists, even when the book and the registries are empty.
  expect(() => financialFollowUp(empty, actor("driver"), [], [])).toThrow("Office review required");
  expect(() => historicalFinancialFollowUp(empty, actor("driver"), [], [])).toThrow("Office review required");
});
