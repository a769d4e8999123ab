import type { DispatchPreview, DispatchReceipt } from "../../../field-protocol/dispatch/dispatch-messages";
import { scheduleOf } from "../../../field-protocol/dispatch/work-dates";
import type { OfficeDirectory } from "../../../field/services/dispatch-service";

/** Names the driver who may be on the road with a trip that is about to be cancelled, or to go to another one. */
export function mayBeDriving(
  { request, trip, schedule }: Pick<DispatchPreview, "request" | "trip" | "schedule">,
  { trips, drivers }: Pick<OfficeDirectory, "trips" | "drivers">,
  today: string,
): string {
  const driverId = trips.find(({ id }) => id === trip?.id)?.driverId;
  const isLater = schedule?.workDate != null && schedule.workDate > today;
  const { kind } = request.command;
  const isTaken = kind === "cancel-trip" || (kind === "assign-trip" && driverId !== trip?.driverId);
  if (!isTaken || isLater) return "";
  return drivers.find(({ id }) => id === driverId)?.label ?? "";
}

const AS_SOON_AS = "The driver sees this once their phone is in use and has signal.";

/** Says when the driver sees a change of today's work, so that the office calls them if that may be too late. */
export function driverLearns(
  { kind, recordId }: Pick<DispatchReceipt, "kind" | "recordId">,
  { trips, schedules }: Pick<OfficeDirectory, "trips" | "schedules">,
  today: string,
): string {
  const trip = trips.find(({ id }) => id === recordId);
  // A trip that was moved to another day may have been planned for today.
  const isOfToday = kind === "schedule-trip" || scheduleOf(schedules, recordId).workDate === today;
  const hadDriver = kind === "assign-trip" || trip?.driverId != null;
  const isChange = kind === "assign-trip" || kind === "schedule-trip" || kind === "cancel-trip";
  return trip && isChange && isOfToday && hadDriver ? AS_SOON_AS : "";
}
