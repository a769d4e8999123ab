import { expect, test } from "vitest";
import { withMoments } from "../../../test-support/moments";
import { openFieldPhone } from "../../../test-support/phone/field-phone";
import { createTrip, SETUP } from "../../../test-support/records/dispatch";
import { reviewOf, uuid } from "../../../test-support/records/field";
import { actor, at, COMPANY, driver, office, owner } from "../../../test-support/records/money";
import { openDispatchingCompany } from "../../../test-support/server/dispatching-company";
import { createServiceDeps, leaseOf } from "../../../test-support/server/field-server";
import { json } from "../../field-protocol/checks";
import type { DispatchCommand } from "../../field-protocol/dispatch/commands";
import { createFieldDispatchService as createServerDispatchService } from "../../field-server/dispatch-service";
import { createPreviewDispatchService } from "../services/preview-dispatch-service";
import { createFieldDispatchController, type FieldDispatchController } from "./dispatch-controller";

const NOT_CONFIRMED =
  "Save not confirmed. Refresh the current workspace and check any retained original before retrying.";
const SAVED = "Saved in this local company workspace.";
const REFUSED =
  "The server refused this request and has no saved result for it. You may discard it, or retry this exact request.";
const CONFLICT =
  "Not saved. Company setup or trips changed, or another original is pending. Refresh and review again.";
const FREE = { operation: null, billing: null, review: null, dispatch: null };
const NOTHING = {
  directory: null,
  preview: null,
  original: null,
  receipt: null,
  notFound: false,
  refused: false,
  message: "",
  busy: false,
};

const plan = createTrip(1);
const assign = (driverId: string | null, expectedVersion = 1): DispatchCommand => ({
  kind: "assign-trip",
  tripId: uuid(1),
  expectedVersion,
  driverId,
});

/** An office user and a colleague. `world.moment` runs before and after each call of the user's app. */
async function openOffice() {
  const { company, phone: firstRun, joined, deps, desk } = await openDispatchingCompany();
  let phone = firstRun;
  let ids = 900;
  const newId = () => uuid((ids += 1));
  const world = { moment: () => {}, beforePost: async () => {}, posted: new Set<string>() };
  const start = () => {
    const watch = <Calls extends object>(calls: Calls) => withMoments(calls, () => world.moment());
    const store = joined({ ...phone.store, dispatch: watch(phone.store.dispatch) });
    const service = createPreviewDispatchService({ ...deps, store });
    const send: typeof service.send = async (request, mode) => {
      if (mode === "post") {
        world.posted.add(request.requestId);
        await world.beforePost();
      }
      return service.send(request, mode);
    };
    const now = () => Date.parse(at(60));
    const controller = createFieldDispatchController(watch({ ...service, send }), deps.session, newId, now);
    return { ...controller, service };
  };

  const colleague = createServiceDeps(company);
  colleague.desk.lease = leaseOf(owner);
  const colleagueSends = (command: DispatchCommand) =>
    createServerDispatchService(colleague.deps).send(
      { protocol: 2, companyId: COMPANY, requestId: newId(), command },
      "post",
    );
  return {
    world,
    desk,
    start,
    async restart() {
      phone = openFieldPhone(await phone.storage.afterKill());
      return start();
    },
    phone: () => phone.store,
    colleagueSends,
  };
}

/** Previews the command and confirms what was shown. */
async function save(dispatch: FieldDispatchController, command: DispatchCommand, lease = leaseOf(office)) {
  await dispatch.preview(command, lease);
  return dispatch.confirm(dispatch.getSnapshot().preview!);
}

test("a change is shown, confirmed, saved once, and seen in the list", async () => {
  const { desk, start, phone } = await openOffice();
  const dispatch = start();
  const lease = desk.lease!;
  expect(await dispatch.refresh(lease)).toBe(true);
  expect(dispatch.getSnapshot()).toMatchObject({ directory: { trips: [], pending: FREE }, original: null });

  await dispatch.preview(plan, lease);
  const outdated = dispatch.getSnapshot().preview!;
  expect(outdated).toMatchObject({ trip: { id: uuid(1) }, request: { protocol: 2, command: plan } });
  dispatch.dismissPreview();
  expect(await dispatch.confirm(outdated)).toBe(false);
  expect(dispatch.getSnapshot()).toMatchObject({ preview: null, message: "" });

  expect(await save(dispatch, plan, lease)).toBe(true);
  const saved = { receipt: { recordId: uuid(1) }, preview: null, original: null, message: SAVED };
  expect(dispatch.getSnapshot()).toMatchObject({
    ...saved,
    directory: { trips: [{ id: uuid(1) }], pending: FREE },
  });
  expect(await phone().pending(office)).toEqual(FREE);

  await dispatch.refresh(lease);
  expect(dispatch.getSnapshot().receipt).toMatchObject({ recordId: uuid(1) });
  await dispatch.preview(assign(driver.userId), lease);
  expect(dispatch.getSnapshot().receipt).toBeNull();
  expect(await dispatch.confirm(outdated)).toBe(false);
  expect(dispatch.getSnapshot()).toMatchObject({ preview: null, message: CONFLICT });
});

test.each(["before-post", "lost-reply"] as const)(
  "a save that met the fault %s is settled once, also by the next app run",
  async (fault) => {
    for (const isKilled of [false, true]) {
      const { world, desk, start, restart, phone } = await openOffice();
      const lease = desk.lease!;
      const first = start();
      first.service.arm(fault);
      expect(await save(first, plan, lease)).toBe(false);
      expect(first.getSnapshot()).toMatchObject({
        original: { command: plan },
        preview: null,
        message: NOT_CONFIRMED,
      });
      await first.preview(createTrip(2), lease);
      expect(first.getSnapshot()).toMatchObject({ preview: null, message: NOT_CONFIRMED });

      const dispatch = isKilled ? await restart() : first;
      await dispatch.refresh(lease);
      const original = dispatch.getSnapshot().original!;
      for (const early of [dispatch.retry, dispatch.discard])
        expect(await early(original, lease)).toBe(false);
      // After the failure the original was read again, so the screen's older object is refused.
      expect(await dispatch.result(original, lease)).toBe(false);
      expect(dispatch.getSnapshot()).toMatchObject({ original, message: NOT_CONFIRMED });

      expect(await dispatch.result(dispatch.getSnapshot().original!, lease)).toBe(true);
      if (fault === "before-post") {
        expect(dispatch.getSnapshot()).toMatchObject({
          notFound: true,
          refused: false,
          message: "Original not found. You may explicitly retry this same original.",
        });
        expect(await dispatch.retry(dispatch.getSnapshot().original!, lease)).toBe(true);
      }
      expect(dispatch.getSnapshot()).toMatchObject({
        original: null,
        receipt: { requestId: original.requestId },
        directory: { trips: [{ id: uuid(1) }] },
        message: SAVED,
      });
      expect(world.posted.size).toBe(1);
      expect(await phone().pending(office)).toEqual(FREE);
    }
  },
);

test("a change that a colleague forestalled is not kept, or can be given up", async () => {
  const { desk, start, colleagueSends, phone } = await openOffice();
  const lease = desk.lease!;
  const dispatch = start();
  await colleagueSends(plan);
  await dispatch.refresh(lease);
  await dispatch.preview(assign(driver.userId), lease);
  await colleagueSends({
    kind: "schedule-trip",
    tripId: uuid(1),
    expectedScheduleVersion: 0,
    workDate: "2027-03-02",
  });
  expect(await dispatch.confirm(dispatch.getSnapshot().preview!)).toBe(false);
  expect(dispatch.getSnapshot()).toMatchObject({ original: null, message: CONFLICT });

  await dispatch.preview(assign(driver.userId), lease);
  await colleagueSends(assign(null));
  expect(await dispatch.confirm(dispatch.getSnapshot().preview!)).toBe(false);
  expect(dispatch.getSnapshot()).toMatchObject({
    original: null,
    message: "Not saved. The company service did not accept this entry. Check the details and review again.",
  });

  // The first post is lost, and the second one refused.
  dispatch.service.arm("before-post");
  await save(dispatch, assign(driver.userId, 2), lease);
  await dispatch.result(dispatch.getSnapshot().original!, lease);
  await colleagueSends(assign(null, 2));
  expect(await dispatch.retry(dispatch.getSnapshot().original!, lease)).toBe(false);
  expect(dispatch.getSnapshot()).toMatchObject({ refused: true, message: REFUSED });
  await dispatch.refresh(lease);
  expect(dispatch.getSnapshot()).toMatchObject({ refused: true, notFound: false });
  // When the request is sent again without an answer, its outcome is open again.
  await dispatch.result(dispatch.getSnapshot().original!, lease);
  dispatch.service.arm("before-post");
  await dispatch.retry(dispatch.getSnapshot().original!, lease);
  expect(dispatch.getSnapshot()).toMatchObject({ refused: false, message: NOT_CONFIRMED });
  await dispatch.result(dispatch.getSnapshot().original!, lease);
  await dispatch.retry(dispatch.getSnapshot().original!, lease);
  expect(await dispatch.discard(dispatch.getSnapshot().original!, lease)).toBe(true);
  expect(dispatch.getSnapshot()).toMatchObject({
    original: null,
    refused: false,
    directory: { pending: FREE, trips: [{ version: 3 }] },
    message: "Refused request discarded. Nothing was saved. New work can continue.",
  });
  expect(await phone().pending(office)).toEqual(FREE);

  // The driver has left. The server would refuse a new post as if the user had lost their access.
  dispatch.service.arm("before-post");
  await save(dispatch, assign(driver.userId, 3), lease);
  desk.drivers = [];
  await dispatch.refresh(lease);
  await dispatch.result(dispatch.getSnapshot().original!, lease);
  expect(dispatch.getSnapshot()).toMatchObject({ refused: true, message: REFUSED });
  expect(await dispatch.discard(dispatch.getSnapshot().original!, lease)).toBe(true);
  expect(await save(dispatch, assign(null, 3), lease)).toBe(true);
});

test("whoever plans the same trip as a colleague, and later, learns it at once", async () => {
  const { world, desk, start, colleagueSends, phone } = await openOffice();
  const lease = desk.lease!;
  const dispatch = start();
  await colleagueSends(plan);
  world.beforePost = async () => {
    world.beforePost = async () => {};
    await colleagueSends(assign(null));
  };
  expect(await save(dispatch, assign(driver.userId), lease)).toBe(false);
  const { original } = dispatch.getSnapshot();
  expect(dispatch.getSnapshot()).toMatchObject({ refused: true, message: REFUSED });
  expect(await dispatch.discard(original!, lease)).toBe(true);
  expect(dispatch.getSnapshot()).toMatchObject({ original: null, directory: { trips: [{ version: 2 }] } });
  expect(await phone().pending(office)).toEqual(FREE);
  expect(await save(dispatch, assign(driver.userId, 2), lease)).toBe(true);
});

test("whenever the lease changes, nothing is shown under the next one, and the change is saved once", async () => {
  let isInterrupted = true;
  for (let count = 1; isInterrupted; count += 1) {
    const { world, desk, start, phone } = await openOffice();
    const dispatch = start();
    await dispatch.preview(plan, desk.lease!);
    let moments = 0;
    world.moment = () => {
      moments += 1;
      if (moments !== count) return;
      desk.lease = leaseOf(office, { leaseId: "lease-2" });
      dispatch.clear();
    };
    await dispatch.confirm(dispatch.getSnapshot().preview!);
    world.moment = () => {};
    isInterrupted = moments >= count;
    if (isInterrupted) expect(dispatch.getSnapshot()).toEqual(NOTHING);

    const lease = desk.lease!;
    await dispatch.refresh(lease);
    const { original, directory } = dispatch.getSnapshot();
    if (original) {
      await dispatch.result(original, lease);
      if (dispatch.getSnapshot().notFound) await dispatch.retry(original, lease);
    } else if (directory!.trips.length === 0) {
      await save(dispatch, plan, lease);
    }
    expect(dispatch.getSnapshot()).toMatchObject({ original: null, directory: { trips: [{ version: 1 }] } });
    expect(await phone().pending(office)).toEqual(FREE);
    expect(world.posted.size).toBe(1);
  }
});

test("a saved change stays saved when the list can't be read after it", async () => {
  const { world, desk, start } = await openOffice();
  const dispatch = start();
  await dispatch.preview(plan, desk.lease!);
  const drivers = desk.drivers;
  world.moment = () => {
    if (dispatch.getSnapshot().receipt) desk.drivers = Array.from({ length: 51 }, () => drivers[0]!);
  };
  expect(await dispatch.confirm(dispatch.getSnapshot().preview!)).toBe(true);
  expect(dispatch.getSnapshot()).toMatchObject({ message: SAVED, directory: null, original: null });
});

test("who may not dispatch is told so, and so is who has other work to settle", async () => {
  const { desk, start, phone } = await openOffice();
  const dispatch = start();
  const message = () => dispatch.getSnapshot().message;
  desk.lease = leaseOf(office, { aal: "aal1" });
  expect(await dispatch.refresh(leaseOf(office))).toBe(false);
  expect(message()).toBe("Company access changed. Refresh setup and dispatch, then try again.");
  expect(await dispatch.refresh(desk.lease)).toBe(true);
  const rename = { kind: "save-setup", recordId: "customer-1", expectedVersion: 1 } as const;
  const { id: _id, companyId: _companyId, version: _version, legacy: _legacy, ...definition } = SETUP[0]!;
  await dispatch.preview({ ...rename, definition }, desk.lease);
  expect(message()).toBe(
    "Not saved. Changing an existing customer needs your authenticator code. Use Verify authenticator in Account and company, then try again.",
  );

  // The same goes for a request that was lost under a sign-in with the authenticator.
  const [proven, unproven] = [leaseOf(office), desk.lease];
  desk.lease = proven;
  dispatch.service.arm("before-post");
  await save(dispatch, { ...rename, definition }, proven);
  for (const lease of [unproven, proven]) {
    desk.lease = lease;
    await dispatch.result(dispatch.getSnapshot().original!, lease);
    await dispatch.retry(dispatch.getSnapshot().original!, lease);
    const needed = "Changing an existing customer needs your authenticator code.";
    expect(message()).toMatch(lease === unproven ? needed : SAVED);
  }
  desk.lease = unproven;

  await phone().retainReview(office, json(reviewOf()), () => {});
  expect(await dispatch.preview(plan, desk.lease)).toBe(false);
  expect(message()).toBe(CONFLICT);

  for (const lease of [leaseOf(actor("owner", { aal: "aal1" })), leaseOf(office, { online: false })]) {
    desk.lease = lease;
    expect(await dispatch.refresh(lease)).toBe(false);
    expect(message()).toBe(
      "Company access was refused or has expired. Check your session and reopen field work.",
    );
  }
});
