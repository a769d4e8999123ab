/*
 * Checks the expense side of a book from outside: commands go in as events, and the resulting
 * records, errors or object identity are compared. Fixtures from the test support build the
 * commands, actors and times, and bookOf turns a list of events into a book. Books are treated as
 * values, so one book can serve several attempts within a test. Where identity matters, toBe
 * stands in place of toEqual.
 */
import { expect, test } from "vitest";
import {
  actor,
  at,
  bookOf,
  COMPANY,
  driver,
  event,
  office,
  reviewExpense,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import type { ExpenseAttachment } from "../costs/photos";
import type { MoneyEvent } from "../model/events";
import {
  applyExpenseCommand,
  emptyExpenseBook,
  expenseReceipt,
  parseExpenseBook,
  validatedBook,
} from "./book";
import { SAMPLE_BOOK_LIMITS, PILOT_BOOK_LIMITS, mostEvents } from "./limits";

/**
 * Builds a distinct, well-formed photo from one hex digit: "a" gives the id
 * aaaaaaaa-aaaa-4aaa-8aaa-aaaaaaaaaaaa and a hash of 64 times "a".
 */
const photo = (digit: string): ExpenseAttachment => ({
  id: `${digit.repeat(8)}-${digit.repeat(4)}-4${digit.repeat(3)}-8${digit.repeat(3)}-${digit.repeat(12)}`,
  sha256: digit.repeat(64),
  bytes: 1200,
  mime: "image/jpeg",
});
const submitted = event(submitExpense(), 0, { actor: driver, trip: trip() });
const reviewed = event(reviewExpense(), 60);

test("an expense is submitted by its driver and reviewed by the office", () => {
  const book = bookOf([submitted, reviewed]);
  expect(book.revision).toBe(2);
  // Array comparison is strict about order, so this pins both the fields that a plain expense book
  // shows and their sequence.
  expect(Object.keys(book)).toEqual(["companyId", "revision", "records", "events"]);
  expect(book.records).toEqual([
    {
      id: "expense-1",
      companyId: COMPANY,
      tripId: "trip-1",
      authorId: "driver-1",
      category: "fuel",
      amountCentavos: 150_000,
      incurredDate: "2027-03-01",
      description: "Diesel",
      paymentClaim: "company_funds",
      submittedAt: at(0),
      status: "approved",
      version: 2,
      decision: { by: "office-1", at: at(60), note: "Receipt checked", status: "approved" },
    },
  ]);
});

// Each row is tried alone on an empty book, so a refusal can't come from an earlier row. The casts
// let through shapes that the types forbid.
test.each<[string, MoneyEvent, string]>([
  ["no command", { actor: office, at: at(1) } as never, "Invalid expense command"],
  [
    "an unknown kind",
    event({ ...submitExpense(), kind: "constructor" as never }, 1),
    "Unknown expense command",
  ],
  ["a driver's review", event(reviewExpense(), 1, { actor: driver }), "Office review required"],
  [
    "an office sign-in without authenticator",
    event(submitExpense(), 1, { actor: actor("office", { aal: "aal1" }), trip: trip() }),
    "Expense access denied",
  ],
  [
    "another company's member",
    event(submitExpense(), 1, { actor: actor("owner", { companyId: "south" }) }),
    "Expense access denied",
  ],
  [
    "a reserved request id",
    event(submitExpense({ requestId: "opening-source-1" }), 1, { trip: trip() }),
    "Reserved opening source identifier",
  ],
  ["a time without milliseconds", { ...submitted, at: "2027-03-01T01:00:00Z" }, "Invalid expense event time"],
  ["a time on 30 February", { ...submitted, at: "2027-02-30T01:00:00.000Z" }, "Invalid expense event time"],
  [
    "another driver's trip",
    event(submitExpense(), 1, { actor: driver, trip: trip({ driverId: "driver-2" }) }),
    "Assigned trip unavailable",
  ],
  [
    "a free expense",
    event(submitExpense({ amountPesos: "0.00" }), 1, { trip: trip() }),
    "Expense amount must be greater than zero.",
  ],
  [
    "a blank description",
    event(submitExpense({ description: "  " }), 1, { trip: trip() }),
    "Description is required (up to 240 characters).",
  ],
  ["a review of nothing", event(reviewExpense(), 1), "Expense unavailable"],
])("refuses %s", (_name, refused, message) => {
  expect(() => applyExpenseCommand(emptyExpenseBook(COMPANY), refused)).toThrow(message);
});

test("photos belong to one expense, and are opened before an approval", () => {
  const withPhotos = event(submitExpense({ attachments: [photo("a"), photo("b")] }), 0, { trip: trip() });
  const book = bookOf([withPhotos]);
  // Returns a function rather than a result, so that toThrow can make the call itself. Every
  // attempt starts from the same book, in which the expense is still pending.
  const review = (overrides: Parameters<typeof reviewExpense>[0]) => () =>
    applyExpenseCommand(book, event(reviewExpense(overrides), 9));

  expect(review({ viewedAttachmentIds: [photo("a").id] })).toThrow(
    "Open every attached photo before approval.",
  );
  // Rejecting needs no opened photos; only an approval does.
  expect(review({ decision: "rejected" })().records[0]?.status).toBe("rejected");
  // Photo b is named before a, unlike in the claim: the order doesn't matter for the approval, and
  // the decision keeps it as given.
  expect(
    review({ viewedAttachmentIds: [photo("b").id, photo("a").id] })().records[0]?.decision,
  ).toMatchObject({
    viewedAttachmentIds: [photo("b").id, photo("a").id],
  });
  // The new request id makes this a second expense instead of a repeat, so the clash over photo b
  // is what refuses it.
  const again = submitExpense({ requestId: "expense-2", attachments: [photo("b")] });
  expect(() => applyExpenseCommand(book, event(again, 9, { trip: trip() }))).toThrow(
    "Photo already belongs to another expense",
  );
});

test("a review holds for the version that was read, and never precedes the claim", () => {
  const book = bookOf([submitted, reviewed]);
  // With its own request id this is a new decision, not a repeat of the first, and it meets an
  // expense that is already approved.
  const second = event(reviewExpense({ requestId: "review-2" }), 90);
  expect(() => applyExpenseCommand(book, second)).toThrow(
    "Expense changed or already reviewed. Reload local records.",
  );
  // One millisecond before the submission, the smallest step that the time format can express.
  const early = { ...reviewed, at: new Date(Date.parse(at(0)) - 1).toISOString() };
  expect(() => applyExpenseCommand(bookOf([submitted]), early)).toThrow(
    "Review cannot precede expense submission",
  );
});

test("a repeated request changes nothing, and a reused id is refused", () => {
  const book = bookOf([submitted]);
  // Only the time differs. A repeat is recognised by its request id and command, so a retry sent
  // later still counts as the same request.
  const later = { ...submitted, at: at(500) };
  expect(applyExpenseCommand(book, later)).toBe(book);
  expect(expenseReceipt(book, later)).toBe(true);
  // The review's id isn't in this book, so the answer is false without the event being checked at
  // all.
  expect(expenseReceipt(book, reviewed)).toBe(false);
  const reused = { ...submitted, command: submitExpense({ amountPesos: "1" }) };
  // Both functions pass a known id on to stepBook, so both refuse the changed amount in the same
  // way.
  for (const ask of [applyExpenseCommand, expenseReceipt]) {
    expect(() => ask(book, reused)).toThrow("Request ID reused with different expense details");
  }
});

test("a stored book is rebuilt from its events alone", () => {
  const book = bookOf([submitted, reviewed]);
  // The round trip through JSON gives an equal copy, which is a different object and so isn't
  // among the validated books.
  const stored = JSON.parse(JSON.stringify(book)) as typeof book;
  // Parsing reads only the company, the revision and the events. The emptied records must
  // therefore come back from replay, and the extra fields must vanish.
  const altered = { ...stored, records: [], charges: [], extra: 1 };
  const parsed = parseExpenseBook(altered, COMPANY);
  expect(parsed).toEqual(book);
  expect(Object.isFrozen(parsed.events[0]?.command)).toBe(true);
  // The very same object comes back, which shows that a book already checked isn't replayed.
  expect(validatedBook(book, COMPANY)).toBe(book);

  for (const wrong of [[], null, { ...stored, revision: 3 }, { ...stored, companyId: "south" }]) {
    expect(() => parseExpenseBook(wrong, COMPANY)).toThrow("Invalid local expense history");
  }
  // The revision matches the two events, so the count check passes and the repeat is found only
  // during replay.
  const twice = { ...stored, revision: 2, events: [submitted, submitted] };
  expect(() => parseExpenseBook(twice, COMPANY)).toThrow("Duplicate local expense event");
  // Being validated isn't enough: the company must match too, otherwise the book is parsed again
  // and refused.
  expect(() => validatedBook(book, "south")).toThrow("Invalid local expense history");
});

test("a book remembers its state: the old record still describes the old book", () => {
  const first = bookOf([submitted]);
  const second = applyExpenseCommand(first, reviewed);
  // Applying a command commits into the state held for a book. This second successor of the same
  // book must not see the approval that was committed for the first one.
  const other = applyExpenseCommand(
    first,
    event(reviewExpense({ requestId: "r-9", decision: "rejected" }), 60),
  );
  expect([first, second, other].map((book) => book.records[0]?.status)).toEqual([
    "pending",
    "approved",
    "rejected",
  ]);
  expect(Object.isFrozen(second.events[1]?.command)).toBe(true);
});

test("a full book refuses new claims first, then everything", () => {
  // One hundred claims reach the sample limit for expenses, but only half of the 200 shared by
  // submissions and reviews.
  const submits = Array.from({ length: 100 }, (_, index) =>
    event(submitExpense({ requestId: `e-${index}` }), index, { trip: trip() }),
  );
  // The reviews are timed from 200 on, after the last claim at 99, so none precedes its expense.
  const reviews = submits.map(({ command }, index) =>
    event(reviewExpense({ requestId: `r-${index}`, expenseId: command.requestId }), 200 + index),
  );
  const next = event(submitExpense({ requestId: "one-more" }), 900, { trip: trip() });
  const full = bookOf(submits);
  expect(() => applyExpenseCommand(full, next)).toThrow(
    "Local sample expense capacity reached. Existing claims can still be reviewed.",
  );
  // One hundred reviews on top of the claims make 200 events, which uses up the shared limit as
  // well.
  const done = reviews.reduce((book, review) => applyExpenseCommand(book, review), full);
  expect(() => applyExpenseCommand(done, next)).toThrow(
    "Local sample expense capacity reached. Preserve this installation.",
  );
  // A repeat adds nothing, so even a full book answers it with itself instead of a capacity error.
  expect(applyExpenseCommand(done, submits[0]!)).toBe(done);
});

test("the capacity tables bound a book as a whole", () => {
  // Expenses aren't added separately, since submissions count within the remainder. The sample has
  // 200 for that and 7,700 for all else, of which 4,000 are reversals (200 allocations times 20
  // targets). The pilot has 2,000 plus five times 7,700, which is 40,500.
  expect([SAMPLE_BOOK_LIMITS, PILOT_BOOK_LIMITS].map(mostEvents)).toEqual([7900, 40_500]);
});
