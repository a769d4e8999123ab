import type { ReactElement } from "react";
import { View } from "react-native";
import { scheduleOf } from "../../../field-protocol/dispatch/work-dates";
import type { OfficeDirectory } from "../../../field/services/dispatch-service";
import { isSessionPreview } from "../../../session/settings";
import { fieldCopy } from "../../../session/wording";
import { unplannedRest } from "../../../trips/other-quantity";
import { isOpenTrip } from "../../../trips/rules";
import type { Trip } from "../../../trips/trip";
import { Card } from "../../../ui/frames/card";
import { LocalNotice } from "../../../ui/frames/local-notice";
import { officeStyles } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Heading, Line, Words } from "../../../ui/frames/words";
import { openFirst } from "../../../ui/kit/choices/in-order";
import { SectionLabel } from "../../../ui/kit/section-label";
import { Stamp } from "../../../ui/kit/stamp";
import { stateOnScreen, tripNo, tripState, tripWord } from "../../../ui/kit/trip-words";
import { groupWork, officeGroupLabel } from "../../../ui/kit/work-dates";
import { useRoles } from "../../../ui/theme/scheme";
import type { DispatchListProps } from "./dispatch-view";
import { driverOf, lacksDriver } from "./trip-driver";
import { DateField, WORK_DATE_FORMAT } from "./work-date-input";

export interface TripListHeadProps extends DispatchListProps {
  directory: OfficeDirectory;
  today: string;
  /** The one work date that is shown; empty for all. */
  date: string;
  onDate(date: string): void;
  /** The id of the trip or the setup record that was just changed. */
  savedId: string | undefined;
}

/** Above the trips, which can be hundreds: what to do next, and which of them to show. */
export function TripListHead(props: TripListHeadProps) {
  const { directory, today, date, onDate, savedId, busy, open } = props;
  const { records, trips, schedules, drivers } = directory;
  const copy = fieldCopy(!isSessionPreview);
  const hasTrips = trips.length > 0;
  const saved = trips.find(({ id }) => id === savedId);
  const savedRecord = records.find(({ id }) => id === savedId);
  const savedDay = saved && scheduleOf(schedules, saved.id).workDate;
  const isNext = saved !== undefined && lacksDriver(saved, drivers);
  // Nobody plans for a day that has passed: whoever looks at one goes on with today.
  const shownDay = dayOf(date) ?? today;
  const workDate = shownDay < today ? today : shownDay;
  return (
    <>
      {!hasTrips && <LocalNotice title={copy.dispatchTitle}>{copy.dispatchBody}</LocalNotice>}
      {savedRecord && <Line strong>{`Company setup: ${savedRecord.label}`}</Line>}
      {saved && <SavedTrip {...{ directory, isNext, busy, open }} trip={saved} workDate={savedDay ?? null} />}
      <ReceiptAction primary={!isNext} disabled={busy} onPress={() => open({ kind: "new-trip", workDate })}>
        {hasTrips ? "Create draft trip" : "Plan your first trip"}
      </ReceiptAction>
      <ReceiptAction opens disabled={busy} onPress={() => open({ kind: "catalogue" })}>
        Manage company setup
      </ReceiptAction>
      <DateField
        label="Show one work date (YYYY-MM-DD)"
        value={date}
        onChange={onDate}
        hint={`Today in Manila: ${today}. Overdue = an earlier work date still planned or assigned.`}
        wrong={`Use YYYY-MM-DD, such as ${today}. Until then, all work dates are shown.`}
      />
      {date !== "" && (
        <ReceiptAction quiet disabled={busy} onPress={() => onDate("")}>
          Show all work dates
        </ReceiptAction>
      )}
    </>
  );
}

interface SavedTripProps extends DispatchListProps {
  trip: Trip;
  workDate: string | null;
  directory: OfficeDirectory;
  /** The trip waits for a driver, so it comes next. */
  isNext: boolean;
}

/** The trip that was just changed: in the list it may stand far down, or not at all if that shows another day. */
function SavedTrip({ trip, workDate, directory, isNext, busy, open }: SavedTripProps) {
  const { id, customer, site, truck } = trip;
  const driver = trip.driverId === null ? [] : [driverOf(trip, directory.drivers)];
  const state = isOpenTrip(trip) ? [] : [tripWord(stateOnScreen(trip))];
  const { wait } = useRoles();
  return (
    <>
      <View>
        <Line strong>{`${customer.label} · ${site.label}`}</Line>
        <Words>{[...state, workDate ?? "Unscheduled", truck.label, ...driver].join(" · ")}</Words>
        {/* The rest of a delivery begins without a day, on which nobody is reminded of it. */}
        {trip.parentId !== null && workDate === null && isOpenTrip(trip) && (
          <Line strong color={wait}>
            Choose its work date, too: open the trip.
          </Line>
        )}
      </View>
      <ReceiptAction primary={isNext} opens disabled={busy} onPress={() => open({ kind: "trip", id })}>
        {`${isNext ? "Choose a Driver for" : "Back to"} trip ${tripNo(id)}`}
      </ReceiptAction>
    </>
  );
}

/** The day that was entered; undefined while the text is no date. */
function dayOf(date: string): string | undefined {
  const day = date.trim();
  return WORK_DATE_FORMAT.test(day) ? day : undefined;
}

/** The trips of one work date, or of all, as the rows of a page. */
export function tripRows(
  { trips, schedules, drivers }: OfficeDirectory,
  { date, today }: Pick<TripListHeadProps, "date" | "today">,
  { busy, open }: DispatchListProps,
): readonly ReactElement[] {
  const workDates = new Map(schedules.map(({ tripId, workDate }) => [tripId, workDate]));
  const dateOf = ({ id }: Trip) => workDates.get(id) ?? null;
  const day = dayOf(date);
  const shown = day === undefined ? trips : trips.filter((trip) => dateOf(trip) === day);
  if (shown.length === 0 && trips.length > 0) {
    return [<Words key="none">No trips for this work date.</Words>];
  }
  const groups = groupWork(openFirst(shown, isOpenTrip), dateOf, isOpenTrip, today);
  // Groups with open trips stand first: the earlier trips grow for years, and would hide those without a date.
  const listed = openFirst(groups, ({ rows }) => rows.some(isOpenTrip)).flatMap(({ group, rows }) => [
    <SectionLabel key={group}>{`${officeGroupLabel[group]} · ${rows.length}`}</SectionLabel>,
    ...rows.map((trip) => (
      <TripCard
        key={trip.id}
        trip={trip}
        workDate={dateOf(trip)}
        drivers={drivers}
        busy={busy}
        onOpen={() => open({ kind: "trip", id: trip.id })}
      />
    )),
  ]);
  return [...restRows(shown, { busy, open }), ...listed];
}

/** Trips of which only a part was delivered. In the list they count as done, so their rest waits here to be planned. */
function restRows(trips: readonly Trip[], { busy, open }: DispatchListProps): readonly ReactElement[] {
  const inPart = trips.filter((trip) => unplannedRest(trip) !== "");
  if (inPart.length === 0) return [];
  return [
    <SectionLabel key="rests">{`Rest to plan · ${inPart.length}`}</SectionLabel>,
    ...inPart.map((trip) => (
      <ReceiptAction
        key={`rest of ${trip.id}`}
        opens
        sharedWords="Plan the rest · "
        detail={`${unplannedRest(trip)} · ${trip.customer.label}`}
        disabled={busy}
        onPress={() => open({ kind: "trip", id: trip.id })}
      >
        {`Plan the rest · ${tripNo(trip.id)}`}
      </ReceiptAction>
    )),
  ];
}

interface TripCardProps {
  trip: Trip;
  workDate: string | null;
  drivers: OfficeDirectory["drivers"];
  busy: boolean;
  onOpen(): void;
}

function TripCard({ trip, workDate, drivers, busy, onOpen }: TripCardProps) {
  const { due } = useRoles();
  const { id, customer, site, truck } = trip;
  const state = stateOnScreen(trip);
  const number = tripNo(id);
  const driver = `Driver: ${driverOf(trip, drivers)}`;
  return (
    <Card>
      <View style={officeStyles.between}>
        <Heading>{`Trip ${number}`}</Heading>
        <Stamp tone={tripState[state]?.tone ?? "info"}>{tripWord(state)}</Stamp>
      </View>
      <Line strong>{`${customer.label} · ${site.label}`}</Line>
      <Words>{truck.label}</Words>
      <Words>{`Work date: ${workDate ?? "Unscheduled"}`}</Words>
      {lacksDriver(trip, drivers) ? (
        <Line strong color={due}>
          {driver}
        </Line>
      ) : (
        trip.driverId !== null && <Words>{driver}</Words>
      )}
      <ReceiptAction opens sharedWords="Open trip · " disabled={busy} onPress={onOpen}>
        {`Open trip · ${number}`}
      </ReceiptAction>
    </Card>
  );
}
