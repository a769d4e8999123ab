/*
 * Plays whole working days in a preview workspace: drivers download trips and report, the office
 * reviews, plans and handles money, and all of them come and go. The tests use the running
 * services of the workspace and change its surroundings, such as the clock, the network, the files
 * and the foreground. Most follow one pattern, in which something is interrupted or lost and the
 * state on the phone is compared with what the office sees. Helpers below bring a driver to work,
 * type an unfinished report and renew a sign-in.
 */
import { expect, test } from "vitest";
import { until } from "../../../test-support/until";
import {
  createPreviewWorkspace,
  driver,
  office,
  owner,
  revoked,
  secondDriver,
  type PreviewWorkspace,
} from "../../../test-support/workspaces/preview-workspace";
import { parseClaim } from "../../field-protocol/claim";
import type { Trip } from "../../trips/trip";
import { workspaceCompanies, type WorkspaceAccount } from "../sample-company/accounts";

const [north, south] = workspaceCompanies.map(({ id }) => id) as [string, string];

/** A driver who has downloaded the trips of the first company. */
async function driverAtWork() {
  const workspace = await createPreviewWorkspace().open();
  await workspace.enter(driver);
  expect(await workspace.runtime.field.download()).toBe(true);
  return workspace;
}
const transfers = ({ runtime: { field } }: PreviewWorkspace) =>
  field.getSnapshot().queue.map(({ transfer }) => transfer);
/**
 * An empty queue counts as sent at once, so a report must be in the queue before this is called.
 */
const sent = (workspace: PreviewWorkspace) =>
  until(workspace.runtime.field, () => transfers(workspace).every((transfer) => transfer === "uploaded"));

/** Begins a report and types into it, without saving. */
async function typeReport(workspace: PreviewWorkspace) {
  // Waits for running work first, then begins a delivery on the first downloaded trip. The text is
  // cut off in the middle of a word, so that it can be recognised as never saved.
  const { field } = workspace.runtime;
  await workspace.idle();
  const { grant, downloads } = field.getSnapshot();
  expect(field.begin(downloads[0]!, "delivery", grant!)).toBe(true);
  expect(field.edit(field.getSnapshot().draft!, { receiver: "half a na" })).toBe(true);
}
/** Signs in after the phone has lain there for so long that the last sign-in has ended. */
async function signInAnew(workspace: PreviewWorkspace, account: WorkspaceAccount) {
  const { phone, runtime } = workspace;
  phone.moveTo("background");
  // Two hours are more than the one hour for which a local token holds. The expected "signed_out"
  // proves that the old session really ended before the new one begins.
  phone.clock.advance(2 * 60 * 60 * 1000);
  phone.moveTo("foreground");
  await runtime.account.restore();
  expect(runtime.account.getSnapshot().kind).toBe("signed_out");
  await workspace.enter(account);
}
/**
 * Undefined when no report is being entered, which tells a draft that is gone from one that is
 * empty.
 */
const typed = ({ runtime: { field } }: PreviewWorkspace) => field.getSnapshot().draft?.receiver;

test("a driver's report reaches the office by itself, and is approved by who has seen its photo", async () => {
  const workspace = await driverAtWork();
  const { account, field, review, service, today } = workspace.runtime;
  await workspace.report();
  await sent(workspace);
  await account.signout();
  expect(field.getSnapshot().grant).toBeNull();
  // Signing out also ends offline work: the grant is gone, and the driver can't unlock the company
  // again without signing in.
  expect(await field.unlock({ companyId: north, userId: driver.id })).toBe(false);

  const lease = await workspace.enter(office);
  await review.refresh();
  const [row] = review.getSnapshot().rows;
  expect(await today.inbox(north, lease.token)).toEqual([row]);
  const { sourceId, evidence } = row!.claim;
  const photoIds = evidence.map(({ id }) => id);
  // The ids of the photos are handed over, but no photo has been opened yet. The review therefore
  // isn't confirmed, and the original is kept for a later check.
  await review.confirm(row!, lease, photoIds, "");
  const { original, message } = review.getSnapshot();
  expect(message).toBe(
    "Result not confirmed. Keep the original review and check its result before any retry.",
  );

  const proof = await service.openProof(north, lease.token, sourceId, photoIds[0]!);
  expect(await workspace.phone.files.exists(proof.uri)).toBe(true);
  // Opening the proof is not the end of it. The photo must also have loaded before the retry below
  // can succeed.
  await proof.loaded();
  await review.result(original!, lease);
  // The approval is carried out, and only its answer is lost. The list therefore still shows
  // "needs_review" until the result is asked for, which finds the approval and clears the
  // original.
  workspace.runtime.arm!("lost-reply");
  await review.retry(original!, lease);
  expect(review.getSnapshot().rows[0]!.receipt.review).toBe("needs_review");
  await review.result(original!, lease);
  expect(review.getSnapshot()).toMatchObject({ original: null, rows: [{ receipt: { review: "approved" } }] });
});

test("money that a driver reported waits in the company's book for the office", async () => {
  const workspace = await driverAtWork();
  const { account, finance, review, today } = workspace.runtime;
  await workspace.report(0, { kind: "expense", amount: "250" });
  await sent(workspace);
  await account.signout();

  const { token } = await workspace.enter(owner);
  await review.refresh();
  const { sourceId, evidence } = review.getSnapshot().rows[0]!.claim;
  // The arrival of the report alone makes no decision in the book. Preparing it does, and the
  // decision then waits as pending.
  expect(await finance.decisions()).toEqual([]);
  expect(await finance.prepare(sourceId)).toMatchObject({ view: "expense", action: "review" });
  expect(await finance.decisions()).toMatchObject([{ sourceId, status: "pending" }]);
  expect(await today.money()).toMatchObject({ pending: false, companyId: north });

  // The proof is opened while the owner still has access, and the lock falls before it has loaded.
  // Access must be checked again at that point, or the photo would still count as seen.
  const proof = await finance.openProof(north, token, sourceId, evidence[0]!.id);
  account.lock();
  await expect(proof.loaded()).rejects.toThrow("forbidden");
});

test("what the office plans, its drivers find at their next download", async () => {
  const workspace = await createPreviewWorkspace().open();
  const { account, dispatch, dispatchService, field, today } = workspace.runtime;
  const lease = await workspace.enter(owner);
  await dispatch.refresh(lease);
  const { trips, drivers } = dispatch.getSnapshot().directory!;
  expect(drivers.map(({ id }) => id)).toEqual([driver.id, secondDriver.id]);
  // The cast promises at least one trip, so the first can be taken apart without a check. Its
  // version goes into the command as the one that the plan was based on.
  const [{ id: tripId, version: expectedVersion }] = trips as [Trip, ...Trip[]];
  await dispatch.preview({ kind: "assign-trip", tripId, expectedVersion, driverId: secondDriver.id }, lease);
  // Planning has a fault switch of its own, apart from the one for reports and reviews. The
  // assignment is stored but its answer is lost: confirm gives false, the plan stays pending, and
  // asking for the result settles it.
  dispatchService.arm!("lost-reply");
  expect(await dispatch.confirm(dispatch.getSnapshot().preview!)).toBe(false);
  expect((await today.directory()).pending.dispatch).not.toBeNull();
  expect(await dispatch.result(dispatch.getSnapshot().original!, lease)).toBe(true);
  expect(dispatch.getSnapshot().message).toBe("Saved in this local company workspace.");
  await account.signout();
  expect(dispatch.getSnapshot().directory).toBeNull();

  await workspace.enter(secondDriver);
  await field.download();
  // Exactly one trip, the one just assigned, so the second driver had none before.
  expect(field.getSnapshot().downloads.map((download) => download.tripId)).toEqual([tripId]);
});

test("a report that is being entered outlasts every absence of its driver", async () => {
  const workspace = await driverAtWork();
  const { phone, runtime } = workspace;
  const { account, field, session } = runtime;
  await typeReport(workspace);

  phone.moveTo("background");
  // In the background both the draft and the session disappear from view. The draft must have been
  // kept elsewhere, for it returns after the company is chosen again and its trips are downloaded.
  expect([field.getSnapshot().draft, session.getSnapshot()]).toEqual([null, null]);
  phone.moveTo("foreground");
  await account.restore();
  await workspace.choose();
  await field.download();
  expect(typed(workspace)).toBe("half a na");

  // The same must hold when the session has ended in the meantime and the driver signs in once
  // more.
  await signInAnew(workspace, driver);
  await field.download();
  expect(typed(workspace)).toBe("half a na");
});

test.each<[string, (workspace: PreviewWorkspace) => Promise<unknown>]>([
  ["in another company", ({ choose }) => choose(1)],
  [
    "by another driver",
    async (workspace) => {
      await signInAnew(workspace, secondDriver);
      await workspace.runtime.field.download();
    },
  ],
])("a report that is being entered is given up for work %s", async (_, goThere) => {
  const workspace = await driverAtWork();
  const { field } = workspace.runtime;
  await typeReport(workspace);
  await goThere(workspace);
  expect(typed(workspace)).toBeUndefined();
  // Goes back to the first driver and the first company. All three trips are there again but the
  // text is not, so the draft was really given up and not just hidden from the others.
  await signInAnew(workspace, driver);
  await field.download();
  expect([field.getSnapshot().downloads.length, typed(workspace)]).toEqual([3, undefined]);
});

test("what is lost on the way arrives later, and once", async () => {
  const workspace = await driverAtWork();
  const { runtime, phone, evidence } = workspace;
  const { field, availability } = runtime;
  // Offline, both reports stay "saved" on the phone. This leaves time to take away a photo before
  // anything is sent.
  availability.set({ foreground: true, online: false });
  await workspace.report(0);
  await workspace.report(1);
  const [first] = field.getSnapshot().queue;
  // The photo's id stands only inside the stored claim, so the claim is parsed to find it.
  // Verifying the photo gives the path of its file, which is then moved aside.
  const { sourceId, evidence: photos } = parseClaim(JSON.parse(first!.wire.bytes), first!.download);
  const photo = await evidence.fieldEvidence(first!, sourceId).verify(photos[0]!);
  await phone.files.move(photo, `${photo}.lost`);
  expect(transfers(workspace)).toEqual(["saved", "saved"]);

  // The first report fails on the phone, for its photo is gone, so the lost reply meets the second.
  runtime.arm!("lost-reply");
  availability.set({ foreground: true, online: true });
  // The phone is equally uncertain about both, for different reasons: the first never left it, and
  // the second arrived without an answer. That is why the inbox holds one report.
  await until(field, () => transfers(workspace).every((transfer) => transfer === "uncertain"));
  await workspace.idle();
  const inbox = async () => runtime.service.inbox(north, await workspace.tokenOf(office));
  expect(await inbox()).toHaveLength(1);

  await phone.files.move(`${photo}.lost`, photo);
  // This fault strikes before anything is posted, so the inbox doesn't grow. It is used up by one
  // call, and the next sync goes through.
  runtime.arm!("before-post");
  expect(await field.sync()).toBe(false);
  expect(await inbox()).toHaveLength(1);
  expect(await field.sync()).toBe(true);
  expect(transfers(workspace)).toEqual(["uploaded", "uploaded"]);
  // Two and not three: the second report was already there and isn't entered again.
  expect(await inbox()).toHaveLength(2);
});

test("offline, a driver goes on with what was downloaded, and nobody is signed out", async () => {
  const workspace = await driverAtWork();
  const { account, field, availability, service, session } = workspace.runtime;
  const { token } = session.getSnapshot()!;
  await workspace.idle();
  availability.set({ foreground: true, online: false });
  // Being offline is refused with the same "forbidden" as a lost company. The workspace must tell
  // the two apart, or a gap in the network would close it.
  await expect(service.download(north, token)).rejects.toThrow("forbidden");
  expect(await field.download()).toBe(false);
  workspace.phone.moveTo("background");
  workspace.phone.moveTo("foreground");
  await account.restore();
  // "unavailable" and not "signed_out": without a network nobody can say that the session has
  // ended. Unlocking for offline work is still possible.
  expect(account.getSnapshot().kind).toBe("unavailable");

  expect(await field.unlock({ companyId: north, userId: driver.id })).toBe(true);
  await workspace.report();
  expect(transfers(workspace)).toEqual(["saved"]);
  // One second before eight hours the grant still holds, and at eight hours it is gone. That is
  // far longer than the hour of a token, so offline work doesn't hang on the session.
  workspace.phone.clock.advance(8 * 60 * 60 * 1000 - 1000);
  expect(field.getSnapshot().grant).not.toBeNull();
  workspace.phone.clock.advance(1000);
  expect(field.getSnapshot().grant).toBeNull();
  expect(await field.unlock({ companyId: north, userId: driver.id })).toBe(false);
});

test("whoever has lost the company loses what was downloaded", async () => {
  const workspace = await driverAtWork();
  const { account, field, session } = workspace.runtime;
  await workspace.idle();
  const { token, userId, expiresAt, aal } = session.getSnapshot()!;
  // Ends the token at the authority without telling the app. The next download is refused and
  // closes the workspace, though nobody pressed sign-out.
  await workspace.authority.port.logout({ token, userId, expiresAt, aal });
  expect(await field.download()).toBe(false);
  expect([field.getSnapshot().grant, account.getSnapshot().kind]).toEqual([null, "locked"]);
  expect(await field.unlock({ companyId: north, userId: driver.id })).toBe(false);
  await account.restore();

  const { email } = revoked;
  // Password and code are right here, but this account belongs to no company, so it ends in
  // "no_access".
  await account.signin("email", email, "plain-fern");
  await account.verify("482905");
  expect(account.access.getSnapshot().kind).toBe("no_access");
});

test("leaving field work signs a driver out of sight, and keeps the office at work", async () => {
  const workspace = await createPreviewWorkspace().open();
  const { account, leaveField, signoutOffline, field } = workspace.runtime;
  const lease = await workspace.enter(owner, 1);
  leaveField();
  // The very same lease, not an equal one: for the office nothing has been closed and opened
  // again.
  expect(workspace.runtime.session.getSnapshot()).toBe(lease);
  await account.signout();

  await workspace.enter(driver, 1);
  leaveField();
  expect(account.getSnapshot().kind).toBe("locked");
  await account.restore();
  await workspace.choose(1);
  await field.download();
  // Also ends offline work for this driver, so the unlock below is refused although the trips were
  // downloaded.
  await signoutOffline(driver.id);
  expect(account.getSnapshot().kind).toBe("locked");
  expect(await field.unlock({ companyId: south, userId: driver.id })).toBe(false);
});

test("an app that is left at once after pressing sign-in can be signed in to later", async () => {
  const { runtime, phone, enter } = await createPreviewWorkspace().open();
  // Not awaited on purpose. The app goes to the background while the sign-in is still under way,
  // and the promise is awaited only afterwards.
  const signin = runtime.account.signin("email", driver.email, "plain-fern");
  phone.moveTo("background");
  await signin;
  phone.moveTo("foreground");
  await runtime.account.restore();
  // The interrupted attempt must leave a plain "signed_out" behind. If it stayed open, the entry
  // that follows could not begin.
  expect(runtime.account.getSnapshot().kind).toBe("signed_out");
  expect(await enter(driver)).toMatchObject({ userId: driver.id });
});

test("a sign-out ends the sign-in, also when the phone can't store the end of offline work", async () => {
  const workspace = await driverAtWork();
  const { account, field } = workspace.runtime;
  await workspace.idle();
  // Without its table, the end of the grant can't be written. The sign-out must go on
  // nevertheless: the session ends, the grant leaves the view, and the message tells that storing
  // failed.
  await workspace.database.transaction((connection) => connection.exec("DROP TABLE field_grants"));
  await account.signout();
  expect(account.getSnapshot().kind).toBe("signed_out");
  expect(field.getSnapshot()).toMatchObject({
    grant: null,
    message: "Offline access could not be safely disabled. Keep this workspace locked and preserve its data.",
  });
});
