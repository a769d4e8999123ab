/*
 * Pins down which catalogue definitions, saves, list queries, pages and replies are accepted, and
 * the normal form they come out in. Ids are given in capitals and expected in small letters, so
 * that normalising is tested along with the checks. Tables pair an input with its result or with
 * the shared refusal.
 */
import { expect, test } from "vitest";
import { TeamError } from "../app-api/team-error";
import {
  parseCatalogueDefinition,
  cataloguePage,
  catalogueList,
  catalogueWrite,
  catalogueSaved,
  catalogueReceipt,
} from "./catalogue-records";

/**
 * Serves twice: as a marker in the tables, compared by identity, and as the error that the parser
 * must throw.
 */
const REFUSED = new TeamError("invalid_request");
const COMPANY = "ABCDEF00-0000-4000-8000-000000000001";
/**
 * Pads the number to twelve digits, so idOf(1) is COMPANY in small letters.
 */
const idOf = (number: number) => `abcdef00-0000-4000-8000-${String(number).padStart(12, "0")}`;

const customer = { kind: "customer", label: "North Builder", status: "active" };
const material = { ...customer, kind: "material", unit: "m3" };
const truck = { ...customer, kind: "truck", ownership: "hired" };
const site = { ...customer, kind: "site", parentId: COMPANY };
const EMPTY = { unit: null, parentId: null, ownership: null };

// Each kind must bring its own key and may not fill one of another kind. The label of 160 emoji is
// 320 UTF-16 units long yet passes, because code points are counted after trimming. The
// ideographic space is trimmed as well, which leaves that label empty.
test.each([
  [customer, { ...customer, ...EMPTY }],
  [
    { ...material, parentId: null },
    { ...material, ...EMPTY, unit: "m3" },
  ],
  [truck, { ...truck, ...EMPTY, ownership: "hired" }],
  [site, { ...site, ...EMPTY, parentId: idOf(1) }],
  [{ ...customer, label: ` ${"😀".repeat(160)} ` }, expect.objectContaining({ label: "😀".repeat(160) })],
  [{ ...customer, label: "x".repeat(161) }, REFUSED],
  [{ ...customer, label: "\u3000 " }, REFUSED],
  [{ ...customer, unit: "m3" }, REFUSED],
  [{ ...material, unit: "M3" }, REFUSED],
  [{ ...material, unit: null }, REFUSED],
  [{ ...site, parentId: null }, REFUSED],
  [{ ...truck, ownership: "leased" }, REFUSED],
  [{ ...customer, notes: "" }, REFUSED],
  [{ ...customer, kind: "constructor" }, REFUSED],
])("the definition %j is %j", (given, result) => {
  if (result === REFUSED) expect(() => parseCatalogueDefinition(given)).toThrow(REFUSED);
  else expect(parseCatalogueDefinition(given)).toEqual(result);
});

const request = { requestId: COMPANY, recordId: null, expectedVersion: 0, definition: customer };
/**
 * An edit names a record and the version seen, here 4, so its save must produce version 5.
 */
const edit = { ...request, recordId: COMPANY, expectedVersion: 4 };

test("a save has one normal form", () => {
  const definition = { ...customer, ...EMPTY };
  const write = { company: idOf(1), request: idOf(1), record: null, expected_version: 0, definition };
  expect(catalogueWrite(COMPANY, request)).toEqual(write);
  expect(catalogueWrite(COMPANY, edit)).toEqual({ ...write, record: idOf(1), expected_version: 4 });
});

// An undefined recordId is not null, so it counts as an edit without a valid id. The version
// 2,147,483,647 is refused here although a record may carry it, since a save on top of it would
// need a number one higher.
test.each([
  { ...request, expectedVersion: 1 },
  { ...request, recordId: undefined },
  { ...edit, expectedVersion: 0 },
  { ...edit, expectedVersion: 2_147_483_647 },
  { ...edit, companyId: COMPANY },
])("the save %j is refused", (save) => {
  expect(() => catalogueWrite(COMPANY, save)).toThrow(REFUSED);
});

// The address is strict about its text: "05" is refused although it reads as 5, and so are a
// repeated or unknown key and a size above 50.
test.each([
  ["kind=truck", { companyId: idOf(1), kind: "truck", afterId: null, pageSize: 50 }],
  [
    `kind=truck&afterId=${COMPANY}&pageSize=50`,
    { companyId: idOf(1), kind: "truck", afterId: idOf(1), pageSize: 50 },
  ],
  ["", REFUSED],
  ["kind=boat", REFUSED],
  ["kind=truck&kind=truck", REFUSED],
  ["kind=truck&order=label", REFUSED],
  ...["0", "05", "51", "100", ""].map((size) => [`kind=truck&pageSize=${size}`, REFUSED] as const),
] as const)("the list query %s", (text, result) => {
  const parse = () => catalogueList(COMPANY, new URLSearchParams(text));
  if (result === REFUSED) expect(parse).toThrow(REFUSED);
  else expect(parse()).toEqual(result);
});

const row = (number: number, changes: object = {}) => ({
  ...customer,
  ...EMPTY,
  id: idOf(number),
  version: 1,
  ...changes,
});

// The query below asks for two records after id 1. A full page must therefore name its last id as
// the next start, and a shorter one must say null outright. Ids must rise and stay above 1.
test.each([
  ["a full page names its last record", [row(2), row(3)], idOf(3), true],
  ["a short page names none", [row(2)], null, true],
  ["ids in capitals come out small", [row(2), row(3, { id: idOf(3).toUpperCase() })], idOf(3), true],
  ["the newest version a record can have", [row(2, { version: 2_147_483_647 })], null, true],
  ["another last record", [row(2), row(3)], idOf(2), false],
  ["nothing said of the next page", [row(2)], undefined, false],
  ["more than was asked for", [row(2), row(3), row(4)], idOf(4), false],
  ["records out of order", [row(3), row(2)], idOf(2), false],
  ["a record twice", [row(2), row(2)], idOf(2), false],
  ["a record of the page before", [row(1)], null, false],
  ["another kind", [row(2, { kind: "truck", ownership: "owned" })], null, false],
])("a page: %s", (_, records, nextAfterId, isTaken) => {
  const query = { companyId: idOf(1), kind: "customer", afterId: idOf(1), pageSize: 2 } as const;
  const parse = () => cataloguePage({ records, nextAfterId }, query);
  if (!isTaken) expect(parse).toThrow(REFUSED);
  else
    expect(parse()).toMatchObject({ records: [{ id: idOf(2) }, {}].slice(0, records.length), nextAfterId });
});

// A new record may come back under any valid id but only as version 1. The edit of record 1 at
// version 4 accepts nothing but record 1 at version 5.
test("a reply counts only when it is the one to this save", () => {
  const created = catalogueWrite(COMPANY, request);
  const edited = catalogueWrite(COMPANY, edit);
  expect(catalogueSaved({ recordId: idOf(9), version: 1 }, created)).toEqual({
    recordId: idOf(9),
    version: 1,
  });
  expect(() => catalogueSaved({ recordId: idOf(9), version: 2 }, created)).toThrow(REFUSED);
  expect(() => catalogueSaved({ recordId: idOf(9), version: 5 }, edited)).toThrow(REFUSED);
  expect(() => catalogueSaved({ recordId: idOf(1), version: 6 }, edited)).toThrow(REFUSED);
});

test("a stored result is taken for the same save, however it was typed", () => {
  const write = catalogueWrite(COMPANY, edit);
  // Differs from the request in the case of its requestId, the spaces around the label and the
  // keys left out, none of which survive the normal form.
  const stored = {
    userId: COMPANY,
    companyId: COMPANY,
    input: { ...edit, requestId: idOf(1), definition: { ...customer, label: " North Builder " } },
    result: { recordId: idOf(1), version: 5 },
  };
  expect(catalogueReceipt(null, write)).toBeNull();
  // The input comes back rebuilt from the normal form, with small ids and explicit nulls, not as
  // it was stored.
  expect(catalogueReceipt(stored, write)).toEqual({
    userId: idOf(1),
    companyId: idOf(1),
    input: { ...edit, requestId: idOf(1), recordId: idOf(1), definition: { ...customer, ...EMPTY } },
    result: { recordId: idOf(1), version: 5 },
  });
  // Each change spoils one thing: the company, the request id, the definition or the record in the
  // result.
  for (const other of [
    { companyId: idOf(2) },
    { input: { ...edit, requestId: idOf(2) } },
    { input: { ...edit, definition: truck } },
    { result: { recordId: idOf(2), version: 5 } },
  ])
    expect(() => catalogueReceipt({ ...stored, ...other }, write)).toThrow(REFUSED);
});
