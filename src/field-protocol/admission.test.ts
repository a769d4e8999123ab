/*
 * Follows a driver's sealed reports from the field server into the money book and back out as the
 * outcomes that the driver sees. reportedDay builds the starting state through the real intake
 * path, and admit finds a report's source and makes the book event and the link from it. The book,
 * the links and the field state are then combined by financialOutcomes. Later tests damage one
 * thing at a time, in the state, the link or the outcomes document, and expect a refusal with a
 * given reason.
 */
import { expect, test } from "vitest";
import { broken } from "../../test-support/broken";
import {
  collectionClaim,
  createMemoryFieldServer,
  deliveryClaim,
  digest,
  expenseClaim,
  fieldState,
  memoryIntake,
  sealed,
  sha256,
} from "../../test-support/records/field";
import {
  actor,
  at,
  collectionFacts,
  COMPANY,
  driver,
  event,
  office,
  reviewCollection,
  reviewExpense,
  trip,
} from "../../test-support/records/money";
import { applyExpenseCommand, emptyExpenseBook } from "../money-book/book/book";
import { memoryOf } from "../money-book/book/memory-book";
import { admissionEvent, financialSource, matchAdmission, type AdmissionLink } from "./admission";
import type { FieldClaim } from "./claim";
import { financialOutcomes, parseDriverFinancialOutcomes } from "./outcomes";
import type { FieldState } from "./state";

/** The company's document after a driver reported a delivery, two expenses and a collection of ₱300. */
async function reportedDay(): Promise<FieldState> {
  const server = createMemoryFieldServer(fieldState(), [driver]);
  const intake = memoryIntake(server);
  const [download] = await intake.download(COMPANY, driver.userId);
  const fuel = expenseClaim(download!, 1);
  // The amount of 500 matters further down: the broken-seal case looks for that text in the sealed
  // bytes. The evidence is emptied as well, which is why the posted command has no attachments.
  const payload = { ...fuel.payload, amountPesos: "500", paymentClaim: "personal_funds" };
  const claims = [
    { ...fuel, payload, evidence: [] } as FieldClaim,
    expenseClaim(download!, 2),
    collectionClaim(download!, 300),
    deliveryClaim(download!, 4),
  ];
  // One after the other, so that the claims are stored in this order. The outcome rows are
  // compared by position.
  for (const claim of claims) await intake.intake(COMPANY, driver.userId, sealed(claim), "post");
  return server.state;
}

/**
 * A whole book can be given as the last argument: its revision is taken, and the office stays the
 * one who admits.
 */
async function admit(state: FieldState, sourceId: string, { revision = 0, by = office } = {}) {
  const source = await financialSource(state, sourceId, digest);
  return { source, ...admissionEvent({ companyId: COMPANY, revision }, state, source, by, at(100)) };
}

test("a driver's reports enter the book once, and the driver sees what became of them", async () => {
  const state = await reportedDay();
  let book = emptyExpenseBook(COMPANY);
  const links: AdmissionLink[] = [];
  const totals = { custodyCentavos: -100, personalPayableCentavos: 300, reimbursedCentavos: 0 };
  const outcomes = (driverId = driver.userId, mostRows?: number) => {
    // Reads the variable book at the time of the call, so the same outcomes function follows each
    // later assignment to it.
    const recordOf = ({ kind, bookId }: AdmissionLink) => memoryOf(book).entity(kind, bookId);
    return financialOutcomes(state, recordOf, links, driverId, totals, mostRows);
  };
  // Four reports were taken in but three rows come out, because a delivery has no financial
  // outcome. The totals are handed through as given, not worked out from the book.
  expect(outcomes()).toMatchObject({
    rows: Array.from({ length: 3 }, () => ({ status: "needs_review", version: 0, bookId: null, at: null })),
    totals,
  });

  for (const sourceId of ["report-1", "report-2", "report-300"]) {
    const { event: posted, link, source } = await admit(state, sourceId, book);
    expect(link.bookId).toBe(`field_${source.row.wire.sha256}`);
    book = applyExpenseCommand(book, posted);
    // Throws if the link doesn't fit its source, so the call is a check in itself.
    matchAdmission(link, source);
    links.push(link);
  }
  // The book has moved on to revision 3, yet the event is the same as the first one: an expense
  // command carries no expected revision, and its request id follows from the sealed hash.
  const again = await admit(state, "report-1", book);
  // toBe asks for the same object, not an equal one: a repeated event must leave the book
  // untouched.
  expect(applyExpenseCommand(book, again.event)).toBe(book);
  // The office admitted the report, but the event is the driver's own, at the authenticator level
  // that the office vouches for.
  expect(book.events[0]).toMatchObject({
    actor: { role: "driver", aal: "aal2" },
    command: { attachments: [] },
  });
  // The two expenses came first, so the collection was made against revision 2. Unlike an expense,
  // it carries that number in its command.
  expect(book.events[2]).toMatchObject({
    command: { expectedRevision: 2, customerId: "customer-1" },
    cashDriver: { id: driver.userId, label: "Original field Driver" },
  });
  // The time shown is that of the admission, at(100), not the time when the driver captured the
  // report.
  expect(outcomes().rows).toMatchObject(
    Array.from({ length: 3 }, () => ({ status: "pending", version: 1, at: at(100) })),
  );

  const [fuel, toll, collection] = links.map((link) => link.bookId);
  // The collection's review expects revision 5: three admissions and the two expense reviews
  // before it. Changing the order of these decisions means changing that number.
  const decisions = [
    event(reviewExpense({ expenseId: fuel! }), 110, { trip: trip() }),
    event(reviewExpense({ expenseId: toll!, requestId: "review-2", decision: "rejected" }), 111, {
      trip: trip(),
    }),
    event(reviewCollection({ collectionId: collection!, expectedRevision: 5 }), 112, collectionFacts()),
  ];
  for (const decision of decisions) book = applyExpenseCommand(book, decision);
  expect(outcomes()).toMatchObject({
    rows: [
      { sourceId: "report-1", status: "approved", version: 2, at: at(110) },
      { sourceId: "report-2", status: "rejected", version: 2, at: at(111) },
      { sourceId: "report-300", status: "approved", version: 2, at: at(112) },
    ],
  });
  // Three rows with room for two are refused as a whole. Leaving one out silently would give the
  // driver an incomplete list.
  expect(() => outcomes(driver.userId, 2)).toThrow("unavailable");
  expect(outcomes("driver-2").rows).toEqual([]);
  // The links now point to records that the book doesn't have, which must be an error and not a
  // return to needs_review.
  book = emptyExpenseBook(COMPANY);
  expect(() => outcomes()).toThrow("unavailable");
});

test("what nobody can decide on any more is told as changed, and what was decided stays", async () => {
  const state = await reportedDay();
  let book = emptyExpenseBook(COMPANY);
  const links: AdmissionLink[] = [];
  // The collection is left out on purpose, so that the day holds one report of each sort: decided,
  // posted and not admitted.
  for (const sourceId of ["report-1", "report-2"]) {
    const { event: posted, link } = await admit(state, sourceId, book);
    book = applyExpenseCommand(book, posted);
    links.push(link);
  }
  const approval = reviewExpense({ expenseId: links[0]!.bookId });
  book = applyExpenseCommand(book, event(approval, 110, { trip: trip() }));

  const statusesOf = (changed: FieldState) => {
    const recordOf = ({ kind, bookId }: AdmissionLink) => memoryOf(book).entity(kind, bookId);
    return financialOutcomes(changed, recordOf, links, driver.userId, totals).rows.map((row) => row.status);
  };
  expect(statusesOf(state)).toEqual(["approved", "pending", "needs_review"]);
  // Either change makes currentFinancialTrip return undefined. The approved expense keeps its
  // status, while both the posted one and the one never admitted become assignment_changed.
  for (const changes of [{ driverId: "driver-2" }, { state: "cancelled" }]) {
    expect(statusesOf(withTripOf(state, changes))).toEqual([
      "approved",
      "assignment_changed",
      "assignment_changed",
    ]);
  }
});

/**
 * Returns a changed copy, so the state that a test holds can serve for the next change too. The
 * test above can use this constant because tests run after the module has been evaluated.
 */
const withTripOf = (state: FieldState, changes: object) => ({
  ...state,
  trips: state.trips.map((planned) => ({ ...planned, ...changes })),
});
/**
 * What change returns replaces whole members of a row, so a case that alters one nested value has
 * to spread the rest itself.
 */
const withClaims = (state: FieldState, change: (row: FieldState["claims"][number]) => object) => ({
  ...state,
  claims: state.claims.map((row) => ({ ...row, ...change(row) })),
});

// The reason shows which check stopped the report. A trip or receipt that is no longer current
// gives conflict. A stored claim that differs from its sealed wire gives unavailable, and a wire
// whose bytes don't match its hash gives conflict. Without the download the source isn't found at
// all, which gives forbidden.
test.each<[string, (state: FieldState) => FieldState, string]>([
  ["whose trip was cancelled", (state) => withTripOf(state, { state: "cancelled" }), "conflict"],
  ["whose trip is only planned", (state) => withTripOf(state, { state: "draft" }), "conflict"],
  ["whose trip is gone", (state) => ({ ...state, trips: [] }), "conflict"],
  ["whose trip has another driver", (state) => withTripOf(state, { driverId: "driver-2" }), "conflict"],
  [
    "whose trip was assigned again",
    (state) => ({ ...state, assignments: [{ tripId: "trip-1", version: 2 }] }),
    "conflict",
  ],
  [
    "whose trip has another customer",
    (state) => withTripOf(state, { customer: { ...state.trips[0]!.customer, id: "customer-2" } }),
    "conflict",
  ],
  [
    "that came too late",
    (state) =>
      withClaims(state, ({ receipt }) => ({ receipt: { ...receipt, review: "assignment_changed" } })),
    "conflict",
  ],
  [
    "that was changed in storage",
    (state) =>
      withClaims(state, ({ claim }) => ({
        claim: { ...claim, payload: { ...claim.payload, amountPesos: "900" } },
      })),
    "unavailable",
  ],
  [
    "whose seal is broken",
    (state) =>
      withClaims(state, ({ wire }) => ({ wire: { ...wire, bytes: wire.bytes.replace("500", "900") } })),
    "conflict",
  ],
  ["whose download is gone", (state) => ({ ...state, downloads: [] }), "forbidden"],
])("no money is admitted from a report %s", async (_name, change, reason) => {
  const state = await reportedDay();
  await expect(admit(change(state), "report-1")).rejects.toThrow(reason);
});

test("only the office admits money, with its authenticator, and never from a delivery", async () => {
  const state = await reportedDay();
  // An owner may admit too, and the link names whoever did it, not the driver.
  expect((await admit(state, "report-1", { by: actor("owner") })).link.admittedBy).toBe("owner-1");
  // Each actor differs in one respect: a weaker sign-in, the wrong role or another company.
  for (const by of [
    actor("office", { aal: "aal1" }),
    actor("driver"),
    actor("office", { companyId: "south" }),
  ]) {
    await expect(admit(state, "report-1", { by })).rejects.toThrow("forbidden");
  }
  // A delivery and a report that doesn't exist get the same answer, both from financialSource.
  await expect(admit(state, "report-4")).rejects.toThrow("forbidden");
  await expect(admit(state, "report-9")).rejects.toThrow("forbidden");
  const source = await financialSource(state, "report-1", digest);
  // The actor and the report belong together here, and it is the book that is of another company.
  const south = { companyId: "south", revision: 0 };
  expect(() => admissionEvent(south, state, source, office, at(100))).toThrow("forbidden");
});

test("a stored link holds for its own report alone", async () => {
  const { link, source } = await admit(await reportedDay(), "report-1");
  // Goes through the link's own keys, so a member added to the link fails here until
  // matchAdmission compares it or it is listed as an exception.
  for (const name of Object.keys(link) as (keyof AdmissionLink)[]) {
    const match = () => matchAdmission({ ...link, [name]: "other" }, source);
    if (name === "admittedBy" || name === "admittedAt") expect(match).not.toThrow();
    else expect(match, name).toThrow("conflict");
  }
});

const hash = sha256("a report");
/**
 * A report that isn't in the book yet: no book id, version 0 and no time. These three have to
 * agree with the status.
 */
const waiting = {
  sourceId: "report-1",
  requestId: "request-1",
  sha256: hash,
  kind: "expense",
  bookId: null,
  status: "needs_review",
  version: 0,
  at: null,
};
/**
 * The same report once posted. Its book id must be "field_" with its own hash, as bookIdOf makes
 * it.
 */
const pending = { ...waiting, bookId: `field_${hash}`, status: "pending", version: 1, at: at(1) };
/**
 * A trip can change before a report is admitted, so this status is also valid without a place in
 * the book.
 */
const other = { ...waiting, sourceId: "report-2", status: "assignment_changed" };
const totals = { custodyCentavos: -5000, personalPayableCentavos: 0, reimbursedCentavos: 0 };
/**
 * The source ids differ, so 1001 rows are refused for their number and not as duplicates. The
 * request ids and hashes repeat, and 1000 such rows still pass.
 */
const rows = (count: number) =>
  Array.from({ length: count }, (_, n) => ({ ...waiting, sourceId: `report-${n}` }));

// The changes replace whole members of a valid document, and null stands for a document that must
// be accepted. Custody may fall below zero, but the amount reimbursed may not.
test.each<[string, object, string | null]>([
  ["a balance below zero", {}, null],
  ["1000 reports", { rows: rows(1000) }, null],
  ["1001 reports", { rows: rows(1001) }, "unavailable"],
  ["another driver's", { userId: "driver-2" }, "unavailable"],
  ["a member too many", { page: 1 }, "invalid"],
  ["a report twice", { rows: [waiting, waiting] }, "unavailable"],
  ["a delivery", { rows: [{ ...waiting, kind: "delivery" }] }, "unavailable"],
  ["a decision that nobody posted", { rows: [{ ...waiting, status: "approved" }] }, "unavailable"],
  ["a posted report that waits", { rows: [{ ...pending, status: "needs_review" }] }, "unavailable"],
  ["a decision at the first version", { rows: [{ ...pending, status: "approved" }] }, "unavailable"],
  ["another report's place in the book", { rows: [{ ...pending, bookId: "field_1" }] }, "unavailable"],
  ["a posting at no time", { rows: [{ ...pending, at: null }] }, "invalid"],
  ["a hash in capitals", { rows: [{ ...waiting, sha256: hash.toUpperCase() }] }, "invalid"],
  ["less than nothing reimbursed", { totals: { ...totals, reimbursedCentavos: -1 } }, "unavailable"],
  ["half a centavo", { totals: { ...totals, custodyCentavos: 0.5 } }, "unavailable"],
])("outcomes with %s", (_name, changes, refusal) => {
  const value = {
    protocol: 1,
    companyId: COMPANY,
    userId: driver.userId,
    rows: [pending],
    totals,
    ...changes,
  };
  const parse = () => parseDriverFinancialOutcomes(value, driver);
  if (refusal === null) expect(parse()).toEqual(value);
  else expect(parse).toThrow(refusal);
});

test("every place in the outcomes is checked", () => {
  // One posted row and one that isn't, so that the places are tried both with values and with
  // nulls in them.
  const value = { protocol: 1, companyId: COMPANY, userId: driver.userId, rows: [pending, other], totals };
  expect(parseDriverFinancialOutcomes(value, driver)).toEqual(value);
  for (const wrong of broken(value)) {
    // The pattern is anchored at both ends: a stray TypeError from reading a damaged value would
    // fail the test and not pass for a refusal.
    expect(() => parseDriverFinancialOutcomes(wrong, driver), JSON.stringify(wrong)).toThrow(
      /^(invalid|unavailable|Invalid ID)$/,
    );
  }
});
