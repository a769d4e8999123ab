/*
 * Replays lists of money events through the book's folds and checks what a lowered charge does to
 * the payments already applied to it. The shared `paid` list applies two receipts to one charge,
 * and each case adds corrections, write-offs or further applications after it. `released` folds
 * the whole list and picks out the release records, the amount still active per application and
 * the charge's version. The last test changes a stored event so that the fold refuses it.
 */
import { expect, test } from "vitest";
import {
  allocateReceipt,
  bookOf,
  chargeSource,
  correctCharges,
  customer,
  event,
  inOrder,
  owner,
  recordCharges,
  recordReceipt,
  recordWriteOff,
} from "../../../test-support/records/money";
import { memoryOf } from "../book/memory-book";
import type { AllocateReceipt, CorrectCharges, MoneyCommand } from "../model/commands";
import type { MoneyEvent } from "../model/events";

const facts = { actor: owner, receiptCustomer: customer(), chargeTrip: chargeSource() };
const pay = (
  requestId: string,
  receiptId: string,
  totalAppliedPesos: string,
  command: Partial<AllocateReceipt> = {},
) => event<MoneyCommand>(allocateReceipt({ requestId, receiptId, totalAppliedPesos, ...command }), 0, facts);
/** A correction after which only this hauling fee is owed. */
const correctTo = (haulingPesos: string, command: Partial<CorrectCharges> = {}) => {
  // With each rate at zero and hauling charged separately, the argument is the whole new total:
  // `correctTo("700")` makes the charge 70,000 centavos.
  const rates = correctCharges().rates.map((rate) => ({ ...rate, ratePesos: "0" }));
  const sheet = correctCharges({ rates, haulingMode: "separate", haulingPesos, ...command });
  return event<MoneyCommand>(sheet, 0, facts);
};
/**
 * The events are built at place 0, while the fold demands that a command's expected revision
 * equals its index, so a list has to go through `inOrder` first.
 */
const released = (events: MoneyEvent[]) => {
  const state = memoryOf(bookOf(inOrder(events)));
  return {
    releases: [...state.all("release")].map(([id, { amountCentavos }]) => [id, amountCentavos]),
    active: [...state.all("application-active").values()],
    version: state.entity("charge-state", "charge-1")?.version,
  };
};

/**
 * Applied in this order, "older" holds 60,000 centavos and "newer" 35,000. The order matters
 * because releases start from the last application.
 */
const paid: MoneyEvent[] = [
  event(recordReceipt(), 0, { receiptCustomer: customer() }),
  event(recordReceipt({ requestId: "receipt-2", reference: "OR 1002" }), 0, { receiptCustomer: customer() }),
  event(recordCharges(), 0, { chargeTrip: chargeSource() }),
  pay("older", "receipt-1", "600"),
  pay("newer", "receipt-2", "350"),
];
const writtenOff = event<MoneyCommand>(recordWriteOff({ totalWrittenOffPesos: "100" }), 0, facts);

// ₱950 of ₱1,050 is applied, the last ₱100 is written off where it says so.
test.each<[string, MoneyEvent[], ReturnType<typeof released> | string]>([
  ["down to what is applied", [correctTo("950")], { releases: [], active: [60_000, 35_000], version: 2 }],
  [
    "into the newest payment",
    [correctTo("700")],
    { releases: [["correction-1/newer", 25_000]], active: [60_000, 10_000], version: 2 },
  ],
  [
    "past it, into the older one",
    [writtenOff, correctTo("300")],
    {
      releases: [
        ["correction-1/newer", 35_000],
        ["correction-1/older", 40_000],
      ],
      active: [20_000, 0],
      version: 2,
    },
  ],
  [
    "to what was written off",
    [writtenOff, correctTo("100")],
    {
      releases: [
        ["correction-1/newer", 35_000],
        ["correction-1/older", 60_000],
      ],
      active: [0, 0],
      version: 2,
    },
  ],
  [
    "below what was written off",
    [writtenOff, correctTo("99.99")],
    "Reverse the linked write-off before reducing charges below the active written-off amount",
  ],
])("a charge corrected %s gives back what it doesn't need", (_name, events, outcome) => {
  // With ₱100 written off and a correction to ₱300, payments may keep 30,000 - 10,000 = 20,000 of
  // the 95,000 applied. The excess of 75,000 takes 35,000 from "newer" and 40,000 from "older".
  // Replay stays inside a function so that `toThrow` can catch a refusal.
  const post = () => released([...paid, ...events]);
  if (typeof outcome === "string") expect(post).toThrow(outcome);
  else expect(post()).toEqual(outcome);
});

test("money that a correction gave back can pay the charge again", () => {
  // Each correction raises the version by one, so the commands after it expect 2, then 3, and the
  // charge ends at 4. The last one lowers the total to 55,000 with 95,000 applied, which leaves
  // 40,000 to release: 25,000, 10,000 and 5,000.
  const down = correctTo("700");
  const up = correctTo("1050", { requestId: "correction-2", expectedVersion: 2 });
  const again = pay("again", "receipt-2", "350", { expectedChargeVersion: 3 });
  const lower = correctTo("550", { requestId: "correction-3", expectedVersion: 3 });
  const events = [...paid, down, up, again, lower];
  // Of ₱350 from the second receipt, ₱250 was given back and then applied again. This newest application is
  // given back first.
  expect(released(events)).toEqual({
    releases: [
      ["correction-1/newer", 25_000],
      ["correction-3/again", 25_000],
      ["correction-3/newer", 10_000],
      ["correction-3/older", 5000],
    ],
    active: [55_000, 0, 0],
    version: 4,
  });
});

test("a stored book whose money events disagree gives no balances at all", () => {
  const book = bookOf(inOrder(paid));
  // Only the time of the first event changes, to text that is not a canonical time. Reading the
  // funds must then throw instead of returning the balances of the remaining events.
  const altered = { ...book, events: book.events.with(0, { ...book.events[0]!, at: "today" }) };
  expect(() => memoryOf(altered).all("fund")).toThrow("Settlement event time invalid");
});
