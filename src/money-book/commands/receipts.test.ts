/*
 * Runs customer receipts through the book and pins what is kept, what is refused and with which
 * message. `receiptOf` builds an acceptable receipt and takes changes to it, so a case shows just
 * what differs. The later tests start from a book that already holds `received`, to cover reused
 * references, repeated requests and totals that grow too large.
 */
import { expect, test } from "vitest";
import {
  at,
  bookOf,
  COMPANY,
  customer,
  driver,
  event,
  inOrder,
  recordReceipt,
} from "../../../test-support/records/money";
import { applyExpenseCommand, emptyExpenseBook, parseExpenseBook } from "../book/book";
import type { RecordCustomerReceipt } from "../model/commands";
import type { MoneyEvent } from "../model/events";

/**
 * The first argument changes the command, the second the facts around it. The facts are spread
 * last, so even an explicit `receiptCustomer: undefined` replaces the default customer.
 */
const receiptOf = (
  command: Partial<RecordCustomerReceipt> = {},
  facts: Partial<MoneyEvent<RecordCustomerReceipt>> = {},
) => event(recordReceipt(command), 60, { receiptCustomer: customer(), ...facts });
const received = receiptOf();

// The command is kept as it was typed, next to the amount worked out from it: ₱2,000 is 200,000
// centavos.
test("the book keeps a receipt with the customer as it stood", () => {
  const book = bookOf([received]);
  expect(book.customerReceipts).toEqual([
    {
      id: "receipt-1",
      companyId: COMPANY,
      customer: customer(),
      amountCentavos: 200_000,
      origin: "cash",
      command: recordReceipt(),
      by: "office-1",
      at: at(60),
    },
  ]);
  // A book must survive storage as JSON and read back equal.
  expect(parseExpenseBook(JSON.parse(JSON.stringify(book)), COMPANY)).toEqual(book);
  // Taking the event in must not freeze the customer object, which still belongs to the caller.
  expect(Object.isFrozen(received.receiptCustomer)).toBe(false);
});

// 16:30 UTC is half past midnight in Manila.
const midnight = "2027-03-01T16:30:00.000Z";

// Null in the last column means that the receipt is accepted. The row with 61 characters shows
// that a reference is measured as typed: without its last space it would fit into 60. The Manila
// rows share one moment, at which 2 March is already today and 3 March is still to come.
test.each<[string, MoneyEvent, string | null]>([
  ["no customer", receiptOf({}, { receiptCustomer: undefined as never }), "Customer unavailable"],
  [
    "a customer who left",
    receiptOf({}, { receiptCustomer: customer({ active: false }) }),
    "Active company customer required",
  ],
  ["another customer", receiptOf({ customerId: "customer-2" }), "Receipt customer mismatch"],
  ["a revision below zero", receiptOf({ expectedRevision: -1 }), "Invalid receipt revision"],
  ["no money", receiptOf({ amountPesos: "0.00" }), "Receipt amount must be greater than zero."],
  ["a leading zero", receiptOf({ amountPesos: "07" }), "Use plain nonnegative pesos"],
  ["another method", receiptOf({ method: "cheque" as never }), "Choose cash or bank transfer."],
  ["spaces around a reference", receiptOf({ reference: "  or 1001 " }), null],
  [
    "61 characters, the last a space",
    receiptOf({ reference: `${"A".repeat(60)} ` }),
    "Use a receipt reference of 1–60 letters, numbers, spaces, /, _ or -.",
  ],
  ["a day that is not", receiptOf({ receivedDate: "2027-02-29" }), "Enter a real incurred date."],
  ["the new day in Manila", receiptOf({ receivedDate: "2027-03-02" }, { at: midnight }), null],
  [
    "the day after",
    receiptOf({ receivedDate: "2027-03-03" }, { at: midnight }),
    "Received date cannot be in the future.",
  ],
  ["a blank note", receiptOf({ note: " " }), "Verification note is required (up to 240 characters)."],
  ["unverified money", receiptOf({ verified: false }), "Confirm the received amount and payment details."],
  ["a driver", receiptOf({}, { actor: driver }), "Office review required"],
  [
    "a stale revision",
    receiptOf({ expectedRevision: 1 }),
    "Local records changed. Read them before recording this receipt.",
  ],
])("judges a receipt with %s", (_name, asked, refusal) => {
  // Each row meets an empty book, so no refusal can come from an earlier receipt.
  const record = () => applyExpenseCommand(emptyExpenseBook(COMPANY), asked);
  if (refusal) expect(record).toThrow(refusal);
  else expect(record().customerReceipts).toHaveLength(1);
});

test("a reference serves one receipt, however it is typed", () => {
  const book = bookOf([received]);
  // Defaults to a new request id and revision 1, which is where one recorded receipt leaves the
  // book.
  const next = (
    command: Partial<RecordCustomerReceipt>,
    facts?: Partial<MoneyEvent<RecordCustomerReceipt>>,
  ) =>
    applyExpenseCommand(book, receiptOf({ requestId: "receipt-2", expectedRevision: 1, ...command }, facts));
  // Letter case and extra spaces don't make a new reference: this one equals "OR 1001".
  expect(() => next({ reference: " or   1001" })).toThrow(
    "Receipt reference already recorded. Read its saved history; do not create a duplicate.",
  );
  expect(() => next({ reference: "OR 1002" }, { at: at(59) })).toThrow(
    "Receipt cannot precede existing local evidence",
  );
  // The same time as the last event is allowed; the case above was refused for being earlier.
  expect(next({ reference: "OR 1002" }).customerReceipts).toHaveLength(2);
});

test("the same receipt twice changes nothing; its id serves nothing else", () => {
  const book = bookOf([received]);
  // The copy still expects the revision from before it was recorded, yet it is no error: a repeat
  // is recognised by its content, and the very same book comes back.
  expect(applyExpenseCommand(book, { ...received })).toBe(book);
  // A changed note or a changed time alone makes it a different request, since both are signed.
  for (const other of [receiptOf({ note: "Recounted" }), receiptOf({}, { at: at(61) })]) {
    expect(() => applyExpenseCommand(book, other)).toThrow(
      "Request ID reused with different expense details",
    );
  }
});

test("refuses a total that no longer counts to the centavo", () => {
  // The amount is 9,007,199,254,740,991 centavos, the largest whole number that JavaScript counts
  // exactly. Two of them go past it. The references differ so that the second is not refused as a
  // duplicate.
  const most = (requestId: string) =>
    receiptOf({ requestId, reference: requestId, amountPesos: "90071992547409.91" });
  expect(() => bookOf(inOrder([most("r-1"), most("r-2")]))).toThrow("Money range exceeded");
});
