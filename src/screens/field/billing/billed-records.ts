import type { BillingContext } from "../../../field-protocol/billing-context";
import { knownTrip, type KnownRecord, type KnownRecords } from "../../../ui/kit/known-records";
import { tripNo } from "../../../ui/kit/trip-words";

/** What people know each record by that can be billed here: all from what the request is judged by. */
export function billedRecords(context: BillingContext): KnownRecords {
  const { source, customer, driver, settlement, references } = context;
  const records = new Map<string, KnownRecord>();
  for (const named of [customer, driver, ...(source?.lines ?? [])]) {
    if (named) records.set(named.id, { name: named.label });
  }
  if (source) records.set(...knownTrip(source.id, source.customer.label));
  for (const { id, tripId, opening } of settlement?.charges ?? []) {
    if (opening) {
      records.set(id, { name: "Opening debt" });
      continue;
    }
    records.set(...knownTrip(tripId, customer?.label));
    records.set(id, { name: `Trip ${tripNo(tripId)}`, of: customer?.label });
  }
  for (const [id, reference] of Object.entries(references)) records.set(id, { name: reference });
  for (const { id, reference } of settlement?.writeOffs ?? []) records.set(id, { name: reference });
  return records;
}
