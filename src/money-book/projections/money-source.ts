/*
 * Answers one request about a driver's money by joining a stored record with current facts about
 * the driver, trip and customer. The request is parsed, the actor and the driver are checked
 * against the book's company, and the view asked for picks a reader. That reader finds its record
 * through a small look-up interface, checks that it belongs to this driver, and returns the
 * `source` part of the detail. The finished detail is parsed once more before it is returned. A
 * book in memory reaches the same path through an adapter, so both entry points share one set of
 * checks.
 */
import { memoryOf } from "../book/memory-book";
import type { MoneyBook } from "../book/money-book";
import { authorizeExpense } from "../checks";
import { requireFinancial } from "../financial-error";
import {
  parseMoneySourceDetail,
  parseMoneySourceRequest,
  type CashSource,
  type CollectionSource,
  type DriverCashSource,
  type LastPayment,
  type MoneySourceDetail,
  type MoneySources,
  type MoneySourceView,
  type ReimbursementSource,
} from "../messages/money-source";
import type { CashEntry, CollectionRecord, ExpenseRecord } from "../model/records";
import type {
  ActorFacts,
  CollectionTripFacts,
  CustomerFacts,
  DriverFacts,
  TripFacts,
} from "../model/snapshots";
import { subtractCentavos, type Centavos } from "../money";
import { isTripOf } from "../subjects";
import { cashEntriesOf } from "../views/driver-cash";
import { reimbursementPayables } from "../views/reimbursements";

/** The look-ups that the projection makes. A server over rows answers them with no more than the view needs. */
export interface MoneySourceBook {
  companyId: string;
  revision: number;
  collection(id: string): CollectionRecord | null;
  record(id: string): ExpenseRecord | null;
  cashEntry(id: string): CashEntry | null;
  cashBalance(driverId: string): Centavos;
  cashEntryCount(driverId: string): number;
  /**
   * What was paid back of an approved expense that the driver paid, with the payments in posting order. Null
   * when the expense differs from what the driver claimed, so that it can't be paid back.
   */
  reimbursed(
    driverId: string,
    expenseId: string,
  ): { paid: Centavos; payments: readonly LastPayment[] } | null;
}

/** The people and the trip of a record, as they are now. Which of them are needed depends on the view. */
export interface MoneySourceSubjects {
  driver: DriverFacts;
  /**
   * The collection view needs both this and `customer`, and refuses the request as forbidden when
   * either is absent. The other readers ignore them.
   */
  collectionTrip?: CollectionTripFacts | null;
  customer?: CustomerFacts | null;
  /**
   * Needed by the reimbursement view alone, which refuses the request when it is null or left out.
   */
  expenseTrip?: Pick<TripFacts, "id" | "companyId" | "active"> | null;
}

type SourceReader<View extends MoneySourceView> = (
  book: MoneySourceBook,
  subjects: MoneySourceSubjects,
  sourceId: string,
) => MoneySources[View];

/**
 * The mapped type ties each view to a reader that returns that view's own source type, so a view
 * added to `MoneySourceView` won't compile until it has an entry here. The readers are function
 * declarations, which are hoisted, so they can stand further down.
 */
const READERS: { readonly [View in MoneySourceView]: SourceReader<View> } = {
  collection: readCollection,
  cash: readCashEntry,
  "driver-cash": readDriverCash,
  reimbursement: readReimbursement,
};

export function projectMoneySource(
  book: MoneyBook,
  actor: ActorFacts,
  subjects: MoneySourceSubjects,
  request: unknown,
): MoneySourceDetail {
  return projectMoneySourceOn(moneySourceBook(book), actor, subjects, request);
}

/** Shows the office one record of driver money, with the people around it as they are known now. */
export function projectMoneySourceOn(
  book: MoneySourceBook,
  actor: ActorFacts,
  subjects: MoneySourceSubjects,
  request: unknown,
): MoneySourceDetail {
  // From here on the parsed form is used, and the raw `request` isn't read again.
  const asked = parseMoneySourceRequest(request);
  const { driver } = subjects;
  authorizeExpense(actor, book.companyId, true);
  requireFinancial(
    asked.companyId === book.companyId &&
      driver.companyId === book.companyId &&
      driver.active === true &&
      driver.role === "driver",
    "forbidden",
  );
  // The request's own fields are spread in first, so the answer also says which question it
  // belongs to. `revision` tells the caller which state of the book was read.
  const detail = {
    ...asked,
    userId: actor.userId,
    role: actor.role,
    revision: book.revision,
    driver: { id: driver.id, label: driver.label },
    source: READERS[asked.view](book, subjects, asked.sourceId),
  };
  return parseMoneySourceDetail(detail, asked, actor.userId, actor.role);
}

/**
 * Adapts a book in memory to the look-ups. The company and revision are copied when the adapter is
 * made, while the look-ups go to the book at each call. Make a new adapter for each projection:
 * one kept while the book moves on would still report the earlier revision.
 */
export function moneySourceBook(book: MoneyBook): MoneySourceBook {
  return {
    companyId: book.companyId,
    revision: book.revision,
    collection: (id) => memoryOf(book).entity("collection", id),
    record: (id) => memoryOf(book).entity("expense", id),
    cashEntry: (id) => memoryOf(book).entity("cash-entry", id),
    // A driver without a cash record yet has a balance of 0, not a missing one.
    cashBalance: (driverId) => memoryOf(book).entity("driver-cash", driverId)?.balance ?? 0,
    cashEntryCount: (driverId) => cashEntriesOf(book, driverId).length,
    reimbursed(driverId, expenseId) {
      const { expenses, entries } = reimbursementPayables(book, driverId);
      // An expense that isn't among the driver's payables gives null, which `readReimbursement`
      // turns into a refusal. An expense that is payable but has no payments yet gives an empty
      // list instead.
      const payable = expenses.find((expense) => expense.id === expenseId);
      if (!payable) return null;
      return {
        paid: payable.paid,
        payments: entries.filter((payment) => payment.expenseId === expenseId),
      };
    },
  };
}

function readCollection(
  book: MoneySourceBook,
  { driver, collectionTrip: trip, customer }: MoneySourceSubjects,
  id: string,
): CollectionSource {
  // A missing claim and one that belongs to another driver fail with the same code, so the answer
  // doesn't reveal whether an id exists. The customer must match both the trip and the claim.
  const claim = book.collection(id);
  requireFinancial(
    claim &&
      claim.driverId === driver.id &&
      trip &&
      isTripOf(trip, claim.tripId, book.companyId) &&
      trip.customerId === claim.customer.id &&
      customer?.id === claim.customer.id &&
      customer.companyId === book.companyId &&
      customer.active === true,
    "forbidden",
  );
  // Status, amount and command come from the claim as stored, while the customer's label and
  // `tripActive` come from the current facts. A rejected claim can show a review note, but its
  // `receiptId` stays null.
  const { status, version, amountCentavos, command, decision } = claim;
  return {
    id,
    tripId: trip.id,
    tripActive: trip.active,
    customer: { id: customer.id, label: customer.label },
    status,
    version,
    amountCentavos,
    receivedDate: command.receivedDate,
    method: command.method,
    reference: command.reference,
    note: command.note,
    reviewNote: decision?.note ?? null,
    receiptId: status === "approved" && decision ? decision.id : null,
  };
}

function readCashEntry(book: MoneySourceBook, { driver }: MoneySourceSubjects, id: string): CashSource {
  const entry = book.cashEntry(id);
  requireFinancial(entry && entry.driverId === driver.id, "forbidden");
  // `expectedBefore` and `balanceAfter` are the figures stored with the entry, while the current
  // balance is looked up now. An entry that left 50000 centavos shows a current balance of 20000
  // if later entries took out 30000.
  return {
    id,
    action: entry.action,
    amountCentavos: entry.amountCentavos,
    deltaCentavos: entry.deltaCentavos,
    expectedBefore: entry.expectedBefore,
    balanceAfter: entry.balanceAfter,
    discrepancyCentavos: entry.discrepancyCentavos,
    currentBalanceCentavos: book.cashBalance(driver.id),
    occurredDate: entry.occurredDate,
    reference: entry.reference,
    note: entry.note,
    collectionId: entry.collectionId ?? null,
    expenseId: entry.expenseId ?? null,
  };
}

function readDriverCash(
  book: MoneySourceBook,
  { driver }: MoneySourceSubjects,
  id: string,
): DriverCashSource {
  // In this view the source is the driver, not a record, so the id asked for must be the driver's
  // own.
  requireFinancial(id === driver.id, "forbidden");
  return {
    id,
    currentBalanceCentavos: book.cashBalance(id),
    entryCount: book.cashEntryCount(id),
  };
}

function readReimbursement(
  book: MoneySourceBook,
  { driver, expenseTrip: trip }: MoneySourceSubjects,
  id: string,
): ReimbursementSource {
  const expense = book.record(id);
  requireFinancial(
    expense &&
      expense.authorId === driver.id &&
      expense.status === "approved" &&
      expense.paymentClaim === "personal_funds" &&
      trip &&
      isTripOf(trip, expense.tripId, book.companyId),
    "forbidden",
  );
  // Approval and personal funds aren't enough: the book must also list the expense as payable, or
  // the request is refused.
  const reimbursed = book.reimbursed(driver.id, id);
  requireFinancial(reimbursed, "forbidden");
  const { paid, payments } = reimbursed;
  // Payments are in posting order, so the last element is the latest. With no payments it is
  // undefined, and `lastPayment` becomes null.
  const last = payments.at(-1);
  // What remains is the approved amount less what was paid: 150000 centavos with 60000 paid back
  // leaves 90000.
  return {
    id,
    tripId: trip.id,
    tripActive: trip.active,
    version: expense.version,
    description: expense.description,
    incurredDate: expense.incurredDate,
    attachmentCount: expense.attachments?.length ?? 0,
    amountCentavos: expense.amountCentavos,
    reimbursedCentavos: paid,
    remainingCentavos: subtractCentavos(expense.amountCentavos, paid),
    paymentCount: payments.length,
    lastPayment: last
      ? {
          id: last.id,
          amountCentavos: last.amountCentavos,
          totalCentavos: last.totalCentavos,
          paidDate: last.paidDate,
          method: last.method,
          reference: last.reference,
          note: last.note,
        }
      : null,
  };
}
