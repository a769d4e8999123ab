import { expect, test } from "vitest";
import { companyName, normalizeContact, optionalName, personName } from "../team/team-names";
import { parseVersion, requireKnownKeys } from "./api-checks";
import { TeamError } from "./team-error";

const REFUSED = new TeamError("invalid_request");
const office = (text: unknown) => normalizeContact("office", text as string);
const driver = (text: unknown) => normalizeContact("driver", text as string);

test.each([
  [personName, "\n Ana \t  Cruz\uFEFFReyes ", "Ana Cruz Reyes"],
  [personName, "😀".repeat(60), "😀".repeat(60)],
  [personName, "😀".repeat(61), REFUSED],
  [personName, "Ana\u200BCruz", REFUSED],
  [personName, "Ana\u202ECruz", REFUSED],
  [personName, " \n", REFUSED],
  [personName, 7, REFUSED],
  [optionalName, undefined, {}],
  [optionalName, "  ", { name: "  " }],
  [optionalName, "Ana\tCruz", REFUSED],
  [optionalName, "Ana\uFEFF", REFUSED],
  [optionalName, "", REFUSED],
  [optionalName, null, REFUSED],
  [companyName, `   ${"x".repeat(120)}   `, "x".repeat(120)],
  [companyName, "x".repeat(121), REFUSED],
  [parseVersion, 2_147_483_646, 2_147_483_646],
  [parseVersion, 2_147_483_647, REFUSED],
  [parseVersion, 0, REFUSED],
  [parseVersion, 1.5, REFUSED],
  [parseVersion, "1", REFUSED],
  [office, " Ana.Cruz+1@Haul.PH ", "ana.cruz+1@haul.ph"],
  [office, "ana@haul.p", REFUSED],
  [office, "ana@haul", REFUSED],
  [office, `${"a".repeat(247)}@haul.ph`, REFUSED],
  [driver, " +12345678 ", "+12345678"],
  [driver, "+123456789012345", "+123456789012345"],
  [driver, "+1234567890123456", REFUSED],
  [driver, "+02345678", REFUSED],
  [driver, "+12 345 678", REFUSED],
])("%o reads %j as %j", (parse, value, result) => {
  if (result === REFUSED) expect(() => parse(value)).toThrow(REFUSED);
  else expect(parse(value)).toEqual(result);
});

test("a key may be missing, but none may be added", () => {
  requireKnownKeys({ name: "x" }, ["name", "role"]);
  expect(() => requireKnownKeys({ name: "x", id: 1 }, ["name"])).toThrow(REFUSED);
});
