/*
 * Builds the opening book of both sample companies and compares it with amounts written out here,
 * then tries the lookups that come with it. A last test asks for a company that has no fixtures.
 */
import { expect, test } from "vitest";
import { parseExpenseBook } from "../../money-book/book/book";
import { memoryOf } from "../../money-book/book/memory-book";
import { canonicalCopy } from "../../money-book/canonical-json";
import { workspaceCompanies } from "./accounts";
import { companyFixtures } from "./fixtures";

test.each([
  [0, "Narra Builders", { toll: 7525, fuel: 100_000, advance: "1000" }],
  [1, "Acacia Builders", { toll: 9050, fuel: 200_000, advance: "1500" }],
])("sample company %i begins with one example of each kind of trip money", async (place, name, amounts) => {
  // Pesos come back as centavos: a toll of "75.25" is 7525 here, and fuel of "1000" is 100_000.
  const { id } = workspaceCompanies[place]!;
  const { initialBook, customer, sources } = companyFixtures(id);
  const book = await initialBook();
  expect(customer.label).toBe(name);
  // Eleven events: four expenses, three approvals, the fuel split, the collection, the advance and
  // the reimbursement. A step added to the opening book changes this number.
  expect(book.revision).toBe(11);
  // Stored and read again, every event passes the book's rules once more.
  expect(parseExpenseBook(canonicalCopy(book), id)).toEqual(book);

  const records = book.records.map((record) => [record.id, record.status, record.amountCentavos]);
  expect(records).toEqual([
    ["work-claim", "pending", amounts.toll],
    ["work-fuel", "approved", amounts.fuel],
    ["work-personal", "approved", 30_000],
    ["work-company-toll", "approved", 7525],
  ]);
  expect(book.collections).toMatchObject([{ id: "work-collection", status: "pending" }]);
  // Nine events come before the advance, so its command was built against revision 9.
  expect(memoryOf(book).event("work-advance")?.event.command).toMatchObject({
    amountPesos: amounts.advance,
    expectedRevision: 9,
  });
  expect(book.events.at(-1)?.command.requestId).toBe("work-payment");

  // The trips end at WORK-003. An unknown id gives null and no error.
  expect(await sources.operations.collectionTrip("WORK-004")).toBeNull();
  expect(sources.operations.expenseTripChoices(2).map(({ label }) => label)).toEqual([
    "WORK-001 · Sample trip",
    "WORK-002 · Sample trip",
  ]);
});

test("no other company has sample records", () => {
  expect(() => companyFixtures("north")).toThrow("Unknown local company");
});
