/*
 * Posts write-offs and reversals to a small book and checks either the balances that result or the
 * sentence of the refusal. Each case of the table starts from the same earlier events and adds its
 * own. The helpers fill in a valid command with its facts, so that a case states only what it
 * changes. The remaining tests cover stale revisions, repeated commands and the order of the
 * history.
 */
import { expect, test } from "vitest";
import {
  allocateReceipt,
  at,
  bookOf,
  chargeSource,
  correctCharges,
  customer,
  customerOpening,
  event,
  inOrder,
  office,
  owner,
  recordCharges,
  recordReceipt,
  recordWriteOff,
  reverseWriteOff,
} from "../../../test-support/records/money";
import { applyExpenseCommand } from "../book/book";
import type { MoneyCommand, RecordWriteOff, ReverseWriteOff } from "../model/commands";
import type { MoneyEvent } from "../model/events";
import { customerWriteOffs } from "../views/write-offs";

type Facts = Partial<MoneyEvent>;
const adjustment = (command: MoneyCommand, facts: Facts): MoneyEvent => {
  const known = { actor: owner, receiptCustomer: customer() };
  // The case's facts are spread last, so they replace the owner, the customer or the delivery set
  // here.
  return event(command, 60, { ...known, chargeTrip: chargeSource(), ...facts });
};
/**
 * Unchanged, this writes off ₱200 of the delivery's charge, the 20,000 centavos seen in the
 * history test.
 */
const writeOff = (command: Partial<RecordWriteOff> = {}, facts: Facts = {}) =>
  adjustment(recordWriteOff(command), facts);
const reverse = (command: Partial<ReverseWriteOff> = {}, facts: Facts = {}) =>
  adjustment(reverseWriteOff(command), facts);
/**
 * An opening debt has no delivery behind it. The delivery that `adjustment` adds must go, or the
 * command is refused, as the case "a delivery for an opening debt" shows.
 */
const ofDebt = ({ chargeTrip: _none, ...adjusted }: MoneyEvent): MoneyEvent => adjusted;
const debt = { chargeId: "opening-source-opening-1-debt" };

/**
 * There are four events here, which is why the test of stale balances below succeeds with an
 * expected revision of 4. Adding one means changing that number too.
 */
const before: MoneyEvent[] = [
  event(customerOpening(), 0, { actor: owner, receiptCustomer: customer() }),
  event(recordReceipt(), 0, { receiptCustomer: customer() }),
  event(recordCharges(), 0, { chargeTrip: chargeSource() }),
  event(allocateReceipt(), 0, { receiptCustomer: customer(), chargeTrip: chargeSource() }),
];
/**
 * Posted ahead of a write-off that still names the charge's earlier version.
 */
const correction = event<MoneyCommand>(correctCharges(), 60, { actor: owner, chargeTrip: chargeSource() });
/**
 * A new request and reference, so that it counts as a second write-off. Its 500 is the new total:
 * after the default ₱200 it adds only ₱300, and that ₱300 is what remains once the first write-off
 * is reversed.
 */
const again = { requestId: "writeoff-2", reference: "WO 3", totalWrittenOffPesos: "500" };

/**
 * Returns centavos, written off first. At the start ₱650 + ₱500 = ₱1,150 is owed, so the two
 * numbers add up to 115,000 in every case that succeeds.
 */
const amounts = (events: MoneyEvent[]) => {
  const settlement = customerWriteOffs(bookOf(inOrder(events)), office, customer());
  return [settlement.writtenOff, settlement.outstanding];
};

// Before: ₱400 of a ₱1,050 charge is paid, and ₱500 is owed from before the book.
test.each<[string, MoneyEvent[], number[] | string]>([
  ["all that is left of a charge", [writeOff({ totalWrittenOffPesos: "650" })], [65_000, 50_000]],
  ["an opening debt", [ofDebt(writeOff({ ...debt, totalWrittenOffPesos: "500" }))], [50_000, 65_000]],
  ["totals grow by their difference", [writeOff(), writeOff(again)], [50_000, 65_000]],
  ["a reversal takes one write-off back, whole", [writeOff(), writeOff(again), reverse()], [30_000, 85_000]],
  [
    "more than is owed",
    [writeOff({ totalWrittenOffPesos: "650.01" })],
    "Write-off exceeds outstanding charge",
  ],
  [
    "a total that doesn't grow",
    [writeOff(), writeOff({ ...again, totalWrittenOffPesos: "200" })],
    "Active written-off total must increase. Read original adjustments first.",
  ],
  [
    "a second reversal",
    [writeOff(), reverse(), reverse({ requestId: "reversal-2", reference: "WO 3" })],
    "Write-off already reversed or original unavailable",
  ],
  [
    "a reversal under the write-off's reference",
    [writeOff(), reverse({ reference: "wo  1" })],
    "Adjustment reference already recorded",
  ],
  [
    "a reversal of a payment",
    [reverse({ writeOffId: "application-1" })],
    "Original linked write-off required",
  ],
  [
    "a reversal for another charge",
    [writeOff(), ofDebt(reverse(debt))],
    "Original linked write-off required",
  ],
  ["an old version of the charge", [correction, writeOff()], "Write-off source or version changed"],
  ["an office user", [writeOff({}, { actor: office })], "Only the Owner can approve write-offs or reversals"],
  ["another customer", [writeOff({ customerId: "customer-2" })], "Write-off customer mismatch"],
  ["no charge version", [writeOff({ expectedChargeVersion: 0 })], "Invalid write-off version"],
  ["a bad reference", [writeOff({ reference: "" })], "Use an adjustment reference of 1–60 letters"],
  ["a blank reason", [writeOff({ reason: "" })], "Adjustment reason is required"],
  [
    "an unverified decision",
    [writeOff({ verified: false })],
    "Verify the original charge and adjustment decision",
  ],
  ["a delivery for an opening debt", [writeOff(debt)], "Original same-customer opening debt required"],
  [
    "a charge that is none",
    [writeOff({ chargeId: "receipt-1" })],
    "Original same-company customer charge required",
  ],
  [
    "a delivery that changed",
    [writeOff({}, { chargeTrip: chargeSource({ version: 4 }) })],
    "Original write-off charge source changed",
  ],
  ["no money", [writeOff({ totalWrittenOffPesos: "0" })], "Active written-off total must be positive"],
  [
    "a time before the last event",
    [writeOff({}, { at: at(-1) })],
    "Adjustment cannot precede existing evidence",
  ],
])("%s", (_name, events, outcome) => {
  // Kept as a function because `toThrow` has to make the call itself to catch the refusal. A text
  // given to `toThrow` need only be part of the message, so a case may quote just its beginning.
  const post = () => amounts([...before, ...events]);
  if (typeof outcome === "string") expect(post).toThrow(outcome);
  else expect(post()).toEqual(outcome);
});

test("an adjustment holds for the balances that the owner read, and is made once", () => {
  const book = bookOf(inOrder(before));
  // The default command doesn't expect revision 4, so it is refused although its entries are
  // valid.
  expect(() => applyExpenseCommand(book, writeOff())).toThrow(
    "Customer balances changed. Read original adjustments first.",
  );
  const made = writeOff({ expectedRevision: 4 });
  const after = applyExpenseCommand(book, made);
  // The copy is another object with the same content. `toBe` asks for the very same book back, so
  // a repeat must neither add an event nor build a new state.
  expect(applyExpenseCommand(after, { ...made })).toBe(after);
});

test("the history tells write-offs and reversals, newest first", () => {
  const book = bookOf(inOrder([...before, writeOff(), reverse(), writeOff(again)]));
  const { history } = customerWriteOffs(book, office, customer());
  // The last write-off shows its whole 50,000, not 30,000, because the reversal had already
  // brought the active total back to zero. The reversal command names no amount: its 20,000 is
  // that of the write-off it takes back.
  expect(history.map((entry) => [entry.kind, entry.id, entry.amountCentavos])).toEqual([
    ["writeoff", "writeoff-2", 50_000],
    ["reversal", "reversal-1", 20_000],
    ["writeoff", "writeoff-1", 20_000],
  ]);
});
