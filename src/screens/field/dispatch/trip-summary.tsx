import type { ScheduleEntry } from "../../../field-protocol/dispatch/work-dates";
import type { DriverFacts } from "../../../money-book/model/snapshots";
import { quantityLabel } from "../../../trips/quantity-label";
import type { Trip } from "../../../trips/trip";
import { Card } from "../../../ui/frames/card";
import { stateOnScreen } from "../../../ui/kit/trip-words";
import { Fact } from "./fact";
import { driverOf } from "./trip-driver";

export interface TripSummaryProps {
  trip: Trip;
  drivers: readonly DriverFacts[];
  /** Null for a trip without a day; absent where its day is not the subject. */
  schedule?: ScheduleEntry | null;
}

/** All that there is to know of a trip's plan. */
export function TripSummary({ trip, drivers, schedule }: TripSummaryProps) {
  const { parentId, remainderId, cancellationReason } = trip;
  return (
    <Card>
      <Fact label="Trip" value={trip.id} selectable />
      <Fact label="State" value={`${stateOnScreen(trip)} · Version ${trip.version}`} />
      {schedule !== undefined && <Fact label="Work date" value={schedule?.workDate ?? "Unscheduled"} />}
      <Fact label="Customer" value={trip.customer.label} />
      <Fact label="Site" value={trip.site.label} />
      <Fact label="Truck" value={trip.truck.label} />
      <Fact label="Driver" value={driverOf(trip, drivers)} />
      {trip.lines.map(({ id, label, quantity, unit }, place) => (
        <Fact key={id} label={`Line ${place + 1}`} value={`${label} · ${quantityLabel(quantity)} ${unit}`} />
      ))}
      {parentId !== null && <Fact label="Parent trip" value={parentId} selectable />}
      {remainderId !== null && <Fact label="Linked remainder" value={remainderId} selectable />}
      {cancellationReason !== null && <Fact label="Cancellation reason" value={cancellationReason} />}
    </Card>
  );
}
