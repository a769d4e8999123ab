/*
 * Checks the paged money views from the book to the answer that a phone accepts. One shared book
 * holds an entry of nearly every kind, and `read` plays the server: it projects a view, cuts the
 * page, adds the reader's facts and parses the result. Tests of refusals and page limits call the
 * projection functions directly, with changed lookups or rows. Amounts in the expectations follow
 * from the events of the book, so a change to an event there moves several of them.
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
  correctCharges,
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
  recordRefund,
  recordReimbursement,
  recordWriteOff,
  reviewExpense,
  setCoverage,
  submitCollection,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import type { MoneyBook } from "../book/money-book";
import {
  financialViews,
  parseFinancialReadPage,
  type FinancialReadPage,
  type FinancialReadRequest,
  type FinancialView,
} from "../messages/financial-read";
import type { ActorFacts } from "../model/snapshots";
import { COST_CATEGORIES } from "../money";
import type { SubjectLookup } from "../subject-lookup";
import { financialProjection, financialTripHistoryProjection, pageFinancialRows } from "./financial-read";

/**
 * Views about one customer, driver or trip need its id; expenses and collections have no subject
 * and take null.
 */
const SUBJECTS: Record<FinancialView, string | null> = {
  customer: "customer-1",
  driver: "driver-1",
  trip: "trip-1",
  expenses: null,
  collections: null,
  reimbursements: "driver-1",
};
const asked = (view: FinancialView, overrides: Partial<FinancialReadRequest> = {}): FinancialReadRequest => ({
  protocol: 1,
  companyId: COMPANY,
  view,
  subjectId: SUBJECTS[view],
  page: 0,
  snapshot: null,
  from: null,
  to: null,
  ...overrides,
});
/**
 * Answers with the same facts whatever id is asked for, which lets a test return the wrong subject
 * through `overrides`.
 */
const lookup = (overrides: Partial<SubjectLookup> = {}): SubjectLookup => ({
  customer: async () => customer(),
  driver: async () => cashDriver(),
  chargeTrip: async () => chargeSource(),
  ...overrides,
});

const ofCharge = { receiptCustomer: customer(), chargeTrip: chargeSource() };
const ofDriver = { cashDriver: cashDriver() };
/**
 * Fourteen events, so the book ends at revision 14. Their order matters: the receipt must exist
 * before it is applied, the correction releases part of what was applied, and the reimbursement
 * needs the approved personal expense.
 */
const book = bookOf(
  inOrder([
    event(customerOpening(), 0, { actor: owner, receiptCustomer: customer() }),
    event(recordCharges(), 1, ofCharge),
    event(recordReceipt(), 2, ofCharge),
    event(allocateReceipt({ totalAppliedPesos: "1050" }), 3, ofCharge),
    event(correctCharges(), 4, { actor: owner, ...ofCharge }),
    event(recordRefund(), 5, { actor: owner, ...ofCharge }),
    event(recordWriteOff({ chargeId: "opening-source-opening-1-debt" }), 6, {
      actor: owner,
      receiptCustomer: customer(),
    }),
    event(submitExpense({ paymentClaim: "personal_funds" }), 7, { actor: driver, trip: trip() }),
    event(reviewExpense(), 8),
    event(submitExpense({ requestId: "expense-2", category: "toll" }), 9, { trip: trip() }),
    event(recordReimbursement(), 10, ofDriver),
    event(recordDriverCash({ action: "handover" }), 11, ofDriver),
    event(recordDriverCash({ requestId: "cash-2", action: "count", reference: "Count" }), 12, ofDriver),
    event(submitCollection(), 13, { actor: driver, ...collectionFacts() }),
  ]),
);

/** The whole answer of a server, as the phone accepts it. */
async function read(
  view: FinancialView,
  reader: ActorFacts = office,
  of: MoneyBook = book,
): Promise<FinancialReadPage> {
  const request = asked(view);
  const { summary, rows } = await financialProjection(lookup(), of, reader, request);
  // Adds what the projection leaves to its caller. A driver gets null for the revision, where the
  // office gets that of the book.
  const answer = {
    ...request,
    ...pageFinancialRows(rows, request),
    userId: reader.userId,
    revision: reader.role === "driver" ? null : of.revision,
    snapshot: "0f".repeat(32),
    summary,
  };
  // The parser is given the request and the reader, so an answer that doesn't fit them would fail
  // here and not in a later expectation.
  return parseFinancialReadPage(answer, request, reader.userId, reader.role);
}

test("every view is an answer that the phone accepts", async () => {
  for (const view of financialViews) expect(await read(view)).toMatchObject({ view, revision: 14 });
  // The four views that a driver is shown to read; the customer and trip views are left to the
  // office.
  for (const view of ["driver", "expenses", "collections", "reimbursements"] as const) {
    expect(await read(view, driver)).toMatchObject({ view, revision: null });
  }
});

test("a customer's rows name what they are, or why they were made", async () => {
  // Rows come with the latest entry first. A write-off is labelled with its reason, the other
  // kinds here with their own name, and an application or release carries the method of its
  // receipt.
  const { rows, summary } = await read("customer");
  expect(
    rows.map(({ kind, label, amountCentavos, method }) => [kind, label, amountCentavos, method]),
  ).toEqual([
    ["writeoff", "Short delivery, agreed", 20_000, null],
    ["refund", "refund", 30_000, "cash"],
    ["release", "release", 20_000, "cash"],
    ["correction", "correction", -20_000, null],
    ["application", "application", 105_000, "cash"],
    ["receipt", "receipt", 200_000, "cash"],
    ["charge", "charge", 105_000, null],
    ["opening-credit", "opening-credit", 5000, "noncash"],
    ["opening-deposit", "opening-deposit", 10_000, null],
    ["opening-debt", "opening-debt", 50_000, null],
  ]);
  // The charge of 105,000 less the correction of 20,000 gives 85,000, which the receipt still
  // covers in full. What is outstanding is the opening debt of 50,000 less the 20,000 written off.
  expect(summary).toMatchObject({
    charges: 85_000,
    outstanding: 30_000,
    refunded: 30_000,
    writtenOff: 20_000,
  });
});

test("expenses, collections, cash and reimbursements read in the same form", async () => {
  // The latest row leads the page, so the last one is the entry that was made first.
  const first = async (view: FinancialView) => (await read(view)).rows.at(-1);
  expect(await first("expenses")).toMatchObject({
    id: "expense-1",
    kind: "fuel",
    relatedIds: ["trip-1"],
    reference: "expense-1",
    label: "Diesel",
    status: "approved",
    method: "personal_funds",
    businessDate: "2027-03-01",
    actorId: "driver-1",
  });
  expect(await first("collections")).toMatchObject({
    kind: "collection-claim",
    reference: "CR 7",
    label: "Santos Builders",
    status: "pending",
    method: "cash",
    actorId: "driver-1",
  });
  expect(await first("reimbursements")).toMatchObject({
    kind: "reimbursement",
    relatedIds: ["expense-1", "trip-1"],
    label: "Personal expense reimbursement",
    actorId: "office-1",
  });
  // The handover takes the balance from 0 to -100,000. The count changes no balance; it found
  // 100,000, so its difference from the expected -100,000 is 200,000.
  expect((await read("driver")).rows).toMatchObject([
    { kind: "count", cashDelta: 0, cashBalanceAfter: -100_000, countDifference: 200_000 },
    { kind: "handover", cashDelta: -100_000, cashBalanceAfter: -100_000, countDifference: null },
  ]);
});

test("a driver reads and counts only their own expenses", async () => {
  // The office sent in the pending toll and the driver the approved fuel, so the driver's total
  // and status counts both leave the toll out.
  expect(await read("expenses")).toMatchObject({
    total: 2,
    summary: { pending: 1, approved: 1, rejected: 0 },
  });
  expect(await read("expenses", driver)).toMatchObject({
    total: 1,
    summary: { pending: 0, approved: 1, rejected: 0 },
  });
});

test("a trip says what is missing until its costs are checked", async () => {
  // The margin is 85,000 charged less 150,000 approved, which is -65,000. The pending 150,000 is
  // shown but not deducted. A trip has a summary and no rows.
  expect(await read("trip")).toMatchObject({
    rows: [],
    summary: {
      approvedCentavos: 150_000,
      pendingCentavos: 150_000,
      chargesCentavos: 85_000,
      marginCentavos: -65_000,
      pendingCount: 1,
      missingCategories: 7,
      completeness: "provisional",
    },
  });

  // One decision for each category, with the category's name as request id to keep the ids
  // distinct.
  const checked = COST_CATEGORIES.map((category) =>
    event(setCoverage({ requestId: category, category, state: "not_applicable" }), 0, { trip: trip() }),
  );
  const charge = event(recordCharges(), 0, { chargeTrip: chargeSource() });
  const summaryOf = async (events: Parameters<typeof inOrder>[0]) =>
    (await read("trip", office, bookOf(inOrder(events)))).summary;
  // Every category is decided, yet all seven count as missing, because a trip without charges has
  // no margin to take the number from.
  expect(await summaryOf(checked)).toMatchObject({
    chargesCentavos: null,
    marginCentavos: null,
    missingCategories: 7,
    completeness: "unpriced",
  });
  // The same decisions count once the trip is charged.
  expect(await summaryOf([...checked, charge])).toMatchObject({
    missingCategories: 0,
    completeness: "costs_checked",
  });
});

const archived = customer({ active: false });

// The lookup succeeds in most of these cases but returns something that doesn't fit. The trip with
// another id fails against the subject asked for; the foreign one has the right id and fails on
// its company.
test.each<[string, FinancialView, Partial<SubjectLookup>]>([
  ["an archived customer", "customer", { customer: async () => archived }],
  ["an office member's cash", "driver", { driver: async () => cashDriver({ role: "office" as "driver" }) }],
  ["payments to nobody", "reimbursements", { driver: async () => null }],
  ["another trip", "trip", { chargeTrip: async () => chargeSource({ id: "trip-2" }) }],
  ["a foreign trip", "trip", { chargeTrip: async () => chargeSource({ companyId: "south" }) }],
])("forbids %s", async (_name, view, overrides) => {
  // The projection is asynchronous, so the refusal arrives as a rejected promise and has to be
  // awaited.
  await expect(financialProjection(lookup(overrides), book, office, asked(view))).rejects.toThrow(
    "forbidden",
  );
});

test("what a trip earned is for the office alone", () => {
  // Called without the lookup, to show that the projection refuses the driver by itself; it throws
  // at once, with no promise.
  expect(() => financialTripHistoryProjection(book, actor("driver"), trip())).toThrow(
    "Office review required",
  );
});

test("a page past the end says that the records have changed", async () => {
  const { rows } = await financialProjection(lookup(), book, office, asked("customer"));
  // The customer view has ten rows, so doubling them gives twenty, which still fit on one page.
  // Page numbers start at 0, so page 1 is already past the end.
  const twenty = [...rows, ...rows];
  expect(pageFinancialRows(twenty, asked("customer"))).toMatchObject({ pages: 1, total: 20, matching: 20 });
  expect(() => pageFinancialRows(twenty, asked("customer", { page: 1 }))).toThrow("conflict");
  // The range starts after all the entries. An empty result still has one page, so asking for page
  // 0 gives no conflict, and `total` keeps counting the rows outside the range.
  expect(pageFinancialRows(twenty, asked("customer", { from: "2027-03-02" }))).toEqual({
    page: 0,
    pages: 1,
    total: 20,
    matching: 0,
    rows: [],
  });
});
