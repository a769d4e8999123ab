/*
 * Tests which operation requests and receipts are accepted. Builders from the test support make
 * valid commands, the helpers below wrap or vary them, and two tables hold the cases on either
 * side of each limit: what is just allowed and what is just refused. A refused request must fail
 * with the same reason whichever rule it broke. The last test changes a good receipt in one place
 * at a time.
 */
import { expect, test } from "vitest";
import {
  allocateFuel,
  at,
  COMPANY,
  recordDriverCash,
  recordReimbursement,
  reverseFuel,
  reviewCollection,
  reviewExpense,
  setCoverage,
  submitCollection,
  submitExpense,
} from "../../../test-support/records/money";
import { operationKinds, parseOperationReceipt, parseOperationRequest } from "./operation-request";

const request = (command: object) => ({ protocol: 1, companyId: COMPANY, command });
/**
 * The builder makes the command as the book takes it, with a revision. A driver's report must not
 * have one, so it is removed here, and the unchanged command serves below as a refused case.
 */
const { expectedRevision: _added, ...collectionReport } = submitCollection();
/**
 * The digit fills the first eight places of the id, so photo("a") and photo("b") differ in their
 * ids but share one hash. The size is 8 × 1024 × 1024 bytes, the largest accepted; the table of
 * refusals adds one byte.
 */
const photo = (digit: string, overrides: object = {}) => ({
  id: `${digit.repeat(8)}-0000-4000-8000-000000000000`,
  sha256: "a".repeat(64),
  bytes: 8_388_608,
  mime: "image/png",
  ...overrides,
});
/**
 * One centavo is the smallest amount that a fuel line may have.
 */
const line = { tripId: "trip-2", amountPesos: "0.01" };
/**
 * The action "expense" makes both expense members compulsory. Changing only the action, as a case
 * below does, turns them into members too many.
 */
const paidExpense = recordDriverCash({
  action: "expense",
  expenseId: "expense-1",
  expectedExpenseVersion: 2,
});

test("takes every kind", () => {
  const commands = [
    submitExpense(),
    reviewExpense(),
    collectionReport,
    reviewCollection(),
    recordDriverCash(),
    recordReimbursement(),
    allocateFuel(),
    reverseFuel(),
    setCoverage(),
  ];
  // The order counts as well: the list above must follow the order of the table of kinds. A new
  // kind fails here until it is added to the list.
  expect(commands.map((command) => command.kind)).toEqual(operationKinds);
  for (const command of commands) {
    expect(parseOperationRequest(request(command))).toEqual(request(command));
  }
});

// Zero pesos pass for a collection, while the table below refuses them for an expense, which has
// stricter rules of its own.
test.each<[string, object]>([
  ["an empty list of photos", submitExpense({ attachments: [] })],
  ["three photos", { ...submitExpense(), attachments: ["a", "b", "c"].map((digit) => photo(digit)) }],
  ["viewed photos", reviewExpense({ viewedAttachmentIds: ["a", "b", "c"] })],
  ["an expense paid from driver cash", paidExpense],
  ["an amount of zero, which the book judges", { ...collectionReport, amountPesos: "0" }],
  ["a leap day", submitExpense({ incurredDate: "2024-02-29" })],
  ["an id that begins almost like a reserved one", submitExpense({ requestId: "opening-1" })],
])("takes %s", (_name, command) => {
  expect(parseOperationRequest(request(command)).command).toEqual(command);
});

// "toString" is a name that every plain object inherits, so it would get through a lookup that did
// not ask for own keys. The photos set to undefined still count as given, because the key is
// there, and are refused as a list.
test.each<[string, object]>([
  ["a financial kind", { ...submitExpense(), kind: "record-refund" }],
  ["a kind that is none", { ...submitExpense(), kind: "toString" }],
  ["a collection with a revision of its own", submitCollection()],
  ["an absent list of photos", { ...submitExpense(), attachments: undefined }],
  ["four photos", { ...submitExpense(), attachments: ["a", "b", "c", "d"].map((digit) => photo(digit)) }],
  ["a photo twice", { ...submitExpense(), attachments: [photo("a"), photo("a")] }],
  ["a photo one byte too large", { ...submitExpense(), attachments: [photo("a", { bytes: 8_388_609 })] }],
  ["a photo viewed twice", reviewExpense({ viewedAttachmentIds: ["a", "a"] })],
  ["four viewed photos", reviewExpense({ viewedAttachmentIds: ["a", "b", "c", "d"] })],
  ["photos on another kind", { ...setCoverage(), attachments: [] }],
  ["a count with an expense", { ...paidExpense, action: "count" }],
  ["a cash expense without its version", recordDriverCash({ action: "expense", expenseId: "expense-1" })],
  ["a cash action of the book's own", { ...recordDriverCash(), action: "collection" }],
  ["a free expense", submitExpense({ amountPesos: "0" })],
  ["pesos with a leading zero", { ...collectionReport, amountPesos: "007.50" }],
  ["a blank note", recordDriverCash({ note: "   " })],
  ["30 February", submitExpense({ incurredDate: "2024-02-30" })],
  ["a funding that is none", { ...submitExpense(), paymentClaim: "gift" }],
  ["a method that is none", { ...recordReimbursement(), method: "cheque" }],
  ["a decision that is none", { ...reviewExpense(), decision: "pending" }],
  ["a category that is none", { ...setCoverage(), category: "Fuel" }],
  ["a state that is none", { ...setCoverage(), state: "partial" }],
  ["expense version 0", reviewExpense({ expectedVersion: 0 })],
  ["no fuel lines", allocateFuel({ lines: [] })],
  [
    "21 fuel lines",
    allocateFuel({ lines: Array.from({ length: 21 }, (_, index) => ({ ...line, tripId: `trip-${index}` })) }),
  ],
  ["two fuel lines for one trip", allocateFuel({ lines: [line, line] })],
  ["a fuel line of nothing", allocateFuel({ lines: [{ ...line, amountPesos: "0.00" }] })],
  ["a reserved request id", submitExpense({ requestId: "opening-source-1" })],
])("refuses %s", (_name, command) => {
  // Several of these cases break rules that throw sentences for users; the parser must turn those
  // into this reason.
  expect(() => parseOperationRequest(request(command))).toThrow("invalid_request");
});

test("a receipt answers one request of one member", () => {
  const sent = parseOperationRequest(request(submitExpense()));
  const receipt = {
    protocol: 1,
    companyId: COMPANY,
    requestId: "expense-1",
    kind: "submit",
    userId: "driver-1",
    postedAt: at(0),
  };
  expect(parseOperationReceipt(receipt, sent, "driver-1")).toEqual(receipt);
  // The time in the last case is refused for its form, since it is not compared with any other. A
  // revision is one key too many here, although financial receipts require it.
  for (const wrong of [
    null,
    { ...receipt, revision: 1 },
    { ...receipt, kind: "review" },
    { ...receipt, userId: "driver-2" },
    { ...receipt, postedAt: "2027-03-01T01:00:00Z" },
  ]) {
    expect(() => parseOperationReceipt(wrong, sent, "driver-1")).toThrow("unavailable");
  }
});
