import { expect, test } from "vitest";
import {
  at,
  bookOf,
  cashDriver,
  chargeSource,
  collectionFacts,
  COMPANY,
  customer,
  customerOpening,
  driver,
  driverOpening,
  event,
  inOrder,
  owner,
  recordCharges,
  recordReceipt,
  recordReimbursement,
  reviewCollection,
  reviewExpense,
  submitCollection,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import { applyExpenseCommand, parseExpenseBook } from "../book/book";
import { memoryOf } from "../book/memory-book";
import type { CustomerOpening, DriverOpening, MoneyCommand } from "../model/commands";
import type { MoneyEvent } from "../model/events";

type Facts = Partial<MoneyEvent>;
const ofCustomer = (command: Partial<CustomerOpening> = {}, facts: Facts = {}): MoneyEvent =>
  event<MoneyCommand>(customerOpening(command), 60, { actor: owner, receiptCustomer: customer(), ...facts });
const ofDriver = (command: Partial<DriverOpening> = {}, facts: Facts = {}): MoneyEvent =>
  event<MoneyCommand>(driverOpening(command), 60, { actor: owner, cashDriver: cashDriver(), ...facts });
const ofSecond = (command: Partial<CustomerOpening> = {}): MoneyEvent =>
  ofCustomer(
    { requestId: "opening-9", customerId: "customer-2", reference: "Ledger 13", ...command },
    { receiptCustomer: customer({ id: "customer-2" }) },
  );
const receipt = (customerId: string, receivedDate = "2027-03-01"): MoneyEvent =>
  event<MoneyCommand>(recordReceipt({ customerId, receivedDate }), 60, {
    receiptCustomer: customer({ id: customerId }),
  });
const claim = event<MoneyCommand>(submitCollection(), 0, { actor: driver, ...collectionFacts() });
const charge = event<MoneyCommand>(recordCharges(), 0, { chargeTrip: chargeSource() });
const expense = event<MoneyCommand>(submitExpense(), 0, { actor: driver, trip: trip() });

const HAS_ACTIVITY = "Opening must be approved before this customer or driver has financial activity";

test.each<[string, MoneyEvent[], string | null]>([
  ["an office user", [ofCustomer({}, { actor: { ...owner, role: "office" } })], "Only the owner can approve"],
  ["an id of 70 characters", [ofCustomer({ requestId: "O".repeat(70) })], null],
  ["an id of 71 characters", [ofCustomer({ requestId: "O".repeat(71) })], "identifier too long"],
  ["another target", [ofCustomer({ target: "truck" as never })], "Choose customer or driver opening"],
  ["a cutover to come", [ofCustomer({ cutoverDate: "2027-03-02" })], "Cutover cannot be in the future"],
  ["a reference of signs", [ofCustomer({ reference: "#12" })], "Use an opening reference of 1–60 letters"],
  ["a blank note", [ofCustomer({ note: " " })], "Opening evidence note is required"],
  ["unverified records", [ofCustomer({ verified: false })], "Verify the original opening records"],
  ["another customer", [ofCustomer({ customerId: "customer-2" })], "Opening customer mismatch"],
  ["another driver", [ofDriver({ driverId: "driver-2" })], "Opening driver mismatch"],
  [
    "more than can be counted",
    [ofCustomer({ debtPesos: "90071992547409.91", creditPesos: "0.01" })],
    "Money range exceeded",
  ],
  ["one date for the company", [ofCustomer(), ofDriver()], null],
  [
    "another date than the company's",
    [ofCustomer(), ofDriver({ cutoverDate: "2027-02-27" })],
    "Use the established company cutover date",
  ],
  [
    "a second balance",
    [ofCustomer(), ofCustomer({ requestId: "opening-3", reference: "Ledger 13" })],
    "Opening already approved for this customer or driver",
  ],
  [
    "a second balance from the same page",
    [ofCustomer(), ofCustomer({ requestId: "opening-3", reference: " ledger  12" })],
    "Opening reference already recorded",
  ],
  [
    "a page that served another",
    [ofCustomer(), ofSecond({ reference: "LEDGER 12" })],
    "Opening reference already recorded",
  ],
  ["a customer who paid", [receipt("customer-1"), ofCustomer()], HAS_ACTIVITY],
  ["a customer who was charged", [charge, ofCustomer()], HAS_ACTIVITY],
  ["a customer who paid a driver", [claim, ofCustomer()], HAS_ACTIVITY],
  ["a driver who collected", [claim, ofDriver()], HAS_ACTIVITY],
  ["a driver with expenses alone", [expense, ofDriver(), ofCustomer()], null],
  [
    "a time before the last event",
    [receipt("customer-2"), ofCustomer({}, { at: at(59) })],
    "Opening cannot precede existing evidence",
  ],
])("judges an opening with %s", (_name, events, refusal) => {
  const post = () => bookOf(inOrder(events));
  if (refusal) expect(post).toThrow(refusal);
  else expect(post().revision).toBe(events.length);
});

test("an opening holds for the revision that the owner read", () => {
  expect(() => bookOf([expense, ofCustomer()])).toThrow(
    "Opening records changed. Read original records first.",
  );
});

test("each part with money in it stands under an id of its own", () => {
  const sources = (opening: MoneyEvent) =>
    [
      ...memoryOf(bookOf([opening]))
        .all("opening-source")
        .values(),
    ].map(({ id, part, amount }) => [id, part, amount]);
  expect(sources(ofCustomer({ requestId: "OB-7", creditPesos: "0" }))).toEqual([
    ["opening-source-OB-7-debt", "debt", 50_000],
    ["opening-source-OB-7-deposit", "deposit", 10_000],
  ]);
  expect(sources(ofCustomer({ debtPesos: "0", depositPesos: "0", creditPesos: "0" }))).toEqual([]);
});

test("an accepted opening asked for again changes nothing, whatever came after it", () => {
  const opening = ofCustomer();
  const later = { ...receipt("customer-1"), at: at(500) };
  const book = bookOf(inOrder([opening, ofSecond(), later]));
  expect(applyExpenseCommand(book, opening)).toBe(book);
  expect(() => applyExpenseCommand(book, ofCustomer({ debtPesos: "501" }))).toThrow(
    "Request ID reused with different expense details",
  );
  // A stored book may come back with its members in another order.
  const { command, ...facts } = opening;
  const reordered = Object.fromEntries(Object.entries(command).toReversed()) as unknown as MoneyCommand;
  expect(applyExpenseCommand(book, { command: reordered, ...facts })).toBe(book);
  expect(parseExpenseBook(JSON.parse(JSON.stringify(book)), COMPANY)).toEqual(book);
});

test.each<[string, MoneyEvent, boolean]>([
  ["an opened customer's receipt from before", receipt("customer-1", "2027-02-27"), false],
  ["an opened customer's receipt of that day", receipt("customer-1", "2027-02-28"), true],
  ["another customer's receipt from before", receipt("customer-2", "2027-02-27"), true],
  [
    "a review of something that is no claim",
    event(reviewCollection({ collectionId: { toString: null } as never }), 60, collectionFacts()),
    false,
  ],
])("after the cutover, %s", (_name, next, taken) => {
  const post = () => bookOf(inOrder([ofCustomer(), next]));
  if (taken) expect(post().revision).toBe(2);
  else expect(post).toThrow("Transaction date precedes the approved cutover");
});

test("a driver's old collection can be taken in and rejected, and only its approval is refused", () => {
  const old = { ...claim, command: submitCollection({ receivedDate: "2027-02-27" }), at: at(60) };
  const taken = inOrder([ofCustomer(), old]);
  const decide = (decision: "approved" | "rejected") => () =>
    bookOf(inOrder([...taken, event(reviewCollection({ decision }), 61, collectionFacts())]));
  expect(decide("rejected")().collections).toMatchObject([{ status: "rejected" }]);
  expect(decide("approved")).toThrow(
    expect.objectContaining({
      message: "Transaction date precedes the approved cutover",
      sentence: expect.stringMatching(/before the opening balance of 2027-02-28.+ reject this report/),
    }),
  );
});

test("a driver's opening doesn't undo what was paid back before it", () => {
  const claimed = submitExpense({ paymentClaim: "personal_funds", incurredDate: "2027-02-25" });
  const paid = recordReimbursement({ paidDate: "2027-02-26" });
  const reimbursed = event<MoneyCommand>(paid, 60, { cashDriver: cashDriver() });
  const events = inOrder([
    { ...expense, command: claimed },
    event(reviewExpense(), 60),
    reimbursed,
    ofDriver(),
  ]);
  const book = bookOf(events);
  expect(applyExpenseCommand(book, events[2]!)).toBe(book);
});
