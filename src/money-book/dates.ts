const DATE_FORM = /^\d{4}-\d{2}-\d{2}$/;
const TIME_FORM = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}\.\d{3}Z$/;
const MANILA_AHEAD_MS = 8 * 3_600_000;

export function hasDateForm(value: unknown): value is string {
  return typeof value === "string" && DATE_FORM.test(value);
}

/** True for "YYYY-MM-DD" of a day that the calendar has. */
export function isCalendarDate(value: unknown): value is string {
  return hasDateForm(value) && readsBack(`${value}T00:00:00.000Z`);
}

/** True for a time as this system writes it: UTC with milliseconds, 24 characters. Such texts sort in time. */
export function isCanonicalTime(value: unknown): value is string {
  return typeof value === "string" && TIME_FORM.test(value) && readsBack(value);
}

/** The business date of an instant: the calendar day in Manila. */
export function manilaDate(time: string | number): string {
  const instant = typeof time === "number" ? time : Date.parse(time);
  return new Date(instant + MANILA_AHEAD_MS).toISOString().slice(0, 10);
}

/** The platform reads 30 February as a day of March: only what it writes back unchanged exists. */
function readsBack(time: string): boolean {
  const instant = Date.parse(time);
  return !Number.isNaN(instant) && new Date(instant).toISOString() === time;
}
