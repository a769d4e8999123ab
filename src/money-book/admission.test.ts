/*
 * Checks who may send a money command and what the event built from it holds. Role checks run on
 * bare kinds, with no book or lookup. The event builders get in-memory lookups and a book prepared
 * from earlier events, and the result is compared whole, so a missing or surplus subject fails.
 * Where the point is how the book takes an event, the event is passed on to `applyExpenseCommand`.
 * The prepared books and trips are shared between tests, so a changed fixture can affect several
 * of them.
 */
import { expect, test } from "vitest";
import {
  actor,
  allocateFuel,
  allocateReceipt,
  at,
  bookOf,
  cashDriver,
  chargeSource,
  collectionFacts,
  COMPANY,
  correctCharges,
  customer,
  customerOpening,
  driver,
  driverOpening,
  event,
  office,
  owner,
  recordCharges,
  recordDriverCash,
  recordReceipt,
  recordReimbursement,
  recordWriteOff,
  reverseFuel,
  reviewCollection,
  reviewExpense,
  setCoverage,
  submitCollection,
  submitExpense,
  trip,
} from "../../test-support/records/money";
import {
  authorizeFinancial,
  authorizeOperation,
  expenseActorFacts,
  financialEvent,
  operationEvent,
  type AdmissionSources,
  type EvidenceQuestion,
} from "./admission";
import { applyExpenseCommand, emptyExpenseBook } from "./book/book";
import type { MoneyBook } from "./book/money-book";
import type { ExpenseAttachment } from "./costs/photos";
import { financialKinds } from "./messages/financial-request";
import { operationKinds, type OperationCommand } from "./messages/operation-request";
import type { ActorFacts, ChargeSource, CollectionTripFacts, TripFacts } from "./model/snapshots";
import type { SubjectLookup } from "./subject-lookup";

const empty = emptyExpenseBook(COMPANY);
/**
 * Passes the second-factor check, unlike the plain `driver`, who is refused with "mfa_required"
 * below.
 */
const signedInDriver = actor("driver");

/** The customers, drivers and trips by id, as a server would have them. */
function subjects(overrides: Partial<SubjectLookup> = {}): SubjectLookup {
  // Each lookup knows one id and answers null for any other, so a command that names "driver-2"
  // finds nobody. An override replaces a whole lookup, and can thus also answer with a record that
  // doesn't fit the id.
  return {
    customer: async (id) => (id === "customer-1" ? customer() : null),
    driver: async (id) => (id === driver.userId ? cashDriver() : null),
    chargeTrip: async (id) => (id === "trip-1" ? chargeSource() : null),
    ...overrides,
  };
}

/**
 * By default both trips go on and every photo is proven, so a test passes in just the fact that it
 * wants to be wrong.
 */
function sources({
  trips = [trip(), trip({ id: "trip-2" })],
  collectionTrip = collectionFacts().collectionTrip,
  evidence = async () => true,
}: {
  trips?: TripFacts[];
  collectionTrip?: CollectionTripFacts;
  evidence?: (question: EvidenceQuestion) => Promise<unknown>;
} = {}): AdmissionSources {
  return {
    ...subjects(),
    operations: {
      expenseTrip: async (id) => trips.find((found) => found.id === id),
      // Ignores the id that is asked for: each test has a single collection trip, whatever the
      // claim names.
      collectionTrip: async () => collectionTrip,
      evidence,
    },
  };
}

/**
 * An error without a reason gives undefined, which equals neither "admitted" nor an expected
 * reason, so an unrelated failure can't pass for either outcome.
 */
const reasonOf = (act: () => void) => {
  try {
    act();
    return "admitted";
  } catch (error) {
    return (error as { reason: string }).reason;
  }
};

test("each role sends its own kinds", () => {
  // Runs through the full lists of kinds, operations first, and keeps their order, which the
  // expectations below must follow. A new operation kind is expected of office and owner unless it
  // is excluded there, and a new financial kind of the owner alone.
  const admitted = (member: ActorFacts) => [
    ...operationKinds.filter(
      (kind) => reasonOf(() => authorizeOperation(member, COMPANY, { kind })) === "admitted",
    ),
    ...financialKinds.filter(
      (kind) => reasonOf(() => authorizeFinancial(member, COMPANY, { kind })) === "admitted",
    ),
  ];
  expect(admitted(signedInDriver)).toEqual(["submit", "submit-collection"]);
  expect(admitted(office)).toEqual([
    ...operationKinds.filter((kind) => kind !== "submit-collection" && kind !== "reverse-fuel"),
    "record-charges",
    "record-customer-receipt",
    "allocate-receipt",
  ]);
  expect(admitted(owner)).toEqual([
    ...operationKinds.filter((kind) => kind !== "submit-collection"),
    ...financialKinds,
  ]);
});

test.each<[string, ActorFacts | null, string]>([
  ["nobody", null, "forbidden"],
  ["another company's member", actor("owner", { companyId: "south" }), "forbidden"],
  ["a removed member", actor("owner", { active: false }), "forbidden"],
  ["a member without an id", actor("owner", { userId: "" }), "forbidden"],
  // The level comes before the role, so that a driver learns what is missing.
  ["a driver without their authenticator", driver, "mfa_required"],
])("refuses %s", (_name, member, reason) => {
  expect(reasonOf(() => authorizeOperation(member, COMPANY, { kind: "submit" }))).toBe(reason);
  // This line proves the order of the checks for the driver: "record-charges" is not a driver's
  // kind, so checking the kind before the level would give "forbidden" here instead of
  // "mfa_required".
  expect(reasonOf(() => authorizeFinancial(member, COMPANY, { kind: "record-charges" }))).toBe(reason);
});

test("an event keeps of a lease what the book needs, and no token", () => {
  const lease = { ...office, token: "secret", leaseId: "lease-1", online: true };
  // An extra property fails this comparison, so the facts must be copied by name; spreading the
  // lease would carry its token into the event.
  expect(expenseActorFacts(lease)).toEqual(office);
});

/**
 * The charge that corrections, allocations and write-offs below refer to. Without it in the book,
 * a command that gives just a charge id would lead to no trip.
 */
const charged = bookOf([event(recordCharges(), 0, { actor: owner, chargeTrip: chargeSource() })]);

test.each([
  [recordCharges(), { chargeTrip: chargeSource() }],
  [correctCharges(), { chargeTrip: chargeSource() }],
  [recordReceipt(), { receiptCustomer: customer() }],
  [allocateReceipt(), { chargeTrip: chargeSource(), receiptCustomer: customer() }],
  [allocateReceipt({ chargeId: "opening-source-1" }), { receiptCustomer: customer() }],
  [recordWriteOff(), { chargeTrip: chargeSource(), receiptCustomer: customer() }],
  [customerOpening(), { receiptCustomer: customer() }],
  [driverOpening(), { cashDriver: cashDriver() }],
])("a financial event holds the subjects of its command: $kind", async (command, facts) => {
  // "opening-source-1" is no charge in this book, so that allocation gets a customer and no trip.
  // The two charge commands look their customer up as well, but leave it out of the event.
  const built = await financialEvent(subjects(), charged, owner, command, at(9));
  expect(built).toEqual({ actor: owner, command, at: at(9), ...facts });
});

test("a charge is still paid and corrected once its trip has moved on, but only as it was delivered", async () => {
  const later = (source: ChargeSource) => subjects({ chargeTrip: async () => source });
  const build = (source: ChargeSource, command: Parameters<typeof financialEvent>[3] = correctCharges()) =>
    financialEvent(later(source), charged, owner, command, at(9));

  // The delivery differs from the charged one in its version alone, so the event gets the charged
  // source and the book finds the two equal.
  const corrected = applyExpenseCommand(charged, await build(chargeSource({ version: 4 })));
  expect(corrected.chargeCorrections).toHaveLength(1);

  const relabelled = chargeSource({ version: 4, site: { ...chargeSource().site, label: "Pasig tower" } });
  const changed = await build(relabelled);
  // A changed label is more than a version, so the delivery goes into the event as it was found.
  // Building the event succeeds; it is the book that refuses it.
  expect(changed.chargeTrip).toBe(relabelled);
  expect(() => applyExpenseCommand(charged, changed)).toThrow("Original charge source changed");
  // A charge that was sent again is still the same request. A new charge is made from the trip as it is now.
  expect(applyExpenseCommand(charged, await build(chargeSource({ version: 4 }), recordCharges()))).toBe(
    charged,
  );
  // No charge in the book has this id, so there is no earlier source to use and version 4 stays.
  const another = recordCharges({ requestId: "charge-2" });
  expect((await build(chargeSource({ version: 4 }), another)).chargeTrip?.version).toBe(4);
});

test.each<[string, Partial<SubjectLookup>, Parameters<typeof financialEvent>[3]]>([
  ["a trip that is not there", { chargeTrip: async () => null }, recordCharges()],
  ["a foreign trip", { chargeTrip: async () => chargeSource({ companyId: "south" }) }, recordCharges()],
  [
    "a charge for an archived customer",
    { customer: async () => customer({ active: false }) },
    recordCharges(),
  ],
  ["a foreign customer", { customer: async () => customer({ companyId: "south" }) }, recordReceipt()],
  ["another customer", { customer: async () => customer({ id: "customer-2" }) }, recordReceipt()],
  ["a removed driver", { driver: async () => cashDriver({ active: false }) }, driverOpening()],
  [
    "an office member as driver",
    { driver: async () => cashDriver({ role: "office" as "driver" }) },
    driverOpening(),
  ],
])("forbids %s", async (_name, overrides, command) => {
  // The archived customer is refused although a charge's event wouldn't hold them: the lookup runs
  // for its check alone.
  await expect(financialEvent(subjects(overrides), empty, owner, command, at(9))).rejects.toThrow(
    "forbidden",
  );
});

/**
 * The report as a driver sends it, without a revision: `operationEvent` adds that.
 */
const { expectedRevision: _added, ...report } = submitCollection();
const photos = ["a", "b"].map<ExpenseAttachment>((digit) => ({
  id: `${digit.repeat(8)}-0000-4000-8000-000000000000`,
  sha256: digit.repeat(64),
  bytes: 1200,
  mime: "image/jpeg",
}));
const submitted = bookOf([event(submitExpense({ attachments: photos }), 0, { actor: driver, trip: trip() })]);
const collected = bookOf([event(submitCollection(), 0, { actor: driver, ...collectionFacts() })]);
const secondTrip = trip({ id: "trip-2" });

test.each<[OperationCommand, MoneyBook, object]>([
  [submitExpense(), empty, { trip: trip() }],
  [reviewExpense(), submitted, { trip: trip() }],
  [allocateFuel(), submitted, { trip: trip(), allocationTrips: [secondTrip] }],
  [reverseFuel(), submitted, { trip: secondTrip }],
  [setCoverage(), empty, { trip: trip() }],
  [report, empty, { command: submitCollection({ expectedRevision: 12 }), ...collectionFacts() }],
  [reviewCollection(), collected, collectionFacts()],
  [recordDriverCash(), empty, { cashDriver: cashDriver() }],
  [
    recordDriverCash({ action: "expense", expenseId: "expense-1", expectedExpenseVersion: 2 }),
    submitted,
    { trip: trip(), cashDriver: cashDriver() },
  ],
  [recordReimbursement(), submitted, { trip: trip(), cashDriver: cashDriver() }],
])("an operation event holds the subjects of its command: $kind", async (command, book, facts) => {
  // The driver stands in for every sender here, since roles are judged by `authorizeOperation` and
  // not while the event is built. The 12 reaches only the collection report, whose expected
  // `command` replaces the plain one. For `reverseFuel` the claim's trip is looked up first, then
  // replaced by the trip that the command names.
  const built = await operationEvent(sources(), book, signedInDriver, command, at(9), 12);
  expect(built).toEqual({ actor: signedInDriver, command, at: at(9), ...facts });
});

test("a collection that is admitted again is the same request", async () => {
  const admit = (book: MoneyBook, time: string) =>
    operationEvent(sources(), book, signedInDriver, report, time, book.revision);
  const first = applyExpenseCommand(empty, await admit(empty, at(0)));
  // The time is that of the first event and the revision is that of the newer book. The event must
  // take over the revision of the first claim, or the book would see a different request.
  const repeat = await admit(first, first.events[0]!.at);
  expect(applyExpenseCommand(first, repeat)).toBe(first);
});

test("a photo is proven for its claim, and names its viewer only when they looked", async () => {
  const viewers = async (command: OperationCommand, book = submitted, member = office) => {
    const questions: EvidenceQuestion[] = [];
    // `push` returns the new length, so this is exactly true, which is the one answer that counts
    // as proof.
    const evidence = async (question: EvidenceQuestion) => questions.push(question) > 0;
    await operationEvent(sources({ evidence }), book, member, command, at(9), 0);
    // The author is the driver who made the claim, even when the office sends the command. The
    // viewer is left out here and returned for the caller to compare.
    expect(questions).toMatchObject(
      photos.map((attachment) => ({
        attachment,
        requestId: "expense-1",
        tripId: "trip-1",
        authorId: "driver-1",
      })),
    );
    return questions.map((question) => question.viewerId);
  };
  expect(await viewers(reviewExpense())).toEqual(["office-1", "office-1"]);
  // A rejection counts as viewed only the photos that it lists: the second is named, so the first
  // gets null. An approval counts them all.
  const looked = reviewExpense({ decision: "rejected", viewedAttachmentIds: [photos[1]!.id] });
  expect(await viewers(looked)).toEqual([null, "office-1"]);
  expect(await viewers(recordReimbursement())).toEqual([null, null]);
  expect(await viewers(submitExpense({ attachments: photos }), empty, signedInDriver)).toEqual([null, null]);

  // A truthy answer is not enough: "yes" is refused like false.
  const unproven = sources({ evidence: async () => "yes" });
  await expect(operationEvent(unproven, submitted, office, reviewExpense(), at(9), 0)).rejects.toThrow(
    "forbidden",
  );
});

const over = { active: false };
const cancelled = [trip(over), secondTrip];

test("fuel is split after its trip is over, but only to trips that go on", async () => {
  const split = operationEvent(sources({ trips: cancelled }), submitted, office, allocateFuel(), at(9), 0);
  expect((await split).trip?.active).toBe(false);
  const gone = sources({ trips: [trip(over), trip({ id: "trip-2", ...over })] });
  await expect(operationEvent(gone, submitted, owner, reverseFuel(), at(9), 0)).resolves.toBeDefined();
  // The trip that receives fuel is found even when it is over and then refused as "conflict",
  // which tells a change since the choice from a trip that was never allowed.
  await expect(operationEvent(gone, submitted, office, allocateFuel(), at(9), 0)).rejects.toThrow("conflict");
});

test.each<[string, OperationCommand, AdmissionSources]>([
  ["a claim on another driver's trip", submitExpense(), sources({ trips: [trip({ driverId: "driver-2" })] })],
  ["a claim on a trip that is over", submitExpense(), sources({ trips: cancelled })],
  ["a claim on a foreign trip", submitExpense(), sources({ trips: [trip({ companyId: "south" })] })],
  ["a review of a claim that is not in the book", reviewExpense(), sources()],
  ["a review of a collection that is not in the book", reviewCollection(), sources()],
  [
    "a collection from another customer",
    report,
    sources({ collectionTrip: collectionFacts({ customerId: "customer-2" }).collectionTrip }),
  ],
  [
    "a collection on a trip that is over",
    report,
    sources({ collectionTrip: collectionFacts(over).collectionTrip }),
  ],
  ["cash for a driver that is not there", recordDriverCash({ driverId: "driver-2" }), sources()],
])("forbids %s", async (_name, command, given) => {
  // The book is empty, so both reviews fail for want of a claim. The sender matters only in the
  // first row, where the trip belongs to "driver-2".
  await expect(operationEvent(given, empty, signedInDriver, command, at(9), 0)).rejects.toThrow("forbidden");
});

test("without its lookups no operation is admitted", async () => {
  // The driver lookup that this command needs is there, yet it is refused: the missing
  // `operations` is noticed before anything is looked up.
  await expect(operationEvent(subjects(), empty, office, recordDriverCash(), at(9), 0)).rejects.toThrow(
    "unavailable",
  );
});
