const DATE_FORM = /^\d{4}-\d{2}-\d{2}$/;
const TIME_FORM = /^\d{4}-\d{2}-\d{2}T([01]\d|2[0-3]):[0-5]\d:[0-5]\d\.\d{3}Z$/;
const MANILA_AHEAD_MS = 8 * 3_600_000;

export function hasDateForm(value: unknown): value is string {
  return typeof value === "string" && DATE_FORM.test(value);
}

/** True for "YYYY-MM-DD" of a day that the calendar has. */
export function isCalendarDate(value: unknown): value is string {
  return hasDateForm(value) && isRealDay(value);
}

/** True for a time as this system writes it: UTC with milliseconds, 24 characters. Such texts sort in time. */
export function isCanonicalTime(value: unknown): value is string {
  return typeof value === "string" && TIME_FORM.test(value) && isRealDay(value);
}

/** The business date of an instant: the calendar day in Manila. */
export function manilaDate(time: string | number): string {
  const instant = typeof time === "number" ? time : Date.parse(time);
  return new Date(instant + MANILA_AHEAD_MS).toISOString().slice(0, 10);
}

/** Every month has the days up to 28. Beyond them the platform may read 30 February as a day of March. */
function isRealDay(date: string): boolean {
  const month = Number(date.slice(5, 7));
  const day = Number(date.slice(8, 10));
  if (month < 1 || month > 12 || day < 1) return false;
  return day <= 28 || new Date(`${date.slice(0, 10)}T00:00:00.000Z`).getUTCDate() === day;
}
