/*
 * Runs the history reader against services from `createMoneyServices`, with events put into the
 * book beforehand. `historyDesk` seats a member and reads as them in one step, while `asked` fills
 * in what a case leaves out of its request. The tests follow a listing through its pages while the
 * book changes, then cover who may see which view, and end by taking away the session, the token's
 * owner or the driver during a read.
 */
import { expect, test } from "vitest";
import {
  actor,
  cashDriver,
  COMPANY,
  customer,
  driver,
  event,
  office,
  owner,
  recordDriverCash,
  recordReceipt,
  reviewExpense,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import { createMoneyServices } from "../../../test-support/server/money-services";
import type { FinancialReadRequest } from "../../money-book/messages/financial-read";
import type { ActorFacts } from "../../money-book/model/snapshots";
import { createFieldFinancialHistory } from "./financial-history";

/** ₱1,500 of fuel on each of so many days of the driver's trip. */
const fuel = (count: number) =>
  Array.from({ length: count }, (_, n) =>
    event(submitExpense({ requestId: `fuel-${n}` }), n, { actor: driver, trip: trip() }),
  );

const asked = (overrides: Partial<FinancialReadRequest> = {}): FinancialReadRequest => ({
  protocol: 1,
  companyId: COMPANY,
  view: "expenses",
  subjectId: null,
  page: 0,
  snapshot: null,
  from: null,
  to: null,
  ...overrides,
});

/** Reads the company's history as the member that `read` names. */
async function historyDesk(...options: Parameters<typeof createMoneyServices>) {
  const made = await createMoneyServices(...options);
  const history = createFieldFinancialHistory(made.deps);
  return {
    ...made,
    history,
    // Seating comes first, since a read is refused unless the session's user, role and token are
    // those passed in. The user's id doubles as the token here.
    read(member: ActorFacts, overrides?: Partial<FinancialReadRequest>) {
      made.seat(member);
      return history.financial.read(asked(overrides), member.userId, member.role, member.userId);
    },
  };
}

test("all pages of a listing are cut from one state of the book, for a driver from their own part of it", async () => {
  const { read, seat, post, bookIds } = await historyDesk({ events: fuel(41) });
  const [forOffice, forDriver] = [await read(office), await read(driver)];
  for (const [member, first] of [[office, forOffice] as const, [driver, forDriver] as const]) {
    // 41 rows make pages of 20, 20 and 1, numbered 0 to 2, so page 3 below is past the end.
    expect(first).toMatchObject({ pages: 3, total: 41, matching: 41, summary: { pending: 41 } });
    const pages = [first];
    for (const page of [1, 2]) pages.push(await read(member, { page, snapshot: first.snapshot }));
    expect(new Set(pages.map(({ snapshot }) => snapshot)).size).toBe(1);
    expect(pages.flatMap(({ rows }) => rows.map(({ id }) => id))).toEqual([...bookIds.values()].toReversed());
    await expect(read(member, { page: 3, snapshot: first.snapshot })).rejects.toThrow("conflict");
  }
  // The driver's reply has no revision. User, role and revision are part of the fingerprint, so
  // the same 41 rows give the two members different snapshots.
  expect([forOffice.revision, forDriver.revision]).toEqual([41, null]);
  expect(forDriver.snapshot).not.toBe(forOffice.snapshot);

  // The loop left the driver seated. The cash entry raises the book's revision, which is part of
  // the office's fingerprint, but leaves the driver's list of expenses as it was, so only the
  // office has to start again.
  seat(office);
  await post(recordDriverCash());
  await expect(read(office, { page: 1, snapshot: forOffice.snapshot })).rejects.toThrow("conflict");
  expect((await read(driver, { page: 1, snapshot: forDriver.snapshot })).rows).toHaveLength(20);

  // A review changes an expense in the driver's own list, and with it the `mark` that the driver's
  // fingerprint is made from.
  seat(office);
  await post(reviewExpense({ expenseId: bookIds.get("fuel-0")! }));
  await expect(read(driver, { page: 1, snapshot: forDriver.snapshot })).rejects.toThrow("conflict");
});

test("the days that were asked for narrow the rows, and never the summary", async () => {
  const { read } = await historyDesk({ events: fuel(2) });
  expect(await read(owner, { from: "2027-03-02" })).toMatchObject({
    pages: 1,
    total: 2,
    matching: 0,
    rows: [],
    summary: { pending: 2 },
  });
});

// A driver is refused the views `trip` and `customer` whatever the subject, even a trip of their
// own. For the office, a customer or trip that isn't found is "forbidden", but a driver who has
// left is "conflict".
test.each<[string, ActorFacts, Partial<FinancialReadRequest>, isShown: boolean, reason?: string]>([
  ["the office a customer", office, { view: "customer", subjectId: "customer-1" }, true],
  ["the office a customer it doesn't have", office, { view: "customer", subjectId: "customer-2" }, false],
  ["the office a trip", office, { view: "trip", subjectId: "trip-1" }, true],
  ["the office a trip it doesn't have", office, { view: "trip", subjectId: "trip-2" }, false],
  ["the office a driver", office, { view: "driver", subjectId: driver.userId }, true],
  [
    "the office a driver who has left",
    office,
    { view: "reimbursements", subjectId: "driver-2" },
    false,
    "conflict",
  ],
  ["office staff without authenticator anything", actor("office", { aal: "aal1" }), {}, false],
  ["a driver their own cash", driver, { view: "driver", subjectId: driver.userId }, true],
  ["a driver another's cash", driver, { view: "driver", subjectId: "driver-2" }, false],
  ["a driver a customer", driver, { view: "customer", subjectId: "customer-1" }, false],
  ["a driver a trip of their own", driver, { view: "trip", subjectId: "trip-1" }, false],
])("the server shows %s only if it may", async (_who, member, request, isShown, reason = "forbidden") => {
  const { read, members } = await historyDesk({ events: fuel(1) });
  members.set(member.userId, member);
  const reading = read(member, request);
  if (isShown) expect(await reading).toMatchObject({ ...request, userId: member.userId, pages: 1 });
  else await expect(reading).rejects.toThrow(reason);
});

test("an archived customer's money is still read", async () => {
  const { store, read } = await historyDesk({
    events: [...fuel(1), event(recordReceipt({ expectedRevision: 1 }), 2, { receiptCustomer: customer() })],
  });
  await store.setup.transaction(
    COMPANY,
    (_tx, state, records) => {
      const archived = records.map((record) => ({ ...record, status: "archived" as const, version: 2 }));
      return { result: null, next: { records: archived, state: { ...state, revision: state.revision + 1 } } };
    },
    () => {},
  );
  expect(await read(office, { view: "customer", subjectId: "customer-1" })).toMatchObject({
    summary: { received: 200_000 },
    rows: [{ id: expect.any(String), amountCentavos: 200_000 }],
  });
});

test("a sign-in that ends at any moment ends the read", async () => {
  const { deps, desk, seat } = await historyDesk({ events: fuel(1) });
  // `looks` is how often the session still answers with the lease before it gives null. The
  // parameter is this reader's own copy, so counting it down doesn't touch the loop's counter.
  const readingFor = (looks: number) =>
    createFieldFinancialHistory({
      ...deps,
      session: { ...deps.session, getSnapshot: () => ((looks -= 1) < 0 ? null : desk.lease) },
    }).financial.read(
      asked({ view: "driver", subjectId: driver.userId }),
      driver.userId,
      "driver",
      driver.userId,
    );
  seat(driver);
  let looks = 0;
  // A session that ends at any of the first seven looks refuses the read, and an eighth look never
  // comes: two are spent on the capture, one after the commit, and the other four by the checks of
  // the transaction.
  for (; looks < 7; looks += 1) await expect(readingFor(looks)).rejects.toThrow("forbidden");
  await readingFor(looks);

  // The token is somebody else's by now, or the driver drives no more.
  const { authorize } = deps;
  const asOther = createFieldFinancialHistory({ ...deps, authorize: () => authorize("office-1", COMPANY) });
  await expect(asOther.financial.read(asked(), driver.userId, "driver", driver.userId)).rejects.toThrow(
    "forbidden",
  );
  let answers = 1;
  const leaving = createFieldFinancialHistory({
    ...deps,
    driver: () => ((answers -= 1) < 0 ? null : cashDriver()),
  });
  // The view `driver` makes the read look up the driver, which the view `expenses` doesn't. The
  // first lookup finds them and a later one gets null, hence "conflict" and not "forbidden".
  const own = asked({ view: "driver", subjectId: driver.userId });
  await expect(leaving.financial.read(own, driver.userId, "driver", driver.userId)).rejects.toThrow(
    "conflict",
  );
});
