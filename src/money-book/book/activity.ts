import type { RecordOpening } from "../model/commands";
import type { MoneyEvent } from "../model/events";

/**
 * Whose balance an event may move; some are named twice. Expenses and reimbursements name nobody:
 * they are settled apart from the balances that a company brings along.
 */
export function activitySubjects(event: MoneyEvent): string[] {
  const { command, receiptCustomer, chargeTrip, collectionTrip, cashDriver } = event;
  const movesCash = command.kind === "record-driver-cash" || command.kind === "review-collection";
  return [
    ...subjects("customer", [receiptCustomer?.id, chargeTrip?.customer?.id, collectionTrip?.customerId]),
    ...subjects("driver", [collectionTrip?.driverId, movesCash ? cashDriver?.id : undefined]),
  ];
}

/** Whose opening balance binds an event to the cutover date. */
export function cutoverSubjects({ receiptCustomer, chargeTrip, collectionTrip, cashDriver }: MoneyEvent) {
  return [
    ...subjects("customer", [receiptCustomer?.id, chargeTrip?.customer?.id, collectionTrip?.customerId]),
    ...subjects("driver", [cashDriver?.id]),
  ];
}

export function openingSubject(command: RecordOpening): string {
  return `${command.target}/${command.target === "customer" ? command.customerId : command.driverId}`;
}

/** Customers and drivers are named alike in the keys of openings and activity: "customer/" or "driver/", and the id. */
function subjects(kind: RecordOpening["target"], ids: readonly unknown[]): string[] {
  return ids.filter((id) => typeof id === "string").map((id) => `${kind}/${id}`);
}
