/*
 * Tests when the evaluation's session grants a lease and when that lease ends, with a clock that
 * is moved by hand. Leases are captured from the present snapshot and then checked again after
 * time has passed, another choice was made or the session was disposed.
 */
import { expect, test, vi } from "vitest";
import { createClock } from "../../../test-support/clock";
import { createEvaluationSession, type EvaluationMode } from "./evaluation-session";
import { evaluationCompany } from "./fixtures";

const HOUR_MS = 3_600_000;

function openSession(mode: EvaluationMode = "Owner") {
  const clock = createClock();
  const session = createEvaluationSession(clock.now);
  session.select(mode);
  // Asks with the very values of the present snapshot. A refusal then comes from the situation,
  // not from arguments that do not match.
  const capture = () => {
    const { companyId, userId, role, token } = session.getSnapshot()!;
    return session.capture(companyId, userId, role, token);
  };
  return { clock, session, capture };
}

// The last three situations keep the owner's user id: they change the company, the connection or
// the expiry, and not the role.
test.each<[EvaluationMode, string, "works" | "is refused"]>([
  ["Owner", "evaluation-owner", "works"],
  ["Office", "evaluation-office", "works"],
  ["Driver denied", "evaluation-driver", "is refused"],
  ["Other company", "evaluation-owner", "is refused"],
  ["Offline", "evaluation-owner", "is refused"],
  ["Expired", "evaluation-owner", "is refused"],
])("in the situation %s, %s %s", (mode, userId, outcome) => {
  const { session, capture } = openSession(mode);
  expect([session.mode(), session.getSnapshot()?.userId]).toEqual([mode, userId]);
  if (outcome === "works") expect(session.check(capture())).toBe(session.getSnapshot());
  else expect(capture).toThrow("forbidden");
});

test("a lease lasts an hour, and ends with the next choice, be it the same", () => {
  const { clock, session, capture } = openSession();
  const lease = capture();
  expect(lease).toMatchObject({ companyId: evaluationCompany, expiresAt: clock.now() + HOUR_MS });
  // The end is exclusive: one millisecond before the hour the lease still holds, and at the full
  // hour it is refused.
  clock.advance(HOUR_MS - 1);
  expect(session.check(lease)).toBe(lease);
  clock.advance(1);
  expect(() => session.check(lease)).toThrow("forbidden");

  // Each choice counts up, and token and lease id carry that count. Choosing Owner again therefore
  // makes the old token useless, even for a new capture.
  session.select("Owner");
  expect(() => session.check(lease)).toThrow("forbidden");
  const next = capture();
  expect([next.token === lease.token, next.leaseId === lease.leaseId]).toEqual([false, false]);
  expect(() => session.capture(next.companyId, next.userId, next.role, lease.token)).toThrow("forbidden");
  // An unknown mode is refused before anything changes, so the lease in `next` still holds on the
  // following line.
  expect(() => session.select("Nobody" as never)).toThrow("invalid_request");
  expect(session.check(next)).toBe(next);
});

test("nothing begins again once the evaluation was left", () => {
  const { session } = openSession();
  const told = vi.fn<() => void>();
  session.subscribe(told);
  session.dispose();
  session.select("Office");
  // The one call comes from disposing, which sets the snapshot to null. The later choice returns
  // without telling anybody.
  expect([session.getSnapshot(), told.mock.calls.length]).toEqual([null, 1]);
});
