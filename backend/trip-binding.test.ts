/*
 * Checks how the trips of an office user hold up when the session changes under them, and which
 * origins they accept. Each test gets a fresh connected world, with the user already signed in to
 * the sample company. openTrips ties the trips to that session and to the world's backend, and can
 * run a step in the middle of a write.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import type { SessionController } from "../src/session/session-controller";
import type { TripJournal } from "../src/trips/journal";
import { createSessionTripBinding } from "../src/trips/session-binding";
import { assignment } from "../test-support/records/trip-requests";
import { createConnectedWorld, type ConnectedWorld } from "../test-support/server/connected-world";
import { createMemoryJournal } from "../test-support/sign-in/save-journal";
import { createCompany } from "./companies";
import session from "./session.json";

let world: ConnectedWorld;
let app: SessionController;

beforeEach(async () => {
  world = await createConnectedWorld();
  app = world.start().sessionController;
  // The session is restored before the user enters, and both must be done before a test opens
  // trips on it.
  await app.restore();
  await world.enter(app, world.sample.office);
});
afterEach(() => world.backend.close());

/**
 * `onWrite` runs after an assignment has been sent off and before the backend sees it. That gives
 * a test the exact moment at which something changes during a save.
 */
function openTrips(origin = session.apiOrigin, onWrite = async () => {}) {
  return createSessionTripBinding({
    origin,
    userId: world.sample.office.id,
    companyId: world.sample.company.id,
    session: app,
    store: () => createMemoryJournal<TripJournal>(),
    async fetcher(address, init) {
      if (address.endsWith("/assign")) await onWrite();
      return world.backend.fetcher(address, init);
    },
    // The phone's clock counts in milliseconds, and the trips are given whole seconds.
    now: () => Math.floor(world.phone.clock.now() / 1000),
  });
}

test("a change of company during a save locks the trips, and the request waits for the company's return", async () => {
  const { company, office } = world.sample;
  // The user must belong to the second company too, or there would be nothing to switch to.
  const other = createCompany("Another Hauling Company");
  other.members.set(office.id, { role: "owner", status: "active" });
  world.backend.companies.set(other.id, other);
  const { controller, list } = openTrips(session.apiOrigin, () => app.access.select(other.id));
  const kind = () => controller.getSnapshot().kind;

  await controller.restore();
  await expect(list()).resolves.toEqual({ records: [], nextAfterId: null });
  await controller.save(assignment());
  expect(kind()).toBe("locked");
  await controller.restore();
  // Restoring while the other company is selected doesn't bring the trips back.
  expect(kind()).toBe("blocked");
  await app.access.select(company.id);
  await controller.restore();
  // Pending, not ready: the interrupted request was kept and still needs its outcome.
  expect(kind()).toBe("pending");
});

// Both origins begin with the right one, so a check of the beginning alone would let them through.
test.each([
  ["a port", `${session.apiOrigin}:8443`],
  ["a path", `${session.apiOrigin}/functions/v1/api`],
])("trips are not kept at an origin with %s", (_, origin) => {
  expect(() => openTrips(origin)).toThrow("Invalid origin");
});
