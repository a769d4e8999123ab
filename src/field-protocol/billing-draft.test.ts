/*
 * Exercises billing from the intent, through the edits of a draft, to a request that the money
 * book applies. One small book of three events supplies the settlement, and contextOf builds each
 * context around it. The table `entered` holds valid entries for the billing kinds and is used
 * three times: as it is, to show that requests are taken; with records or forms swapped, to show
 * that they are refused; and for the context of single faulty entries.
 */
import { expect, test } from "vitest";
import {
  at,
  bookOf,
  cashDriver,
  chargeSource,
  COMPANY,
  customer,
  event,
  owner,
  recordCharges,
  recordReceipt,
  recordWriteOff,
} from "../../test-support/records/money";
import { financialEvent } from "../money-book/admission";
import { applyExpenseCommand } from "../money-book/book/book";
import { financialKinds, type FinancialKind } from "../money-book/messages/financial-request";
import { customerSettlement } from "../money-book/views/customer-settlement";
import { parseBillingIntent, type BillingContext, type BillingIntent } from "./billing-context";
import {
  buildBillingRequest,
  changeBillingDraft,
  emptyBillingDraft,
  type BillingDraft,
  type BillingPatch,
} from "./billing-draft";

// The refused rows break one rule each: an opening without a target or with an unknown one, a
// target on another kind, a space in the id, a kind outside billing, an array, and null.
test.each<[object | null, boolean]>([
  [{ kind: "record-charges", sourceId: "trip-1" }, true],
  [{ kind: "record-opening", sourceId: "driver-1", target: "driver" }, true],
  [{ kind: "record-opening", sourceId: "driver-1" }, false],
  [{ kind: "record-opening", sourceId: "driver-1", target: "owner" }, false],
  [{ kind: "record-refund", sourceId: "receipt-1", target: "customer" }, false],
  [{ kind: "record-refund", sourceId: "receipt 1" }, false],
  [{ kind: "record-driver-cash", sourceId: "driver-1" }, false],
  [["record-refund", "receipt-1"], false],
  [null, false],
])("the intent %j is billing: %s", (intent, isValid) => {
  if (isValid) expect(parseBillingIntent(intent)).toEqual(intent);
  else expect(() => parseBillingIntent(intent)).toThrow("invalid_request");
});

// Follows one draft through several edits, so the order of the steps matters.
test("a mark holds until the next edit, and is set by itself alone", () => {
  const empty = emptyBillingDraft("record-refund");
  expect(emptyBillingDraft("record-refund")).not.toBe(empty);
  // The mark arrives together with an entry and is dropped, as it can't vouch for a value that was
  // not there before.
  const hasty = changeBillingDraft(empty, { total: "100", verified: true });
  expect(hasty).toMatchObject({ total: "100", verified: false });
  const checked = changeBillingDraft(hasty, { verified: true });
  expect(checked).toMatchObject({ total: "100", verified: true });
  // Entering the same value again still counts as an edit and clears the mark.
  expect(changeBillingDraft(checked, { total: "100" }).verified).toBe(false);
  // The earlier draft keeps its mark, since an edit returns a new draft.
  expect(checked.verified).toBe(true);

  // Charge forms call their mark `reviewed`, and it follows the same rule.
  const charges = changeBillingDraft(emptyBillingDraft("record-charges"), { reviewed: true });
  expect(changeBillingDraft(charges, { rates: { "line-1": "1" } }).reviewed).toBe(false);
  // Plain objects inherit `constructor`, so a bare lookup by kind would find something. Only a
  // test for own keys gives undefined.
  expect(emptyBillingDraft("constructor")).toBeUndefined();
});

/**
 * Counting starts at line-0, so a count of 51 ends at line-50.
 */
const rates = (count: number, rate = "1") =>
  Object.fromEntries(Array.from({ length: count }, (_, n) => [`line-${n}`, rate]));

// Several rows stand on both sides of a limit: 50 and 51 rates, 18 and 19 characters in a rate, 40
// and 41 in a mode, 240 and 241 in a note. A meaningless mode of 40 characters is taken, because a
// draft limits the text and leaves its meaning to the request. Null is taken for the method, which
// starts as null, but not for the note, which starts as text.
test.each<[FinancialKind, object, boolean]>([
  ["record-charges", { rates: rates(50, "9".repeat(18)), mode: "x".repeat(40) }, true],
  ["record-charges", { rates: rates(51) }, false],
  ["record-charges", { rates: rates(1, "9".repeat(19)) }, false],
  ["record-charges", { rates: { "line 1": "1" } }, false],
  ["record-charges", { rates: [] }, false],
  ["record-charges", { mode: "x".repeat(41) }, false],
  ["record-refund", { method: null, note: "x".repeat(240) }, true],
  ["record-refund", { note: "x".repeat(241) }, false],
  ["record-refund", { note: true }, false],
  ["record-refund", { note: null }, false],
  ["record-refund", { verified: "true" }, false],
  ["record-refund", { amount: "1" }, false],
  ["record-refund", { kind: "record-refund" }, false],
  ["record-refund", [], false],
])("an edit of %s to %j is taken: %s", (kind, patch, isTaken) => {
  // The cast lets through patches that the type forbids, which the refused rows need.
  const change = () => changeBillingDraft(emptyBillingDraft(kind), patch as BillingPatch);
  if (isTaken) expect(change()).toMatchObject(patch);
  else expect(change).toThrow("invalid_request");
});

/** A customer with one charge, one receipt and one write-off, as the server shows them. */
const book = bookOf([
  event(recordCharges(), 0, { chargeTrip: chargeSource() }),
  event(recordReceipt({ expectedRevision: 1 }), 1, { receiptCustomer: customer() }),
  event(recordWriteOff(), 2, { actor: owner, receiptCustomer: customer(), chargeTrip: chargeSource() }),
]);
/**
 * Derived through the book's own view, so its amounts agree with the three events.
 */
const settlement = customerSettlement(book, owner, customer());

/**
 * Fills in more records than any one kind needs, so a row names only what differs. The assertions
 * on the first receipt and write-off rely on the book above having one of each.
 */
function contextOf(intent: BillingIntent, overrides: Partial<BillingContext> = {}): BillingContext {
  return {
    intent,
    revision: book.revision,
    role: "owner",
    source: chargeSource(),
    customer: customer(),
    driver: cashDriver(),
    settlement,
    charge: { id: "charge-1", tripId: "trip-1", version: 1, current: null },
    receipt: settlement.receipts[0]!,
    reversal: settlement.writeOffs[0]!,
    cutoverDate: null,
    references: {},
    ...overrides,
  };
}

/**
 * Has no amount, because a receipt calls it `amount` and a refund `total`.
 */
const payment = { date: "2027-03-01", method: "cash", reference: "N 1", note: "Agreed" };
/**
 * line-2 stands ahead of line-1, so the order expected in the first row shows that the command
 * follows the delivery and not the entries. Hauling of 75 with the mode "included" must come out
 * as "0", which the row for corrections checks.
 */
const sheet = {
  rates: { "line-2": "150", "line-1": "100" },
  mode: "included",
  hauling: "75",
  note: "Agreed",
};
const writeOff = { total: "300", reference: "N 1", reason: "Agreed" };
/**
 * Carries the fields of both targets. The customer's row uses the debt and the driver's row the
 * custody.
 */
const opening = {
  date: "2027-02-28",
  debt: "5",
  deposit: "0",
  credit: "0",
  custody: "10",
  reference: "N 1",
  note: "Agreed",
};

/** By kind: what is entered, the context where it differs, and what the command must say of it. */
const entered: [BillingIntent, BillingPatch, Partial<BillingContext>, object][] = [
  [
    { kind: "record-charges", sourceId: "trip-2" },
    { ...sheet, mode: "separate" },
    { source: chargeSource({ id: "trip-2" }) },
    {
      tripId: "trip-2",
      expectedTripVersion: 3,
      haulingPesos: "75",
      rates: [
        { sourceLineId: "line-1", ratePesos: "100" },
        { sourceLineId: "line-2", ratePesos: "150" },
      ],
    },
  ],
  [
    { kind: "correct-charges", sourceId: "charge-1" },
    sheet,
    {},
    { chargeId: "charge-1", expectedVersion: 1, haulingPesos: "0", reason: "Agreed" },
  ],
  [
    { kind: "record-customer-receipt", sourceId: "customer-1" },
    { ...payment, amount: "80" },
    {},
    { customerId: "customer-1", amountPesos: "80", receivedDate: "2027-03-01" },
  ],
  [
    { kind: "allocate-receipt", sourceId: "customer-1" },
    { receiptId: "receipt-1", chargeId: "charge-1", total: "400", note: "Agreed" },
    {},
    { customerId: "customer-1", expectedChargeVersion: 1, totalAppliedPesos: "400" },
  ],
  [
    { kind: "record-refund", sourceId: "receipt-1" },
    { ...payment, total: "300" },
    {},
    { receiptId: "receipt-1", totalRefundedPesos: "300", paidDate: "2027-03-01", reason: "Agreed" },
  ],
  [
    { kind: "record-opening", sourceId: "customer-2", target: "customer" },
    opening,
    { customer: customer({ id: "customer-2" }) },
    { target: "customer", customerId: "customer-2", debtPesos: "5" },
  ],
  [
    { kind: "record-opening", sourceId: "driver-1", target: "driver" },
    opening,
    {},
    { target: "driver", driverId: "driver-1", custodyPesos: "10" },
  ],
  [
    { kind: "record-writeoff", sourceId: "charge-1" },
    writeOff,
    {},
    { chargeId: "charge-1", expectedChargeVersion: 1, totalWrittenOffPesos: "300" },
  ],
  [
    { kind: "reverse-writeoff", sourceId: "writeoff-1" },
    { ...writeOff, total: "" },
    {},
    { chargeId: "charge-1", writeOffId: "writeoff-1" },
  ],
];

/**
 * Takes two edits, since a mark set along with the entries would be dropped. The draft itself
 * tells which of the two marks its form has.
 */
function filled(kind: FinancialKind, patch: BillingPatch): BillingDraft {
  const draft = changeBillingDraft(emptyBillingDraft(kind), patch);
  return changeBillingDraft(draft, "reviewed" in draft ? { reviewed: true } : { verified: true });
}

test.each(entered)("%j becomes a request that the book takes", async (intent, patch, overrides, members) => {
  const context = contextOf(intent, overrides);
  const { command } = buildBillingRequest(COMPANY, context, filled(intent.kind, patch), "new-1");
  // Three events bring the book to revision 3, which the command must name; applying it then gives
  // 4.
  expect(command).toMatchObject({ kind: intent.kind, requestId: "new-1", expectedRevision: 3, ...members });

  // Answers with the records of the context, so the event is made from the same facts as the
  // command.
  const sources = {
    customer: async () => context.customer,
    driver: async () => context.driver,
    chargeTrip: async () => context.source,
  };
  const posted = await financialEvent(sources, book, owner, command, at(10));
  expect(applyExpenseCommand(book, posted).revision).toBe(4);
});

test("no request is made of what is missing, or of another kind's form", () => {
  // Guards the table: a kind without a row would otherwise be passed over by the loop without
  // notice.
  expect(new Set(entered.map(([{ kind }]) => kind))).toEqual(new Set(financialKinds));
  const nothing = { source: null, customer: null, driver: null, settlement: null, charge: null };
  for (const [intent, patch, overrides] of entered) {
    // `changes` is spread last, so that it also removes the records that a row brings itself.
    const build = (changes: Partial<BillingContext>, draft = filled(intent.kind, patch)) =>
      buildBillingRequest(COMPANY, contextOf(intent, { ...overrides, ...changes }), draft, "new-1");
    expect(() => build({ ...nothing, receipt: null, reversal: null })).toThrow("invalid_request");
    expect(() => build({}, emptyBillingDraft(intent.kind))).toThrow("invalid_request");
    // The two write-off forms have the same fields, so between them only the kind gives the wrong
    // form away.
    const other = intent.kind === "record-writeoff" ? "reverse-writeoff" : "record-writeoff";
    expect(() => build({}, filled(other, writeOff))).toThrow("invalid_request");
  }
});

// Each row spoils one thing in entries that are otherwise complete. In the second, line-3 replaces
// line-2, so the number of rates is still right and only a comparison of ids can find the fault.
test.each<[string, FinancialKind, BillingPatch]>([
  ["a line without a rate", "record-charges", { ...sheet, rates: { "line-1": "100" } }],
  ["a rate of another delivery", "record-charges", { ...sheet, rates: { "line-1": "100", "line-3": "150" } }],
  ["a rate too many", "record-charges", { ...sheet, rates: { ...sheet.rates, "line-3": "1" } }],
  ["no word on hauling", "record-charges", { ...sheet, mode: null }],
  ["no reason", "correct-charges", { ...sheet, note: "" }],
  [
    "another customer's receipt",
    "allocate-receipt",
    { receiptId: "receipt-2", chargeId: "charge-1", total: "1", note: "x" },
  ],
  [
    "another customer's charge",
    "allocate-receipt",
    { receiptId: "receipt-1", chargeId: "charge-2", total: "1", note: "x" },
  ],
])("no request is made with %s", (_name, kind, patch) => {
  // Takes the intent and context of the first row of this kind, and skips its valid entries in
  // favour of the patch.
  const [intent, , overrides] = entered.find(([other]) => other.kind === kind)!;
  const draft = filled(kind, patch);
  expect(() => buildBillingRequest(COMPANY, contextOf(intent, overrides), draft, "new-1")).toThrow(
    "invalid_request",
  );
});
