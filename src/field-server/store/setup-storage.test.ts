import { expect, test } from "vitest";
import { record, SETUP } from "../../../test-support/records/dispatch";
import { fieldState } from "../../../test-support/records/field";
import { COMPANY } from "../../../test-support/records/money";
import { createFieldStore } from "../../../test-support/server/field-server";
import type { SetupRecord } from "../../field-protocol/dispatch/setup-records";
import type { FieldState } from "../../field-protocol/state";
import type { FieldServerStore, Recheck } from "../ports";

const save = (
  { setup }: FieldServerStore,
  change: (records: readonly SetupRecord[]) => readonly SetupRecord[],
  check: Recheck = () => {},
) =>
  setup.transaction(
    COMPANY,
    (_tx, state: FieldState, records) => ({
      result: "saved",
      next: { records: change(records), state: { ...state, revision: state.revision + 1 } },
    }),
    check,
  );
const read = ({ setup }: FieldServerStore) =>
  setup.transaction(
    COMPANY,
    (_tx, { revision }, records) => ({ result: { revision, records } }),
    () => {},
  );

/** One record more, one renamed, and the others as they were. */
const extended = (records: readonly SetupRecord[]) => [
  record("truck-2", { kind: "truck", label: "Truck 8", ownership: "hired" }),
  ...records.map((each) => (each.id === "truck-1" ? { ...each, version: 2, label: "Old truck" } : each)),
];

test("the office's list grows and changes together with the field work", async () => {
  const { store } = await createFieldStore({ state: fieldState([]) });
  await save(store, () => SETUP);
  await save(store, extended);
  const { revision, records } = await read(store);
  expect(revision).toBe(2);
  expect(records).toHaveLength(SETUP.length + 1);
  expect(records).toEqual(expect.arrayContaining(extended(SETUP)));
});

test.each<[string, string, (records: readonly SetupRecord[]) => readonly SetupRecord[]]>([
  ["drops a record", "conflict", (records) => records.slice(1)],
  ["begins a record at version 2", "conflict", (records) => [...records, record("new", { version: 2 })]],
  ["adds a legacy record", "conflict", (records) => [...records, record("new", { legacy: true })]],
  [
    "changes a record under its old version",
    "conflict",
    (records) => records.map((each) => ({ ...each, label: "New" })),
  ],
  ["skips a version", "conflict", (records) => records.map((each) => ({ ...each, version: 3 }))],
  [
    "makes a record a legacy one",
    "conflict",
    (records) => records.map((each) => ({ ...each, version: 2, legacy: true })),
  ],
  ["holds more than 50", "invalid", () => Array.from({ length: 51 }, (_, n) => record(`customer-${n}`))],
])("a list that %s is refused", async (_fault, reason, change) => {
  const { database, store } = await createFieldStore({ state: fieldState([]) });
  await save(store, () => SETUP);
  const rows = await database.rows();
  await expect(save(store, change)).rejects.toThrow(reason);
  expect(await database.rows()).toEqual(rows);
});

test("records that were derived from older trips never change", async () => {
  const { store } = await createFieldStore();
  const { records } = await read(store);
  expect(records.every(({ legacy }) => legacy)).toBe(true);
  const renamed = records.map((each) => ({
    ...each,
    version: 2,
    legacy: false,
    ownership: each.kind === "truck" ? ("owned" as const) : null,
  }));
  await expect(save(store, () => renamed)).rejects.toThrow("conflict");
});

test("a sign-in that ends at any moment stops the save, but what is committed stays", async () => {
  const { store } = await createFieldStore({ state: fieldState([]) });
  for (const [moment, revision] of [0, 0, 0, 0, 1].entries()) {
    let checks = 0;
    const check = async () => {
      if ((checks += 1) > moment) throw new Error("signed out");
    };
    await expect(save(store, () => SETUP, check)).rejects.toThrow("signed out");
    expect(await read(store)).toMatchObject({ revision });
  }
});
