import { id } from "../../trips/checks";
import { isOpenTrip } from "../../trips/rules";
import { ensure } from "../field-error";
import { version } from "./checks";
import type { DispatchRule } from "./command-rule";
import type { ScheduleTrip } from "./commands";
import { requireTrip } from "./plan";
import { MAX_SCHEDULE_VERSION, scheduleOf, workDate } from "./work-dates";

export const scheduleTrip: DispatchRule<ScheduleTrip> = {
  members: { 2: ["tripId", "expectedScheduleVersion", "workDate"] },
  check({ tripId, expectedScheduleVersion, workDate: day }) {
    id(tripId);
    version(expectedScheduleVersion, 0);
    if (day !== null) workDate(day);
  },
  outcome: ({ tripId, expectedScheduleVersion }) => ({
    recordId: tripId,
    version: expectedScheduleVersion + 1,
    childId: null,
  }),
  apply(plan, { tripId, expectedScheduleVersion, workDate: day }) {
    ensure(isOpenTrip(requireTrip(plan, tripId)), "conflict");
    const current = scheduleOf(plan.schedules, tripId);
    ensure(current.version === expectedScheduleVersion && current.workDate !== day, "conflict");
    const isFixed = `The day of this trip was changed ${MAX_SCHEDULE_VERSION} times, and can’t be changed again.`;
    ensure(current.version < MAX_SCHEDULE_VERSION, "unavailable", isFixed);
    const others = plan.schedules.filter((entry) => entry.tripId !== tripId);
    return { schedules: [...others, { tripId, workDate: day, version: current.version + 1 }] };
  },
};
