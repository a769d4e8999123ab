/*
 * Tests the company guard against a small world whose lease and member can be changed between
 * calls. A claim is captured first and checked later, and both must agree with the lease and the
 * authority of that moment. Time stands still at `NOW`, so only the lease's own expiry decides
 * whether it is over.
 */
import { expect, test } from "vitest";
import { COMPANY, owner } from "../../../test-support/records/money";
import type { ActorFacts } from "../../money-book/model/snapshots";
import type { CompanySessionLease } from "../../session/company-session";
import { SessionFailure } from "../../session/session-failure";
import { createCompanyGuard } from "./company-guard";

const NOW = 1000;
const ownerLease: CompanySessionLease = {
  companyId: COMPANY,
  userId: owner.userId,
  role: "owner",
  active: true,
  aal: "aal2",
  online: true,
  expiresAt: NOW + 1,
  token: "a.token",
  leaseId: "lease-1",
};

function createGuard(lease: CompanySessionLease | null = ownerLease) {
  // The guard reads both fields anew on each call, so a test changes them here without building
  // another guard.
  const world = { lease, member: owner as ActorFacts | null };
  const authorize = () => {
    if (!world.member) throw new SessionFailure("expired");
    return world.member;
  };
  const guard = createCompanyGuard({ getSnapshot: () => world.lease }, { authorize }, () => NOW);
  const capture = ({ companyId, userId, role, token } = ownerLease) =>
    guard.capture(companyId, userId, role, token);
  return { world, guard, capture };
}

test("a captured lease holds until another takes its place, an equal one too", () => {
  const { world, guard, capture } = createGuard();
  const lease = capture();
  expect(lease).toBe(ownerLease);
  expect(guard.check(lease)).toBe(lease);

  // Equal in every field but another object: the old lease is refused, while a new capture returns
  // the new one.
  world.lease = { ...ownerLease };
  expect(() => guard.check(lease)).toThrow("forbidden");
  expect(guard.check(capture())).toBe(world.lease);

  // The lease passed here is the current one, so it is the authority that refuses, with its own
  // error.
  world.member = null;
  expect(() => guard.check(world.lease!)).toThrow("expired");
  expect(() => capture()).toThrow("expired");
});

// A lease ends at its expiry and not after it: with the time at 1000, 1001 still holds and 1000 is
// refused.
test.each<Partial<CompanySessionLease>>([
  { role: "driver" },
  { role: "office", aal: "aal1" },
  { online: false },
  { expiresAt: NOW },
  { leaseId: "" },
])("no company money under a lease with %j", (changes) => {
  const { capture } = createGuard({ ...ownerLease, ...changes });
  // The claim carries the same changes as the lease, so a difference between the two cannot be the
  // cause.
  expect(() => capture({ ...ownerLease, ...changes })).toThrow("forbidden");
});

test("what a caller claims must be what both the lease and the authority say", () => {
  const { world, capture } = createGuard();
  for (const claim of [
    { role: "office" },
    { token: "another" },
    { userId: "office-1" },
    { companyId: "south" },
  ])
    expect(() => capture({ ...ownerLease, ...claim } as CompanySessionLease)).toThrow("forbidden");
  // Here claim and lease agree, and only the member that the authority names differs.
  for (const member of [{ role: "office" }, { userId: "office-1" }]) {
    world.member = { ...owner, ...member } as ActorFacts;
    expect(() => capture()).toThrow("forbidden");
  }
  expect(() => createGuard(null).capture()).toThrow("forbidden");
});
