import type { ReactElement } from "react";
import { View } from "react-native";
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
import { DateField, WORK_DATE_FORMAT } from "./work-date-input";

export interface TripListHeadProps extends DispatchListProps {
  hasTrips: boolean;
  today: string;
  /** The one work date that is shown; empty for all. */
  date: string;
  onDate(date: string): void;
  /** The one that was just changed. */
  saved: Trip | undefined;
}

const waitsForDriver = (trip: Trip) => isOpenTrip(trip) && trip.driverId === null;

/** Above the trips, which can be hundreds: what to do next, and which of them to show. */
export function TripListHead({ hasTrips, today, date, onDate, saved, busy, open }: TripListHeadProps) {
  const copy = fieldCopy(!isSessionPreview);
  const isNext = saved !== undefined && waitsForDriver(saved);
  return (
    <>
      {!hasTrips && <LocalNotice title={copy.dispatchTitle}>{copy.dispatchBody}</LocalNotice>}
      {saved && (
        <ReceiptAction
          primary={isNext}
          opens
          disabled={busy}
          onPress={() => open({ kind: "trip", id: saved.id })}
        >
          {`${isNext ? "Choose a Driver for" : "Back to"} trip ${tripNo(saved.id)}`}
        </ReceiptAction>
      )}
      <ReceiptAction primary={!isNext} disabled={busy} onPress={() => open({ kind: "new-trip" })}>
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

/** The trips of one work date, or of all, as the rows of a page. */
export function tripRows(
  { trips, schedules }: OfficeDirectory,
  { date, today }: Pick<TripListHeadProps, "date" | "today">,
  { busy, open }: DispatchListProps,
): readonly ReactElement[] {
  const workDates = new Map(schedules.map(({ tripId, workDate }) => [tripId, workDate]));
  const dateOf = ({ id }: Trip) => workDates.get(id) ?? null;
  const wanted = date.trim();
  const shown = WORK_DATE_FORMAT.test(wanted) ? trips.filter((trip) => dateOf(trip) === wanted) : trips;
  if (shown.length === 0 && trips.length > 0) {
    return [<Words key="none">No trips for this work date.</Words>];
  }
  const groups = groupWork(openFirst(shown, isOpenTrip), dateOf, isOpenTrip, today);
  const inPart = shown.filter((trip) => unplannedRest(trip) !== "");
  // The earlier trips grow for years: whoever looks for one that has no date yet must not pass them all.
  const listed = openFirst(groups, ({ rows }) => rows.some(isOpenTrip)).flatMap(({ group, rows }) => [
    <SectionLabel key={group}>{`${officeGroupLabel[group]} · ${rows.length}`}</SectionLabel>,
    ...rows.map((trip) => (
      <TripCard
        key={trip.id}
        trip={trip}
        workDate={dateOf(trip)}
        busy={busy}
        onOpen={() => open({ kind: "trip", id: trip.id })}
      />
    )),
  ]);
  if (inPart.length === 0) return listed;
  return [
    <SectionLabel key="in-part">{`Rest to plan · ${inPart.length}`}</SectionLabel>,
    ...inPart.map((trip) => (
      <ReceiptAction
        key={`rest-${trip.id}`}
        opens
        sharedWords="Plan the rest · "
        detail={`${unplannedRest(trip)} · ${trip.customer.label}`}
        disabled={busy}
        onPress={() => open({ kind: "trip", id: trip.id })}
      >
        {`Plan the rest · ${tripNo(trip.id)}`}
      </ReceiptAction>
    )),
    ...listed,
  ];
}

interface TripCardProps {
  trip: Trip;
  workDate: string | null;
  busy: boolean;
  onOpen(): void;
}

function TripCard({ trip, workDate, busy, onOpen }: TripCardProps) {
  const { due } = useRoles();
  const { id, customer, site, truck } = trip;
  const state = stateOnScreen(trip);
  const number = tripNo(id);
  return (
    <Card>
      <View style={officeStyles.between}>
        <Heading>{`Trip ${number}`}</Heading>
        <Stamp tone={tripState[state]?.tone ?? "info"}>{tripWord(state)}</Stamp>
      </View>
      <Line strong>{`${customer.label} · ${site.label}`}</Line>
      <Words>{truck.label}</Words>
      <Words>{`Work date: ${workDate ?? "Unscheduled"}`}</Words>
      {waitsForDriver(trip) && (
        <Line strong color={due}>
          Driver: Unassigned
        </Line>
      )}
      <ReceiptAction opens sharedWords="Open trip · " disabled={busy} onPress={onOpen}>
        {`Open trip · ${number}`}
      </ReceiptAction>
    </Card>
  );
}
