/*
 * Tests the parsers for a financial read request and its page by taking a valid object and
 * changing a little of it. The builders spread their overrides last, so a case names just what
 * differs. Tables cover accepted and refused requests, then accepted and refused pages with the
 * error code that each refusal must give. The remaining tests deal with page bounds, repeated
 * rows, snapshots and the narrower access of drivers.
 */
import { expect, test } from "vitest";
import { at, COMPANY } from "../../../test-support/records/money";
import type { CompanyRole } from "../model/snapshots";
import {
  financialSummaryKeys,
  financialViews,
  parseFinancialRead,
  parseFinancialReadPage,
  type FinancialReadRequest,
  type FinancialReadRow,
  type FinancialView,
} from "./financial-read";

/**
 * 64 lower-case hex digits, as a snapshot must have. The letter in it matters: the case with
 * capitals would change nothing in a text of digits alone.
 */
const SNAPSHOT = "0f".repeat(32);

/**
 * Asks for the first page, the one page that may go without a snapshot. An override of undefined
 * keeps the member in place with no value, which the case of the absent bound relies on.
 */
function read(overrides: object = {}): FinancialReadRequest {
  return {
    protocol: 1,
    companyId: COMPANY,
    view: "customer",
    subjectId: "customer-1",
    page: 0,
    snapshot: null,
    from: null,
    to: null,
    ...overrides,
  };
}

/**
 * The index goes into the id, so different indexes give rows that can stand on one page, and the
 * same index twice gives a duplicate.
 */
function row(index: number, overrides: object = {}): FinancialReadRow {
  return {
    id: `charge:${index}`,
    kind: "charge",
    sourceId: `charge-${index}`,
    relatedIds: ["trip-1"],
    amountCentavos: 100,
    at: at(index),
    reference: "",
    label: "charge",
    status: null,
    method: null,
    businessDate: null,
    actorId: "office-1",
    cashDelta: null,
    cashBalanceAfter: null,
    countDifference: null,
    ...overrides,
  };
}

/** The valid answer to a request, with this many rows in the whole view. */
function pageFor(request: FinancialReadRequest, matching: number, overrides: object = {}): object {
  // The snapshot is taken out because a first request has null there, while an answer must name
  // one. The other members are echoed as they are.
  const { snapshot, ...asked } = request;
  // Zero suits every figure of every view; completeness is the one member that needs a word.
  const summary = financialSummaryKeys[request.view].map((name) => [
    name,
    name === "completeness" ? "unpriced" : 0,
  ]);
  // For 41 matches there are 3 pages, and page 2 gets min(20, 41 - 40) = 1 row. No matches still
  // make 1 page, with no rows. The reader is office-1 unless a case overrides it.
  return {
    ...asked,
    userId: "office-1",
    revision: 4,
    snapshot: snapshot ?? SNAPSHOT,
    total: matching,
    matching,
    pages: Math.max(1, Math.ceil(matching / 20)),
    summary: Object.fromEntries(summary),
    rows: Array.from({ length: Math.min(20, matching - request.page * 20) }, (_, index) => row(index)),
    ...overrides,
  };
}

/**
 * The reader's id follows from the role: "office-1" by default, which is what pageFor fills in,
 * and "driver-1" for a driver.
 */
const parsePage = (request: FinancialReadRequest, page: unknown, role: CompanyRole = "office") =>
  parseFinancialReadPage(page, request, `${role}-1`, role);

// Page 10,000 is the highest allowed and needs a snapshot, like every page after the first. Equal
// bounds ask for a single day.
test.each<[string, object]>([
  ["a later page", { page: 10_000, snapshot: SNAPSHOT }],
  ["one day", { from: "2027-03-01", to: "2027-03-01" }],
  ["an open end", { from: "2027-03-01" }],
  ["a list of the whole company", { view: "collections", subjectId: null }],
])("takes a request for %s", (_name, overrides) => {
  expect(parseFinancialRead(read(overrides))).toEqual(read(overrides));
});

// "constructor" is a name that plain objects inherit, so it would slip through a lookup that
// doesn't ask for own members. The other cases sit just past a rule, such as page 10,001 or a page
// 1 without a snapshot.
test.each<[string, object]>([
  ["a view that is none", { view: "constructor" }],
  ["expenses of one driver", { view: "expenses", subjectId: "driver-1" }],
  ["a trip without its id", { view: "trip", subjectId: null }],
  ["page 1 of no snapshot", { page: 1 }],
  ["page 10,001", { page: 10_001, snapshot: SNAPSHOT }],
  ["a snapshot in capitals", { snapshot: SNAPSHOT.toUpperCase() }],
  ["30 February", { from: "2027-02-30" }],
  ["days back to front", { from: "2027-03-02", to: "2027-03-01" }],
  ["an absent bound", { from: undefined }],
  ["a further member", { limit: 50 }],
])("refuses a request for %s", (_name, overrides) => {
  expect(() => parseFinancialRead(read(overrides))).toThrow("invalid_request");
});

test("takes a page of every view, full, last or empty", () => {
  for (const view of financialViews) {
    const request = read({ view, subjectId: view === "expenses" || view === "collections" ? null : "id-1" });
    expect(parsePage(request, pageFor(request, 0))).toEqual(pageFor(request, 0));
  }
  // 41 rows fill pages 0 and 1 and leave one for page 2. With 40 rows page 2 lies past the end, so
  // it is refused even though it is empty, as such a page would be.
  const last = read({ page: 2, snapshot: SNAPSHOT });
  expect(parsePage(last, pageFor(last, 41)).rows).toHaveLength(1);
  expect(parsePage(read(), pageFor(read(), 41)).rows).toHaveLength(20);
  expect(() => parsePage(last, pageFor(last, 40, { rows: [] }))).toThrow("unavailable");
});

const trip = read({ view: "trip", subjectId: "trip-1" });
const driver = read({ view: "driver", subjectId: "driver-1" });
/**
 * Starts from the complete summary of a view and replaces single figures. Without overrides it
 * gives a valid summary that has the wrong members for any view with other keys.
 */
const summaryOf = (view: FinancialView, overrides: object) => ({
  summary: { ...(pageFor(read({ view }), 0) as { summary: object }).summary, ...overrides },
});

// These are the exceptions to the rule that figures are whole numbers from 0: margin, balance,
// cash movements and corrections may be negative, and an uncharged trip has null for charges and
// margin.
test.each<[string, FinancialReadRequest, object]>([
  ["a loss on a trip", trip, summaryOf("trip", { marginCentavos: -1 })],
  ["an unpriced trip", trip, summaryOf("trip", { marginCentavos: null, chargesCentavos: null })],
  ["a driver who is owed cash", driver, summaryOf("driver", { balance: -500 })],
  ["cash leaving a driver", driver, { rows: [row(1, { kind: "handover", cashDelta: -50_000 })] }],
  ["a correction downwards", read(), { rows: [row(1, { kind: "correction", amountCentavos: -50_000 })] }],
])("takes %s", (_name, request, overrides) => {
  expect(parsePage(request, pageFor(request, 1, { rows: [row(1)], ...overrides }))).toMatchObject(overrides);
});

// Wrong members, malformed ids and impossible days give "invalid_request"; an answer that doesn't
// fit its request, or a value out of range, gives "unavailable". The sizes 21, 51 and 241 are each
// one above the limit. Cash of 0 is refused on a customer, since only null means that there is
// none.
test.each<[string, string, object]>([
  ["another company", "unavailable", { companyId: "south" }],
  ["another reader", "unavailable", { userId: "office-2" }],
  ["other days", "unavailable", { from: "2027-03-01" }],
  ["no fingerprint", "unavailable", { snapshot: null }],
  ["no revision", "unavailable", { revision: null }],
  ["more matches than rows", "unavailable", { total: 0 }],
  ["a row too few", "unavailable", { rows: [] }],
  ["a further member", "invalid_request", { token: "x" }],
  ["a summary of another view", "invalid_request", summaryOf("driver", {})],
  ["a negative debt", "unavailable", summaryOf("customer", { outstanding: -1 })],
  ["no debt", "unavailable", summaryOf("customer", { outstanding: null })],
  ["a row with a further member", "invalid_request", { rows: [{ ...row(1), note: "" }] }],
  ["a row id with a space", "unavailable", { rows: [row(1, { id: "charge 1" })] }],
  ["a row of nobody", "invalid_request", { rows: [row(1, { actorId: "" })] }],
  ["a negative refund", "unavailable", { rows: [row(1, { kind: "refund", amountCentavos: -1 })] }],
  ["cash on a customer", "unavailable", { rows: [row(1, { cashDelta: 0 })] }],
  ["a short time", "unavailable", { rows: [row(1, { at: "2027-03-01T01:00:00Z" })] }],
  [
    "21 related ids",
    "unavailable",
    { rows: [row(1, { relatedIds: Array.from({ length: 21 }, () => "a") })] },
  ],
  ["a related id that is none", "invalid_request", { rows: [row(1, { relatedIds: [""] })] }],
  ["a long label", "unavailable", { rows: [row(1, { label: "x".repeat(241) })] }],
  ["a long status", "unavailable", { rows: [row(1, { status: "x".repeat(51) })] }],
  ["a day that is none", "invalid_request", { rows: [row(1, { businessDate: "2027-02-30" })] }],
])("refuses a page with %s as %s", (_name, reason, overrides) => {
  expect(() => parsePage(read(), pageFor(read(), 1, overrides))).toThrow(reason);
});

test("refuses a row that comes twice, and a page of another snapshot", () => {
  // Two matches make the number of rows right, so nothing but the repeated id can cause the
  // refusal.
  expect(() => parsePage(read(), pageFor(read(), 2, { rows: [row(1), row(1)] }))).toThrow("unavailable");
  const request = read({ snapshot: SNAPSHOT });
  expect(() => parsePage(request, pageFor(request, 0, { snapshot: "00".repeat(32) }))).toThrow("unavailable");
});

test("a driver reads only what is theirs, without a revision", () => {
  // Replaces the reader and the revision of pageFor, which are those of the office.
  const mine = { userId: "driver-1", revision: null };
  const expenses = read({ view: "expenses", subjectId: null });
  const own = { ...mine, rows: [row(1, { actorId: "driver-1" })] };
  expect(parsePage(expenses, pageFor(expenses, 1, own), "driver")).toMatchObject(own);
  // Cash entries about a driver are recorded by the office.
  expect(parsePage(driver, pageFor(driver, 1, mine), "driver")).toMatchObject(mine);

  const other = read({ view: "driver", subjectId: "driver-2" });
  // In turn: a revision that drivers mustn't get, a row recorded by office-1 in a shared list, the
  // customer view, the trip view, and the cash of another driver.
  for (const [request, overrides] of [
    [expenses, { ...own, revision: 4 }],
    [expenses, mine],
    [read(), mine],
    [trip, mine],
    [other, mine],
  ] as const) {
    expect(() => parsePage(request, pageFor(request, 1, overrides), "driver")).toThrow("unavailable");
  }
});
