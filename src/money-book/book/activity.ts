import type { RecordOpening } from "../model/commands";
import type { MoneyEvent } from "../model/events";

/**
 * The customers and drivers whose balance an event may move; some are named twice. Expenses and
 * reimbursements name nobody, since an opening balance says nothing about them.
 */
export function activitySubjects(event: MoneyEvent): string[] {
  const { command, receiptCustomer, chargeTrip, collectionTrip, cashDriver } = event;
  const movesCash = command.kind === "record-driver-cash" || command.kind === "review-collection";
  return [
    ...subjects("customer", [receiptCustomer?.id, chargeTrip?.customer?.id, collectionTrip?.customerId]),
    ...subjects("driver", [collectionTrip?.driverId, movesCash ? cashDriver?.id : undefined]),
  ];
}

/**
 * The customers and drivers of an event. If one of them has an opening balance, the event must not be dated
 * before the cutover.
 */
export function cutoverSubjects({ receiptCustomer, chargeTrip, collectionTrip, cashDriver }: MoneyEvent) {
  return [
    ...subjects("customer", [receiptCustomer?.id, chargeTrip?.customer?.id, collectionTrip?.customerId]),
    ...subjects("driver", [cashDriver?.id]),
  ];
}

export function openingSubject(command: RecordOpening): string {
  return `${command.target}/${command.target === "customer" ? command.customerId : command.driverId}`;
}

/** The names of customers and drivers in the keys of openings and activity: "customer/" or "driver/", and the id. */
function subjects(kind: RecordOpening["target"], ids: readonly unknown[]): string[] {
  return ids.filter((id) => typeof id === "string").map((id) => `${kind}/${id}`);
}
