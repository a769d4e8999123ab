import type { BookState, KeyKind, KeyRef } from "./book-state";
import type { RecordOpening } from "./model/commands";
import type { BookJournalEntry, MoneyEvent } from "./model/events";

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

/** Where a request stands in the journal, or will stand once it is posted. */
export function placeOf(
  state: BookState,
  requestId: string,
): Pick<BookJournalEntry, "index" | "maxAtBefore"> {
  const head = state.head();
  return state.event(requestId) ?? { index: head.size, maxAtBefore: head.maxAt };
}

/** Who owned a key before that place: what is repeated or replayed is judged by what preceded it. */
export function ownerBefore(state: BookState, kind: KeyKind, value: string, index: number): KeyRef | null {
  const owner = state.key(kind, value);
  return owner && owner.index < index ? owner : null;
}

/** Customers and drivers are named alike in the keys of openings and activity: "customer/" or "driver/", and the id. */
function subjects(kind: RecordOpening["target"], ids: readonly unknown[]): string[] {
  return ids.filter((id) => typeof id === "string").map((id) => `${kind}/${id}`);
}
