import { expect, test } from "vitest";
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
import { eventBook } from "./event-book";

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
  expect(await eventBook(documentMoney(book, []), command)).toEqual({
    companyId: COMPANY,
    revision: 3,
    records: [],
    events: [],
    ...held,
  });
});
