/*
 * Picks one form for the current view and looks up the trip or record it names in the directory on
 * each render, so a form works from the latest reading. Keys built from versions decide when React
 * drops a form's state and starts it over.
 */
import { scheduleOf } from "../../../field-protocol/dispatch/work-dates";
import type { OfficeDirectory } from "../../../field/services/dispatch-service";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Words } from "../../../ui/frames/words";
import type { DispatchFormProps } from "./dispatch-form";
import type { DispatchView } from "./dispatch-view";
import { SetupForm } from "./setup-form";
import { TripDetail } from "./trip-detail";
import { TripForm } from "./trip-form";

export interface OpenFormProps extends DispatchFormProps {
  view: DispatchView;
  directory: OfficeDirectory;
}

/** The form that a view names. The form of a record begins anew when somebody else has changed the record. */
export function OpenForm({ view, directory, ...form }: OpenFormProps) {
  const { records, trips, schedules, drivers } = directory;
  if (view.kind === "new-trip") {
    // Without a match, `like` is undefined and the day comes from the view.
    const like = trips.find(({ id }) => id === view.like);
    const day = like ? scheduleOf(schedules, like.id).workDate : view.workDate;
    return <TripForm {...form} records={records} like={like} day={day ?? undefined} />;
  }
  if (view.kind === "setup") {
    const { setupKind, record: opened } = view;
    // A record that the directory no longer lists stays open as it was when opened.
    const record = opened && (records.find(({ id }) => id === opened.id) ?? opened);
    // When version 3 of r1 becomes 4, the key goes from r1/3 to r1/4 and the form remounts.
    const key = record ? `${record.id}/${record.version}` : setupKind;
    return <SetupForm key={key} {...form} kind={setupKind} record={record} records={records} />;
  }
  // False for other kinds of view, undefined for a missing trip: both show the message below.
  const trip = view.kind === "trip" && trips.find(({ id }) => id === view.id);
  if (!trip) {
    return (
      <>
        <Words>Trip unavailable. Refresh current company work.</Words>
        <ReceiptAction disabled={form.busy} onPress={form.onBack}>
          Back to setup and dispatch
        </ReceiptAction>
      </>
    );
  }
  const schedule = scheduleOf(schedules, trip.id);
  // A change to either version restarts the form, as from 2/5 to 2/6.
  return (
    <TripDetail
      key={`${trip.version}/${schedule.version}`}
      {...form}
      trip={trip}
      schedule={schedule}
      drivers={drivers}
    />
  );
}
