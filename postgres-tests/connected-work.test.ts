import { expect, test } from "vitest";
import { reviewOf } from "../test-support/field";
import { saveReport } from "../test-support/field-workspace";
import { until } from "../test-support/until";
import { openConnectedPhone } from "./connected-phone";
import { firstPlans, openHostedCompany, TRIP } from "./hosted-company";

test("a report reaches the office behind its photos, from one phone to the other", async () => {
  const company = await openHostedCompany();
  const { backend, companyId } = company;
  const office = await openConnectedPhone(company, company.office, 1);
  const { dispatchService, review, service } = office.runtime;
  for (const plan of firstPlans(company)) await dispatchService.send(plan, "post");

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
  await field.sync();
  expect(field.getSnapshot().queue).toMatchObject([{ transfer: "uploaded" }]);

  await review.refresh();
  const { sourceId: claimId, evidence } = review.getSnapshot().rows[0]!.claim;
  const viewedPhotoIds = evidence.map(({ id }) => id);
  const { token } = office.lease;
  for (const id of viewedPhotoIds) await service.openProof(companyId, token, claimId, id);
  const approval = reviewOf({ companyId, claimId, viewedPhotoIds });
  expect(await service.review(token, approval, "post")).toMatchObject({ status: "reviewed" });
  await field.sync();
  expect(field.getSnapshot().queue).toMatchObject([{ receipt: { review: "approved" } }]);
});
