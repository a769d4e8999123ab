/*
 * Tests the field server's store from its first start to its saves, mostly by comparing the
 * database's rows before and after. The first tests cover starting, starting again and a start
 * that breaks off. The next damage stored rows and expects the company to close, and the rest
 * follow a delivery through to approval and try saves that must be refused. A refused transaction
 * has to leave the rows exactly as they were, including what it had saved before the refusal.
 */
import { expect, test } from "vitest";
import { createTrip, dispatch, dispatchReceipt } from "../../../test-support/records/dispatch";
import {
  deliveryClaim,
  digest,
  fieldState,
  memoryIntake,
  photo,
  reviewOf,
  sealed,
  sha256,
  uuid,
} from "../../../test-support/records/field";
import { at, COMPANY, driver, office, owner } from "../../../test-support/records/money";
import { createFieldDatabase, createFieldStore } from "../../../test-support/server/field-server";
import { ensure } from "../../field-protocol/field-error";
import { emptyFieldState, type FieldReviewRow, type FieldState } from "../../field-protocol/state";
import type { FieldStoreHooks } from "../ports";
import { saveDispatchReceipt } from "./dispatch-receipts";
import { readFieldState, saveFieldState } from "./field-state-rows";

const south = emptyFieldState("south");

test("the first start makes what a company begins with, and later ones only test it", async () => {
  const { database, store } = await createFieldStore({ money: "document" });
  const rows = await database.rows();
  const filled = Object.entries(rows).filter(([, { length }]) => length > 0);
  expect(Object.fromEntries(filled.map(([table, { length }]) => [table, length]))).toEqual({
    field_initialization: 1,
    field_server: 1,
    field_financial_initialization: 1,
    field_financial_books: 1,
    field_setup_initialization: 1,
    // The trip's customer, site and truck, and its two materials.
    field_setup_records: 5,
  });

  // The field work given here is empty and the stored one is not, yet the rows stay the same
  // below: on a later start it is not written over what exists.
  await store.initialize([emptyFieldState(COMPANY)]);
  await store.financial.initialize([COMPANY]);
  // Another company alone, one company too many, and none at all. Each list differs from what is
  // stored, so no start may accept it or add to the tables.
  for (const states of [[south], [fieldState(), south], []]) {
    const companyIds = states.map(({ companyId }) => companyId);
    await expect(store.initialize(states)).rejects.toThrow("unavailable");
    await expect(store.financial.initialize(companyIds)).rejects.toThrow("unavailable");
    await expect(store.setup.initialize(companyIds.slice(1))).rejects.toThrow("unavailable");
  }
  await expect(store.addCompany(uuid(1))).rejects.toThrow("unavailable");
  expect(await database.rows()).toEqual(rows);

  const rename = (from: string, to: string) => database.execute(`ALTER TABLE ${from} RENAME TO ${to}`);
  // With the table away the database itself reports an error, and the caller is still told no more
  // than that the store is unavailable.
  await rename("field_initialization", "away");
  await expect(store.initialize([fieldState()])).rejects.toThrow("unavailable");
  await rename("away", "field_initialization");
});

test("a first start that was refused goes on where it ended, and nothing of the refused step is kept", async () => {
  // A start without interruption, as the measure for the one that is refused three times.
  const { database: whole } = await createFieldStore();
  const database = createFieldDatabase();
  // Every call goes on with the same database, and only the named hook throws. The hooks before it
  // pass, so each call gets one step further than the last.
  const start = (refused?: keyof FieldStoreHooks) => {
    const hook = (name: string) => async () => {
      if (name === refused) throw new Error(`${name} refused`);
    };
    const hooks = { empty: hook("empty"), company: hook("company"), journals: hook("journals") };
    return createFieldStore({ database, hooks });
  };

  await expect(start("empty")).rejects.toThrow("empty refused");
  expect((await database.rows())["field_server"]).toEqual([]);
  // The field work was committed before this hook ran and stays. The setup records belong to the
  // refused step and are gone.
  await expect(start("company")).rejects.toThrow("company refused");
  expect(await database.rows()).toMatchObject({ field_server: [{}], field_setup_records: [] });
  await expect(start("journals")).rejects.toThrow("journals refused");
  expect(await database.rows()).toMatchObject({
    field_setup_initialization: [{}],
    field_financial_books: [],
  });
  await start();
  expect(await database.rows()).toEqual(await whole.rows());
});

test.each([
  ["its text was edited", "UPDATE field_server SET payload=replace(payload,'assigned','confirmed')"],
  ["its revision was raised", "UPDATE field_server SET revision=1"],
  ["its row is gone", "DELETE FROM field_server"],
  ["nothing says that it was set up", "DELETE FROM field_initialization"],
  ["a setup record was edited", "UPDATE field_setup_records SET payload=replace(payload,'sand','gold')"],
])("a company's field work is closed once %s", async (_fault, statement) => {
  const { database, store, server } = await createFieldStore();
  await database.execute(statement);
  // Taken after the damage, so the last comparison shows that neither reading nor starting again
  // mends anything: a deleted row is not made anew.
  const rows = await database.rows();
  const read = async () => ({ result: "read" });
  await expect(store.setup.transaction(COMPANY, read, () => {})).rejects.toThrow("unavailable");
  await expect(store.financial.transaction(COMPANY, read, () => {})).rejects.toThrow("unavailable");
  // The inbox is not expected to close over a damaged setup record, only over damage to the field
  // work or its marker.
  if (!statement.includes("setup")) {
    await expect(memoryIntake(server).inbox(COMPANY, office.userId)).rejects.toThrow("unavailable");
  }
  await expect(store.initialize([fieldState()])).rejects.toThrow("unavailable");
  expect(await database.rows()).toEqual(rows);
});

test("a document that no company can have is not opened, whoever sealed it", async () => {
  const { database, server } = await createFieldStore();
  // Each change breaks one rule that is tested after the digest: the company differs from the
  // row's key, revision 1 stands against 0 in the column, and two lists are not arrays. The digest
  // is made for the changed text and therefore fits.
  const wrong = [{ companyId: "south" }, { revision: 1 }, { reviews: null }, { schedules: {} }];
  for (const changes of wrong) {
    const payload = JSON.stringify({ ...fieldState(), ...changes });
    await database.execute("UPDATE field_server SET payload=?,sha256=?", [payload, sha256(payload)]);
    await expect(memoryIntake(server).inbox(COMPANY, office.userId)).rejects.toThrow("unavailable");
  }
});

test("a delivery is downloaded, reported once by two uploads at a time, and approved", async () => {
  const { database, server } = await createFieldStore();
  const intake = memoryIntake(server);
  const [download] = await intake.download(COMPANY, driver.userId);
  const post = () => intake.intake(COMPANY, driver.userId, sealed(deliveryClaim(download!)), "post");
  // Both uploads run at once and carry the same report. The one that comes second must get the
  // first one's answer instead of a refusal or a second claim.
  const [first, second] = await Promise.all([post(), post()]);
  expect(second).toEqual(first);
  await (await intake.openProof(COMPANY, office.userId, "report-1", photo(1).id)).loaded();
  const approved = await intake.review(office.userId, reviewOf(), "post");
  expect(await intake.review(office.userId, reviewOf(), "result")).toEqual(approved);
  const [row] = (await database.rows())["field_server"]!;
  // Each save raises the revision by one, so the whole course took three saves. Had the second
  // upload been stored as well, this would be 4.
  expect(row!["revision"]).toBe(3);
  expect(JSON.parse(row!["payload"] as string)).toMatchObject({
    revision: 3,
    trips: [{ state: "confirmed" }],
    claims: [{ receipt: { review: "approved" } }],
    reviews: [{ requestId: "review-1" }],
  });
});

/**
 * The changes are spread last, so a case can also replace the revision that was just raised, or
 * the company.
 */
const next = (state: FieldState, changes: Partial<FieldState> = {}): FieldState => ({
  ...state,
  revision: state.revision + 1,
  ...changes,
});
const review = (requestId: string, actorId = office.userId) => ({ requestId, actorId }) as FieldReviewRow;

test("a body may save again and again, each document after the one before", async () => {
  const { server } = await createFieldStore();
  const read = () => server.transaction(COMPANY, office.userId, async ({ state }) => state);
  // The second save builds on the document of the first, not on the one the body was given. That
  // one is never altered and still has revision 0 at the end.
  await server.transaction(COMPANY, office.userId, async ({ state, save }) => {
    const second = next(state, { reviews: [review("review-1")] });
    await save(second);
    await save(next(second, { reviews: [...second.reviews, review("review-2")] }));
    expect(state.revision).toBe(0);
  });
  expect(await read()).toMatchObject({ revision: 2, reviews: [{}, {}] });
});

const committed = dispatch(createTrip(1));
test.each<[string, (state: FieldState) => Partial<FieldState>, string]>([
  ["that skips a revision", ({ revision }) => ({ revision: revision + 2 }), "conflict"],
  ["of another company", () => ({ companyId: "south" }), "conflict"],
  ["with two reviews at once", () => ({ reviews: [review("a"), review("b")] }), "conflict"],
  ["with another's review", () => ({ reviews: [review("a", owner.userId)] }), "forbidden"],
  ["with a review under a dispatch request's id", () => ({ reviews: [review(uuid(900))] }), "conflict"],
])("a save %s is refused, and what came before it is dropped with it", async (_fault, changes, reason) => {
  const { database, server } = await createFieldStore();
  // The owner made the dispatch request, while the office saves the review below. Its id is thus
  // taken for every user of the company, not just for the one who used it.
  await database.transaction((tx) =>
    saveDispatchReceipt(tx, owner, committed, dispatchReceipt(committed, owner), digest),
  );
  const rows = await database.rows();
  const saving = server.transaction(COMPANY, office.userId, async ({ state, save }) => {
    // This save is valid and brings the document to revision 1. The case that skips a revision
    // then offers 3 where 2 is due, and its refusal must take back this first save too.
    const first = next(state);
    await save(first);
    await save(next(first, changes(first)));
  });
  await expect(saving).rejects.toThrow(reason);
  expect(await database.rows()).toEqual(rows);
});

test("a reviewer whose sign-in ends while the review is saved has not reviewed", async () => {
  const { database, store } = await createFieldStore();
  const rows = await database.rows();
  let looks = 0;
  const authorize = () => {
    // The first look at the sign-in passes and the second throws, so the transaction begins with a
    // valid reviewer and loses it before it can end.
    ensure((looks += 1) < 2, "forbidden");
    return office;
  };
  const saving = store
    .server(authorize, () => at(1))
    .transaction(COMPANY, "token", ({ state, save }) => save(next(state, { reviews: [review("a")] })));
  await expect(saving).rejects.toThrow("forbidden");
  expect(await database.rows()).toEqual(rows);
});

test("of two saves over one revision, the second is refused", async () => {
  const { database } = await createFieldStore();
  await database.transaction(async (tx) => {
    const state = await readFieldState(tx, COMPANY, digest);
    // Raises the stored revision from 0 to 1. The save after it still names 0 as current, so its
    // update finds no row to change, and that is the conflict.
    await saveFieldState(tx, state, next(state), digest);
    await expect(saveFieldState(tx, state, next(state), digest)).rejects.toThrow("conflict");
  });
});
