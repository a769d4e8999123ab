import type { FieldDownload } from "../../../field-protocol/download";
import { manilaDay } from "../../../ui/kit/manila-time";

/**
 * The day that a trip is planned for, as its driver tells it from the others: for weeks, loads of the same
 * material go to the same site.
 */
export function workDay({ workDate }: Pick<FieldDownload, "workDate">, today: string): string {
  if (!workDate) return "Unscheduled";
  return workDate === today ? "Today" : manilaDay(workDate);
}
