/*
 * Checks the parsing of membership lists and the states that an access controller passes through.
 * The parser is tried directly with plain rows. The controller gets a source whose promises the
 * test settles by hand, so answers can arrive late or out of order, and a subscriber writes down
 * each state in turn.
 */
import { expect, test } from "vitest";
import { deferred, type Deferred } from "../../test-support/deferred";
import { AccessError } from "../app-api/access-error";
import { FinancialError } from "../money-book/financial-error";
import { createAccessController, parseCompanies, type CompanyMembershipRow } from "./access";

const ID = "ABCDEF00-0000-4000-8000-000000000001";

function row(overrides: Partial<CompanyMembershipRow> = {}): CompanyMembershipRow {
  return { company_id: ID, company_name: "Dela Cruz Hauling", role: "owner", ...overrides };
}
/**
 * The ids differ in their last twelve digits, so 101 rows are refused for their number and not for
 * a repeated id.
 */
function rows(count: number) {
  return Array.from({ length: count }, (_, place) =>
    row({ company_id: `00000000-0000-0000-0000-${String(place).padStart(12, "0")}` }),
  );
}

test("a membership keeps its name as received and its id in lower case", () => {
  const companies = parseCompanies([row({ company_name: "  Dela Cruz " })]);
  expect(companies).toEqual([{ companyId: ID.toLowerCase(), companyName: "  Dela Cruz ", role: "owner" }]);
  expect([companies, companies[0]].every(Object.isFrozen)).toBe(true);
  expect(parseCompanies(rows(100))).toHaveLength(100);
});

// The hole is caught because `Array.from` visits it as undefined, where `map` would skip it. The
// long name has 2 + 118 + 2 = 122 characters: blanks count towards the limit of 120, though a name
// of blanks alone is refused as empty.
test.each([
  ["no list", { 0: row() }],
  ["101 companies", rows(101)],
  ["one company twice", [row(), row({ company_id: ID.toLowerCase() })]],
  ["a hole in the list", Array(1)],
  ["an id with a line end", [row({ company_id: `${ID}\n` })]],
  ["a blank name", [row({ company_name: " \u00A0\u3000" })]],
  ["a name too long only by its blanks", [row({ company_name: `  ${"x".repeat(118)}  ` })]],
  ["an unknown role", [row({ role: "admin" })]],
])("memberships are refused whole: %s", (_, value) => {
  expect(() => parseCompanies(value)).toThrow(new AccessError("unavailable"));
});

/** A source that answers when the test says so. */
function controlled() {
  const waiting: Deferred<CompanyMembershipRow[]>[] = [];
  const access = createAccessController({
    listCompanies() {
      const answer = deferred<CompanyMembershipRow[]>();
      waiting.push(answer);
      return answer.promise;
    },
  });
  // The subscription comes after creation, so the first "signed_out" is not in the list.
  const kinds: string[] = [];
  access.subscribe(() => kinds.push(access.getSnapshot().kind));
  return { access, waiting, kinds };
}

// An empty id is falsy and acts like a refresh. Capitals find nothing, because the parsed ids are
// in lower case and the argument is compared as it stands.
test.each([
  ["refresh", undefined, [row()], "choose_company"],
  ["refresh", undefined, [], "no_access"],
  ["select", ID.toLowerCase(), [row()], "ready"],
  ["select in capitals", ID, [row()], "no_access"],
  ["select nothing", "", [row()], "choose_company"],
  ["refresh", undefined, new AccessError("signed_out"), "signed_out"],
  ["refresh", undefined, new AccessError("mfa_required"), "mfa_required"],
  ["refresh", undefined, new FinancialError("mfa_required"), "mfa_required"],
  ["refresh", undefined, new FinancialError("conflict"), "unavailable"],
  ["refresh", undefined, new Error("offline"), "unavailable"],
  ["refresh", undefined, [row({ role: "boss" })], "unavailable"],
])("%s %s of %j shows %s", async (_, companyId, answer, kind) => {
  const { access, waiting, kinds } = controlled();
  const listing = companyId === undefined ? access.refresh() : access.select(companyId);
  // Listing runs up to the source's promise before it first yields, so "checking" shows at once
  // and `waiting[0]` already exists.
  expect(access.getSnapshot().kind).toBe("checking");
  if (answer instanceof Error) waiting[0]!.reject(answer);
  else waiting[0]!.resolve(answer);
  await listing;
  expect(kinds).toEqual(["checking", kind]);
});

test("only the newest listing speaks, and a reset silences all of them", async () => {
  const { access, waiting, kinds } = controlled();
  const listings = [access.refresh(), access.refresh()];
  // The second listing is answered first. When the older one then fails, its generation has passed
  // and its "signed_out" is dropped.
  waiting[1]!.resolve([row()]);
  await listings[1];
  waiting[0]!.reject(new AccessError("signed_out"));
  await listings[0];
  expect(kinds).toEqual(["checking", "checking", "choose_company"]);

  const late = access.refresh();
  access.reset();
  waiting[2]!.resolve([row()]);
  await late;
  access.reset();
  // The late answer adds nothing between the two resets. The second reset is still announced,
  // although the kind stays the same.
  expect(kinds.slice(3)).toEqual(["checking", "signed_out", "signed_out"]);
});
