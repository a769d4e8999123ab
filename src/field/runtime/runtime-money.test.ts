import { expect, test } from "vitest";
import { openOfficeAfterReports } from "../../../test-support/workspaces/office-after-reports";
import { driver } from "../../../test-support/workspaces/preview-workspace";
import { manilaDate } from "../../basics/dates";
import { PendingFieldFinancialRequest } from "../services/billing-service";

/** The owner, with an expense in the company's book that a driver reported. */
async function ownerAtWork() {
  const workspace = await openOfficeAfterReports([{ kind: "expense", amount: "250", description: "Skyway" }]);
  const { finance, review } = workspace.runtime;
  const { claim } = review.getSnapshot().rows[0]!;
  const intent = await finance.prepare(claim.sourceId);
  const { view, sourceId } = intent;
  return { ...workspace, claim, intent, record: { view, sourceId } };
}

test("the owner decides on an expense, loses the answer, and settles it before anything else", async () => {
  const { runtime, lease, claim, intent, record } = await ownerAtWork();
  const records = runtime.financialNavigation(lease);
  await records.select(record);
  expect(records.getSnapshot()).toMatchObject({ phase: "ready", actions: ["review"] });

  const action = runtime.financialAction(lease, intent);
  await action.open();
  const { context } = action.getSnapshot().bundle!;
  for (const { id } of claim.evidence) {
    const proof = await runtime.finance.openProof(lease.companyId, lease.token, claim.sourceId, id);
    await proof.loaded();
    action.viewed(id, context);
  }
  action.change({ decision: "approved", note: "Seen" });
  expect(await action.review()).toBe(true);
  runtime.finance.arm!("lost-reply");
  expect(await action.confirm(action.getSnapshot().confirmation!)).toBe(false);
  expect(action.getSnapshot().phase).toBe("pending");
  expect(await runtime.today.money()).toEqual({ pending: true });
  expect((await runtime.billingDirectory()).pending).toBe("operation");
  const opening = { kind: "record-opening", sourceId: driver.id, target: "driver" } as const;
  await expect(runtime.billingContext(opening)).rejects.toEqual(
    new PendingFieldFinancialRequest("operation"),
  );

  const recovery = runtime.financialRecovery(lease);
  await recovery.read();
  expect(await recovery.reconcile()).toBe(true);
  expect(recovery.getSnapshot().journal?.completed?.receipt).toMatchObject({ kind: "review" });
  expect(await runtime.finance.decisions()).toMatchObject([{ status: "approved" }]);
});

test("the owner bills, and reads what it came to", async () => {
  const { runtime, lease, phone } = await ownerAtWork();
  const { customers } = await runtime.billingDirectory();
  expect((await runtime.financialDirectory()).drivers.map(({ id }) => id)).toContain(driver.id);
  const customerId = customers[0]!.id;
  const receipt = { kind: "record-customer-receipt", sourceId: customerId } as const;
  const action = runtime.billingAction(lease, receipt);
  await action.open();
  action.change({
    date: manilaDate(phone.clock.now()),
    method: "cash",
    note: "Counted",
    amount: "900",
    reference: "OR 1",
  });
  action.change({ verified: true });
  expect(await action.review()).toBe(true);
  runtime.billing.arm!("before-post");
  expect(await action.confirm(action.getSnapshot().confirmation!)).toBe(false);

  const recovery = runtime.billingRecovery(lease);
  await recovery.read();
  await recovery.reconcile();
  expect(await recovery.retryOriginal()).toBe(true);
  const account = runtime.financialRead(lease);
  expect(await account.select({ view: "customer", subjectId: customerId, from: null, to: null })).toBe(true);
  expect(account.getSnapshot().data?.summary).toMatchObject({ received: 90_000 });
});

test("what was read under one sign-in is shown to nobody after it", async () => {
  const { runtime, lease, record } = await ownerAtWork();
  const records = runtime.financialNavigation(lease);
  await records.select(record);
  const account = runtime.financialRead(lease);
  await account.select({ view: "expenses", subjectId: null, from: null, to: null });
  runtime.lock();
  expect([records.getSnapshot().detail, account.getSnapshot().data]).toEqual([null, null]);
  await expect(runtime.financialDirectory()).rejects.toThrow("forbidden");
});
