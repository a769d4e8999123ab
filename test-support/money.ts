import { applyExpenseCommand, emptyExpenseBook } from "../src/money-book/book";
import type { BookLimits } from "../src/money-book/limits";
import type { MoneyBook } from "../src/money-book/money-book";
import type { MoneyCommand, ReviewExpense, SubmitExpense } from "../src/money-book/model/commands";
import type { MoneyEvent } from "../src/money-book/model/events";
import type {
  ActorFacts,
  ChargeSource,
  CustomerFacts,
  DriverFacts,
  TripFacts,
} from "../src/money-book/model/snapshots";

/** Small makers of valid money records. Everything is in company "north", and happens from 1 March 2027 on. */

export const COMPANY = "north";

export const owner: ActorFacts = actor("owner");
export const office: ActorFacts = actor("office");
export const driver: ActorFacts = { ...actor("driver"), aal: "aal1" };

export function actor(role: ActorFacts["role"], overrides: Partial<ActorFacts> = {}): ActorFacts {
  return { userId: `${role}-1`, companyId: COMPANY, role, active: true, aal: "aal2", ...overrides };
}

/** A posting time, some seconds after the morning of 1 March 2027 in Manila. */
export function at(seconds: number): string {
  return new Date(Date.UTC(2027, 2, 1, 1) + seconds * 1000).toISOString();
}

export function trip(overrides: Partial<TripFacts> = {}): TripFacts {
  return { id: "trip-1", companyId: COMPANY, driverId: driver.userId, active: true, ...overrides };
}

export function customer(overrides: Partial<CustomerFacts> = {}): CustomerFacts {
  return { id: "customer-1", companyId: COMPANY, label: "Santos Builders", active: true, ...overrides };
}

export function cashDriver(overrides: Partial<DriverFacts> = {}): DriverFacts {
  return {
    id: driver.userId,
    companyId: COMPANY,
    label: "Ramon Cruz",
    active: true,
    role: "driver",
    ...overrides,
  };
}

/** A confirmed delivery of 2.5 tonnes of sand and 4 loads of gravel. */
export function chargeSource(overrides: Partial<ChargeSource> = {}): ChargeSource {
  const id = overrides.id ?? "trip-1";
  const line = { companyId: COMPANY, tripId: id };
  return {
    id,
    companyId: COMPANY,
    version: 3,
    state: "confirmed",
    customer: { id: "customer-1", companyId: COMPANY, label: "Santos Builders" },
    site: { id: "site-1", companyId: COMPANY, customerId: "customer-1", label: "Taguig tower" },
    report: { id: `report-${id}`, companyId: COMPANY, tripId: id, confirmed: true },
    lines: [
      { ...line, id: "line-1", materialId: "sand", label: "Sand", unit: "tonne", quantityMilli: 2500 },
      { ...line, id: "line-2", materialId: "gravel", label: "Gravel", unit: "load", quantityMilli: 4000 },
    ],
    ...overrides,
  };
}

export function submitExpense(overrides: Partial<SubmitExpense> = {}): SubmitExpense {
  return {
    kind: "submit",
    requestId: "expense-1",
    tripId: "trip-1",
    category: "fuel",
    amountPesos: "1500",
    incurredDate: "2027-03-01",
    description: "Diesel",
    paymentClaim: "company_funds",
    ...overrides,
  };
}

export function reviewExpense(overrides: Partial<ReviewExpense> = {}): ReviewExpense {
  return {
    kind: "review",
    requestId: "review-1",
    expenseId: "expense-1",
    expectedVersion: 1,
    decision: "approved",
    note: "Receipt checked",
    ...overrides,
  };
}

/** An event of the office at the given second, with the snapshots its command needs. */
export function event<Command extends MoneyCommand>(
  command: Command,
  seconds: number,
  facts: Partial<MoneyEvent<Command>> = {},
): MoneyEvent<Command> {
  return { actor: office, command, at: at(seconds), ...facts };
}

/** The book after these events. A refusal fails the test that asked for it. */
export function bookOf(events: readonly MoneyEvent[], limits?: BookLimits): MoneyBook {
  return events.reduce<MoneyBook>(
    (book, next) => applyExpenseCommand(book, next, limits),
    emptyExpenseBook(COMPANY),
  );
}
