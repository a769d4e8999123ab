/*
 * Checks which leases the session guard accepts for work with money, and with which commands. A
 * default lease passes, and each case changes it a little to see whether the answer flips. The
 * helper turns the guard's throw into true or false, so one helper serves both the role tests and
 * the refusals.
 */
import { expect, test } from "vitest";
import { requireFinancialSession, type FinancialLease } from "./financial-session";
import { financialKinds } from "./messages/financial-request";

const NOW = 1_800_000_000_000;
const scope = { companyId: "north", userId: "office-1" };
/**
 * The defaults sit on the edge of what is accepted: the lease ends one millisecond after NOW, and
 * the token has the full 8185 characters. One step further on either side is among the refusals
 * below.
 */
const lease = (overrides: Partial<FinancialLease> = {}): FinancialLease => ({
  ...scope,
  leaseId: "lease-1",
  role: "office",
  active: true,
  online: true,
  aal: "aal2",
  expiresAt: NOW + 1,
  token: "a".repeat(8185),
  ...overrides,
});
const allowed = (given: FinancialLease | null, command?: { kind: (typeof financialKinds)[number] }) => {
  try {
    requireFinancialSession(given, scope, NOW, command);
    return true;
  } catch (error) {
    // A throw with another reason fails the test here, so a crash can't pass for a refusal.
    expect(error).toMatchObject({ reason: "forbidden" });
    return false;
  }
};

test("answers with a copy of a lease that holds", () => {
  const given = lease();
  const copy = requireFinancialSession(given, scope, NOW);
  expect(copy).toEqual(given);
  expect(copy).not.toBe(given);
});

test("the office charges and takes money, and only the owner gives it back or corrects", () => {
  expect(financialKinds.filter((kind) => allowed(lease({ role: "office" }), { kind }))).toEqual([
    "record-charges",
    "record-customer-receipt",
    "allocate-receipt",
  ]);
  expect(financialKinds.filter((kind) => allowed(lease({ role: "owner" }), { kind }))).toEqual(
    financialKinds,
  );
});

test.each<[string, Partial<FinancialLease> | null]>([
  ["nobody signed in", null],
  ["a driver", { role: "driver" }],
  ["another company", { companyId: "south" }],
  ["another member", { userId: "office-2" }],
  ["a member without their authenticator", { aal: "aal1" }],
  ["a removed member", { active: false }],
  ["a phone without network", { online: false }],
  ["a lease that ends now", { expiresAt: NOW }],
  ["a lease without an end", { expiresAt: Infinity }],
  ["a lease without an id", { leaseId: "" }],
  ["no token", { token: "" }],
  ["a token that is too long", { token: "a".repeat(8186) }],
  ["a token with a space", { token: "a b" }],
])("refuses %s", (_name, overrides) => {
  // Null skips the defaults and reaches the guard as a missing lease.
  expect(allowed(overrides && lease(overrides))).toBe(false);
});
