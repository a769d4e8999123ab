import type { BillingContext } from "../../../field-protocol/billing-context";
import type { BillingDirectory } from "../../../field-protocol/billing-reads";
import { knownTrip, type KnownRecord, type KnownRecords } from "../../../ui/kit/known-records";
import { tripNo } from "../../../ui/kit/trip-words";

/**
 * The names that people know the records of a billing request by. They come with the request's own records,
 * except for what was delivered on each trip (`deliveredTrips`).
 */
export function billedRecords(context: BillingContext, deliveredTrips: KnownRecords): KnownRecords {
  const { source, customer, driver, settlement, references } = context;
  const records = new Map<string, KnownRecord>();
  for (const named of [customer, driver, ...(source?.lines ?? [])]) {
    if (named) records.set(named.id, { name: named.label });
  }
  for (const { id, tripId, opening } of settlement?.charges ?? []) {
    if (opening) {
      records.set(id, { name: "Opening debt" });
      continue;
    }
    const trip = deliveredTrips.get(tripId) ?? { name: tripNo(tripId), of: customer?.label };
    records.set(tripId, trip);
    records.set(id, chargeOf(trip));
  }
  // The trip that is being charged is named by its customer alone: its form lists what was delivered.
  if (source) records.set(...knownTrip(source.id, source.customer.label));
  for (const [id, reference] of Object.entries(references)) records.set(id, { name: reference });
  for (const { id, reference } of settlement?.writeOffs ?? []) records.set(id, { name: reference });
  return records;
}

/** The charges of all billed trips, as the list of what the company can bill has them. */
export function chargedTrips(trips: BillingDirectory["trips"], deliveredTrips: KnownRecords): KnownRecords {
  return new Map(
    trips.flatMap(({ id, chargeId }) =>
      chargeId === null ? [] : [[chargeId, chargeOf(deliveredTrips.get(id) ?? { name: tripNo(id) })]],
    ),
  );
}

const chargeOf = (trip: KnownRecord): KnownRecord => ({ ...trip, name: `Trip ${trip.name}` });
