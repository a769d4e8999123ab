/*
 * Builds long, repeatable lists of money events and folds them into the state of a book, for tests
 * that need a large one. Jobs are numbered from 0, and that number decides the ids of a job's
 * trip, customer and driver. The jobs append to one shared list, whose length gives the next event
 * its request id, expected revision and time. Later commands name earlier ones by the ids that
 * come back, so the order of the steps matters. Replaying the list from its first event through
 * the book's own steps gives the state.
 */
import { manilaDate } from "../../src/basics/dates";
import { MAX_FUEL_TARGETS, PILOT_BOOK_LIMITS } from "../../src/money-book/book/limits";
import { MemoryBookState } from "../../src/money-book/book/memory-book";
import { stepBook } from "../../src/money-book/book/money-step";
import type { MoneyCommand } from "../../src/money-book/model/commands";
import type { MoneyEvent } from "../../src/money-book/model/events";
import {
  allocateFuel,
  allocateReceipt,
  at,
  cashDriver,
  chargeSource,
  COMPANY,
  correctCharges,
  customer,
  customerOpening,
  driver,
  driverOpening,
  office,
  owner,
  recordCharges,
  recordDriverCash,
  recordReceipt,
  recordRefund,
  recordReimbursement,
  recordWriteOff,
  reverseFuel,
  reverseWriteOff,
  reviewCollection,
  reviewExpense,
  setCoverage,
  submitCollection,
  submitExpense,
  trip,
} from "./money";

/** Books of a company that has used the app for months: every kind of event, each valid where it stands. */

export interface Company {
  /**
   * Jobs take their customers by turns: with 3 customers, job 4 belongs to `customer-1`. It must
   * be at least 1, since a remainder by 0 would give the id `customer-NaN`.
   */
  customers: number;
  drivers: number;
}

/** So many events fill a book, or nearly, when each job has new customers and drivers. */
export const FULL_BOOK = 40_000;
/**
 * Job 500 is the first to meet a known customer and driver again: it gets `customer-0` and
 * `driver-0`.
 */
const NEW_ON_EVERY_JOB: Company = { customers: 500, drivers: 500 };

/** The company's first events. Whatever their number, they are about the same mix. */
export function companyEvents(size: number, company: Company = NEW_ON_EVERY_JOB): MoneyEvent[] {
  const events: MoneyEvent[] = [];
  for (let job = 0; events.length < size; job += 1) postJob(events, job, company);
  // Jobs are posted whole, so the list may have run past the size, and the cut may fall in the
  // middle of a job. What is left still stands, since the ids an event takes from other events
  // come from earlier ones.
  return events.slice(0, size);
}

export function stateOf(events: readonly MoneyEvent[]): MemoryBookState {
  const state = MemoryBookState.empty(COMPANY);
  // An event is judged against the state that those before it left, so the list must begin with
  // the book's first event and have no gaps.
  for (const next of events) state.commit(stepBook(state, next, PILOT_BOOK_LIMITS)!);
  return state;
}

/** One delivery, from the driver's fuel to the customer's last payment. */
function postJob(events: MoneyEvent[], job: number, { customers, drivers }: Company): void {
  const tripId = `trip-${job}`;
  const customerId = `customer-${job % customers}`;
  const driverId = `driver-${job % drivers}`;
  const receiptCustomer = customer({ id: customerId });
  const paidDriver = { cashDriver: cashDriver({ id: driverId }) };
  const jobTrip = trip({ id: tripId, driverId });
  const byDriver = { actor: { ...driver, userId: driverId } };
  const byOwner = { actor: owner, receiptCustomer };
  const chargeTrip = chargeSource({
    id: tripId,
    customer: { id: customerId, companyId: COMPANY, label: receiptCustomer.label },
    site: { id: "site-1", companyId: COMPANY, customerId, label: "Taguig tower" },
  });

  // A customer's opening is posted at its first job only. With 3 customers, jobs 0 to 2 post one,
  // and job 3 returns to `customer-0` without.
  if (job < customers) post(events, customerOpening({ customerId }), byOwner);
  if (job < drivers) post(events, driverOpening({ driverId }), { actor: owner, ...paidDriver });

  // One fuel expense for each kind of funds: the cash expense below pays the first, the
  // reimbursements pay back the second. The request id of the submission serves as the expense's
  // id.
  const [companyFuel, ownFuel] = (["company_funds", "personal_funds"] as const).map((paymentClaim) => {
    const expenseId = post(events, submitExpense({ tripId, paymentClaim }), { ...byDriver, trip: jobTrip });
    post(events, reviewExpense({ expenseId }));
    return expenseId;
  }) as [string, string];
  post(events, setCoverage({ tripId }), { trip: jobTrip });
  post(events, setCoverage({ tripId, category: "toll", state: "not_applicable" }), { trip: jobTrip });

  const cash = { driverId, amountPesos: "1500" };
  // Submitting and reviewing came first, hence version 2.
  const paidFuel = { action: "expense", expenseId: companyFuel, expectedExpenseVersion: 2 } as const;
  post(events, recordDriverCash({ ...cash, ...paidFuel }), paidDriver);
  for (const action of ["advance", "count", "handover"] as const) {
    for (let turn = 0; turn < 2; turn += 1) post(events, recordDriverCash({ ...cash, action }), paidDriver);
  }
  // These are totals so far, not single payments: four steps of 200 pesos come to 800.
  for (const totalReimbursedPesos of ["200", "400", "600", "800"]) {
    const total = { driverId, expenseId: ownFuel, totalReimbursedPesos };
    post(events, recordReimbursement(total), paidDriver);
  }

  const chargeId = post(events, recordCharges({ tripId }), { chargeTrip });
  // Each correction expects the version that the step before it left: version 1 gets rates of 201
  // pesos, version 2 gets 202. That makes version 3, which the allocations and write-offs below
  // expect.
  for (const expectedVersion of [1, 2]) {
    const rates = recordCharges().rates.map((rate) => ({ ...rate, ratePesos: `${200 + expectedVersion}` }));
    post(events, correctCharges({ chargeId, tripId, expectedVersion, rates }), { actor: owner, chargeTrip });
  }
  const charge = { customerId, chargeId, expectedChargeVersion: 3 };
  const ofCharge = { receiptCustomer, chargeTrip };
  for (let turn = 0; turn < 2; turn += 1) {
    const receiptId = post(events, recordReceipt({ customerId }), { receiptCustomer });
    // Applied and refunded totals rise side by side, so each receipt ends with 200 pesos applied
    // and 200 refunded.
    for (const total of ["100", "200"]) {
      post(events, allocateReceipt({ ...charge, receiptId, totalAppliedPesos: total }), ofCharge);
      post(events, recordRefund({ customerId, receiptId, totalRefundedPesos: total }), byOwner);
    }
    const writeOffId = post(events, recordWriteOff(charge), { ...byOwner, chargeTrip });
    // The reversal must come before the next turn, which writes off the same charge again.
    post(events, reverseWriteOff({ ...charge, writeOffId }), { ...byOwner, chargeTrip });
  }
  const collected = { collectionTrip: { ...jobTrip, customerId }, receiptCustomer, ...paidDriver };
  const collectionId = post(events, submitCollection({ tripId, customerId }), { ...byDriver, ...collected });
  post(events, reviewCollection({ collectionId }), collected);

  // Shares go to consecutive trips from this job's own on: job 7 begins with `trip-7`. Trips of
  // later jobs can thus get fuel, and lose it again, before their own job is posted.
  const splitTo = Array.from({ length: MAX_FUEL_TARGETS }, (_, place) => `trip-${job + place}`);
  for (const expenseId of [companyFuel, ownFuel]) {
    const lines = splitTo.map((id) => ({ tripId: id, amountPesos: "75" }));
    const allocationTrips = splitTo.map((id) => trip({ id }));
    const allocationRequestId = post(events, allocateFuel({ expenseId, lines }), { allocationTrips });
    for (const [place, id] of splitTo.entries()) {
      // The first reversal expects version 3 and each later one a version more, so they must be
      // posted in this order.
      const reversal = { expenseId, expectedVersion: 3 + place, allocationRequestId, tripId: id };
      post(events, reverseFuel(reversal), { actor: owner, trip: trip({ id }) });
    }
  }
}

/** Adds the office's next event, ten minutes after the last, and returns the id it got. */
function post(events: MoneyEvent[], command: MoneyCommand, facts: Partial<MoneyEvent> = {}): string {
  // Counted from 0, this is also the revision the command expects: the third event expects
  // revision 2, is called `request-2` and comes 20 minutes after the first.
  const place = events.length;
  const postedAt = at(place * 600);
  const today = manilaDate(postedAt);
  const ofThisEvent = {
    expectedRevision: place,
    reference: `No ${place}`,
    incurredDate: today,
    occurredDate: today,
    receivedDate: today,
    paidDate: today,
  };
  // Replaces only members the command already has, so that it gets no date or reference its kind
  // lacks.
  const members = Object.entries(ofThisEvent).filter(([name]) => Object.hasOwn(command, name));
  const requestId = `request-${place}`;
  const posted: MoneyCommand = { ...command, requestId, ...Object.fromEntries(members) };
  // The facts come last, so an actor among them takes the place of the office.
  events.push({ actor: office, command: posted, at: postedAt, ...facts });
  return requestId;
}
