import { isCalendarDate, manilaDate } from "../../basics/dates";
import { frozenCopy, hasExactKeys } from "../../basics/records";
import { isWhole } from "../../basics/whole-numbers";
import { ensure } from "../field-error";

/** The business day of one trip. */
export interface ScheduleEntry {
  tripId: string;
  /** Raised by one with every change of the day; 0 for a trip that never had one. */
  version: number;
  workDate: string | null;
}

export const MAX_SCHEDULE_VERSION = 20;
const WINDOW_MS = 366 * 86_400_000;

/** Requires a real calendar day, as "YYYY-MM-DD". */
export function workDate(value: unknown): asserts value is string {
  ensure(isCalendarDate(value));
}

/** Work is planned for at most 366 days before or after today in Manila. */
export function requireScheduleWindow(day: unknown, now: number): void {
  if (day === null) return;
  workDate(day);
  ensure(Number.isFinite(now));
  ensure(Math.abs(Date.parse(day) - Date.parse(manilaDate(now))) <= WINDOW_MS);
}

/** Tests the day that a dispatch request plans; requests that plan none pass. */
export function requireDispatchWindow(
  request: { protocol: number; command: { kind: string; workDate?: string | null } },
  now: number,
): void {
  const { kind, workDate: day = null } = request.command;
  if (request.protocol === 2 && (kind === "schedule-trip" || kind === "create-trip")) {
    requireScheduleWindow(day, now);
  }
}

/** The schedule list of a stored document, which has none until the first day is planned. */
export function parseSchedules(schedules: unknown, tripIds: readonly string[]): readonly ScheduleEntry[] {
  if (schedules === undefined) return [];
  ensure(Array.isArray(schedules) && schedules.length <= tripIds.length, "unavailable");
  const open = new Set<unknown>(tripIds);
  for (const entry of schedules as unknown[]) {
    ensure(hasExactKeys(entry, ["tripId", "version", "workDate"]), "unavailable");
    const { tripId, version } = entry;
    ensure(open.delete(tripId), "unavailable");
    ensure(isWhole(version, 1) && version <= MAX_SCHEDULE_VERSION, "unavailable");
    if (entry.workDate !== null) workDate(entry.workDate);
  }
  return frozenCopy(schedules as readonly ScheduleEntry[]);
}

export function scheduleOf(schedules: readonly ScheduleEntry[], tripId: string): ScheduleEntry {
  return schedules.find((entry) => entry.tripId === tripId) ?? { tripId, workDate: null, version: 0 };
}
