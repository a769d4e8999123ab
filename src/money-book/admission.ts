import { isIdentifier } from "../basics/identifiers";
import type { MoneyBook } from "./book/money-book";
import { isSameChargeSource } from "./charges/charged-delivery";
import type { ExpenseAttachment } from "./costs/photos";
import { FinancialError, requireFinancial } from "./financial-error";
import { maySendFinancial, type FinancialCommand } from "./messages/financial-request";
import { maySendOperation, type OperationCommand } from "./messages/operation-request";
import type { SubmitExpense } from "./model/commands";
import { isEventOf, type MoneyEvent } from "./model/events";
import type { ActorFacts, CollectionTripFacts, TripFacts } from "./model/snapshots";
import { findCustomer, findDriver, type Lookup, type SubjectLookup } from "./subject-lookup";
import { isTripOf } from "./subjects";

export interface AdmissionSources extends Pick<SubjectLookup, "customer" | "driver"> {
  operations?: {
    expenseTrip: Lookup<TripFacts>;
    collectionTrip: Lookup<CollectionTripFacts>;
    /** True, and nothing else, when the photo proves this expense. */
    evidence(question: EvidenceQuestion): Promise<unknown>;
  };
}

export interface EvidenceQuestion {
  attachment: ExpenseAttachment;
  /** The claim that the photo came with. */
  requestId: string;
  tripId: string;
  authorId: string;
  /** Who says that they have looked at the photo. */
  viewerId: string | null;
}

/** Copies the five facts that a book keeps, and leaves the rest of a lease behind: its token above all. */
export function expenseActorFacts({ userId, companyId, role, active, aal }: ActorFacts): ActorFacts {
  return { userId, companyId, role, active, aal };
}

export function authorizeFinancial(
  actor: ActorFacts | null | undefined,
  companyId: string,
  { kind }: Pick<FinancialCommand, "kind">,
): void {
  requireMember(actor, companyId);
  requireFinancial(actor.aal === "aal2", "mfa_required");
  requireFinancial(maySendFinancial(actor.role, kind), "forbidden");
}

export function authorizeOperation(
  actor: ActorFacts | null | undefined,
  companyId: string,
  { kind }: Pick<OperationCommand, "kind">,
): void {
  requireMember(actor, companyId);
  requireFinancial(["owner", "office", "driver"].includes(actor.role), "forbidden");
  requireFinancial(actor.aal === "aal2", "mfa_required");
  requireFinancial(maySendOperation(actor.role, kind), "forbidden");
}

/** Turns a customer-side command into the event that the book judges, with its subjects as they are now. */
export async function financialEvent(
  lookup: SubjectLookup,
  book: Pick<MoneyBook, "companyId" | "charges">,
  actor: ActorFacts,
  command: FinancialCommand,
  at: string,
): Promise<MoneyEvent> {
  const { companyId } = book;
  const event: MoneyEvent = { actor: expenseActorFacts(actor), command, at };

  const charge = book.charges?.find(({ id }) => id === chargeOf(command));
  const tripId = "tripId" in command ? command.tripId : charge?.tripId;
  if (tripId) {
    const delivery = await lookup.chargeTrip(tripId);
    requireFinancial(delivery && delivery.id === tripId && delivery.companyId === companyId, "forbidden");
    // The book compares the delivery with the one that was charged, trip version included. If only that
    // version has changed since, the charged delivery is used, so that the two are equal.
    event.chargeTrip = charge && isSameChargeSource(delivery, charge.source) ? charge.source : delivery;
  }

  const customerId = "customerId" in command ? command.customerId : event.chargeTrip?.customer.id;
  if (customerId) {
    const customer = await findCustomer(lookup, customerId, companyId);
    const isCharge = command.kind === "record-charges" || command.kind === "correct-charges";
    // A charge's delivery names the customer already.
    if (!isCharge) event.receiptCustomer = customer;
  } else {
    requireFinancial(command.kind === "record-opening" && command.target === "driver", "forbidden");
    event.cashDriver = await findDriver(lookup, command.driverId, companyId);
  }
  return event;
}

/** Turns a command about trip costs or drivers' money into the event that the book judges. */
export async function operationEvent(
  sources: AdmissionSources,
  book: Pick<MoneyBook, "companyId" | "events" | "collections">,
  actor: ActorFacts,
  command: OperationCommand,
  at: string,
  expectedRevision: number,
): Promise<MoneyEvent> {
  const { operations } = sources;
  requireFinancial(operations, "unavailable");
  const { companyId } = book;
  const event: MoneyEvent = {
    actor: expenseActorFacts(actor),
    command:
      command.kind === "submit-collection"
        ? { ...command, expectedRevision: revisionOf(command, book.events) ?? expectedRevision }
        : command,
    at,
  };

  const submission = submissionOf(event, book.events);
  if (submission) {
    // Fuel is split at the end of the day, when its trip may be over.
    const mayBeOver = command.kind === "allocate-fuel" || command.kind === "reverse-fuel";
    event.trip = await findTrip(operations.expenseTrip, submission.command.tripId, companyId, mayBeOver);
    const isOwnTrip = event.trip.driverId === actor.userId;
    requireFinancial(command.kind !== "submit" || actor.role !== "driver" || isOwnTrip, "forbidden");
    await requireEvidence(operations.evidence, submission, event);
  }

  if (command.kind === "allocate-fuel") {
    const trips: TripFacts[] = [];
    for (const { tripId } of command.lines) {
      const trip = await findTrip(operations.expenseTrip, tripId, companyId, true);
      // The office chose this trip while it went on, so a trip that is over means that something has changed.
      requireFinancial(trip.active, "conflict");
      trips.push(trip);
    }
    event.allocationTrips = trips;
  }
  if (command.kind === "reverse-fuel" || command.kind === "set-coverage") {
    event.trip = await findTrip(operations.expenseTrip, command.tripId, companyId, true);
  }

  if (command.kind === "submit-collection" || command.kind === "review-collection") {
    const claim =
      command.kind === "submit-collection"
        ? command
        : book.collections?.find(({ id }) => id === command.collectionId)?.command;
    requireFinancial(claim, "forbidden");
    const trip = await findTrip(operations.collectionTrip, claim.tripId, companyId);
    requireFinancial(trip.customerId === claim.customerId, "forbidden");
    event.collectionTrip = trip;
    event.receiptCustomer = await findCustomer(sources, trip.customerId, companyId);
    event.cashDriver = await findDriver(sources, trip.driverId, companyId);
  }
  if (command.kind === "record-driver-cash" || command.kind === "record-reimbursement") {
    event.cashDriver = await findDriver(sources, command.driverId, companyId);
  }
  return event;
}

function requireMember(actor: ActorFacts | null | undefined, companyId: string): asserts actor is ActorFacts {
  requireFinancial(
    actor && actor.companyId === companyId && actor.active === true && isIdentifier(actor.userId),
    "forbidden",
  );
}

/** The charge that a command names. For "record-charges" it is the one that the command made if it came before. */
function chargeOf(command: FinancialCommand): string | undefined {
  if (command.kind === "record-charges") return command.requestId;
  return "chargeId" in command ? command.chargeId : undefined;
}

/**
 * The revision at which the book took this same claim before. With another one, the book would refuse the
 * repeat as a different request.
 */
function revisionOf({ requestId }: OperationCommand, events: readonly MoneyEvent[]): number | undefined {
  const earlier = events.find(({ command }) => command.requestId === requestId);
  return earlier && isEventOf(earlier, "submit-collection") ? earlier.command.expectedRevision : undefined;
}

/** The claim of the expense that an event is about: the event itself, or the one that it names. */
function submissionOf(
  event: MoneyEvent,
  events: readonly MoneyEvent[],
): MoneyEvent<SubmitExpense> | undefined {
  if (isEventOf(event, "submit")) return event;
  const expenseId = "expenseId" in event.command ? event.command.expenseId : undefined;
  if (expenseId === undefined) return undefined;
  for (const earlier of events) {
    if (isEventOf(earlier, "submit") && earlier.command.requestId === expenseId) return earlier;
  }
  throw new FinancialError("forbidden");
}

/** Checks every photo of a claim, each time that a command is about that claim. */
async function requireEvidence(
  evidence: NonNullable<AdmissionSources["operations"]>["evidence"],
  { actor, command: { requestId, tripId, attachments = [] } }: MoneyEvent<SubmitExpense>,
  event: MoneyEvent,
): Promise<void> {
  const review = isEventOf(event, "review") ? event.command : null;
  for (const attachment of attachments) {
    const isViewed =
      review?.decision === "approved" || review?.viewedAttachmentIds?.includes(attachment.id) === true;
    const isProven = await evidence({
      attachment,
      requestId,
      tripId,
      authorId: actor.userId,
      viewerId: isViewed ? event.actor.userId : null,
    });
    requireFinancial(isProven === true, "forbidden");
  }
}

async function findTrip<Trip extends TripFacts>(
  lookup: Lookup<Trip>,
  id: string,
  companyId: string,
  mayBeOver = false,
): Promise<Trip> {
  const trip = await lookup(id);
  requireFinancial(trip && isTripOf(trip, id, companyId) && (mayBeOver || trip.active), "forbidden");
  return trip;
}
