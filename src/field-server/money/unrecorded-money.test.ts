import { expect, test } from "vitest";
import { collectionClaim, expenseClaim, photo } from "../../../test-support/records/field";
import {
  COMPANY,
  customerOpening,
  driver,
  driverOpening,
  office,
  owner,
  recordDriverCash,
  recordReimbursement,
  reviewCollection,
  reviewExpense,
} from "../../../test-support/records/money";
import { createMoneyServices } from "../../../test-support/server/money-services";
import { cancelTrip, planTrip, type OfficeChange } from "../../../test-support/workspaces/office-changes";
import { createSeeingTo } from "../../field-protocol/changed-reports";
import type { FieldClaim } from "../../field-protocol/claim";
import type { FieldDownload } from "../../field-protocol/download";
import { cashOnHand } from "../../money-book/messages/unrecorded-money";
import type { RecordOpening } from "../../money-book/model/commands";
import { createFieldBillingService } from "./billing-service";
import { createFieldFinancialReaders } from "./financial-readers";

/** Makes another report of what a claim says. */
const ids = (n: number) => ({ sourceId: `report-${n}`, requestId: `request-${n}` });

/** ₱5 of the driver's own. */
function ownExpense(download: FieldDownload): FieldClaim {
  const claim = expenseClaim(download, 5);
  return { ...claim, payload: { ...claim.payload, paymentClaim: "personal_funds" } } as FieldClaim;
}

async function openDesk() {
  const made = await createMoneyServices();
  const readers = createFieldFinancialReaders(made.deps);
  return {
    ...made,
    readers,
    unrecorded: async () => (await readers.companyMoney()).unrecorded,
    /** As the driver is told. */
    async uncounted() {
      made.seat(driver);
      const { uncounted } = await made.service.outcomes();
      made.seat();
      return uncounted!;
    },
    async approve(n: number) {
      const { sourceId: expenseId } = await made.service.prepare(`report-${n}`);
      const { id } = photo(n);
      await made.look(`report-${n}`, id);
      await made.post(reviewExpense({ requestId: `ok-${n}`, expenseId, viewedAttachmentIds: [id] }));
      return expenseId;
    },
  };
}

test("a driver is told of the cash they have on them, and so is who counts it, whatever the office has done so far", async () => {
  const { service, readers, report, post, approve, seat, unrecorded, reassign } = await openDesk();
  async function onHand() {
    seat(driver);
    const { totals, uncounted } = await service.outcomes();
    seat();
    const intent = { view: "driver-cash", sourceId: driver.userId, action: "record-driver-cash" } as const;
    const asked = { protocol: 1, companyId: COMPANY, ...intent } as const;
    const form = await readers.context.read(asked, office.userId, "office", office.userId);
    expect(form.uncounted).toEqual(uncounted);
    return cashOnHand(totals.custodyCentavos, uncounted!);
  }

  await post(recordDriverCash({ amountPesos: "100" }));
  expect([await onHand(), await unrecorded()]).toEqual([100_00, []]);

  await report(
    (download) => expenseClaim(download, 1),
    (download) => collectionClaim(download, 20),
    (download) => expenseClaim(download, 3),
    ownExpense,
  );
  expect(await onHand()).toBe(116_00);
  const { sourceId: collectionId } = await service.prepare("report-20");
  expect(await onHand()).toBe(116_00);

  const id = await approve(1);
  await post(reviewCollection({ collectionId }));
  expect(await onHand()).toBe(116_00);
  const toRecord = { id, description: "Diesel", incurredDate: "2027-03-01", amountCentavos: 1_00 };
  const left = { driverId: driver.userId, spent: 1_00, toRecord, toRepay: null, collected: 0 };
  expect(await unrecorded()).toEqual([left]);

  // After a reassignment nobody can record or decide on any of that, and the driver's cash is still the same.
  await reassign();
  expect([await onHand(), await unrecorded()]).toEqual([116_00, [{ ...left, toRecord: null }]]);
  const again = (download: FieldDownload) => ({ ...expenseClaim(download, 3), ...ids(30) });
  await report(again);
  expect(await onHand()).toBe(116_00);
});

test("reported money of an earlier assignment is in the driver's cash until it was reported again, or is seen to", async () => {
  const { server, report, reassign, uncounted } = await openDesk();
  await report(
    (download) => expenseClaim(download, 3),
    (download) => ({ ...expenseClaim(download, 3), ...ids(4) }),
    (download) => collectionClaim(download, 20),
  );
  const all = { spent: 0, reportedSpent: 6_00, reportedCollected: 20_00 };
  expect(await uncounted()).toEqual(all);
  await reassign();
  expect(await uncounted()).toEqual(all);
  await report((download) => ({ ...collectionClaim(download, 20), ...ids(21) }));
  expect(await uncounted()).toEqual(all);
  await createSeeingTo(server)(COMPANY, office.userId, "report-4");
  expect(await uncounted()).toEqual({ ...all, reportedSpent: 3_00 });
});

test("money that is reported again on a later day, with that day's date, is in the driver's cash once", async () => {
  const { report, reassign, uncounted } = await openDesk();
  await report((download) => expenseClaim(download, 3));
  await reassign();
  await report((download) => {
    const claim = { ...expenseClaim(download, 3), ...ids(4) };
    return { ...claim, payload: { ...claim.payload, incurredDate: "2027-03-02" } } as FieldClaim;
  });
  expect(await uncounted()).toMatchObject({ reportedSpent: 3_00 });
});

test("a payment of a cancelled trip that is reported again from a later one is in the driver's cash once", async () => {
  const { server, report, uncounted } = await openDesk();
  const change = (changeOf: OfficeChange) =>
    server.transaction(COMPANY, office.userId, ({ state, save }) =>
      save({ ...state, ...changeOf(state), revision: state.revision + 1 }),
    );
  const onNextDay = (n: number, reference: string) => (download: FieldDownload) => {
    const claim = { ...collectionClaim(download, 20), ...ids(n) };
    return { ...claim, payload: { ...claim.payload, receivedDate: "2027-03-02", reference } } as FieldClaim;
  };
  await report((download) => collectionClaim(download, 20));
  await change((state) => cancelTrip(state.trips[0]!.id)(state));
  await change(planTrip("trip-of-next-day", driver.userId));
  await report(onNextDay(21, "Second instalment"));
  expect(await uncounted()).toMatchObject({ reportedCollected: 40_00 });
  await report(onNextDay(22, "cr 20"));
  expect(await uncounted()).toMatchObject({ reportedCollected: 40_00 });
});

test("what a driver brought before its report was approved is told beside the cash that they seem to lack", async () => {
  const { report, post, unrecorded } = await openDesk();
  await report((download) => collectionClaim(download, 20));
  await post(recordDriverCash({ action: "handover", amountPesos: "20" }));
  expect(await unrecorded()).toMatchObject([{ spent: 0, collected: 20_00 }]);
});

test("an approved expense is told of until it is recorded as paid, or paid back whole", async () => {
  const { report, post, approve, unrecorded } = await openDesk();
  await report((download) => expenseClaim(download, 1), ownExpense);
  const expenseId = await approve(1);
  const ownId = await approve(5);
  expect(await unrecorded()).toMatchObject([{ toRecord: { id: expenseId }, toRepay: { id: ownId } }]);

  const paid = { amountPesos: "1", expenseId, expectedExpenseVersion: 2 };
  await post(recordDriverCash({ action: "expense", ...paid }));
  const back = { expenseId: ownId, expectedExpenseVersion: 2 };
  await post(recordReimbursement({ ...back, totalReimbursedPesos: "2" }));
  expect(await unrecorded()).toMatchObject([{ toRecord: null, toRepay: { id: ownId } }]);
  const rest = { requestId: "rest", reference: "Rest", totalReimbursedPesos: "5" };
  await post(recordReimbursement({ ...back, ...rest }));
  expect(await unrecorded()).toEqual([]);
});

test("a payment that the book refuses is in the driver's cash once, also when it was reported again or is seen to", async () => {
  const { service, server, report, uncounted } = await openDesk();
  const collected = async () => (await uncounted()).reportedCollected;
  const withReference = (n: number, amountPesos: string, reference: string) => (download: FieldDownload) => {
    const claim = collectionClaim(download, n);
    return { ...claim, payload: { ...claim.payload, amountPesos, reference } } as FieldClaim;
  };
  await report(withReference(1, "20", "cash"), withReference(2, "7", "Cash"));
  await service.prepare("report-1");
  expect(await collected()).toBe(27_00);
  await report(withReference(3, "7", "OR 7"));
  expect(await collected()).toBe(27_00);

  await report(withReference(4, "5", "Cash"));
  expect(await collected()).toBe(32_00);
  await createSeeingTo(server)(COMPANY, office.userId, "report-4");
  expect(await collected()).toBe(27_00);
});

test("what a driver spent and collected before their opening balance doesn't change it", async () => {
  const { deps, request, report, seat, uncounted } = await openDesk();
  const billing = createFieldBillingService(deps);
  async function open(opening: RecordOpening) {
    seat(owner);
    await billing.send(await request(opening), owner.userId, deps.session.getSnapshot()!.token, "post");
  }
  await report(
    (download) => {
      const claim = expenseClaim(download, 3);
      return { ...claim, payload: { ...claim.payload, incurredDate: "2027-02-27" } } as FieldClaim;
    },
    (download) => {
      const claim = collectionClaim(download, 20);
      return { ...claim, payload: { ...claim.payload, receivedDate: "2027-02-27" } } as FieldClaim;
    },
  );
  // The day of the company's first opening balance says nothing of a driver who has none.
  await open(customerOpening());
  expect(await uncounted()).toMatchObject({ reportedSpent: 3_00, reportedCollected: 20_00 });
  await open(driverOpening());
  expect(await uncounted()).toMatchObject({ reportedSpent: 0, reportedCollected: 0 });
});
