import { expect, test } from "vitest";
import { broken } from "../../../test-support/broken";
import { definition, record, SETUP } from "../../../test-support/records/dispatch";
import { COMPANY } from "../../../test-support/records/money";
import { assignedTrip, linked, material, site } from "../../../test-support/records/trips";
import {
  legacySetupRecords,
  parseSetupDefinition,
  parseSetupRecords,
  saveSetup,
  type SetupDefinition,
  type SetupRecord,
} from "./setup-records";

const full = Array.from({ length: 50 }, (_, n) => record(`customer-${n}`));

test.each<[string, object, string]>([
  ["a label with a space before it", { label: " Santos" }, "invalid"],
  ["a label of 161 characters", { label: "x".repeat(161) }, "invalid"],
  ["a customer with a parent", { parentId: "customer-2" }, "invalid"],
  ["a site without a customer", { kind: "site" }, "Invalid ID"],
  ["a truck neither owned nor hired", { kind: "truck" }, "invalid"],
  ["a material without a unit", { kind: "material" }, "invalid"],
  ["a material by the kilo", { kind: "material", unit: "kg" }, "invalid"],
  ["a deleted record", { status: "deleted" }, "invalid"],
  ["a member too many", { legacy: false }, "invalid"],
])("refuses %s", (_name, changes, reason) => {
  expect(() => parseSetupDefinition({ ...definition(), ...changes })).toThrow(reason);
});

test("a stored list belongs to one company, and names each record once", () => {
  expect(parseSetupRecords(SETUP, COMPANY)).toEqual(SETUP);
  expect(() => parseSetupRecords(SETUP, "south")).toThrow("invalid");
  expect(() => parseSetupRecords([...SETUP, SETUP[0]], COMPANY)).toThrow("invalid");
  expect(() => parseSetupRecords([record("a", { version: 0 })], COMPANY)).toThrow("invalid");
  expect(() => parseSetupRecords([...full, record("a")], COMPANY)).toThrow("invalid");
  for (const records of broken([SETUP[1]])) {
    expect(() => parseSetupRecords(records, COMPANY), JSON.stringify(records)).toThrow(
      /^(invalid|Invalid ID)$/,
    );
  }
});

test("trips that are older than the setup list give it its first records", () => {
  const trips = [
    assignedTrip(),
    assignedTrip({
      id: "trip-2",
      truck: linked("truck-2"),
      lines: [{ id: "line-1", material: material("gravel", "load"), quantity: "1" }],
    }),
  ];
  const legacy = legacySetupRecords(COMPANY, trips);
  expect(legacy.map(({ id, kind }) => `${kind} ${id}`)).toEqual([
    "customer customer-1",
    "site site-1",
    "truck truck-1",
    "material sand",
    "material pipe",
    "truck truck-2",
    "material gravel",
  ]);
  expect(legacy[1]).toEqual(
    record("site-1", { kind: "site", label: "site-1 label", parentId: "customer-1", legacy: true }),
  );
  expect(legacy[2]).toMatchObject({ ownership: null, legacy: true });

  const renamed = assignedTrip({
    id: "trip-2",
    customer: linked("customer-1", { label: "CUSTOMER-1 label" }),
  });
  const moved = assignedTrip({
    id: "trip-2",
    customer: linked("customer-2"),
    site: site({ customerId: "customer-2" }),
  });
  for (const contradicting of [renamed, moved, { ...assignedTrip(), companyId: "south" }]) {
    expect(() => legacySetupRecords(COMPANY, [assignedTrip(), contradicting])).toThrow("unavailable");
  }
});

const closed = [
  record("customer-1", { status: "archived" }),
  record("site-1", { kind: "site", parentId: "customer-1", status: "archived" }),
];
const aSite = (changes: Partial<SetupDefinition> = {}) =>
  definition({ kind: "site", parentId: "customer-1", ...changes });

test.each<[string, readonly SetupRecord[], string, number, SetupDefinition, "saved" | "conflict"]>([
  ["the 50th record", full.slice(1), "new", 0, definition(), "saved"],
  ["a 51st", full, "new", 0, definition(), "conflict"],
  ["a record that exists, as new", SETUP, "customer-1", 0, definition(), "conflict"],
  ["another label", SETUP, "customer-1", 1, definition({ label: "Santos & Sons" }), "saved"],
  ["a change of an older version", SETUP, "customer-1", 2, definition(), "conflict"],
  ["a record that is not there", SETUP, "customer-9", 1, definition(), "conflict"],
  ["a legacy record", [record("a", { legacy: true })], "a", 1, definition(), "conflict"],
  ["a truck sold", SETUP, "truck-1", 1, definition({ kind: "truck", ownership: "hired" }), "saved"],
  [
    "a customer turned truck",
    SETUP,
    "customer-1",
    1,
    definition({ kind: "truck", ownership: "owned" }),
    "conflict",
  ],
  [
    "a material in another unit",
    SETUP,
    "sand",
    1,
    definition({ kind: "material", unit: "load" }),
    "conflict",
  ],
  [
    "a site of another customer",
    [...SETUP, record("customer-2")],
    "site-1",
    1,
    aSite({ parentId: "customer-2" }),
    "conflict",
  ],
  ["a site of nobody", SETUP, "new", 0, aSite({ parentId: "truck-1" }), "conflict"],
  ["a site of a legacy customer", [record("customer-1", { legacy: true })], "new", 0, aSite(), "conflict"],
  [
    "a customer given up before their site",
    SETUP,
    "customer-1",
    1,
    definition({ status: "archived" }),
    "conflict",
  ],
  [
    "a customer given up after their site",
    [SETUP[0]!, closed[1]!],
    "customer-1",
    1,
    definition({ status: "archived" }),
    "saved",
  ],
  ["a given-up site of a given-up customer", closed, "site-1", 1, aSite({ status: "archived" }), "saved"],
  ["that site taken up again", closed, "site-1", 1, aSite(), "conflict"],
  ["a new site of that customer", closed, "new", 0, aSite({ status: "archived" }), "conflict"],
])("saving %s", (_name, records, id, expectedVersion, wanted, result) => {
  const save = () => saveSetup(records, COMPANY, id, expectedVersion, wanted);
  if (result === "conflict") {
    expect(save).toThrow("conflict");
    return;
  }
  const place = expectedVersion === 0 ? records.length : records.findIndex((other) => other.id === id);
  const saved = record(id, { ...wanted, version: expectedVersion + 1 });
  expect(save()).toEqual([...records.slice(0, place), saved, ...records.slice(place + 1)]);
});
