import { expect, test, vi } from "vitest";
import { withMoments } from "../../../test-support/moments";
import { createMemoryStorage } from "../../../test-support/phone/storage";
import { settle } from "../../../test-support/server/money-requests";
import { createCompanyDesk, type CompanyDesk } from "../../../test-support/workspaces/company-desk";
import { driver, office, secondOwner } from "../../../test-support/workspaces/preview-workspace";
import type { OperationCommand } from "../../money-book/messages/operation-request";
import type { ActionIntent } from "../../money-book/messages/source-actions";
import { prepareOperationRequest } from "../../requests/operation-journal";
import type { ActionPatch } from "../../requests/source-actions/action-draft";
import type { CompanySessionLease } from "../../session/company-session";
import { workspaceCompanies } from "../sample-company/accounts";

const COMPANY = workspaceCompanies[0]!.id;
const CLAIM = { view: "expense", sourceId: "work-claim" } as const;
const REVIEW = { ...CLAIM, action: "review" } as const;

const request = (command: OperationCommand) =>
  prepareOperationRequest({ protocol: 1, companyId: COMPANY, command });
const rejection = (note = "Not ours") =>
  request({
    kind: "review",
    requestId: "rejection",
    expenseId: "work-claim",
    expectedVersion: 1,
    decision: "rejected",
    note,
  });
const advance = (expectedRevision: number) =>
  request({
    kind: "record-driver-cash",
    requestId: `advance-${expectedRevision}`,
    expectedRevision,
    driverId: driver.id,
    action: "advance",
    amountPesos: "100",
    occurredDate: "2027-01-04",
    reference: `CA ${expectedRevision}`,
    note: "For tolls",
    verified: true,
  });

async function openDesk() {
  const desk = createCompanyDesk();
  const lease = await desk.enter();
  const { service } = desk.runtime;
  const send = (mode: "post" | "result", bytes = rejection(), { userId, token } = lease) =>
    service.send(bytes, userId, token, mode);
  return { ...desk, lease, service, send };
}

/** Takes an action to its end, as its screen does. Returns the last phase. */
async function act(
  { runtime }: CompanyDesk,
  lease: CompanySessionLease,
  intent: ActionIntent,
  patch: ActionPatch,
) {
  const action = runtime.action(lease, intent);
  await action.open();
  action.change(patch);
  await action.review();
  await action.confirm(action.getSnapshot().confirmation!);
  return action.getSnapshot().phase;
}

test("a request is carried out once, however often it comes, and for its sender alone", async () => {
  const { clock, enter, service, send } = await openDesk();
  expect(await send("result")).toEqual({ status: "not_found" });
  const first = await send("post");
  clock.advance(60_000);
  expect(first).toMatchObject({
    status: "committed",
    receipt: { requestId: "rejection", companyId: COMPANY },
  });
  expect([await send("post"), await send("result")]).toEqual([first, first]);
  await expect(send("post", rejection("Not ours at all"))).rejects.toThrow("conflict");
  const colleague = await enter(office);
  await expect(send("post", rejection(), colleague)).rejects.toThrow("conflict");
  expect(service.fault()).toBe("none");
});

test("the next save fails as it was told to, and the one after it is as ever", async () => {
  const { service, send } = await openDesk();
  const told = vi.fn<() => void>();
  service.subscribe(told);
  service.arm("before-post");
  await expect(send("post")).rejects.toThrow("Synthetic interruption before posting");
  expect([service.fault(), await send("result")]).toEqual(["none", { status: "not_found" }]);

  service.arm("lost-reply");
  // The fault waits for a save: asking for a result doesn't meet it.
  await send("result");
  expect(service.fault()).toBe("lost-reply");
  await expect(send("post")).rejects.toThrow("Synthetic reply loss after commit");
  expect([service.fault(), await send("result")]).toMatchObject(["none", { status: "committed" }]);
  expect(told).toHaveBeenCalledTimes(4);
  expect(() => service.arm("both" as never)).toThrow("invalid_request");
});

test("who may not send anything uses up no fault", async () => {
  const { runtime, lease, service, send } = await openDesk();
  service.arm("lost-reply");
  const report = request({
    kind: "submit",
    requestId: "own-claim",
    tripId: "WORK-001",
    category: "toll",
    amountPesos: "90",
    incurredDate: "2027-01-04",
    description: "A driver reports this",
    paymentClaim: "unpaid",
  });
  const elsewhere = rejection().replace(COMPANY, workspaceCompanies[1]!.id);
  await expect(send("post", "{}")).rejects.toThrow("invalid_request");
  await expect(send("post", report)).rejects.toThrow("forbidden");
  await expect(send("post", elsewhere)).rejects.toThrow("forbidden");
  await expect(send("post", rejection(), { ...lease, userId: office.id })).rejects.toThrow("forbidden");
  await expect(send("post", rejection(), { ...lease, token: `${lease.token}x` })).rejects.toThrow("expired");
  await expect(send("both" as never)).rejects.toThrow("forbidden");
  runtime.availability.set({ foreground: false, online: false });
  await expect(send("post")).rejects.toThrow("forbidden");
  expect(service.fault()).toBe("lost-reply");
});

test("a save that its user leaves before it stands is taken back", async () => {
  const { database, runtime, send, enter } = await openDesk();
  // Another writer holds the database: the save waits, and its user leaves meanwhile.
  const left = database.transaction(async () => {
    const saving = send("post");
    await new Promise((resolve) => setTimeout(resolve, 20));
    runtime.account.lock();
    return { saving };
  });
  await expect((await left).saving).rejects.toThrow("forbidden");
  expect(await send("result", rejection(), await enter())).toEqual({ status: "not_found" });
});

test("the pages of a list are of one moment, and each form offers what is open now", async () => {
  const desk = await openDesk();
  const { runtime, lease, send } = desk;
  const read = runtime.read(lease);
  await read.select({ view: "expenses", subjectId: null, from: null, to: null });
  expect(read.getSnapshot().data?.rows.map(({ sourceId }) => sourceId)).toEqual([
    "work-company-toll",
    "work-personal",
    "work-fuel",
    "work-claim",
  ]);

  for (let revision = 11; revision < 40; revision += 1) await send("post", advance(revision));
  await read.select({ view: "driver", subjectId: driver.id, from: null, to: null });
  expect(read.getSnapshot().data).toMatchObject({ matching: 30, page: 0, pages: 2 });
  expect(await act(desk, lease, REVIEW, { decision: "rejected", note: "Not ours" })).toBe("completed");
  await read.page(1);
  expect(read.getSnapshot().phase).toBe("changed");

  const contextOf = async (intent: ActionIntent) => {
    const action = runtime.action(lease, intent);
    await action.open();
    return action.getSnapshot().bundle?.context;
  };
  const split = await contextOf({ view: "expense", sourceId: "work-fuel", action: "allocate-fuel" });
  expect(split?.trips.map(({ label }) => label)).toEqual([
    "WORK-001 · Sample trip",
    "WORK-003 · Sample trip",
  ]);
  const cash = await contextOf({ view: "cash", sourceId: "work-advance", action: "record-driver-cash" });
  expect(cash?.cashExpenses.map(({ id }) => id)).toEqual(["work-fuel", "work-company-toll"]);
  expect(await contextOf(REVIEW)).toBeUndefined();
});

test("a save that the book refuses by now is given up, and its sender goes on", async () => {
  const desk = await openDesk();
  const { runtime, lease, service, enter } = desk;
  service.arm("before-post");
  expect(await act(desk, lease, REVIEW, { decision: "rejected", note: "Not ours" })).toBe("pending");
  const colleague = await enter(secondOwner);
  expect(await act(desk, colleague, REVIEW, { decision: "rejected", note: "A copy" })).toBe("completed");

  const again = await enter();
  const { recovery, ...navigation } = runtime.navigation(again);
  await navigation.select(CLAIM);
  navigation.openRecovery();
  await settle(recovery);
  expect(recovery.getSnapshot().message).toBe(
    "Refused request discarded. Nothing was saved. New work can continue.",
  );
  const checklist = { view: "trip", sourceId: "WORK-003", action: "set-coverage" } as const;
  const cover = { category: "toll", state: "not_applicable", reason: "No toll road" } as const;
  expect(await act(desk, again, checklist, cover)).toBe("completed");
});

test("an app that ends in the middle of a sign-in or sign-out bars nobody from the next", async () => {
  const storage = createMemoryStorage();
  const { secureStore, items } = storage;
  const moments: (readonly [string, string])[][] = [];
  const remember = () => void moments.push([...items]);
  const desk = createCompanyDesk({ ...storage, secureStore: withMoments(secureStore, remember) });
  await desk.runtime.initialize();
  moments.length = 0;
  await desk.enter();
  await desk.runtime.account.signout();
  for (const moment of moments) {
    const left = await storage.afterKill();
    left.items.clear();
    for (const [item, text] of moment) left.items.set(item, text);
    const next = createCompanyDesk(left);
    expect((await next.enter(office)).role).toBe("office");
  }
});
