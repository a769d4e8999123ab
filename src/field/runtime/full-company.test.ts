import { expect, test } from "vitest";
import { createTrip } from "../../../test-support/records/dispatch";
import { uuid } from "../../../test-support/records/field";
import { CUSTOMERS, MATERIALS, STILL_OPEN, TRUCKS } from "../../../test-support/server/full-company";
import { USER } from "../../../test-support/sign-in/tokens";
import { openFullWorkspace } from "../../../test-support/workspaces/full-workspace";
import { manilaDate } from "../../basics/dates";
import { PILOT_FIELD_LIMITS as limits } from "../../field-protocol/limits";
import { financialViews } from "../../money-book/messages/financial-read";

test("a company that is full reads every screen, and goes on with what it has", async () => {
  const { workspace, runtime, lease } = await openFullWorkspace("owner");
  const { review, dispatch, today, finance } = runtime;

  await review.refresh();
  const { rows } = review.getSnapshot();
  expect(rows).toHaveLength(limits.claims - STILL_OPEN);
  const report = rows.find(
    ({ claim, receipt }) => claim.kind === "delivery" && receipt.review === "needs_review",
  )!;
  await review.confirm(report, lease, [], "The site manager called");
  expect(review.getSnapshot().message).toMatch(/^Office delivery review confirmed/);

  const { tripId, lines } = report.download;
  const [{ id: customerId, siteId }] = CUSTOMERS as [(typeof CUSTOMERS)[0]];
  const date = manilaDate(workspace.phone.clock.now());
  const charge = runtime.billingAction(lease, { kind: "record-charges", sourceId: tripId });
  const receipt = runtime.billingAction(lease, { kind: "record-customer-receipt", sourceId: customerId });
  const rates = Object.fromEntries(lines.map(({ id }) => [id, "850"]));
  for (const [action, entered, mark] of [
    [charge, { rates, mode: "included", note: "Agreed" }, { reviewed: true }],
    [
      receipt,
      { date, note: "Counted", amount: "900", method: "cash", reference: "OR 1" },
      { verified: true },
    ],
  ] as const) {
    await action.open();
    action.change(entered);
    action.change(mark);
    await action.review();
    await action.confirm(action.getSnapshot().confirmation!);
    expect(action.getSnapshot()).toMatchObject({ phase: "completed" });
  }

  expect(await today.money()).toMatchObject({ unpriced: { total: STILL_OPEN } });
  expect(await finance.decisions()).not.toHaveLength(0);
  expect((await runtime.financialDirectory()).drivers).toHaveLength(50);
  expect((await runtime.billingDirectory()).trips).toHaveLength(limits.trips - STILL_OPEN);
  const subjects = { customer: customerId, driver: USER, trip: tripId, reimbursements: USER };
  for (const view of financialViews) {
    const reading = runtime.financialRead(lease);
    const subjectId = view in subjects ? subjects[view as keyof typeof subjects] : null;
    expect(await reading.select({ view, subjectId, from: null, to: null })).toBe(true);
    const { pages } = reading.getSnapshot().data!;
    expect(pages === 1 || (await reading.page(pages - 1))).toBe(true);
  }

  const link = (id: string) => ({ id, version: 1 });
  const [truck, material] = [TRUCKS[0]!, MATERIALS[0]!].map(link) as [{ id: string; version: 1 }, never];
  const planned = createTrip(1, {
    customer: link(customerId),
    site: link(siteId),
    truck,
    lines: [{ id: uuid(2), material, quantity: "10" }],
  });
  const assigned = { kind: "assign-trip", tripId: uuid(1), expectedVersion: 1, driverId: USER } as const;
  for (const command of [planned, assigned]) {
    await dispatch.refresh(lease);
    await dispatch.preview(command, lease);
    await dispatch.confirm(dispatch.getSnapshot().preview!);
  }
  expect(dispatch.getSnapshot().directory!.trips).toHaveLength(limits.trips);
});
