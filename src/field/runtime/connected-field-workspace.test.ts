import { expect, test } from "vitest";
import { deferred } from "../../../test-support/deferred";
import { membership } from "../../../test-support/sign-in/sign-in";
import { USER } from "../../../test-support/sign-in/tokens";
import { until } from "../../../test-support/until";
import { createConnectedWorkspace, USER_2 } from "../../../test-support/workspaces/connected-workspace";
import { bill } from "../../../test-support/workspaces/office-after-reports";
import { saveReport } from "../../../test-support/workspaces/preview-workspace";
import { manilaDate } from "../../basics/dates";
import { parseClaim, type FieldClaim } from "../../field-protocol/claim";
import type { FieldInboxRow } from "../../field-protocol/intake";
import type { ExpenseAttachment } from "../../money-book/costs/photos";
import type { CompanyMembershipRow } from "../../session/access";
import type { FieldRuntime } from "./field-runtime";

/** A driver who has downloaded their trips. */
async function driverAtWork() {
  const workspace = await createConnectedWorkspace();
  const { runtime, lease } = await workspace.enter();
  expect(await runtime.field.download()).toBe(true);
  await idle(runtime);
  return { workspace, runtime, lease };
}
const idle = ({ field }: FieldRuntime) =>
  until(field, () => {
    const { busy, sending, photosOnWay } = field.getSnapshot();
    return !busy && sending === "" && photosOnWay === "";
  });
const transfers = ({ field }: FieldRuntime) => field.getSnapshot().queue.map(({ transfer }) => transfer);
const sent = (runtime: FieldRuntime) =>
  until(runtime.field, () => transfers(runtime).every((transfer) => transfer === "uploaded"));

test("a driver's photos arrive before their report, and the office approves what it has seen", async () => {
  const { workspace, runtime } = await driverAtWork();
  await saveReport(runtime, 0, { photos: 3 });
  await sent(runtime);
  const [report] = runtime.field.getSnapshot().queue;
  const { sourceId, evidence } = parseClaim(JSON.parse(report!.wire.bytes), report!.download);
  const photoIds = evidence.map(({ id }) => id);
  const sentInTurn = workspace.asked.filter((asked) => photoIds.includes(asked) || asked === "intake");
  expect(sentInTurn).toEqual([...photoIds, "intake"]);
  await runtime.account.signout();

  const { review, service, session } = runtime;
  const lease = await workspace.signIn(runtime, "office", USER_2);
  await review.refresh();
  const [row] = review.getSnapshot().rows;
  for (const id of photoIds) {
    const photo = await service.openProof(lease.companyId, lease.token, sourceId, id);
    expect(photo.uri).toContain(`/${USER}/${sourceId}/${id}?token=`);
    await photo.loaded();
  }
  await review.confirm(row!, lease, photoIds, "");
  expect(review.getSnapshot().rows[0]?.receipt.review).toBe("approved");
  // A colleague with an older list opens the same photo next. That must not lock their sign-in.
  const late = service.openProof(lease.companyId, lease.token, sourceId, photoIds[0]!);
  await expect(late).rejects.toThrow("conflict");
  expect(session.getSnapshot()).toBe(lease);
  await runtime.account.signout();
  expect([review.getSnapshot().rows, session.getSnapshot()]).toEqual([[], null]);

  await workspace.signIn(runtime);
  await runtime.field.download();
  await until(runtime.field, () => runtime.field.getSnapshot().queue[0]?.receipt?.review === "approved");
});

test("the owner's decisions and trips are settled when their answers are lost", async () => {
  const { workspace, runtime } = await driverAtWork();
  const { account, dispatch, finance, service, today } = runtime;
  await saveReport(runtime, 0, { kind: "expense", amount: "250" });
  await sent(runtime);
  await account.signout();

  const lease = await workspace.signIn(runtime, "owner");
  const [{ claim }] = (await today.inbox(lease.companyId, lease.token)) as [FieldInboxRow];
  const action = runtime.financialAction(lease, await finance.prepare(claim.sourceId));
  await action.open();
  for (const { id } of claim.evidence) {
    await service.openProof(lease.companyId, lease.token, claim.sourceId, id);
    action.viewed(id, action.getSnapshot().bundle!.context);
  }
  action.change({ decision: "approved", note: "Seen" });
  expect(await action.review()).toBe(true);
  workspace.loseReply("financial-send");
  expect(await action.confirm(action.getSnapshot().confirmation!)).toBe(false);
  expect([await today.money(), (await runtime.billingDirectory()).pending]).toEqual([
    { pending: true },
    "operation",
  ]);
  const recovery = runtime.financialRecovery(lease);
  await recovery.read();
  expect(await recovery.reconcile()).toBe(true);
  expect(await finance.decisions()).toMatchObject([{ status: "approved" }]);

  await dispatch.refresh(lease);
  const { id: tripId, version: expectedVersion } = dispatch.getSnapshot().directory!.trips.at(-1)!;
  await dispatch.preview({ kind: "assign-trip", tripId, expectedVersion, driverId: USER }, lease);
  workspace.loseReply("dispatch-send");
  expect(await dispatch.confirm(dispatch.getSnapshot().preview!)).toBe(false);
  expect(await dispatch.result(dispatch.getSnapshot().original!, lease)).toBe(true);
  expect(dispatch.getSnapshot().message).toBe("Saved to the company records.");
});

test("what the office was told is remembered while they are away, and ends with their access", async () => {
  const workspace = await createConnectedWorkspace();
  const { runtime } = await workspace.enter("owner");
  const { account, availability, session, today } = runtime;
  /** Whether the phone says that it has the trips already. */
  const remembers: boolean[] = [];
  workspace.line = (server) => (address, init) => {
    remembers.push("known" in (JSON.parse(init.body as string) as object));
    return server(address, init);
  };
  const read = async () => {
    await until(session, () => session.getSnapshot() !== null);
    expect((await today.directory()).trips).toHaveLength(4);
  };
  await read();
  availability.set({ foreground: false, online: false });
  availability.set({ foreground: true, online: true });
  await read();
  await account.signout();
  await workspace.signIn(runtime, "owner");
  await read();
  expect(remembers).toEqual([false, true, false]);
});

test("whoever opens an expense just as it is decided reads so, and stays signed in", async () => {
  const { workspace, runtime } = await driverAtWork();
  await saveReport(runtime, 0, { kind: "expense", amount: "250" });
  await sent(runtime);
  await runtime.account.signout();

  const lease = await workspace.signIn(runtime, "owner");
  const [{ claim }] = (await runtime.today.inbox(lease.companyId, lease.token)) as [FieldInboxRow];
  const intent = await runtime.finance.prepare(claim.sourceId);
  const [faster, slower] = [intent, intent].map((each) => runtime.financialAction(lease, each));
  await faster!.open();
  faster!.change({ decision: "rejected", note: "Paid twice" });
  await faster!.review();
  // The slower user reads the record before the decision, and what its form needs after it.
  workspace.onWay = async (operation, way) => {
    if (operation !== "context-read" || way === "back") return;
    workspace.onWay = () => {};
    expect(await faster!.confirm(faster!.getSnapshot().confirmation!)).toBe(true);
  };
  expect(await slower!.open()).toBe(false);
  expect(slower!.getSnapshot()).toMatchObject({
    phase: "error",
    message: "This action is no longer available. Return to current source records.",
  });
  expect(runtime.session.getSnapshot()).toBe(lease);
});

test("a money request about a driver who has left since is given up, and its sender stays signed in", async () => {
  const workspace = await createConnectedWorkspace();
  const { runtime, lease } = await workspace.enter("owner");
  const cash = { view: "driver-cash", sourceId: USER_2 } as const;
  const action = runtime.financialAction(lease, { ...cash, action: "record-driver-cash" });
  await action.open();
  const date = manilaDate(new Date(workspace.phone.clock.now()).toISOString());
  action.change({ action: "advance", amount: "100", date, reference: "CA 1", note: "For fuel" });
  action.change({ verified: true });
  expect(await action.review()).toBe(true);
  workspace.onWay = (operation) => {
    if (operation === "financial-send") throw new Error("No signal");
  };
  expect(await action.confirm(action.getSnapshot().confirmation!)).toBe(false);
  workspace.onWay = () => {};
  workspace.driverIds.pop();

  const recovery = runtime.financialRecovery(lease);
  await recovery.read();
  await recovery.reconcile();
  expect(await recovery.retryOriginal()).toBe(false);
  await recovery.read();
  await recovery.reconcile();
  expect(await recovery.discard()).toBe(true);
  expect(await runtime.finance.openWork()).toBeNull();

  // Looking at the money of that driver doesn't lock the user's sign-in, either.
  const records = runtime.financialNavigation(lease);
  expect(await records.select(cash)).toBe(false);
  expect(runtime.session.getSnapshot()).toBe(lease);
});

test("what only the company's book can refuse says why, at its entry", async () => {
  const workspace = await createConnectedWorkspace();
  const { runtime, lease } = await workspace.enter("owner");
  const [customer] = (await runtime.billingDirectory()).customers;
  const date = manilaDate(workspace.phone.clock.now());
  const paid = { date, method: "cash", note: "Counted", amount: "900", reference: "OR 1" } as const;
  const sourceId = await bill({ runtime }, { kind: "record-customer-receipt", sourceId: customer!.id }, paid);
  const refund = runtime.billingAction(lease, { kind: "record-refund", sourceId });
  await refund.open();
  refund.change({
    total: "100",
    date: "2020-01-01",
    method: "cash",
    reference: "RF 1",
    note: "Paid too much",
  });
  refund.change({ verified: true });
  expect(await refund.review()).toBe(false);
  expect(refund.getSnapshot().refusal).toEqual({
    message: `Refund date must be between receipt date (${date}) and today (${date}).`,
    entry: "date",
  });
});

test("a delivery that the company has from another phone is told apart from every other conflict", async () => {
  const { runtime } = await driverAtWork();
  await saveReport(runtime, 0);
  await sent(runtime);
  await saveReport(runtime, 0);
  await until(runtime.field, () => transfers(runtime)[1] === "blocked");
  expect(runtime.field.getSnapshot().queue[1]).toMatchObject({
    blockedReason: "conflict",
    alreadyReported: true,
  });
});

test("a photo that is lost on this phone holds up its own report alone", async () => {
  const { workspace, runtime } = await driverAtWork();
  workspace.hasSignal = false;
  await saveReport(runtime, 0, { photos: 2 });
  await saveReport(runtime, 1);
  await idle(runtime);
  const [report] = runtime.field.getSnapshot().queue;
  const { sourceId, evidence } = parseClaim(JSON.parse(report!.wire.bytes), report!.download);
  const { files } = workspace.phone;
  const photo = await runtime.evidence.fieldEvidence(report!, sourceId).verify(evidence[1]!);
  await files.move(photo, `${photo}.lost`);

  workspace.hasSignal = true;
  expect(await runtime.field.sync()).toBe(false);
  expect([transfers(runtime), workspace.asked.filter((asked) => asked === "intake")]).toEqual([
    ["uncertain", "uploaded"],
    ["intake"],
  ]);
  await files.move(`${photo}.lost`, photo);
  // The storage has the first photo already, which counts as uploaded.
  expect(await runtime.field.sync()).toBe(true);
  expect(transfers(runtime)).toEqual(["uploaded", "uploaded"]);
});

test("what could not be sent goes by itself: a slow photo keeps no other back, and none is sent twice", async () => {
  const { workspace, runtime } = await driverAtWork();
  const { field } = runtime;
  /** The app stays open, and nobody presses anything. */
  const aMinuteLater = async () => {
    workspace.phone.clock.advance(60_000);
    await new Promise((resolve) => setTimeout(resolve, 20));
    await idle(runtime);
    return transfers(runtime);
  };
  workspace.hasSignal = false;
  await saveReport(runtime, 0, { photos: 2 });
  await saveReport(runtime, 1, { kind: "expense", amount: "250", photos: 0 });
  await idle(runtime);
  const { evidence } = JSON.parse(field.getSnapshot().queue[0]!.wire.bytes) as FieldClaim;
  const [first, second] = evidence.map(({ id }) => id);
  // The results of the money are read once a report has arrived, and not after each try in vain.
  const tried = new Set<string>();
  workspace.onWay = (operation) => void tried.add(operation);
  await aMinuteLater();
  expect([tried.has("result"), tried.has("financial-outcomes")]).toEqual([true, false]);
  workspace.hasSignal = true;
  workspace.onWay = (operation) => {
    if (operation === second) throw new Error("Cut off");
  };
  await expect.poll(aMinuteLater).toEqual(["uncertain", "uploaded"]);
  expect(field.getSnapshot().message).toBe(
    "A saved report was not sent yet, because a photo of it did not arrive: the signal may be too weak. The other reports were checked. What waits is tried again by itself from time to time, and at once when you press Sync.",
  );

  workspace.onWay = () => {};
  // The next report lies half entered, and the phone has found a better network.
  field.begin(field.getSnapshot().downloads[1]!, "collection", field.getSnapshot().grant!);
  const { draft } = field.getSnapshot();
  workspace.phone.connect(true);
  await sent(runtime);
  expect(field.getSnapshot().draft).toBe(draft);
  expect(workspace.asked.filter((operation) => [first, second].includes(operation))).toEqual([first, second]);
  workspace.asked.length = 0;
  await field.discard(draft!);
  // The results of the money are read once the draft is discarded. After that, nothing is left to ask.
  await expect.poll(() => workspace.asked).toContain("financial-outcomes");
  const askedInAMinute = async () => {
    workspace.asked.length = 0;
    await aMinuteLater();
    return [...workspace.asked];
  };
  await expect.poll(askedInAMinute).toEqual([]);
});

test("a photo that has arrived is not sent again, also by the next run of the app", async () => {
  const { workspace, runtime } = await driverAtWork();
  workspace.onWay = (operation) => {
    if (operation === "intake") throw new Error("No signal");
  };
  await saveReport(runtime);
  await until(runtime.field, () => transfers(runtime)[0] === "uncertain");
  await idle(runtime);
  runtime.dispose();
  await workspace.kill();

  workspace.onWay = () => {};
  const next = workspace.startField().runtime;
  await next.initialize();
  await next.account.restore();
  await next.account.unlock();
  await next.account.access.select(String(membership("driver").company_id));
  await next.field.unlock(await until(next.session, next.session.getSnapshot));
  await sent(next);
  const [report] = next.field.getSnapshot().queue;
  const [{ id: photoId }] = (JSON.parse(report!.wire.bytes) as FieldClaim).evidence as [ExpenseAttachment];
  expect(workspace.asked.filter((operation) => operation.includes(photoId))).toEqual([
    photoId,
    `whether ${photoId} is there`,
  ]);
});

test("a company without room is asked again rarely, and its driver reads why their reports stay on the phone", async () => {
  const { workspace, runtime } = await driverAtWork();
  const { company, asked, phone } = workspace;
  await saveReport(runtime, 0);
  await sent(runtime);
  company.limits.claims = 1;
  await saveReport(runtime, 1);
  await saveReport(runtime, 1, { kind: "expense", amount: "250", photos: 0 });
  const refused = ["uploaded", "uncertain", "uncertain"];
  await until(runtime.field, () => String(transfers(runtime)) === String(refused));
  await idle(runtime);
  expect(runtime.field.getSnapshot().message).toBe(
    "Your company's records are full, so a saved report was not taken in yet. Nothing of it is lost: it stays on this phone. Tell the Office. What waits is tried again by itself from time to time, and at once when you press Sync.",
  );

  const pass = async (minutes: number) => {
    asked.length = 0;
    for (let minute = 0; minute < minutes; minute += 1) {
      phone.clock.advance(60_000);
      await new Promise((resolve) => setTimeout(resolve, 2));
      await idle(runtime);
    }
  };
  await pass(50);
  expect(asked.filter((operation) => operation === "result" || operation === "intake")).toEqual([]);
  await pass(15);
  expect(asked.filter((operation) => operation === "intake").length).toBeGreaterThan(0);
  expect(transfers(runtime)).toEqual(refused);

  company.limits.claims = 3;
  await runtime.sync.syncNow();
  await sent(runtime);
  expect(asked.filter((operation) => /^[0-9a-f]{8}-/.test(operation))).toEqual([]);
});

test("a photo that the company's storage refuses isn't sent again each minute, and its driver reads why", async () => {
  const { workspace, runtime } = await driverAtWork();
  const { asked, phone } = workspace;
  const isPhoto = (operation: string) => /^[0-9a-f]{8}-/.test(operation);
  workspace.line = (server) => async (address, init) =>
    isPhoto(address.split("/").at(-1)!)
      ? Response.json({ statusCode: "413" }, { status: 400 })
      : server(address, init);
  await saveReport(runtime, 0);
  await until(runtime.field, ({ message } = runtime.field.getSnapshot()) => message.includes("storage"));
  await saveReport(runtime, 1, { kind: "expense", amount: "250", photos: 0 });
  await until(runtime.field, () => String(transfers(runtime)) === "uncertain,uploaded");
  await idle(runtime);
  expect(runtime.field.getSnapshot().message).toBe(
    "A saved report was not sent yet, because your company's storage did not take a photo of it. Nothing of it is lost: it stays on this phone. Tell the Office. The other reports were checked. What waits is tried again by itself from time to time, and at once when you press Sync.",
  );
  for (let minute = 0; minute < 50; minute += 1) {
    phone.clock.advance(60_000);
    await new Promise((resolve) => setTimeout(resolve, 2));
  }
  expect(asked.filter(isPhoto)).toHaveLength(1);

  workspace.line = (server) => server;
  phone.connect(true);
  await sent(runtime);
});

test("a photo that is on its way when the phone is locked goes on, and its report follows it", async () => {
  const { workspace, runtime } = await driverAtWork();
  const { account, field } = runtime;
  const { phone, asked } = workspace;
  const onWay = deferred<string>();
  const arrived = deferred();
  workspace.onWay = async (operation, way) => {
    if (way === "there" || !/^[0-9a-f]{8}-/.test(operation)) return;
    onWay.resolve(operation);
    await arrived.promise;
  };
  await saveReport(runtime);
  const photoId = await onWay.promise;
  phone.moveTo("background");
  expect(field.getSnapshot()).toMatchObject({ grant: null, busy: false, sending: "" });
  phone.moveTo("foreground");
  await account.unlock();
  await account.access.select(String(membership("driver").company_id));
  await until(runtime.session, runtime.session.getSnapshot);
  expect(await field.unlock(runtime.session.getSnapshot()!)).toBe(true);
  arrived.resolve();
  await sent(runtime);
  expect(asked.filter((operation) => operation === photoId || operation === "intake")).toEqual([
    photoId,
    "intake",
  ]);
});

test("each photo is sent once, also when the driver downloads trips while the first is on its way", async () => {
  const { workspace, runtime } = await driverAtWork();
  const { asked } = workspace;
  const onWay = deferred();
  const arrived = deferred();
  workspace.onWay = async (operation, way) => {
    if (way === "there" || !/^[0-9a-f]{8}-/.test(operation)) return;
    onWay.resolve();
    await arrived.promise;
  };
  await saveReport(runtime, 0, { photos: 3 });
  await onWay.promise;
  expect(await runtime.field.download()).toBe(true);
  // By now the next round of the queue has come to the same report.
  await expect.poll(() => asked).toContain("result");
  await new Promise((resolve) => setTimeout(resolve, 20));
  arrived.resolve();
  await sent(runtime);
  await idle(runtime);
  const isSent = (operation: string) => operation === "intake" || /^[0-9a-f]{8}-/.test(operation);
  expect(asked.filter(isSent)).toHaveLength(4);
});

test.each<[what: string, role: string, company: number, mayWorkOffline: boolean]>([
  ["still lists the company", "office", 0, true],
  ["no longer lists the company", "driver", 1, false],
])("a refusal locks the sign-in, and the driver's saved work when the service %s", async (...row) => {
  const [, role, company, mayWorkOffline] = row;
  const { workspace, runtime, lease } = await driverAtWork();
  const { account, field, finance } = runtime;
  const { service } = workspace;
  service.memberships = [membership(role, company)];
  service.calls.length = 0;
  const refusals = [field.download(), finance.outcomes().catch(() => false)];
  expect(await Promise.all(refusals)).toEqual([false, false]);
  expect(account.getSnapshot().kind).toBe("locked");
  expect(service.calls).toEqual(["companies"]);
  expect(await field.unlock(lease)).toBe(mayWorkOffline);
});

test.each<[what: string, memberships: CompanyMembershipRow[]]>([
  ["an answer", [membership("driver")]],
  ["a refusal", []],
])("%s that comes under another lease counts for nobody", async (_, memberships) => {
  const { workspace, runtime } = await driverAtWork();
  const { account, field, session } = runtime;
  const { grant } = field.getSnapshot();
  const arrived = deferred();
  const answered = deferred();
  workspace.onWay = async (_operation, way) => {
    if (way === "there") return;
    arrived.resolve();
    await answered.promise;
  };
  workspace.service.memberships = memberships;
  const download = field.download();
  await arrived.promise;
  await session.refresh();
  answered.resolve();
  expect(await download).toBe(false);
  expect([account.getSnapshot().kind, field.getSnapshot().grant]).toEqual(["ready", grant]);
});

test("a sign-out ends the user's work offline, and everybody's when nobody knows whose it was", async () => {
  const { workspace, runtime, lease } = await driverAtWork();
  const { field, account } = runtime;
  // The service ended the first driver's sign-in. Their trips stay on the phone.
  workspace.service.endSessions();
  await account.restore();
  const second = await workspace.signIn(runtime, "driver", USER_2);
  await field.download();
  await account.signout();
  expect([await field.unlock(second), await field.unlock(lease)]).toEqual([false, true]);

  // The next run of the app finds a sign-in that wasn't opened by the phone's lock.
  await workspace.signIn(runtime);
  await field.download();
  const next = workspace.startField().runtime;
  await next.account.restore();
  workspace.phone.answerPrompt = () => false;
  await next.account.signout();
  expect(next.account.getSnapshot().kind).toBe("signed_out");
  expect(await next.field.unlock(lease)).toBe(false);

  // A sign-out ends the time offline, too, when nobody can read who is signed in.
  await workspace.signIn(next);
  await next.field.download();
  await workspace.store.set("session", "{");
  const last = workspace.startField().runtime;
  await last.account.restore();
  await last.account.signout();
  expect([last.account.getSnapshot().kind, await last.field.unlock(lease)]).toEqual(["unavailable", false]);
});

test("a sign-out ends the sign-in, also when the phone can't store the end of offline work", async () => {
  const { workspace, runtime } = await driverAtWork();
  const { account, field } = runtime;
  await workspace.database.transaction((connection) => connection.exec("DROP TABLE field_grants"));
  await account.signout();
  expect([account.getSnapshot().kind, field.getSnapshot().message]).toEqual([
    "signed_out",
    "Offline access could not be safely disabled. Keep this workspace locked and preserve its data.",
  ]);
});

test("uncaught errors are told to the company's server while somebody works there", async () => {
  const { workspace, runtime, lease } = await driverAtWork();
  const { phone, company } = workspace;
  const { account, session } = runtime;
  phone.throwUncaught(new Error("first"));
  await expect.poll(() => company.reportedErrors.length).toBe(1);
  account.lock();
  phone.throwUncaught(new Error("second"));
  await account.unlock();
  await account.access.select(lease.companyId);
  await until(session, session.getSnapshot);
  runtime.dispose();
  phone.throwUncaught(new Error("third"));
  await new Promise((resolve) => setTimeout(resolve, 10));
  expect(company.reportedErrors.map(({ message }) => message)).toEqual(["Error: first"]);
});
