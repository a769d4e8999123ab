/*
 * Takes a company through a day's work as its phones do it: plans, a trip, photos and claims,
 * reviews, charges and the reading of accounts. The steps build on one another, and the versions
 * and revisions expected later hold only in this order. Both phones share a fetcher that notes
 * which operations were answered, and the end compares these with FIELD_OPERATIONS, so an
 * operation added there fails the test until some step uses it.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { json } from "../src/field-protocol/checks";
import type { FieldClaim } from "../src/field-protocol/claim";
import type { FieldDownload } from "../src/field-protocol/download";
import { FIELD_OPERATIONS } from "../src/field-server/hosted/field-operations";
import {
  collectionClaim,
  deliveryClaim,
  expenseClaim,
  reviewOf,
  sealed,
} from "../test-support/records/field";
import { CUSTOMER, firstPlans, TRIP } from "../test-support/records/first-plans";
import { recordCharges, reviewExpense } from "../test-support/records/money";
import { downloadTrips, openHostedCompany, photoFile } from "./hosted-company";

test("a day of work passes over the network, and every operation is answered", async () => {
  // The server warns of the report whose photo has not arrived.
  const warnings = vi.spyOn(console, "warn").mockImplementation(() => {});
  onTestFinished(() => warnings.mockRestore());
  const company = await openHostedCompany();
  const { backend, companyId } = company;
  const asked = new Set<string>();
  const noting: typeof backend.fetcher = async (address, init) => {
    const reply = await backend.fetcher(address, init);
    // Takes the last part of a field address, so one ending in "/field/inbox" gives "inbox". The
    // earlier "/field/v1/" doesn't match, as more path follows it. Addresses of other services
    // give nothing.
    const [, operation] = /\/field\/([\w-]+)(?:\?|$)/.exec(address) ?? [];
    // A refused request doesn't count as answered.
    if (operation && reply.ok) asked.add(operation);
    return reply;
  };
  const office = await company.phoneOf(company.office, "aal2", noting);
  const driver = await company.phoneOf(company.driver, "aal1", noting);

  /** Posts over a line that loses the answer, and finds out what became of it. A repeat changes nothing. */
  async function post<Result>(operation: string, send: (mode: "post" | "result") => Promise<Result>) {
    backend.failNext("lost-reply", `/${operation}`);
    // The phone learns only that there was no answer. Whether the work was done is what "result"
    // finds out.
    await expect(send("post")).rejects.toMatchObject({ reason: "unavailable" });
    const result = await send("result");
    expect(await send("post")).toEqual(result);
    return result;
  }

  const plans = firstPlans(company);
  // Each plan is finished before the next is previewed, since that is checked against what is
  // stored by then.
  for (const plan of plans) {
    await office.dispatch.preview(plan);
    await office.dispatch.validate(plan);
    expect(await post("dispatch-send", (mode) => office.dispatch.send(plan, mode))).toMatchObject({
      status: "committed",
    });
  }
  expect(await office.dispatch.directory()).toMatchObject({ trips: [{ state: "assigned" }] });

  const [download] = (await downloadTrips(driver)) as [FieldDownload];
  const { photo, bytes } = photoFile(1);
  // Both claims name the same photo, but it is uploaded once under each report.
  const claims = [
    deliveryClaim(download, 1, { evidence: [photo] }),
    { ...expenseClaim(download, 2), evidence: [photo] } as FieldClaim,
  ];
  for (const claim of claims) {
    const wire = sealed(claim);
    const send = (mode: "post" | "result") => driver.intake.intake(companyId, driver.token, wire, mode);
    // The report comes before its photo and is turned away for now. The same sealed report is
    // taken in once the photo is there.
    await expect(send("post")).rejects.toMatchObject({ reason: "unavailable" });
    await driver.evidence.upload(driver, driver.userId, claim.sourceId, photo, bytes);
    // A phone may upload again when it has lost the answer, so the repeat must not fail.
    await driver.evidence.upload(driver, driver.userId, claim.sourceId, photo, bytes);
    expect(await post("intake", send)).toMatchObject({ status: "received" });
  }

  expect(await office.intake.inbox(companyId, office.token)).toHaveLength(2);
  for (const { sourceId } of claims) {
    const { uri } = await office.intake.openProof(companyId, office.token, sourceId, photo.id);
    // The link is opened without any headers, so it has to be enough by itself.
    expect(new Uint8Array(await (await backend.fetcher(uri, {})).arrayBuffer())).toEqual(bytes);
  }
  const review = reviewOf({ companyId, viewedPhotoIds: [photo.id] });
  expect(
    await post("delivery-review", (mode) => office.intake.review(office.token, review, mode)),
  ).toMatchObject({ status: "reviewed" });

  const [, { sourceId: expenseReport }] = claims as [FieldClaim, FieldClaim];
  // Preparing turns the report into an expense. The steps below use the sourceId it returns, not
  // the report's own.
  const intent = (await office.financial.prepare(expenseReport)) as { sourceId: string; view: "expense" };
  const source = { protocol: 1, companyId, sourceId: intent.sourceId, view: intent.view };
  const reader = [office.userId, office.role, office.token] as const;
  expect(await office.readers.cost.read(source, ...reader)).toMatchObject({ expense: { status: "pending" } });
  const form = { ...source, action: "review" };
  expect(await office.readers.context.read(form, ...reader)).toMatchObject({ attachments: [photo] });
  const decision = reviewExpense({ expenseId: intent.sourceId, viewedAttachmentIds: [photo.id] });
  // Encoded once, so that the post, the question for its result and the repeat all carry the same
  // request.
  const decided = json({ protocol: 1, companyId, command: decision });
  expect(
    await post("financial-send", (mode) => office.financial.send(decided, office.userId, office.token, mode)),
  ).toMatchObject({ status: "committed" });
  expect(await office.financial.decisions()).toMatchObject([{ status: "approved" }]);
  expect(await driver.financial.outcomes()).toMatchObject({ rows: [{}] });

  expect(await office.billingReads.directory()).toMatchObject({ trips: [{ id: TRIP, billable: true }] });
  const charge = { kind: "record-charges", sourceId: TRIP } as const;
  expect(await office.billingReads.context(charge)).toMatchObject({ revision: 2 });
  // The expected revision is the 2 that was just read. Once the charges are committed, the
  // driver's cash below is read at revision 3.
  const command = recordCharges({
    tripId: TRIP,
    expectedTripVersion: 4,
    expectedRevision: 2,
    rates: [{ sourceLineId: download.lines[0]!.id, ratePesos: "150" }],
  });
  const bill = { protocol: 1, companyId, command } as const;
  expect(await office.billingReads.preview(bill)).toMatchObject({ label: "Santos Builders" });
  expect(
    await post("billing-send", (mode) => office.billing.send(json(bill), office.userId, office.token, mode)),
  ).toMatchObject({ status: "committed" });

  const cash = { protocol: 1, companyId, view: "driver-cash", sourceId: driver.userId };
  expect(await office.readers.money.read(cash, ...reader)).toMatchObject({ revision: 3 });
  const listing = { page: 0, snapshot: null, from: null, to: null };
  const statement = { protocol: 1, companyId, view: "customer", subjectId: CUSTOMER, ...listing };
  expect(await office.readers.financial.read(statement, ...reader)).toMatchObject({ total: 1 });
  expect(await office.readers.directory()).toMatchObject({ drivers: [{}] });
  // The only trip has its charges by now, so nothing is left without a price.
  expect(await office.readers.companyMoney()).toMatchObject({ unpriced: { total: 0 } });
  expect(await driver.reportError({ appVersion: "1", screen: "/", message: "Lost", stack: "" })).toBe(true);

  // The collection comes after the revisions have been checked, and has no photo to wait for.
  const collection = collectionClaim(download, 3);
  await driver.intake.intake(companyId, driver.token, sealed(collection), "post");
  await office.intake.seeTo(companyId, office.token, collection.sourceId);
  expect(await driver.intake.fates(companyId, driver.token, [TRIP])).toMatchObject([{ tripId: TRIP }]);

  // Both lists are sorted, because only the set of operations matters and not when each was used.
  expect([...asked].sort()).toEqual(Object.keys(FIELD_OPERATIONS).sort());
});
