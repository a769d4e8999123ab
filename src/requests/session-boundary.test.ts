import { expect, test } from "vitest";
import { createClock } from "../../test-support/clock";
import { COMPANY, driver, office } from "../../test-support/records/money";
import { createSeat } from "../../test-support/server/money-requests";
import { createOfficeSessionBoundary } from "./session-boundary";

const scope = { companyId: COMPANY, userId: office.userId };
const DAY_MS = 86_400_000;

function openBoundary(member = office) {
  const clock = createClock();
  const seat = createSeat(member);
  const boundary = createOfficeSessionBoundary(scope, seat, clock);
  const stops: string[] = [];
  boundary.subscribe(() => stops.push(boundary.session() ? "working" : "stopped"));
  return { clock, seat, boundary, stops };
}

test("work lasts as long as the session it was started under, however long that is", () => {
  const { clock, seat, boundary, stops } = openBoundary();
  seat.signIn({ expiresAt: clock.now() + 60 * DAY_MS });
  stops.length = 0;
  const lease = boundary.start();
  expect(boundary.current(lease)).toBe(lease);
  expect(boundary.session()).toBe(seat.getSnapshot());
  clock.advance(60 * DAY_MS - 1);
  expect(boundary.current(lease)).toBe(lease);
  clock.advance(1);
  expect(stops).toEqual(["stopped"]);
  expect(() => boundary.current(lease)).toThrow("forbidden");
  expect(() => boundary.start()).toThrow("forbidden");
  expect(stops).toEqual(["stopped"]);
});

test("any change of the session, and any pause, stops the work until it is started anew", () => {
  const { seat, boundary, stops } = openBoundary();
  const ends = [seat.signIn, seat.signOut, boundary.suspend, boundary.resume, boundary.dispose];
  for (const end of ends) {
    seat.signIn();
    boundary.resume();
    const earlier = boundary.start();
    const lease = boundary.start();
    stops.length = 0;
    expect(() => boundary.current(earlier)).toThrow("forbidden");
    expect([boundary.current(lease), stops]).toEqual([lease, []]);
    end();
    expect(stops).toEqual(["stopped"]);
    expect(() => boundary.current(lease)).toThrow("forbidden");
  }
  boundary.resume();
  seat.signIn();
  expect([boundary.isDisposed(), boundary.session(), stops]).toEqual([true, null, ["stopped"]]);
  expect(() => boundary.start()).toThrow("forbidden");
});

test("a session that ran out while the phone slept is noticed by whoever asks for it", () => {
  const { clock, seat, boundary, stops } = openBoundary();
  const lease = boundary.start();
  clock.now = () => seat.getSnapshot()!.expiresAt;
  expect([boundary.session(), stops]).toEqual([null, []]);
  expect(() => boundary.current(lease)).toThrow("forbidden");
  expect(stops).toEqual(["stopped"]);
});

test("drivers can't start office work", () => {
  const { boundary } = openBoundary(driver);
  expect(() => boundary.start()).toThrow("forbidden");
});
