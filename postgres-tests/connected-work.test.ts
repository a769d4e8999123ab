import { expect, test } from "vitest";
import type { FieldState } from "../src/field-protocol/state";
import { firstPlans, TRIP } from "../test-support/records/first-plans";
import { until } from "../test-support/until";
import { saveReport } from "../test-support/workspaces/preview-workspace";
import { openConnectedPhone } from "./connected-phone";
import { openHostedCompany } from "./hosted-company";

test("a trip goes to its driver's phone and its report back to the office's, though every answer is lost once", async () => {
  const company = await openHostedCompany();
  const { backend, companyId } = company;
  const { lease, runtime: office } = await openConnectedPhone(company, company.office, 1);
  const { dispatch, review } = office;
  const plans = firstPlans(company);
  for (const plan of plans.slice(0, -1)) await office.dispatchService.send(plan, "post");
  await dispatch.refresh(lease);
  await dispatch.preview(plans.at(-1)!.command, lease);
  backend.failNext("lost-reply", "/dispatch-send");
  expect(await dispatch.confirm(dispatch.getSnapshot().preview!)).toBe(false);
  const assignment = dispatch.getSnapshot().original!;
  expect(await dispatch.result(assignment, lease)).toBe(true);
  const { requestId } = assignment;
  expect(dispatch.getSnapshot()).toMatchObject({ original: null, receipt: { requestId } });

  const driver = await openConnectedPhone(company, company.driver, 2);
  const { field } = driver.runtime;
  await field.download();
  await until(field, () => !field.getSnapshot().busy);
  expect(field.getSnapshot().downloads).toMatchObject([{ tripId: TRIP }]);
  backend.failNext("lost-reply", "/intake");
  await saveReport(driver.runtime, 0, { photos: 2 });
  await until(field, () => field.getSnapshot().queue[0]?.transfer === "uncertain");
  await until(field, () => !field.getSnapshot().busy);
  expect(driver.asked.slice(-3)).toEqual(["storage", "storage", "functions"]);
  // Refused until the phone has ended what it sends by itself.
  await expect.poll(field.sync).toBe(true);
  expect(field.getSnapshot().queue).toMatchObject([{ transfer: "uploaded" }]);

  await review.refresh();
  const [report] = review.getSnapshot().rows;
  const { sourceId, evidence } = report!.claim;
  const photoIds = evidence.map(({ id }) => id);
  for (const id of photoIds) {
    await (await office.service.openProof(companyId, lease.token, sourceId, id)).loaded();
  }
  backend.failNext("lost-reply", "/delivery-review");
  await review.confirm(report!, lease, photoIds, "");
  const approval = review.getSnapshot().original!;
  expect(approval).toMatchObject({ claimId: sourceId });
  await review.result(approval, lease);
  const approved = { receipt: { review: "approved" } };
  expect(review.getSnapshot()).toMatchObject({ original: null, rows: [approved] });
  await field.sync();
  expect(field.getSnapshot().queue).toMatchObject([approved]);

  const { field_server: servers, field_dispatch_completed: saves } = await company.rows();
  const [{ payload }] = servers as [{ payload: string }];
  const { claims, reviews, trips } = JSON.parse(payload) as FieldState;
  expect([claims.length, reviews.length, saves]).toMatchObject([1, 1, { length: plans.length }]);
  expect(trips).toMatchObject([{ id: TRIP, state: "confirmed" }]);
});
