/*
 * Follows money that a driver collects from a customer, from the driver's claim to the office's
 * review, through `applyExpenseCommand`. `claim` and `review` build the two events on matching
 * facts about trip, customer and driver, and each test bends one part of them. The tests cover the
 * receipt that an approval creates, how references stay reserved, who may act on and see a claim,
 * and what happens in a full book.
 */
import { expect, test } from "vitest";
import {
  actor,
  at,
  bookOf,
  cashDriver,
  collectionFacts,
  COMPANY,
  customer,
  driver,
  event,
  inOrder,
  office,
  recordReceipt,
  reviewCollection,
  submitCollection,
} from "../../../test-support/records/money";
import { applyExpenseCommand, emptyExpenseBook, parseExpenseBook } from "../book/book";
import type { ReviewCollection, SubmitCollection } from "../model/commands";
import type { MoneyEvent } from "../model/events";
import { collectionReports } from "../views/collections";

type Facts = Partial<MoneyEvent>;
/**
 * Sent by the driver at 0 seconds. `facts` comes last in the spread, so it can replace the actor
 * as well as the trip, customer or driver.
 */
const claim = (command: Partial<SubmitCollection> = {}, facts: Facts = {}, seconds = 0): MoneyEvent =>
  event(submitCollection(command), seconds, { actor: driver, ...collectionFacts(), ...facts });
/**
 * Comes 60 seconds after the claim by default and approves it, as the first test shows.
 */
const review = (command: Partial<ReviewCollection> = {}, facts: Facts = {}, seconds = 60): MoneyEvent =>
  event(reviewCollection(command), seconds, { ...collectionFacts(), ...facts });
/**
 * A receipt entered directly, without any claim behind it, to test that receipts and claims share
 * their references.
 */
const receipt = (reference: string, expectedRevision: number) =>
  event(recordReceipt({ reference, expectedRevision }), 90, { receiptCustomer: customer() });

// The receipt takes its ID, time and note from the review, but its amount and reference from the
// claim: 250 pesos are 25,000 centavos, under “CR 7”.
test("an approved claim becomes the customer's receipt under the claim's own reference", () => {
  const book = bookOf([claim(), review()]);
  expect(book.collections).toEqual([
    {
      id: "collection-1",
      companyId: COMPANY,
      driverId: "driver-1",
      tripId: "trip-1",
      customer: customer(),
      command: submitCollection(),
      amountCentavos: 25_000,
      submittedAt: at(0),
      status: "approved",
      version: 2,
      decision: {
        id: "collection-review-1",
        by: "office-1",
        at: at(60),
        note: "Cash seen",
        status: "approved",
      },
    },
  ]);
  // The receipt holds a complete command, as if it had been entered directly, with the revision
  // that the review expected. `sourceCollectionId` leads back to the claim.
  expect(book.customerReceipts).toEqual([
    {
      id: "collection-review-1",
      companyId: COMPANY,
      customer: customer(),
      sourceCollectionId: "collection-1",
      amountCentavos: 25_000,
      origin: "cash",
      command: recordReceipt({
        requestId: "collection-review-1",
        expectedRevision: 1,
        amountPesos: "250",
        reference: "CR 7",
        note: "Cash seen",
      }),
      by: "office-1",
      at: at(60),
    },
  ]);
  expect(parseExpenseBook(JSON.parse(JSON.stringify(book)), COMPANY)).toEqual(book);
  // Repeating both events in order returns the same object, although the revisions they expect are
  // long past.
  expect(applyExpenseCommand(applyExpenseCommand(book, claim()), review())).toBe(book);
});

test("a rejected claim brings no money, and its reference stays taken", () => {
  const rejected = bookOf([claim(), review({ decision: "rejected", verified: false })]);
  expect(rejected.collections?.[0]).toMatchObject({ status: "rejected", version: 2 });
  // The list of receipts is not even created, rather than being left empty.
  expect(rejected.customerReceipts).toBeUndefined();
  // Lower case and a doubled space do not make a new reference: “cr  7” still collides with “CR
  // 7”. The longer sentence quotes it as the driver typed it.
  const again = claim({ requestId: "collection-2", expectedRevision: 2, reference: "cr  7" }, {}, 90);
  // `sentence` is the longer refusal, which says how this money gets into the book after all.
  expect(() => applyExpenseCommand(rejected, again)).toThrow(
    expect.objectContaining({
      message: "Collection reference already recorded. Review the original report or receipt",
      sentence: expect.stringMatching(
        /“cr {2}7” .+ rejected\. .+ have the driver report it again with another/,
      ),
    }),
  );
  // A directly entered receipt is refused as well, although the rejected claim never produced one.
  expect(() => applyExpenseCommand(rejected, receipt("CR 7", 2))).toThrow(
    expect.objectContaining({
      message: "Reference belongs to a collection report. Review its original source",
      sentence: expect.stringMatching(/“CR 7” .+ enter it with another reference/),
    }),
  );
  // The other direction: a reference first used by a receipt cannot be claimed by a driver
  // afterwards.
  expect(() =>
    applyExpenseCommand(bookOf([receipt("CR 7", 0)]), claim({ expectedRevision: 1 }, {}, 90)),
  ).toThrow("Collection reference already recorded. Review the original report or receipt");
});

// All of these run against an empty book, so none is refused for a duplicate. A revision of 1 is
// stale there, since the book is still at 0.
test.each<[string, MoneyEvent, string]>([
  [
    "the office",
    claim({}, { actor: actor("office") }),
    "Only the assigned driver can submit this collection",
  ],
  [
    "another driver",
    claim({}, { actor: actor("driver", { userId: "driver-2" }) }),
    "Only the assigned driver can submit this collection",
  ],
  [
    "a trip that is over",
    claim({}, collectionFacts({ active: false })),
    "Current collection trip, driver and customer must match",
  ],
  [
    "a trip of another customer",
    claim({}, collectionFacts({ customerId: "customer-2" })),
    "Current collection trip, driver and customer must match",
  ],
  [
    "a driver who left",
    claim({}, { cashDriver: cashDriver({ active: false }) }),
    "Active company driver required",
  ],
  ["another trip than its snapshot", claim({ tripId: "trip-2" }), "Collection source mismatch"],
  ["a date to come", claim({ receivedDate: "2027-03-02" }), "Received date cannot be in the future."],
  [
    "a stale revision",
    claim({ expectedRevision: 1 }),
    "Collection records changed. Read local records first",
  ],
  ["no revision", claim({ expectedRevision: undefined as never }), "Invalid collection revision"],
])("refuses a claim from %s", (_name, refused, message) => {
  expect(() => applyExpenseCommand(emptyExpenseBook(COMPANY), refused)).toThrow(message);
});

/**
 * Trip and driver agree with each other here, but not with the claim, which driver-1 sent. This
 * isolates the comparison with the stored claim.
 */
const otherDriver = {
  ...collectionFacts({ driverId: "driver-2" }),
  cashDriver: cashDriver({ id: "driver-2" }),
};

// The ID “constructor” is a name that plain JavaScript objects inherit, so a careless lookup would
// find something under it. It must count as an unknown claim.
test.each<[string, MoneyEvent, string]>([
  ["a driver", review({}, { actor: driver }), "Office review required"],
  ["no reason", review({ note: "" }), "Collection review reason is required (up to 240 characters)."],
  ["a second version", review({ expectedVersion: 2 }), "Invalid collection review"],
  ["no decision", review({ decision: "pending" as never }), "Invalid collection review"],
  ["unseen money", review({ verified: false }), "Verify actual receipt and custodian before approval"],
  ["an unknown claim", review({ collectionId: "constructor" }), "Original collection unavailable"],
  ["a trip given to another driver", review({}, otherDriver), "Collection review source mismatch"],
  ["an earlier time", review({}, {}, -1), "Review cannot precede collection submission"],
  [
    "a stale revision",
    review({ expectedRevision: 0 }),
    "Collection records changed. Read local records first",
  ],
])("refuses a review with %s", (_name, refused, message) => {
  expect(() => applyExpenseCommand(bookOf([claim()]), refused)).toThrow(message);
});

test("a claim is reviewed once", () => {
  // It expects revision 2, which is current, so the refusal comes from the claim no longer being
  // pending.
  const second = review({ requestId: "collection-review-2", expectedRevision: 2, decision: "rejected" });
  expect(() => applyExpenseCommand(bookOf([claim(), review()]), second)).toThrow(
    "Collection already reviewed or changed",
  );
  // Keeps the ID of the accepted review but changes its note, so it is neither a repeat nor a new
  // request.
  const reused = review({ note: "Other words" });
  expect(() => applyExpenseCommand(bookOf([claim(), review()]), reused)).toThrow(
    "Request ID reused with different expense details",
  );
});

test("drivers see their own claims, the office all of them", () => {
  const book = bookOf([claim()]);
  const other = actor("driver", { userId: "driver-2" });
  // In the order of the readers: the driver who sent the claim, another driver, and the office.
  expect([driver, other, office].map((reader) => collectionReports(book, reader).length)).toEqual([1, 0, 1]);
});

test("a book full of claims still takes their reviews", () => {
  // Every claim needs an ID and a reference of its own, or the duplicate rules would stop the book
  // from filling up to 100.
  const claims = Array.from({ length: 100 }, (_, index) =>
    claim({ requestId: `c-${index}`, reference: `CR ${index}` }),
  );
  // The expected revision is right, so only the limit stands in the way. Its default reference “CR
  // 7” is already taken by one of the hundred, which shows that room is checked before the
  // reference.
  const next = claim({ requestId: "one-more", expectedRevision: 100 });
  const full = bookOf(inOrder(claims));
  expect(() => applyExpenseCommand(full, next)).toThrow(
    "Local collection capacity reached. Existing claims can still be reviewed",
  );
  const reviewed = review({ collectionId: "c-0", expectedRevision: 100 });
  // The approval must go through completely, up to the receipt, and not merely avoid the refusal
  // for capacity.
  expect(applyExpenseCommand(full, reviewed).customerReceipts).toHaveLength(1);
});
