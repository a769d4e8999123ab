import { deepFreeze, frozenCopy } from "../../basics/records";
import { SAMPLE_FIELD_LIMITS } from "../../field-protocol/limits";
import type { FieldState } from "../../field-protocol/state";
import type { BookHead, BookState } from "../../money-book/book/book-state";
import { requireFinancial } from "../../money-book/financial-error";
import type { TripChoice } from "../../money-book/messages/action-context";
import type { UnrecordedMoney } from "../../money-book/messages/unrecorded-money";
import { MOST_DRIVERS, type DriverFacts } from "../../money-book/model/snapshots";
import {
  historicalFollowUpOf,
  type FollowUpFacts,
  type FollowUpList,
  type HistoricalFollowUpRow,
  type RegisteredSubject,
  type RequiredSubjects,
} from "../../money-book/views/follow-up";
import type { FieldMoneyPort, FieldServiceDeps } from "../ports";
import { captureOfficeLease } from "./financial-lease";
import {
  readWithSources,
  tripChoice,
  type FinancialSourceDeps,
  type FinancialSources,
} from "./financial-sources";
import { readUnrecordedMoney } from "./unrecorded-money";

/** Whom and what the money screens can be opened for. */
export interface MoneyDirectory {
  drivers: readonly { id: string; label: string }[];
  trips: readonly TripChoice[];
}

/** Whose money needs somebody's attention, and how many deliveries nobody has priced. */
export interface CompanyMoneyReply {
  /** While a money request of its user is under way, the phone itself answers `{ pending: true }` instead of this. */
  pending: false;
  companyId: string;
  followUp: FollowUpList<HistoricalFollowUpRow>;
  /** Deliveries without a price; `archived` counts those whose customer was archived since. */
  unpriced: { total: number; archived: number };
  /** Approved expenses that nobody has recorded as paid, of current drivers. Older servers don't send this member. */
  unrecorded?: readonly UnrecordedMoney[];
  /**
   * The ids of delivered trips whose charge is nothing, as after a payment was taken back from it. Older servers don't
   * send this member.
   */
  chargedNothing?: readonly string[];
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
  return readWithSources(deps, captureOfficeLease(deps), async ({ state, setup, money }, sources) => {
    const { companyId } = state;
    const present = currentDrivers(deps, state, sources);
    const required = await money.subjects();
    const customers = setup
      .filter((record) => record.kind === "customer" && record.companyId === companyId)
      .map(({ id, label, status }) => ({ id, companyId, label, active: status === "active" }));
    const drivers = [
      ...present.map(({ id, label }) => ({ id, companyId, label, active: true })),
      ...(await removedDrivers(money, required, new Set(present.map(({ id }) => id)))),
    ];
    // The number of drivers has no limit here: those who have left stay in the book for good.
    requireFinancial(customers.length <= MOST_CUSTOMERS, "unavailable");

    const activeCustomers = new Set(customers.filter(({ active }) => active).map(({ id }) => id));
    const delivered = state.trips.filter(
      (trip) => trip.state === "confirmed" && trip.report?.outcome === "delivered",
    );
    const book = await money.state((reads) => {
      for (const { id } of delivered) chargeOfTrip(reads, id);
    });
    const unpriced = delivered.filter(({ id }) => !book.key("charge-trip", id));
    const facts = await followUpFacts(money, book.head(), required, customers, drivers);
    const followUp = historicalFollowUpOf(companyId, customers, drivers, () => facts);
    const openDrivers = followUp.rows
      .filter((row) => row.kind === "driver")
      .filter(
        ({ active, unverified, personalPayable, cash }) =>
          active && (unverified > 0 || personalPayable > 0 || cash < 0),
      );
    return frozenCopy({
      pending: false,
      companyId,
      followUp,
      unpriced: {
        total: unpriced.length,
        archived: unpriced.filter(({ customer }) => !activeCustomers.has(customer.id)).length,
      },
      unrecorded: await readUnrecordedMoney(state, money, openDrivers),
      chargedNothing: delivered.filter(({ id }) => chargeOfTrip(book, id)?.total === 0).map(({ id }) => id),
    });
  });
}

function chargeOfTrip(book: Pick<BookState, "key" | "entity">, tripId: string) {
  const charge = book.key("charge-trip", tripId);
  return charge && book.entity("charge-state", charge.id);
}

async function followUpFacts(
  money: FieldMoneyPort,
  { collections, counts }: BookHead,
  required: RequiredSubjects,
  customers: readonly RegisteredSubject[],
  drivers: readonly RegisteredSubject[],
): Promise<FollowUpFacts> {
  const summaryOf = await money.summaries([
    ...customers.map(({ id }) => ["customer", id] as const),
    ...drivers.flatMap(({ id }) => [["driver", id] as const, ["reimbursements", id] as const]),
  ]);
  return {
    required,
    pendingCollections: collections - (counts["review-collection"] ?? 0),
    customer: ({ id }) => summaryOf("customer", id),
    driver({ id }) {
      const { balance, unresolvedCounts, unverifiedExpenses } = summaryOf("driver", id);
      return {
        cash: balance,
        differences: unresolvedCounts,
        unverified: unverifiedExpenses,
        personalPayable: summaryOf("reimbursements", id).payable,
      };
    },
  };
}

/** The company's current drivers. Refuses when its trips or its list of drivers cannot be right. */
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

/** Drivers who have left and are still in the book, by the name that it last had for them, or else by their id. */
async function removedDrivers(
  money: FieldMoneyPort,
  { drivers }: RequiredSubjects,
  present: ReadonlySet<string>,
): Promise<RegisteredSubject[]> {
  const { companyId } = money;
  const removed: RegisteredSubject[] = [];
  for (const id of drivers.filter((driverId) => !present.has(driverId))) {
    const label = `${(await money.driverLabel(id)) ?? id} · Removed driver`;
    removed.push({ id, companyId, label, active: false });
  }
  return removed;
}
