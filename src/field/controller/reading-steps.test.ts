import { expect, test } from "vitest";
import { deferred } from "../../../test-support/deferred";
import { driver } from "../../../test-support/records/money";
import {
  createDriverPhone,
  driver2,
  EIGHT_HOURS_MS,
  failingAt,
  onceAt,
  startCompany,
} from "../../../test-support/workspaces/driver-phone";
import { cancelTrip, giveTrip, moveTrip, planTrip } from "../../../test-support/workspaces/office-changes";

const HOUR_MS = 3_600_000;
const [A, B] = ["trip-a-driver-1", "trip-b-driver-1"];

async function driverAtWork() {
  const company = await startCompany();
  const phone = await createDriverPhone(company);
  phone.signIn();
  const { controller } = await phone.start();
  await controller.download();
  const tripIds = () => controller.getSnapshot().downloads.map(({ tripId }) => tripId);
  return { company, phone, controller, tripIds };
}

test("while trips are read over a slow line, a report on one that goes is begun, photographed and saved", async () => {
  const { company, phone, controller, tripIds } = await driverAtWork();
  const { grant, downloads } = controller.getSnapshot();
  const answer = deferred();
  phone.happening = onceAt("after download", () => answer.promise);
  await company.plan(cancelTrip(A));
  await company.plan(planTrip("trip-c", driver.userId));
  phone.clock.advance(HOUR_MS);
  phone.signIn();
  const read = controller.read();

  const onA = downloads.find(({ tripId }) => tripId === A)!;
  expect(controller.begin(onA, "expense", grant!)).toBe(true);
  const enter = (amount: string) => controller.edit(controller.getSnapshot().draft!, { amount });
  expect([controller.getSnapshot().busy, enter("250")]).toEqual([false, true]);
  answer.resolve();
  expect(await read).toBe(true);
  expect(tripIds()).toEqual(["trip-c", B]);
  expect(controller.getSnapshot()).toMatchObject({ message: "", draft: { amount: "250" } });
  expect(controller.getSnapshot().grant).toBe(grant);
  expect(grant!.expiresAt).toBe(phone.clock.now() + EIGHT_HOURS_MS);

  expect(await controller.photo(controller.getSnapshot().draft!, phone.takePhoto)).toBe(true);
  expect(await controller.read()).toBe(true);
  controller.edit(controller.getSnapshot().draft!, { description: "Skyway" });
  expect(await controller.save(controller.getSnapshot().draft!)).toBe(true);
  await controller.send();
  expect(await company.claims()).toMatchObject([{ receipt: { review: "assignment_changed" } }]);
});

test("the phone keeps what has become of the trips until its driver has seen it, also when the app is ended", async () => {
  const { company, phone, controller } = await driverAtWork();
  const seen = controller.getSnapshot().downloads.toReversed();
  expect(controller.getSnapshot().known).toMatchObject({ seen, gone: [] });
  await company.plan(cancelTrip(A));
  await company.plan(giveTrip(B, driver2.userId));
  await company.plan(planTrip("trip-c", driver.userId));
  await company.plan(planTrip("trip-d", driver.userId));
  await controller.read();
  // The driver has found this trip in the list, and never said so. The next one never came to the phone.
  const listed = controller.getSnapshot().downloads.find(({ tripId }) => tripId === "trip-d")!;
  await company.plan(cancelTrip("trip-d"));
  await company.plan(planTrip("trip-e", driver.userId));
  await company.plan(cancelTrip("trip-e"));
  await controller.read();
  const fates = [
    { tripId: A, since: "cancelled" },
    { tripId: B, since: "given-to-another" },
    { tripId: "trip-d", since: "cancelled" },
  ];
  await phone.kill();
  const { controller: next } = await phone.start();
  await next.unlock(driver);
  expect(next.getSnapshot().known).toMatchObject({ seen: [...seen, listed], gone: fates });

  // A change that comes after the driver has looked is news again.
  const shown = next.getSnapshot().downloads;
  await company.plan(moveTrip("trip-c", "2027-03-02"));
  await next.read();
  expect(await next.see(shown)).toBe(true);
  const { known, downloads } = next.getSnapshot();
  expect(known).toEqual({ listed: [downloads[0]!.receiptId], seen: shown, gone: [] });
  expect([shown[0]!.workDate, downloads[0]!.workDate]).toEqual([null, "2027-03-02"]);
});

test("a reading that fails says that the trips are behind, and nothing else", async () => {
  const { phone, controller } = await driverAtWork();
  const before = controller.getSnapshot();
  phone.happening = failingAt("before download");
  expect(await controller.read()).toBe(false);
  expect(controller.getSnapshot()).toEqual({ ...before, isBehind: true });
  expect([await controller.download(), controller.getSnapshot().isBehind]).toEqual([true, false]);
  // The sign-in was renewed during the reading, so the trips are read again at once.
  phone.happening = onceAt("after download", () => {
    phone.signIn();
    throw new Error("Another lease");
  });
  expect(await controller.read()).toBe(true);
  expect(controller.getSnapshot().isBehind).toBe(false);
});

test("a reading that succeeds takes back what a failed download said, and no other message", async () => {
  const { phone, controller } = await driverAtWork();
  const said = () => controller.getSnapshot().message;
  // The line may fail, or the sign-in be renewed meanwhile.
  for (const happening of [failingAt("before download"), onceAt("after download", () => phone.signIn())]) {
    phone.happening = happening;
    expect([await controller.download(), said()]).toEqual([
      false,
      expect.stringMatching(/^Could not confirm/),
    ]);
    expect([await controller.read(), said()]).toEqual([true, ""]);
  }

  phone.happening = failingAt("before download");
  await controller.download();
  const { downloads, grant } = controller.getSnapshot();
  controller.begin(downloads[0]!, "delivery", grant!);
  phone.happening = failingAt("before drafts.write");
  expect(await controller.photo(controller.getSnapshot().draft!, phone.takePhoto)).toBe(false);
  expect([await controller.read(), said()]).toEqual([true, expect.stringMatching(/^Could not confirm/)]);
});

test("a reading extends no leave that has ended, and shows nothing to whoever comes next", async () => {
  const { phone, controller } = await driverAtWork();
  for (const end of [controller.lock, () => void controller.signout(driver.userId)]) {
    phone.happening = onceAt("before renewDownloads", end);
    expect(await controller.read()).toBe(false);
    expect(controller.getSnapshot()).toMatchObject({ grant: null, downloads: [] });
    await controller.unlock(driver);
  }
  expect(controller.getSnapshot().grant).toBeNull();
});

test("a reading that ends while another driver opens their saved work shows them none of its trips", async () => {
  const { phone, controller, tripIds } = await driverAtWork();
  phone.signIn(driver2);
  await controller.download();
  const own = tripIds();
  phone.signIn();
  await controller.download();

  const [isStored, isOpening, isRead] = [deferred(), deferred(), deferred()];
  phone.happening = onceAt("after renewDownloads", () => {
    isStored.resolve();
    return isOpening.promise;
  });
  const read = controller.read();
  await isStored.promise;
  controller.lock();
  phone.lease = null;
  phone.happening = onceAt("before drafts.read", () => {
    isOpening.resolve();
    return isRead.promise;
  });
  const opened = controller.unlock(driver2);
  expect(await read).toBe(false);
  isRead.resolve();
  expect([await opened, tripIds()]).toEqual([true, own]);
});

test("where each reading takes a place at the company's server, trips are read each hour", async () => {
  const company = await startCompany();
  let readings = 0;
  /** Answers as earlier servers do, with a new download of each trip. */
  const download: typeof company.intake.download = async (...caller) => {
    readings += 1;
    const trips = await company.intake.download(...caller);
    return trips.map((trip) => ({ ...trip, receiptId: `${trip.tripId}-${readings}` }));
  };
  const phone = await createDriverPhone({ intake: { ...company.intake, download } });
  phone.signIn();
  const { controller } = await phone.start();
  await controller.download();
  const dueAfter = (ms: number) => {
    phone.clock.advance(ms);
    return controller.isReadingDue();
  };
  for (let times = 0; times < 2; times += 1) {
    expect([controller.isReadingDue(), dueAfter(2000)]).toEqual([false, true]);
    await controller.read();
  }
  expect([dueAfter(HOUR_MS - 1), dueAfter(1)]).toEqual([false, true]);
});
