/*
 * Tests the statements of customers and drivers on small books made of posted events, and the date
 * ranges and paging on handmade rows. The customer tests share one book, in which the later events
 * build on the earlier: a charge is paid, then corrected, and the money set free is partly
 * refunded. The driver test builds its own book. Commands give amounts as text in pesos while rows
 * hold centavos, so "500" stands for 50,000.
 */
import { expect, test } from "vitest";
import {
  allocateReceipt,
  bookOf,
  cashDriver,
  chargeSource,
  collectionFacts,
  correctCharges,
  customer,
  customerOpening,
  driver,
  driverOpening,
  event,
  inOrder,
  office,
  owner,
  recordCharges,
  recordDriverCash,
  recordReceipt,
  recordRefund,
  recordWriteOff,
  reverseWriteOff,
  reviewCollection,
  submitCollection,
} from "../../../test-support/records/money";
import type { StatementRow } from "./statement-rows";
import {
  customerStatement,
  customerStatementData,
  driverStatement,
  historicalCustomerStatementData,
  statementHistory,
  type StatementRange,
} from "./statements";

const receiptCustomer = customer();
const chargeTrip = chargeSource();
const byOwner = { actor: owner, receiptCustomer };
/**
 * The opening debt can be written off like a charge, under an id that is made from the id of the
 * opening request.
 */
const debt = { chargeId: "opening-source-opening-1-debt" };
/**
 * With all rates at zero, the corrected charge consists of the hauling price alone: 300 pesos, or
 * 30,000 centavos.
 */
const free = correctCharges().rates.map((rate) => ({ ...rate, ratePesos: "0" }));
const toThreeHundred = correctCharges({ rates: free, haulingMode: "separate", haulingPesos: "300" });

/** One of everything that a customer's statement shows, with another customer's receipt between. */
const book = bookOf(
  inOrder([
    event(customerOpening({ depositPesos: "0" }), 0, byOwner),
    event(recordReceipt(), 1, { receiptCustomer }),
    event(recordReceipt({ requestId: "other", customerId: "customer-2", reference: "OR 9" }), 2, {
      receiptCustomer: customer({ id: "customer-2" }),
    }),
    event(recordCharges(), 3, { chargeTrip }),
    event(allocateReceipt(), 4, { receiptCustomer, chargeTrip }),
    event(allocateReceipt({ requestId: "application-2", totalAppliedPesos: "500" }), 5, {
      receiptCustomer,
      chargeTrip,
    }),
    event(toThreeHundred, 6, { actor: owner, chargeTrip }),
    event(recordRefund(), 7, byOwner),
    event(recordWriteOff(debt), 8, byOwner),
    event(reverseWriteOff(debt), 9, byOwner),
    event(submitCollection(), 10, { ...collectionFacts(), actor: driver }),
    event(reviewCollection(), 11, collectionFacts()),
  ]),
);

test("a customer's statement tells all that was posted, newest first", () => {
  const { current, history } = customerStatement(book, office, receiptCustomer);
  // The second application asks for a total of 50,000, of which 40,000 was applied already, so its
  // row shows 10,000. The correction then leaves a charge of 30,000 with 50,000 applied to it. The
  // excess of 20,000 is taken from the newest application first: all 10,000 of application-2, then
  // 10,000 of application-1. Rows of one event are reversed too, so the correction stands below
  // its releases. The receipt of customer-2 must not appear.
  expect(
    history.rows.map((row) => [
      row.id,
      row.kind,
      row.amountCentavos,
      row.reference,
      row.relatedIds.join(" "),
    ]),
  ).toEqual([
    ["receipt:collection-review-1", "receipt", 25_000, "CR 7", "collection-1"],
    [
      "adjustment:reversal-1",
      "writeoff-reversal",
      20_000,
      "WO 2",
      "opening-source-opening-1-debt writeoff-1",
    ],
    ["adjustment:writeoff-1", "writeoff", 20_000, "WO 1", "opening-source-opening-1-debt"],
    ["refund:refund-1", "refund", 30_000, "RF 1", "receipt-1"],
    [
      "release:correction-1:application-1",
      "release",
      10_000,
      "Returned to unapplied balance",
      "application-1 receipt-1 charge-1",
    ],
    [
      "release:correction-1:application-2",
      "release",
      10_000,
      "Returned to unapplied balance",
      "application-2 receipt-1 charge-1",
    ],
    ["correction:correction-1", "correction", -75_000, "trip-1", "charge-1 trip-1"],
    ["application:application-2", "application", 10_000, "Payment applied", "receipt-1 charge-1"],
    ["application:application-1", "application", 40_000, "Payment applied", "receipt-1 charge-1"],
    ["charge:charge-1", "charge", 105_000, "trip-1", "trip-1 report-trip-1"],
    ["receipt:receipt-1", "receipt", 200_000, "OR 1001", ""],
    ["opening-1:credit", "opening-credit", 5000, "Ledger 12", ""],
    ["opening-1:deposit", "opening-deposit", 0, "Ledger 12", ""],
    ["opening-1:debt", "opening-debt", 50_000, "Ledger 12", ""],
  ]);
  // Received is 200,000 plus the collection's 25,000, without the opening credit. Less 30,000
  // applied and 30,000 refunded, that leaves 165,000 in cash, and the credit of 5,000 makes
  // 170,000 unapplied. The charge is fully paid and the write-off reversed, so the opening debt of
  // 50,000 is all that is outstanding.
  expect(current).toEqual({
    writtenOff: 0,
    openingDebt: 50_000,
    openingDeposit: 0,
    openingCredit: 5000,
    creditAvailable: 5000,
    cashAvailable: 165_000,
    charges: 30_000,
    received: 225_000,
    applied: 30_000,
    outstanding: 50_000,
    unapplied: 170_000,
    refunded: 30_000,
  });
});

test("a row has the members that it has a value for", () => {
  const rows = new Map(customerStatementData(book, office, receiptCustomer).rows.map((row) => [row.id, row]));
  const extras = (id: string) => {
    const { businessDate, method, reason } = rows.get(id)!;
    return [businessDate, method, reason];
  };
  expect(extras("charge:charge-1")).toEqual([undefined, undefined, undefined]);
  // Reading a missing member and one that is set to undefined gives the same result, so only the
  // keys prove that it was left out.
  expect(Object.keys(rows.get("charge:charge-1")!)).not.toContain("method");
  expect(extras("refund:refund-1")).toEqual(["2027-03-01", "cash", undefined]);
  // Of the three opening rows only the credit has a method, since no cash stands behind it.
  expect(extras("opening-1:credit")).toEqual(["2027-02-28", "noncash", undefined]);
  expect(extras("opening-1:debt")).toEqual(["2027-02-28", undefined, undefined]);
  expect(extras("adjustment:writeoff-1")).toEqual([undefined, undefined, "Short delivery, agreed"]);
});

test("the statement of a customer who left is read as history alone", () => {
  const gone = customer({ active: false });
  // These are the same 14 rows that the first test lists: having left takes nothing away from the
  // history.
  expect(historicalCustomerStatementData(book, owner, gone).rows).toHaveLength(14);
  expect(() => customerStatement(book, owner, gone)).toThrow("Active company customer required");
  // Dropping the demand for an active customer doesn't loosen the check of the reader: a driver is
  // still refused.
  expect(() => historicalCustomerStatementData(book, driver, gone)).toThrow("Office review required");
});

test("a driver's statement follows the cash in their hands", () => {
  const facts = { cashDriver: cashDriver() };
  const cash = bookOf(
    inOrder([
      event(driverOpening(), 0, { actor: owner, ...facts }),
      event(recordDriverCash(), 1, facts),
      event(
        recordDriverCash({ requestId: "cash-2", action: "count", amountPesos: "1900", reference: "CA 2" }),
        2,
        facts,
      ),
      event(submitCollection(), 3, { ...collectionFacts(), actor: driver }),
      event(reviewCollection(), 4, collectionFacts()),
    ]),
  );
  const { current, history } = driverStatement(cash, driver, cashDriver());
  // Five events give four rows, because a submitted collection moves no cash until it is reviewed.
  // The review adds its 25,000 to the book balance of 200,000 and not to the 190,000 that was
  // counted, which gives 225,000.
  expect(
    history.rows.map((row) => [
      row.kind,
      row.cashDelta,
      row.cashBalanceAfter,
      row.countDifference,
      row.relatedIds,
    ]),
  ).toEqual([
    ["collection", 25_000, 225_000, undefined, ["collection-1"]],
    ["count", 0, 200_000, -10_000, []],
    ["advance", 100_000, 200_000, undefined, []],
    ["opening", 100_000, 100_000, undefined, []],
  ]);
  // The count that fell short by 10,000 changes no amount here; it shows only as one unresolved
  // count.
  expect(current).toEqual({
    opening: 100_000,
    balance: 225_000,
    advances: 100_000,
    collections: 25_000,
    expenses: 0,
    handovers: 0,
    unresolvedCounts: 1,
    unverifiedExpenses: 0,
  });

  // For the office, a driver without any entries has an empty statement and causes no error.
  // Another driver is refused whether there are entries or not.
  const colleague = cashDriver({ id: "driver-2" });
  expect(driverStatement(cash, office, colleague).history.rows).toEqual([]);
  expect(() => driverStatement(cash, driver, colleague)).toThrow(
    "Only your own driver statement is available.",
  );
});

/**
 * The first 20 rows lie one millisecond before 16:00 UTC and the other 25 exactly on it. That is
 * where the business day changes, so 20 rows belong to May 31 and 25 to June 1.
 */
const rows = Array.from({ length: 45 }, (_, place): StatementRow => {
  const at = `2027-05-31T${place < 20 ? "15:59:59.999" : "16:00:00.000"}Z`;
  return {
    id: `${place}`,
    kind: "charge",
    amountCentavos: 1,
    at,
    by: "",
    reference: "",
    sourceId: "",
    relatedIds: [],
  };
});

// An expected list holds the page, the number of pages, the matching rows, the id of the first row
// shown and the start date; a text is the error to expect. Pages hold 20 rows, newest first, so
// the last page of 45 rows starts at id "4". The 25 rows from June 1 leave five for page 1, which
// starts at "24".
test.each<[string, StatementRange, unknown[] | string]>([
  ["everything", {}, [0, 3, 45, "44", null]],
  ["empty dates", { from: "", to: "" }, [0, 3, 45, "44", null]],
  ["a page past the end", { page: 5 }, [2, 3, 45, "4", null]],
  ["from the day that began at 16:00 UTC", { from: "2027-06-01", page: 1 }, [1, 2, 25, "24", "2027-06-01"]],
  ["up to the day before", { to: "2027-05-31" }, [0, 1, 20, "19", null]],
  ["no day at all", { from: "2027-06-02", to: "2027-06-02" }, [0, 1, 0, undefined, "2027-06-02"]],
  ["null", { from: null as never }, "Use YYYY-MM-DD for statement dates."],
  ["a day that is not", { to: "2027-02-29" }, "Enter a valid calendar date."],
  [
    "an end before the start",
    { from: "2027-06-02", to: "2027-06-01" },
    "Start date must be on or before end date.",
  ],
  ["a page below zero", { page: -1 }, "Invalid statement page."],
  ["half a page", { page: 1.5 }, "Invalid statement page."],
])("a history of %s", (_name, range, outcome) => {
  // Wrapped in a function so that the same call can be checked for its result or for the error it
  // throws.
  const read = () => {
    const { page, pages, matching, rows: shown, from } = statementHistory(rows, range);
    return [page, pages, matching, shown[0]?.id, from];
  };
  if (typeof outcome === "string") expect(read).toThrow(outcome);
  else expect(read()).toEqual(outcome);
});
