import type { BillingContext } from "../../../field-protocol/billing-context";
import type { KnownRecord, KnownRecords } from "../../../ui/kit/known-records";
import { tripNo } from "../../../ui/kit/trip-words";

/** What people know each record by that can be billed here: all but the trips from what the request is judged by. */
export function billedRecords(context: BillingContext, trips: KnownRecords): KnownRecords {
  const { source, customer, driver, settlement, references } = context;
  const records = new Map<string, KnownRecord>();
  const knownBy = (id: string) => trips.get(id) ?? { name: tripNo(id), of: customer?.label };
  for (const named of [customer, driver, ...(source?.lines ?? [])]) {
    if (named) records.set(named.id, { name: named.label });
  }
  if (source) records.set(source.id, knownBy(source.id));
  for (const { id, tripId, opening } of settlement?.charges ?? []) {
    if (opening) {
      records.set(id, { name: "Opening debt" });
      continue;
    }
    const trip = knownBy(tripId);
    records.set(tripId, trip);
    records.set(id, { ...trip, name: `Trip ${trip.name}` });
  }
  for (const [id, reference] of Object.entries(references)) records.set(id, { name: reference });
  for (const { id, reference } of settlement?.writeOffs ?? []) records.set(id, { name: reference });
  return records;
}
