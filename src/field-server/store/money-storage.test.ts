/*
 * Runs the same expectations against money stored as a document and as rows, then damages each
 * storage and expects it to close. A company is prepared with two driver reports, of which the
 * first is already in the book at revision 1. Bodies passed to the financial transaction return an
 * event, a link, both or neither, and the tests compare the database's rows before and after to
 * show that a refusal leaves no trace.
 */
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { createTrip, dispatch, dispatchReceipt } from "../../../test-support/records/dispatch";
import {
  collectionClaim,
  digest,
  expenseClaim,
  memoryIntake,
  photo,
  sealed,
  uuid,
} from "../../../test-support/records/field";
import {
  at,
  collectionFacts,
  COMPANY,
  customer,
  driver,
  event,
  office,
  recordReceipt,
  reviewCollection,
  reviewExpense,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import { createFieldStore, STORAGES, type MoneyMode } from "../../../test-support/server/field-server";
import { admissionEvent, financialSource } from "../../field-protocol/admission";
import { SAMPLE_FIELD_LIMITS } from "../../field-protocol/limits";
import { FinancialError } from "../../money-book/financial-error";
import type { FieldFinancialSnapshot, FieldServerStore, FinancialReply, Recheck } from "../ports";
import { saveDispatchReceipt } from "./dispatch-receipts";
import { createServerStore } from "./server-store";

type Body = (snapshot: FieldFinancialSnapshot) => Promise<FinancialReply<string>> | FinancialReply<string>;
/**
 * The check does nothing unless a test brings its own, so a refusal elsewhere comes from the body
 * or the stored data and not from the sign-in.
 */
const post = ({ financial }: FieldServerStore, body: Body, check: Recheck = () => {}) =>
  financial.transaction(COMPANY, body, check);
/**
 * Returns a result without an event or link, so the transaction only reads.
 */
const whole = ({ financial }: FieldServerStore) =>
  financial.transaction(
    COMPANY,
    async ({ money }) => ({ result: await money.whole() }),
    () => {},
  );

/** Takes a driver's report into the book, as the office does. */
const admit =
  (sourceId: string): Body =>
  async ({ state, money }) => {
    // The report is looked up in the snapshot's own field work, and the event and its link are
    // made together. Several cases below take this pair apart or change one half of it.
    const source = await financialSource(state, sourceId, digest);
    return { result: sourceId, ...admissionEvent(money, state, source, office, at(100)) };
  };

/** A company whose driver reported ₱1 of fuel and a collection of ₱2; the fuel is in the book. */
async function admitted(options: Parameters<typeof createFieldStore>[0]) {
  const made = await createFieldStore(options);
  const intake = memoryIntake(made.server);
  const [download] = await intake.download(COMPANY, driver.userId);
  // Both reports reach the field work, but only the first is admitted afterwards. The second stays
  // free for the tests to admit, or to fail to admit.
  for (const claim of [expenseClaim(download!, 1), collectionClaim(download!, 2)]) {
    await intake.intake(COMPANY, driver.userId, sealed(claim), "post");
  }
  await post(made.store, admit("report-1"));
  return made;
}

describe.each<MoneyMode>(["document", "rows"])("money stored as %s", (money) => {
  test("drivers' reports enter the book with their links, and the office decides on them", async () => {
    const { store } = await admitted({ money });
    await post(store, admit("report-2"));
    // The book files claims under ids of its own, and reviews have to name those instead of the
    // report ids.
    const [fuel, collection] = (await whole(store)).events.map(({ command }) => command.requestId);
    await post(store, () => ({
      result: "reviewed",
      event: event(reviewExpense({ expenseId: fuel!, viewedAttachmentIds: [photo(1).id] }), 110, {
        trip: trip(),
      }),
    }));
    // The two submissions brought the book to revision 2 and the fuel review to 3, so this review
    // expects 3 and leaves the book at 4.
    await post(store, () => ({
      result: "reviewed",
      event: event(
        reviewCollection({ collectionId: collection!, expectedRevision: 3 }),
        111,
        collectionFacts(),
      ),
    }));

    await post(store, async ({ state, setup, money: read }) => {
      expect([state.claims.length, setup.length, read.companyId, read.revision]).toEqual([2, 5, COMPANY, 4]);
      const { events } = await read.whole();
      const links = await read.links();
      expect(links.map(({ sourceId, bookId }) => [sourceId, bookId])).toEqual([
        ["report-1", fuel],
        ["report-2", collection],
      ]);
      // The same link must come back whether it is asked for by its report or by its book id. The
      // next line shows that the two kinds of id are kept apart: a report id finds nothing among
      // book ids.
      expect(await read.link("source", "report-2")).toEqual(await read.link("book", collection!));
      expect(await read.link("book", "report-2")).toBeNull();
      expect(await read.event(collection!)).toMatchObject({ index: 1, event: events[1] });
      // The callback names the entities before they are read. The unknown id is named as well, so
      // the null below means that the book has no such collection, not that nobody asked for it.
      const book = await read.state((reads) => {
        for (const id of [collection!, "x"]) reads.entity("collection", id);
      });
      expect(book.entity("collection", collection!)).toMatchObject({ status: "approved" });
      expect([book.entity("collection", "x"), await read.event("x")]).toEqual([null, null]);
      return { result: "read" };
    });
  });

  /** ₱2,000 from the customer, for a book of this revision. */
  const receipt = (requestId: string, expectedRevision = 1) =>
    event(recordReceipt({ requestId, expectedRevision, reference: requestId }), 120, {
      receiptCustomer: customer(),
    });

  // Each body returns a pair of event and link that does not fit, or an id that is taken. All of
  // them must end in the same conflict, whichever storage is underneath.
  test.each<[string, Body]>([
    [
      "a link without an event",
      async (snapshot) => {
        // The event is dropped here. Without an event the transaction accepts no link either.
        const { link } = await admit("report-2")(snapshot);
        return { result: "", link: link! };
      },
    ],
    [
      "an event that the book holds already",
      async ({ money: read }) => ({ result: "", event: (await read.whole()).events[0]! }),
    ],
    ["a dispatch request's id", () => ({ result: "", event: receipt(uuid(900)) })],
    [
      "a driver's claim without its link",
      async (snapshot) => {
        const { event: claim } = await admit("report-2")(snapshot);
        return { result: "", event: claim! };
      },
    ],
    [
      "another report's link",
      async (snapshot) => {
        // Event and link were made for the second report, but the link now names the first, which
        // exists and is already admitted. Finding some report under the link's source id is
        // therefore not enough.
        const { event: claim, link } = await admit("report-2")(snapshot);
        return { result: "", event: claim!, link: { ...link!, sourceId: "report-1" } };
      },
    ],
    [
      "a link of another time",
      async (snapshot) => {
        // The claim was admitted at moment 100 and the link says 101, with everything else
        // unchanged. Link and event must agree on the time too.
        const { event: claim, link } = await admit("report-2")(snapshot);
        return { result: "", event: claim!, link: { ...link!, admittedAt: at(101) } };
      },
    ],
    [
      "a link to an office event",
      async (snapshot) => {
        // A customer receipt is not a driver's submission, so a link beside it is refused even
        // though the link by itself is well formed.
        const { link } = await admit("report-2")(snapshot);
        return { result: "", event: receipt("receipt-1"), link: link! };
      },
    ],
  ])("%s is refused, and nothing is written", async (_fault, body) => {
    const { database, store } = await admitted({ money });
    // A dispatch request is saved first, so that its id is taken when the case with the dispatch
    // id runs.
    const request = dispatch(createTrip(1));
    await database.transaction((tx) =>
      saveDispatchReceipt(tx, office, request, dispatchReceipt(request), digest),
    );
    // Taken after the dispatch receipt was saved, so the comparison covers only what the refused
    // body might have written.
    const rows = await database.rows();
    await expect(post(store, body)).rejects.toThrow("conflict");
    expect(await database.rows()).toEqual(rows);
  });

  test("what the book refuses is a conflict to the caller, and told to the server's log alone", async () => {
    const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
    // Restores the console even when an expectation fails, so that later tests do not run with a
    // silenced one.
    onTestFinished(() => warn.mockRestore());
    const { database, store } = await admitted({ money });
    const rows = await database.rows();
    // The kind is 50 characters long and unknown to the book. The log is expected to show only the
    // first 40, which bounds what a caller can put into it.
    const refused = event(submitExpense({ kind: "x".repeat(50) as "submit" }), 120);
    const refusals = [
      [
        event(recordReceipt({ amountPesos: "0" }), 120, { receiptCustomer: customer() }),
        "record-customer-receipt",
      ],
      [refused, "x".repeat(40)],
    ] as const;
    for (const [wrong, kind] of refusals) {
      const posting = post(store, () => ({ result: "", event: wrong }));
      await expect(posting).rejects.toThrow(new FinancialError("conflict"));
      // Apart from the rule, every value is fixed, so a log record that also carried the refused
      // event's amounts would fail here.
      const record = { marker: "M8A_DOMAIN_REFUSAL", kind, rule: expect.any(String), answer: "conflict" };
      expect(warn).toHaveBeenLastCalledWith("money domain refusal", record);
    }
    // One warning for each of the two refusals. More would mean that a refusal is logged twice.
    expect(warn).toHaveBeenCalledTimes(2);
    expect(await database.rows()).toEqual(rows);
  });

  test("a sign-in that ends at any moment leaves the book as it was", async () => {
    const { database, store } = await admitted({ money });
    const rows = await database.rows();
    // A posting transaction calls the check five times: before and after opening, after the body,
    // after the event is worked out, and after it is stored. Moment 0 lets no call pass and moment
    // 4 lets four pass, so in the last round the rows are already written and must be rolled back.
    for (let moment = 0; moment < 5; moment += 1) {
      let checks = 0;
      const check = async () => {
        if ((checks += 1) > moment) throw new Error("signed out");
      };
      await expect(post(store, admit("report-2"), check)).rejects.toThrow("signed out");
      expect(await database.rows()).toEqual(rows);
    }
    // The same report is still admitted afterwards, so none of the five attempts used up its id or
    // its link.
    await post(store, admit("report-2"));
  });

  test("an id of the book is taken for the whole company, whichever store wrote it", async () => {
    const { database, store } = await admitted({ money });
    // A second store over the same database writes one of the receipts, so the first must find the
    // id in the stored book and not in anything it remembers from its own writes.
    const other = createServerStore(
      database.transaction,
      digest,
      undefined,
      SAMPLE_FIELD_LIMITS,
      STORAGES[money],
    );
    const isFree = (id: string) =>
      database
        .transaction((tx) => store.financial.requireUnusedId(tx, COMPANY, id))
        .then(
          () => true,
          (refusal: Error) => refusal.message !== "conflict",
        );
    expect(await isFree("receipt-1")).toBe(true);
    await post(other, () => ({ result: "", event: receipt("receipt-1") }));
    expect(await isFree("receipt-1")).toBe(false);
    // The fuel claim made revision 1 and the other store's receipt made 2, so this one has to
    // expect 2. The first store must therefore have read the other's write.
    await post(store, () => ({ result: "", event: receipt("receipt-2", 2) }));
    expect((await whole(other)).events.map(({ command }) => command.requestId)).toEqual([
      expect.stringMatching(/^field_/),
      "receipt-1",
      "receipt-2",
    ]);
  });
});

const EDIT_ADMISSION = "UPDATE field_financial_admissions SET payload=replace(payload,'office-1','driver-1')";

// Every statement changes the tables directly. Edits of a payload leave its digest as it was,
// while the others alter a column beside the payload or remove a row.
test.each<[MoneyMode, string, string]>([
  [
    "document",
    "the book was edited",
    "UPDATE field_financial_books SET payload=replace(payload,'Diesel','Petrol')",
  ],
  ["document", "the book's revision was raised", "UPDATE field_financial_books SET revision=2"],
  ["document", "the book is gone", "DELETE FROM field_financial_books"],
  ["document", "an admission was edited", EDIT_ADMISSION],
  [
    "document",
    "an admission is filed under another report",
    "UPDATE field_financial_admissions SET source_id='report-2'",
  ],
  ["document", "an admission is gone", "DELETE FROM field_financial_admissions"],
  ["document", "nothing says that it was set up", "DELETE FROM field_financial_initialization"],
  [
    "rows",
    "an event was edited",
    "UPDATE field_financial_events SET payload=replace(payload,'Diesel','Petrol')",
  ],
  ["rows", "an event is filed under another id", "UPDATE field_financial_events SET request_id='x'"],
  ["rows", "an event is gone", "DELETE FROM field_financial_events"],
  ["rows", "the head's revision was raised", "UPDATE field_financial_heads SET revision=2"],
  ["rows", "the head is of other limits", "UPDATE field_financial_heads SET limits='pilot'"],
  ["rows", "the rows are of another making", "UPDATE field_financial_heads SET projection_version=2"],
  ["rows", "the head is gone", "DELETE FROM field_financial_heads"],
  ["rows", "an admission was edited", EDIT_ADMISSION],
  ["rows", "an admission is gone", "DELETE FROM field_financial_admissions"],
  ["rows", "nothing says that it was set up", "DELETE FROM field_financial_initialization"],
])("money stored as %s is closed once %s", async (money, _fault, statement) => {
  const { database, store } = await admitted({ money });
  await database.execute(statement);
  // Asks for the links and for all events, because a storage may read and test them only when a
  // body wants them.
  const readAll = post(store, async ({ money: read }) => {
    await read.links();
    await read.whole();
    return { result: "read" };
  });
  await expect(readAll).rejects.toThrow("unavailable");
  // Starting again must not repair the damage. Without the marker, for instance, one book and one
  // admission remain, which add up to 2 instead of 0, so no new book is made.
  if (money === "document") {
    await expect(store.financial.initialize([COMPANY])).rejects.toThrow("unavailable");
  }
});

test("a head that names another company opens neither's money, whoever sealed it", async () => {
  const { database, store } = await admitted({ money: "rows" });
  const head = await database.transaction((tx) =>
    tx.queryFirst<{ payload: string }>("SELECT payload FROM field_financial_heads"),
  );
  // Only the company inside the sealed value changes, and the digest is made anew for the changed
  // text. The digest thus fits, and the refusal has to come from comparing the company.
  const { value, ...place } = JSON.parse(head!.payload) as { value: object };
  const payload = JSON.stringify({ ...place, value: { ...value, companyId: "south" } });
  await database.execute("UPDATE field_financial_heads SET payload=?,sha256=?", [
    payload,
    await digest(payload),
  ]);
  await expect(post(store, () => ({ result: "read" }))).rejects.toThrow("unavailable");
});

test("a document is closed once an admitted report is gone from its company's field work", async () => {
  const { database, store, server } = await admitted({ money: "document" });
  // Removes the admitted report through an ordinary save, so the field work itself stays well
  // sealed. The book still has one claim and one link, and the counts agree; only matching the
  // link with its report can notice the loss.
  await server.transaction(COMPANY, office.userId, ({ state, save }) =>
    save({ ...state, revision: state.revision + 1, claims: state.claims.slice(1) }),
  );
  await expect(whole(store)).rejects.toThrow("unavailable");
  expect((await database.rows())["field_financial_admissions"]).toHaveLength(1);
});

test("no more reports are admitted than the next transaction would read", async () => {
  const limits = { ...SAMPLE_FIELD_LIMITS, admissions: 1 };
  const { store } = await admitted({ money: "document", limits });
  // The first report was admitted at a count of 0, below the limit of 1. For the second the count
  // is already 1, so it is refused before anything is stored, and the book can still be opened.
  await expect(post(store, admit("report-2"))).rejects.toThrow("unavailable");
  expect((await whole(store)).revision).toBe(1);
});
