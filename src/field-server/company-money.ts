import { deepFreeze, frozenCopy } from "../basics/records";
import { SAMPLE_FIELD_LIMITS } from "../field-protocol/limits";
import type { FieldState } from "../field-protocol/state";
import type { MoneyBook } from "../money-book/book/money-book";
import { requireFinancial } from "../money-book/financial-error";
import type { TripChoice } from "../money-book/messages/action-context";
import type { DriverFacts } from "../money-book/model/snapshots";
import {
  followUpRequiredIds,
  historicalFinancialFollowUp,
  type FollowUpList,
  type HistoricalFollowUpRow,
  type RegisteredSubject,
} from "../money-book/views/follow-up";
import { MOST_DRIVERS } from "./company-drivers";
import { captureOfficeLease } from "./financial-lease";
import {
  readWithSources,
  tripChoice,
  type FinancialSourceDeps,
  type FinancialSources,
} from "./financial-sources";
import type { FieldServiceDeps } from "./ports";

/** Whom and what the money screens can be opened for. */
export interface MoneyDirectory {
  drivers: readonly { id: string; label: string }[];
  trips: readonly TripChoice[];
}

/** Whose money needs somebody's attention, and how many deliveries nobody has priced. */
export interface CompanyMoneyReply {
  /** Whoever asks for somebody with a money request under way answers that in place of this. */
  pending: false;
  companyId: string;
  followUp: FollowUpList<HistoricalFollowUpRow>;
  /** Some are of customers who were archived since. */
  unpriced: { total: number; archived: number };
}

export type CompanyMoneyDeps = FinancialSourceDeps &
  Pick<FieldServiceDeps, "store" | "session" | "limits" | "drivers">;

const MOST_CUSTOMERS = 50;

export async function readMoneyDirectory(deps: CompanyMoneyDeps): Promise<MoneyDirectory> {
  return readWithSources(deps, captureOfficeLease(deps), async ({ state }, sources) => {
    return deepFreeze({
      drivers: currentDrivers(deps, state, sources).map(({ id, label }) => ({ id, label })),
      trips: state.trips.map(tripChoice),
    });
  });
}

export async function readCompanyMoney(deps: CompanyMoneyDeps): Promise<CompanyMoneyReply> {
  const { limits = SAMPLE_FIELD_LIMITS } = deps;
  const lease = captureOfficeLease(deps);
  return readWithSources(deps, lease, async ({ state, setup, money }, sources) => {
    const { companyId } = state;
    const present = currentDrivers(deps, state, sources);
    const book = await money.whole();
    const customers = setup
      .filter((record) => record.kind === "customer" && record.companyId === companyId)
      .map(({ id, label, status }) => ({ id, companyId, label, active: status === "active" }));
    const drivers = [
      ...present.map(({ id, label }) => ({ id, companyId, label, active: true })),
      ...removedDrivers(book, new Set(present.map(({ id }) => id))),
    ];
    requireFinancial(drivers.length <= MOST_DRIVERS && customers.length <= MOST_CUSTOMERS, "unavailable");

    const activeCustomers = new Set(customers.filter(({ active }) => active).map(({ id }) => id));
    const pricedTrips = new Set(book.charges?.map(({ tripId }) => tripId));
    const unpriced = state.trips.filter(
      (trip) =>
        trip.state === "confirmed" && trip.report?.outcome === "delivered" && !pricedTrips.has(trip.id),
    );
    return frozenCopy({
      pending: false,
      companyId,
      followUp: historicalFinancialFollowUp(book, lease, customers, drivers, limits.book),
      unpriced: {
        total: unpriced.length,
        archived: unpriced.filter(({ customer }) => !activeCustomers.has(customer.id)).length,
      },
    });
  });
}

/** The company's drivers as they are now. Field work or drivers that cannot be right are not shown. */
export function currentDrivers(
  { drivers, limits = SAMPLE_FIELD_LIMITS }: Pick<FieldServiceDeps, "drivers" | "limits">,
  { companyId, trips }: FieldState,
  { driver }: Pick<FinancialSources, "driver">,
): readonly DriverFacts[] {
  const ids = drivers(companyId).map(({ id }) => id);
  requireFinancial(
    trips.length <= limits.trips &&
      trips.every((trip) => trip.companyId === companyId) &&
      ids.length <= MOST_DRIVERS &&
      new Set(ids).size === ids.length,
    "unavailable",
  );
  return ids.map(driver);
}

/** Those who have left, but not the company's book. */
function removedDrivers(book: MoneyBook, present: ReadonlySet<string>): RegisteredSubject[] {
  const { companyId } = book;
  return followUpRequiredIds(book)
    .drivers.filter((id) => !present.has(id))
    .map((id) => ({ id, companyId, label: `${lastLabelOf(book, id)} · Removed driver`, active: false }));
}

/**
 * The name under which the book last had the driver. Drivers' own reports of collections name them all
 * alike; whoever was in no other event of cash is known by their id.
 */
function lastLabelOf({ companyId, events }: MoneyBook, driverId: string): string {
  const named = events.findLast(
    ({ command, cashDriver }) =>
      command.kind !== "submit-collection" &&
      cashDriver?.id === driverId &&
      cashDriver.companyId === companyId,
  );
  return named?.cashDriver?.label ?? driverId;
}
