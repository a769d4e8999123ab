/*
 * Checks what a money event is made with: the small part of the book that its command needs, and
 * the time that it gets. Both are read from one shared book of an expense, a collection and a
 * charge, which no test changes. The clock test moves `now` around the time of the last event and
 * leaves the system's clock alone.
 */
import { expect, test, vi } from "vitest";
import {
  bookOf,
  chargeSource,
  COMPANY,
  collectionFacts,
  correctCharges,
  driver,
  event,
  inOrder,
  recordCharges,
  recordReceipt,
  reviewCollection,
  reviewExpense,
  submitCollection,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import { documentMoney } from "../store/document-money";
import { eventBook, eventTime } from "./event-book";

const book = bookOf(
  inOrder([
    event(submitExpense(), 0, { trip: trip() }),
    event(submitCollection(), 1, { actor: driver, ...collectionFacts() }),
    event(recordCharges(), 2, { chargeTrip: chargeSource() }),
  ]),
);
const [expense] = book.events;

test.each([
  ["the claim that it reviews", reviewExpense(), { events: [expense] }],
  ["no claim that is unknown", reviewExpense({ expenseId: "expense-9" }), {}],
  ["the collection that it reviews", reviewCollection(), { collections: book.collections }],
  ["no collection that it only names", { ...recordReceipt(), collectionId: "collection-1" }, {}],
  ["the charge that it corrects", correctCharges(), { charges: book.charges }],
])("a command's event is made of %s", async (_what, command, held) => {
  // `toEqual` refuses any extra key that has a value, so `collections` and `charges` must be left
  // out wherever a case doesn't hold them.
  expect(await eventBook(documentMoney(book, []), command)).toEqual({
    companyId: COMPANY,
    revision: 3,
    records: [],
    events: [],
    ...held,
  });
});

test("behind a server that is seconds ahead, an event takes the time of the last one, and behind a wrong clock none is booked", async () => {
  const warnings = vi.spyOn(console, "warn").mockImplementation(() => {});
  const last = Date.parse(book.events.at(-1)!.at);
  const timeAt = (now: number) => eventTime(documentMoney(book, []), now);
  expect(await timeAt(last + 1)).toBe(new Date(last + 1).toISOString());
  expect(await timeAt(last - 60_000)).toBe(new Date(last).toISOString());
  expect(warnings).not.toHaveBeenCalled();
  // The limit is inclusive: 60,000 ms behind still passes, and one more is refused. 60.001 s is
  // rounded up, hence the 61 s in the warning.
  await expect(timeAt(last - 60_001)).rejects.toMatchObject({
    reason: "conflict",
    sentence: expect.stringContaining("clock of your company’s server is behind"),
  });
  expect(warnings.mock.calls).toEqual([["The clock of this server is 61 s behind a company's last entry."]]);
  warnings.mockRestore();
});
