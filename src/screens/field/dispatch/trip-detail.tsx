/*
 * Shows one trip with cards for the changes its state still permits. An open trip can get another
 * work date or driver or be cancelled, and a confirmed one can get a trip for what is left. The
 * cards don't carry out a change: they pass a command to onPreview with the version they were
 * drawn from. Typed entries are reported through useEntered, so the cards that have a text field
 * also take holdEntries.
 */
import { useState } from "react";
import { MAX_SCHEDULE_VERSION, type ScheduleEntry } from "../../../field-protocol/dispatch/work-dates";
import type { DriverFacts } from "../../../money-book/model/snapshots";
import { unplannedRest } from "../../../trips/other-quantity";
import { quantityLabel } from "../../../trips/quantity-label";
import { isOpenTrip, LONGEST_REASON, remaining } from "../../../trips/rules";
import type { Trip } from "../../../trips/trip";
import { Card } from "../../../ui/frames/card";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { TextField } from "../../../ui/frames/text-field";
import { Note, Words } from "../../../ui/frames/words";
import { useEntered } from "../../../ui/held-entries";
import { uiManilaToday } from "../../../ui/kit/work-dates";
import type { DispatchFormProps } from "./dispatch-form";
import { TripSummary } from "./trip-summary";
import { WORK_DATE_FORMAT, WorkDateInput } from "./work-date-input";

export interface TripDetailProps extends DispatchFormProps {
  trip: Trip;
  schedule: ScheduleEntry;
  drivers: readonly DriverFacts[];
}

/** One trip, and what the office can still change about it. */
export function TripDetail(props: TripDetailProps) {
  const { trip, schedule, drivers, busy, onBack } = props;
  // Decides on which side of the work date card the driver card stands. Both places remain in the
  // JSX as conditions, so React keeps the work date card, and a date typed in it, when a driver is
  // assigned or removed.
  const hasDriver = trip.driverId !== null;
  return (
    <>
      <TripSummary trip={trip} drivers={drivers} schedule={schedule} />
      {isOpenTrip(trip) ? (
        <>
          {/* Nobody can set out without a driver: that comes first then. */}
          {!hasDriver && <DriverChange {...props} />}
          <WorkDateChange {...props} />
          {hasDriver && <DriverChange {...props} />}
          <Cancellation {...props} />
        </>
      ) : (
        <Words>
          Assignment and cancellation are closed after reporting. Review uploaded delivery evidence from
          Office field review.
        </Words>
      )}
      {trip.state === "confirmed" && <Remainder {...props} />}
      <ReceiptAction quiet disabled={busy} onPress={onBack}>
        Back to setup and dispatch
      </ReceiptAction>
    </>
  );
}

function WorkDateChange({ trip, schedule, busy, onPreview, holdEntries }: TripDetailProps) {
  // Fixed at the first render, so a proposed day remains the base of the comparison when midnight
  // passes in Manila while the card is open.
  const [initial] = useState(() => schedule.workDate ?? uiManilaToday(Date.now()));
  const [entry, setEntry] = useState(initial);
  useEntered({ holdEntries }, entry !== initial);
  // The format test, the comparison with the saved date and the command use this trimmed text. A
  // saved date with a space typed behind it counts as an entry but can't be sent, as it is still
  // the same date.
  const date = entry.trim();
  // At the limit both setting and clearing the date are disabled, since clearing is a schedule
  // change as well.
  const isSpent = schedule.version >= MAX_SCHEDULE_VERSION;
  // Takes null to clear the date. The schedule has a version of its own, and that is the one sent
  // here, not the trip's.
  const plan = (workDate: string | null) =>
    onPreview({
      kind: "schedule-trip",
      tripId: trip.id,
      expectedScheduleVersion: schedule.version,
      workDate,
    });
  return (
    <Card>
      <WorkDateInput value={entry} onChange={setEntry} busy={busy} label="New work date (YYYY-MM-DD)" />
      <ReceiptAction
        // A date that is only proposed doesn't make this the next step.
        primary={entry !== initial}
        disabled={busy || isSpent || !WORK_DATE_FORMAT.test(date) || date === schedule.workDate}
        onPress={() => plan(date)}
      >
        Review work date change
      </ReceiptAction>
      {schedule.workDate !== null && (
        <ReceiptAction quiet disabled={busy || isSpent} onPress={() => plan(null)}>
          Review clearing work date
        </ReceiptAction>
      )}
      {isSpent && <Words>{`This trip reached the ${MAX_SCHEDULE_VERSION}-change work date limit.`}</Words>}
      <Words>
        Changing the date keeps the current assignment. A Driver sees the new date after their next download.
      </Words>
    </Card>
  );
}

/**
 * Keeps no state: a press leads straight to the preview. The button of the present driver is
 * disabled, so a preview can't ask for the assignment that already stands. If the trip's driver
 * isn't in the list, no button is disabled for that reason, and unassigning is still offered.
 */
function DriverChange({ trip, drivers, busy, onPreview }: TripDetailProps) {
  // Null takes the driver away. Unlike a change of work date, this carries the version of the trip
  // itself.
  const assign = (driverId: string | null) =>
    onPreview({ kind: "assign-trip", tripId: trip.id, expectedVersion: trip.version, driverId });
  return (
    <Card title="Assign current Driver">
      {drivers.map(({ id, label }) => (
        <ReceiptAction
          key={id}
          sharedWords="Assign · "
          disabled={busy || id === trip.driverId}
          onPress={() => assign(id)}
        >
          {`Assign · ${label}`}
        </ReceiptAction>
      ))}
      {trip.driverId !== null && (
        <ReceiptAction quiet disabled={busy} onPress={() => assign(null)}>
          Review unassignment
        </ReceiptAction>
      )}
      <Words>
        Reassignment keeps old downloads. Reports from an older assignment require Office review and cannot
        silently replace current work.
      </Words>
    </Card>
  );
}

function Cancellation({ trip, busy, onPreview, holdEntries }: TripDetailProps) {
  const [entry, setEntry] = useState("");
  // Compares the raw text, while the button looks at the trimmed reason. Two spaces count as an
  // entry but don't allow a cancellation.
  useEntered({ holdEntries }, entry !== "");
  const reason = entry.trim();
  return (
    <Card title="Cancel before reporting">
      <TextField
        label="Cancellation reason"
        multiline
        maxLength={LONGEST_REASON}
        editable={!busy}
        value={entry}
        onChangeText={setEntry}
      />
      <ReceiptAction
        primary
        disabled={busy || reason === ""}
        onPress={() =>
          onPreview({ kind: "cancel-trip", tripId: trip.id, expectedVersion: trip.version, reason })
        }
      >
        Review trip cancellation
      </ReceiptAction>
    </Card>
  );
}

/** What the delivery left over. It can become a trip of its own, once. */
function Remainder({ trip, busy, id, onPreview }: TripDetailProps) {
  // One rest per trip line, in the order of trip.lines: the label below is looked up by position,
  // so filtering or sorting this list would put quantities under the wrong names.
  const rests = remaining(trip);
  // One line with something left is enough. With rests of 0 and 2 the button shows; with 0 and 0,
  // or once remainderId is set, the card just lists the quantities.
  const mayContinue = trip.remainderId === null && rests.some(({ quantity }) => quantity > 0);
  return (
    <Card title="Remaining delivery">
      {rests.map(({ lineId, quantity, overDelivered }, place) => (
        <Words key={lineId}>
          {`${trip.lines[place]!.label}: ${quantityLabel(quantity)} remaining · ${quantityLabel(overDelivered)} over delivered`}
        </Words>
      ))}
      {mayContinue && (
        <ReceiptAction
          primary
          disabled={busy}
          onPress={() =>
            onPreview({
              kind: "create-remainder",
              tripId: trip.id,
              expectedVersion: trip.version,
              childId: id(),
            })
          }
        >
          Review linked remainder trip
        </ReceiptAction>
      )}
      {unplannedRest(trip) !== "" && (
        <Note>If it won't be delivered, plan it all the same and cancel that trip.</Note>
      )}
    </Card>
  );
}
