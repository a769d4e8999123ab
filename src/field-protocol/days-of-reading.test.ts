/*
 * Plays twelve working days of a company with 50 drivers and 60 phones against a field server in
 * memory, under the pilot's limits. Each hour trips are planned and changed; then the phones with
 * a signal read their trips and send the reports that are due. Reports are sealed against the
 * reading that the phone had, so many arrive after their trip has changed or newer readings have
 * come. All phones share one server state and one count of trips and reports, against which the
 * end result is checked.
 */
import { expect, test } from "vitest";
import { forSeeds, type Random } from "../../test-support/random";
import { createTrip, dispatch, SETUP } from "../../test-support/records/dispatch";
import {
  createMemoryFieldServer,
  deliveryClaim,
  expenseClaim,
  fieldState,
  memoryIntake,
  sealed,
  uuid,
} from "../../test-support/records/field";
import { actor, at, COMPANY, office } from "../../test-support/records/money";
import { readAgain } from "../../test-support/server/busy-company";
import { manilaDate } from "../basics/dates";
import type { FieldWire } from "./claim";
import type { DispatchCommand } from "./dispatch/commands";
import { applyFieldDispatch } from "./dispatch/dispatch-apply";
import { MAX_SCHEDULE_VERSION, scheduleOf } from "./dispatch/work-dates";
import type { FieldDownload } from "./download";
import { PILOT_FIELD_LIMITS as limits } from "./limits";
import { schedulesOf } from "./state";

const DAYS = 12;
const HOURS_A_DAY = 10;
/** Real phones read every few minutes, which is `READINGS=12`. One reading an hour makes the test short. */
const READINGS_AN_HOUR = Number(process.env["READINGS"] ?? 1);
/**
 * The simulated clock counts in seconds, as `server.seconds` and `at` do.
 */
const HOUR_S = 3600;
const DAY_S = 24 * HOUR_S;

/**
 * Two phones may have the same `userId`. Each keeps its own trips and its own waiting reports.
 */
interface Phone {
  userId: string;
  /** What the driver sees: the trips of the last reading. */
  trips: readonly FieldDownload[];
  /** The phone has no signal until this time, in seconds. */
  awayUntil: number;
  /** Saved reports, and when their photos have gone up. */
  waiting: { wire: FieldWire; dueAt: number }[];
}

/** A company whose records are full, because an earlier version of the server stored every reading. */
async function startCompany(random: Random) {
  const userIds = Array.from({ length: 50 }, (_, n) => `driver-${n}`);
  const server = createMemoryFieldServer(fieldState([]), [
    office,
    ...userIds.map((userId) => actor("driver", { userId })),
  ]);
  const intake = memoryIntake(server, { limits });
  // Knows any id as an active driver of the company, so no assignment fails for want of a member.
  const driver = (id: string) => ({ userId: id, companyId: COMPANY, active: true, role: "driver" }) as const;
  // Holds trip and assignment version together, for all phones. A driver's second phone thus can't
  // report the same delivery again, while a trip that is assigned anew can have another.
  const reported = new Set<string>();
  const counted = { trips: 0, reports: 0 };

  function plan(command: DispatchCommand) {
    const planned = applyFieldDispatch(server.state, SETUP, office, dispatch(command), driver, at(0), limits);
    server.state = planned.state;
  }

  function planTrip() {
    if (counted.trips === limits.trips) return;
    // Counted before use, because the number also makes the trip's id: the first trip is
    // `uuid(1)`. A new trip has version 1, which the assignment then expects.
    counted.trips += 1;
    const tripId = uuid(counted.trips);
    plan(createTrip(counted.trips));
    plan({ kind: "assign-trip", tripId, expectedVersion: 1, driverId: random.pick(userIds) });
  }

  function changeTrip() {
    const open = server.state.trips.filter(({ state }) => state === "assigned");
    if (open.length === 0) return;
    const { id: tripId, version: expectedVersion, driverId } = random.pick(open);
    const { version: expectedScheduleVersion, workDate } = scheduleOf(schedulesOf(server.state), tripId);
    const day = manilaDate(Date.parse(at(random.below(30) * DAY_S)));
    // One open trip in ten is cancelled. Half of the others, 45 in 100, go to another driver, and
    // the rest get a new day, unless it is the same day or the schedule can't take another
    // version.
    if (random.chance(0.1)) {
      plan({ kind: "cancel-trip", tripId, expectedVersion, reason: "Rain" });
    } else if (random.chance(0.5)) {
      const others = userIds.filter((userId) => userId !== driverId);
      plan({ kind: "assign-trip", tripId, expectedVersion, driverId: random.pick(others) });
    } else if (day !== workDate && expectedScheduleVersion < MAX_SCHEDULE_VERSION) {
      plan({ kind: "schedule-trip", tripId, expectedScheduleVersion, workDate: day });
    }
  }

  /** The driver reports on a trip, as the phone has it. */
  function report(phone: Phone, download: FieldDownload, dueAt: number) {
    if (counted.reports === limits.claims) return;
    counted.reports += 1;
    const assignment = `${download.tripId}/${download.assignmentVersion}`;
    const isDelivery = !reported.has(assignment) && random.chance(0.4);
    if (isDelivery) reported.add(assignment);
    const claim = (isDelivery ? deliveryClaim : expenseClaim)(download, counted.reports);
    // Sealed at once, so the report keeps the hash of this very download however long it waits.
    phone.waiting.push({ wire: sealed(claim), dueAt });
  }

  for (let n = 0; n < 100; n += 1) planTrip();
  for (const userId of userIds) await intake.download(COMPANY, userId);
  // Fills the stored readings up to their limit, so that the simulation begins with no room to
  // spare.
  const downloads = readAgain(server.state.downloads, limits.downloads);
  server.state = { ...server.state, downloads };
  // Some drivers work with a second phone.
  const phones = [...userIds, ...userIds.slice(0, 10)].map((userId): Phone => {
    const theirs = downloads.filter((download) => download.userId === userId);
    // The last fortieth of the readings: of 400, `slice(-10)` takes ten. Fractions are cut off, so
    // with fewer than 40 the start is 0 and all are taken.
    const phone = { userId, trips: theirs.slice(-theirs.length / 40), awayUntil: 0, waiting: [] };
    const recent = theirs.slice(theirs.length / 2);
    // This report answers some reading from the newer half, and may come up to eight days later,
    // when many new readings have been made.
    if (recent.length > 0) report(phone, random.pick(recent), random.below(8 * DAY_S));
    return phone;
  });
  return { server, intake, counted, phones, planTrip, changeTrip, report };
}

test("50 drivers read their trips all day, and no report is refused, however late it comes", async () => {
  await forSeeds(1, async (random) => {
    const { server, intake, counted, phones, planTrip, changeTrip, report } = await startCompany(random);

    async function connect(phone: Phone, now: number) {
      for (let n = 0; n < READINGS_AN_HOUR; n += 1) {
        // Spreads the readings evenly over the hour: with 12 of them, one every 300 seconds.
        server.seconds = now + (n * HOUR_S) / READINGS_AN_HOUR;
        phone.trips = await intake.download(COMPANY, phone.userId);
      }
      const due = phone.waiting.filter(({ dueAt }) => dueAt <= now);
      phone.waiting = phone.waiting.filter(({ dueAt }) => dueAt > now);
      // Sent only after the new readings, so the server must still know the older download that a
      // report answers.
      for (const { wire } of due) {
        expect(await intake.intake(COMPANY, phone.userId, wire, "post")).toMatchObject({
          status: "received",
        });
      }
    }

    for (let day = 0; day < DAYS; day += 1) {
      for (let hour = 0; hour < HOURS_A_DAY; hour += 1) {
        const now = day * DAY_S + hour * HOUR_S;
        for (let n = 0; n < 4; n += 1) planTrip();
        for (let n = 0; n < 20; n += 1) changeTrip();
        for (const phone of phones) {
          // A phone without a signal skips this, but goes on reporting below from the trips that
          // it last read.
          if (phone.awayUntil <= now) await connect(phone, now);
          if (random.chance(0.01)) phone.awayUntil = now + (5 + random.below(5)) * DAY_S;
          // A photo goes up at once, in some hours, or overnight.
          const dueAt = now + random.pick([0, random.below(10), 24]) * HOUR_S;
          // The phone has already connected in this hour, so even a report that is due at once
          // waits for the next connection.
          if (phone.trips.length > 0 && random.chance(0.2)) report(phone, random.pick(phone.trips), dueAt);
        }
      }
    }
    // By day 24 everything is due: the last reports are made on the twelfth day and wait 24 hours
    // at most. Phones that are still away connect, too.
    for (const phone of phones) await connect(phone, 2 * DAYS * DAY_S);
    // As many claims as reports were made: none is lost, and none is stored twice.
    expect(server.state).toMatchObject({
      trips: { length: limits.trips },
      claims: { length: counted.reports },
    });
  });
});
