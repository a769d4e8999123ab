import { expect, test } from "vitest";
import { deferred } from "../../test-support/deferred";
import { driver, office } from "../../test-support/records/money";
import { claims, openReading } from "../../test-support/server/money-reading";
import { FinancialError } from "../money-book/financial-error";
import type { CompanySessionLease } from "../session/company-session";
import type { FinancialSelection } from "./financial-read-controller";

const EXPENSES: FinancialSelection = { view: "expenses", subjectId: null, from: null, to: null };
const OWN_CASH: FinancialSelection = { ...EXPENSES, view: "driver", subjectId: driver.userId };

test("all pages show the book as the first one found it", async () => {
  const { controller, server } = openReading(claims(45));
  expect(await controller.refresh()).toBe(false);
  expect(await controller.select(EXPENSES)).toBe(true);
  expect(controller.getSnapshot()).toMatchObject({ phase: "ready", data: { page: 0, pages: 3, total: 45 } });
  for (const wrong of [0, -1, 0.5, 3]) expect(await controller.page(wrong)).toBe(false);
  expect(await controller.page(2)).toBe(true);
  expect(controller.getSnapshot().data?.rows).toHaveLength(5);
  expect(controller.getSnapshot()).toBe(controller.getSnapshot());

  server.book = claims(46);
  expect(await controller.page(1)).toBe(false);
  expect(controller.getSnapshot()).toEqual({
    phase: "changed",
    data: null,
    message: "Records changed while you were reading. Refresh to start again from the newest page.",
  });
  expect(await controller.page(1)).toBe(false);
  expect(await controller.refresh()).toBe(true);
  expect(controller.getSnapshot().data).toMatchObject({ page: 0, total: 46 });
});

test("a selection that makes no sense is forgotten, and nothing is read for it", async () => {
  const { controller, server } = openReading(claims(45));
  await controller.select(EXPENSES);
  for (const wrong of [
    { from: "2027-03-02", to: "2027-03-01" },
    { from: "2027-02-30" },
    { subjectId: "driver-1" },
    { view: "cash" as never },
  ]) {
    expect(await controller.select({ ...EXPENSES, ...wrong })).toBe(false);
    expect(controller.getSnapshot()).toMatchObject({
      phase: "error",
      message: "Check the selected account and calendar dates.",
    });
    expect(await controller.refresh()).toBe(false);
  }
  expect(server.asked).toBe(1);
});

test.each<[string, typeof office, Partial<CompanySessionLease> | null, FinancialSelection, string]>([
  ["the office", office, {}, OWN_CASH, "ready"],
  ["the office without its authenticator", office, { aal: "aal1" }, OWN_CASH, "locked"],
  ["the office offline", office, { online: false }, EXPENSES, "offline"],
  ["another member", office, { userId: "office-2" }, EXPENSES, "locked"],
  ["nobody", office, null, EXPENSES, "locked"],
  ["a driver, of their own cash", driver, {}, OWN_CASH, "ready"],
  ["a driver, of all claims", driver, {}, EXPENSES, "ready"],
  ["a driver, of another's cash", driver, {}, { ...OWN_CASH, subjectId: "driver-2" }, "locked"],
  ["a driver, of a trip", driver, {}, { ...OWN_CASH, view: "trip", subjectId: "trip-1" }, "locked"],
])("shows %s what is theirs to see", async (_, member, lease, selection, phase) => {
  const { controller, seat, server } = openReading(claims(45), member);
  if (lease) seat.signIn(lease);
  else seat.signOut();
  expect(await controller.select(selection)).toBe(phase === "ready");
  expect(controller.getSnapshot().phase).toBe(phase);
  expect(server.asked).toBe(phase === "ready" ? 1 : 0);
});

test.each<[string, unknown]>([
  ["locked", new FinancialError("forbidden")],
  ["locked", new FinancialError("mfa_required")],
  ["changed", new FinancialError("conflict")],
  ["error", new FinancialError("unavailable")],
  ["error", new Error("No signal")],
  ["error", {}],
])("is %s when the server says %s", async (phase, answer) => {
  const { controller, reader } = openReading(claims(45));
  reader.read = async () => {
    if (answer instanceof Error) throw answer;
    return answer;
  };
  expect(await controller.select(EXPENSES)).toBe(false);
  expect(controller.getSnapshot()).toMatchObject({ phase, data: null });
});

test("what is shown ends with its session, and answers of a former one are nobody's", async () => {
  const { controller, reader, seat, clock } = openReading(claims(45));
  const endSession = () => clock.advance(seat.getSnapshot()!.expiresAt - clock.now());
  const { read } = reader;
  for (const [end, phase] of [
    [seat.signIn, "locked"],
    [() => seat.signIn({ online: false }), "offline"],
    [endSession, "locked"],
    [controller.suspend, "locked"],
    [controller.resume, "idle"],
  ] as const) {
    seat.signIn({ expiresAt: clock.now() + 30 * 86_400_000 });
    controller.resume();
    await controller.select(EXPENSES);
    end();
    expect(controller.getSnapshot()).toMatchObject({ phase, data: null });

    seat.signIn({ expiresAt: clock.now() + 30 * 86_400_000 });
    controller.resume();
    const line = deferred();
    reader.read = async (...asked) => line.promise.then(() => read(...asked));
    const reading = controller.refresh();
    expect(controller.getSnapshot().phase).toBe("loading");
    expect(await controller.refresh()).toBe(false);
    end();
    line.resolve();
    expect(await reading).toBe(false);
    expect(controller.getSnapshot()).toMatchObject({ phase, data: null });
    reader.read = read;
  }
  controller.dispose();
  controller.resume();
  expect([await controller.select(EXPENSES), controller.getSnapshot().phase]).toEqual([false, "locked"]);
});

test("of two selections the later one is shown, whichever is answered first", async () => {
  const { controller, reader } = openReading(claims(45));
  const { read } = reader;
  const line = deferred();
  reader.read = async (...asked) => line.promise.then(() => read(...asked));
  const earlier = controller.select(EXPENSES);
  reader.read = read;
  expect(await controller.select(OWN_CASH)).toBe(true);
  line.resolve();
  expect(await earlier).toBe(false);
  expect(controller.getSnapshot().data?.view).toBe("driver");
});
