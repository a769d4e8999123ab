/*
 * Tries the field checks of the app API at their limits, in one table of parser, input and
 * outcome. An outcome is either the value returned or the shared `REFUSED` error, which tells the
 * test to expect a throw.
 */
import { expect, test } from "vitest";
import {
  parseCompanyName,
  parseContact,
  parsePersonName,
  parseStoredName,
  parseVersion,
  requireKnownKeys,
} from "./api-checks";
import { TeamError } from "./team-error";

const REFUSED = new TeamError("invalid_request");
const office = (text: unknown) => parseContact("office", text as string);
const driver = (text: unknown) => parseContact("driver", text as string);

test.each([
  [parsePersonName, "\n Ana \t  Cruz\uFEFFReyes ", "Ana Cruz Reyes"],
  [parsePersonName, "😀".repeat(60), "😀".repeat(60)],
  [parsePersonName, "😀".repeat(61), REFUSED],
  [parsePersonName, "Ana\u200BCruz", REFUSED],
  [parsePersonName, "Ana\u202ECruz", REFUSED],
  [parsePersonName, " \n", REFUSED],
  [parsePersonName, 7, REFUSED],
  [parseStoredName, undefined, {}],
  [parseStoredName, "  ", { name: "  " }],
  [parseStoredName, "Ana\tCruz", REFUSED],
  [parseStoredName, "Ana\uFEFF", REFUSED],
  [parseStoredName, "", REFUSED],
  [parseStoredName, null, REFUSED],
  [parseCompanyName, `   ${"x".repeat(120)}   `, "x".repeat(120)],
  [parseCompanyName, "x".repeat(121), REFUSED],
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
  // Compared by identity, so `REFUSED` serves as a marker in the table as well as the expected
  // error.
  if (result === REFUSED) expect(() => parse(value)).toThrow(REFUSED);
  else expect(parse(value)).toEqual(result);
});

test("a key may be missing, but none may be added", () => {
  requireKnownKeys({ name: "x" }, ["name", "role"]);
  expect(() => requireKnownKeys({ name: "x", id: 1 }, ["name"])).toThrow(REFUSED);
});
