/*
 * Tests how the journals of money requests share one field database with kept reviews and
 * dispatches, where a member may have one open request in all. `openField` gives each case its own
 * database. Operations and billings are written through the journals and so pass their checks,
 * while reviews and dispatches are inserted with plain SQL. `work` then reads back what is
 * pending, and `admit` asks whether a given request could be kept.
 */
import { expect, test } from "vitest";
import { openFieldPhone } from "../../../test-support/phone/field-phone";
import { createTrip, dispatch } from "../../../test-support/records/dispatch";
import { digest, reviewOf, sha256, uuid } from "../../../test-support/records/field";
import { at, COMPANY, office, recordReceipt, reviewExpense } from "../../../test-support/records/money";
import { json } from "../../field-protocol/checks";
import { emptyFinancialJournal, prepareFinancialRequest } from "../../requests/financial-journal";
import { emptyOperationJournal, prepareOperationRequest } from "../../requests/operation-journal";
import type { RetainedJournal, RetainedJournalStore } from "../../requests/retained-journal";
import { createFieldJournals } from "./money-journals";
import { fieldPendingWork, requireFieldWorkAdmission, type FieldWork } from "./work-admission";

const owner = { companyId: COMPANY, userId: office.userId };
const NOTHING = { operation: null, billing: null, review: null, dispatch: null };

const operation = (requestId = "review-1") =>
  prepareOperationRequest({ protocol: 1, companyId: COMPANY, command: reviewExpense({ requestId }) });
const billing = (requestId = "receipt-1") =>
  prepareFinancialRequest({ protocol: 1, companyId: COMPANY, command: recordReceipt({ requestId }) });
const review = json(reviewOf());
const trip = json(dispatch(createTrip(7)));

async function openField() {
  const { open, transaction } = openFieldPhone();
  const db = await open();
  const journals = createFieldJournals(transaction, digest);
  return {
    db,
    operations: journals.operation(owner),
    billings: journals.billing(owner),
    work: () => fieldPendingWork(db, owner, digest),
    admit: (work?: FieldWork) => requireFieldWorkAdmission(db, owner, digest, work),
    // Plain inserts skip admission, so a test can also store damaged originals.
    keepReview: (bytes = review) =>
      db.execute("INSERT INTO field_review_originals VALUES (?, ?, ?)", [COMPANY, office.userId, bytes]),
    // The seal matches the text unless a test passes another one; passing `undefined` also gets
    // the matching seal.
    keepDispatch: (bytes = trip, seal = sha256(bytes)) =>
      db.execute("INSERT INTO field_dispatch_originals VALUES (?, ?, ?, ?)", [
        COMPANY,
        office.userId,
        bytes,
        seal,
      ]),
  };
}

/** Writes these members over the journal as it stands. */
async function write<Receipt>(
  journal: RetainedJournalStore<Receipt>,
  members: Partial<RetainedJournal<Receipt>>,
) {
  // `read` gives null before the first write, and the empty operation journal then serves for
  // either kind. Members that a test doesn't name carry over from the stored journal, as an
  // earlier `discarded` does.
  const stored = (await journal.read()) ?? (emptyOperationJournal(owner) as RetainedJournal<never>);
  return journal.compareAndSet(stored.revision, { ...stored, revision: stored.revision + 1, ...members });
}
const keep = (bytes: string) => ({
  pending: { bytes, status: "uncertain", attempts: 1 } as const,
  completed: null,
});
/**
 * Takes the receipt's ids from the request itself, so that the two agree. Billing receipts also
 * need the `revision` that their tests pass in.
 */
const confirm = (bytes: string, receipt: object) => {
  const { companyId, command } = JSON.parse(bytes) as {
    companyId: string;
    command: { requestId: string; kind: string };
  };
  const { requestId, kind } = command;
  const common = { protocol: 1, companyId, requestId, kind, userId: owner.userId, postedAt: at(1) };
  return { pending: null, completed: { bytes, receipt: { ...common, ...receipt } as never } };
};

test("of two writers that keep a request at once, one is told of the other's", async () => {
  const { operations, billings, work } = await openField();
  const first = { ...emptyOperationJournal(owner), revision: 1, ...keep(operation()) };
  const second = { ...emptyFinancialJournal(owner), revision: 1, ...keep(billing()) };
  // The first write moves operations to revision 1. The billing write still finds its own journal
  // at 0, but admission meets the kept operation and throws. The third expects revision 0, finds 1
  // and gets `false` before its request is even compared.
  const outcomes = await Promise.allSettled([
    operations.compareAndSet(0, first),
    billings.compareAndSet(0, second),
    operations.compareAndSet(0, { ...first, ...keep(operation("review-2")) }),
  ]);
  expect(outcomes).toEqual([
    { status: "fulfilled", value: true },
    { status: "rejected", reason: expect.objectContaining({ reason: "conflict" }) },
    { status: "fulfilled", value: false },
  ]);
  expect(await work()).toEqual({ ...NOTHING, operation: operation() });
});

test("every kind of kept work keeps the others out, and is admitted again itself", async () => {
  const works: FieldWork[] = [
    { protocol: "operation", bytes: operation() },
    { protocol: "billing", bytes: billing() },
    { protocol: "review", bytes: review },
    { protocol: "dispatch", bytes: trip },
  ];
  for (const own of works) {
    const { operations, billings, work, admit, keepReview, keepDispatch } = await openField();
    expect(await work()).toEqual(NOTHING);
    await admit();
    // Asking for admission keeps nothing, so all four kinds pass one after another.
    for (const any of works) await admit(any);

    if (own.protocol === "operation") await write(operations, keep(own.bytes));
    if (own.protocol === "billing") await write(billings, keep(own.bytes));
    if (own.protocol === "review") await keepReview();
    if (own.protocol === "dispatch") await keepDispatch();
    expect(await work()).toEqual({ ...NOTHING, [own.protocol]: own.bytes });

    await admit(own);
    // Five refusals: no work at all, the three other kinds, and the same request with one space
    // added, because kept work is recognised by its exact text.
    const others = [undefined, ...works.filter((any) => any !== own), { ...own, bytes: `${own.bytes} ` }];
    for (const other of others) await expect(admit(other)).rejects.toThrow("conflict");
    // In the journal that holds the request, this conflict comes from the rule against replacing
    // it; elsewhere it comes from admission.
    await expect(write(operations, keep(operation("review-2")))).rejects.toThrow("conflict");
    await expect(write(billings, keep(billing("receipt-2")))).rejects.toThrow("conflict");
    expect(await work()).toEqual({ ...NOTHING, [own.protocol]: own.bytes });
  }
});

test("a kept request makes room once it is confirmed or discarded, and never for another in its place", async () => {
  const { operations, billings, work } = await openField();
  const [bytes, other] = [operation(), operation("review-2")];
  await write(operations, keep(bytes));
  const discarded = { bytes, attempts: 1 };
  // None of these four names the kept text as pending, completed or discarded. The second names no
  // request at all, which would lose the kept one silently.
  for (const replaced of [
    keep(other),
    { pending: null },
    confirm(other, {}),
    { pending: null, discarded: { ...discarded, bytes: other } },
  ]) {
    await expect(write(operations, replaced)).rejects.toThrow("conflict");
  }
  const refused = { bytes, status: "refused_not_found", attempts: 1 } as const;
  // A refused request is still pending with the same text, so it holds its place until it is
  // discarded.
  expect(await write(operations, { pending: refused })).toBe(true);
  expect(await write(operations, { pending: null, discarded })).toBe(true);
  expect(await work()).toEqual(NOTHING);

  // A discarded request may be made again. The earlier discard doesn't allow another request to replace it.
  expect(await write(operations, keep(bytes))).toBe(true);
  // The pending request is looked at before the discarded one, so a matching discard can't cover
  // for it.
  await expect(write(operations, { ...keep(other), discarded })).rejects.toThrow("conflict");
  expect(await write(operations, confirm(bytes, {}))).toBe(true);
  // Billing gets in because the operation is now completed, not pending, and "receipt-1" differs
  // from its id "review-1".
  expect(await write(billings, keep(billing()))).toBe(true);
  expect((await operations.read())?.discarded).toEqual(discarded);
});

test("an id that settled a request of one journal names none in the other", async () => {
  const { operations, billings } = await openField();
  await write(billings, keep(billing("id-1")));
  await write(billings, confirm(billing("id-1"), { revision: 1 }));
  // Nothing is pending any more, so admission passes; the id of the billing journal's completed
  // request is what conflicts.
  await expect(write(operations, keep(operation("id-1")))).rejects.toThrow("conflict");
  expect(await write(operations, keep(operation("id-2")))).toBe(true);
  await write(operations, confirm(operation("id-2"), {}));
  // The same rule the other way round, now against the completed operation.
  await expect(write(billings, keep(billing("id-2")))).rejects.toThrow("conflict");
});

test("damaged originals and work without a request id are refused", async () => {
  const elsewhere = { companyId: "south" };
  // In order: a seal of other text, text that isn't canonical, JSON that is no dispatch request,
  // broken JSON, and a sound request of another company. The last four have matching seals, so a
  // later check must catch them.
  for (const [bytes, seal] of [
    [trip, sha256(`${trip} `)],
    [`${trip} `, undefined],
    ["{}", undefined],
    [trip.slice(1), undefined],
    [json(dispatch(createTrip(7), elsewhere)), undefined],
  ] as const) {
    const { work, keepDispatch } = await openField();
    await keepDispatch(bytes, seal);
    await expect(work()).rejects.toThrow("unavailable");
  }
  const { db, operations, work, admit, keepReview } = await openField();
  // A money request has its id inside `command`, so one at the top level doesn't count.
  for (const nameless of [
    { protocol: "review", bytes: "{}" },
    { protocol: "operation", bytes: json({ requestId: uuid(1), command: {} }) },
    { protocol: "dispatch", bytes: "" },
  ] as const) {
    // Nothing is kept yet, so no conflict can come first and the missing id decides.
    await expect(admit(nameless)).rejects.toThrow("unavailable");
  }
  await write(operations, keep(operation()));
  // Changes the stored payload behind the journal's back, so the journal's own read fails, with a
  // different reason from that of a damaged original.
  await db.exec("UPDATE operation_client_journals SET payload = replace(payload, 'approved', 'rejected!')");
  await expect(work()).rejects.toThrow("invalid_request");
  // The operation journal is read before the review, so its damaged row has to go or its error
  // would hide the next one.
  await db.exec("DELETE FROM operation_client_journals");
  await keepReview(json(reviewOf(elsewhere)));
  await expect(work()).rejects.toThrow("unavailable");
});
