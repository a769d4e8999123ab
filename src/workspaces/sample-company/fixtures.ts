/*
 * Assembles the driver, customer, trips and owner of one sample company, and the lookups through
 * which money commands find them. The company's place in the list of companies picks its name and
 * amounts, which are joined to examples that both companies share. The same frozen records serve
 * the lookups and the opening book, so the ids in its events match what the lookups find. The book
 * itself is built only when it is asked for, anew at each call.
 */
import { deepFreeze } from "../../basics/records";
import type { AdmissionSources } from "../../money-book/admission";
import type { MoneyBook } from "../../money-book/book/money-book";
import type {
  ActorFacts,
  CollectionTripFacts,
  CustomerFacts,
  DriverFacts,
  TripFacts,
} from "../../money-book/model/snapshots";
import { driversOf, sampleDriver, sampleOwner, workspaceCompanies } from "./accounts";
import { openingBook, type OpeningAmounts, type OpeningExamples } from "./opening-book";

export interface CompanyFixtures {
  readonly driver: DriverFacts;
  readonly customer: CustomerFacts;
  readonly trips: readonly CollectionTripFacts[];
  readonly owner: ActorFacts;
  readonly sources: FixtureSources;
  /** The book that the company begins with. */
  initialBook(): Promise<MoneyBook>;
}

export interface FixtureSources extends AdmissionSources {
  /**
   * Operations are optional in the general sources. Here they are required, so callers can use the
   * trip list without a check.
   */
  operations: NonNullable<AdmissionSources["operations"]> & {
    /** The first trips, with their labels in a list. */
    expenseTripChoices(count: number): readonly { id: string; label: string }[];
  };
}

/** One for each company, in their order. */
const DIFFERENCES = [
  { customerName: "Narra Builders", tollPesos: "75.25", fuelPesos: "1000", advancePesos: "1000" },
  { customerName: "Acacia Builders", tollPesos: "90.50", fuelPesos: "2000", advancePesos: "1500" },
];
/**
 * The opening book makes its trip ids from the example name in capitals, "work" giving WORK-001
 * and WORK-002. Change the name and these ids together.
 */
const TRIP_IDS = ["WORK-001", "WORK-002", "WORK-003"];

/**
 * The type leaves out the three amounts, so they can come only from the entry of each company.
 */
const EXAMPLES: Omit<OpeningExamples, keyof OpeningAmounts> = {
  name: "work",
  splitId: "work-fuel-split",
  postedAt: "2026-11-03T00:00:00.000Z",
  words: {
    claim: "Toll claim awaiting review",
    fuel: "Fuel purchase",
    personal: "Personal toll awaiting reimbursement",
    companyToll: "Company-cash toll",
    collection: "Synthetic collection",
    advance: "Synthetic advance",
    payment: "Synthetic first reimbursement",
  },
};

/** What the money workspace of a sample company finds: a driver, a customer, trips, and a book with some history. */
export function companyFixtures(companyId: string): CompanyFixtures {
  // An unknown company has place -1, where the list holds nothing, and so ends in the error below.
  // A company added without an entry of its own ends there too.
  const differences = DIFFERENCES[workspaceCompanies.findIndex(({ id }) => id === companyId)];
  if (!differences) throw new Error("Unknown local company");
  // What remains beside the customer's name is exactly the three amounts that the shared examples
  // lack.
  const { customerName, ...amounts } = differences;

  const driver = driversOf(companyId).find(({ id }) => id === sampleDriver.id)!;
  const customer = { id: "sample-customer", companyId, label: customerName, active: true };
  const trips = TRIP_IDS.map((id) => ({
    id,
    companyId,
    driverId: driver.id,
    customerId: customer.id,
    active: true,
  }));
  const owner = { companyId, userId: sampleOwner.id, role: "owner", active: true, aal: "aal2" } as const;
  // The lookups hand out the customer and the trips themselves, not copies. A change by one caller
  // would reach all the others.
  deepFreeze([customer, trips, owner]);

  const sources = fixtureSources({ driver, customer, trips, tripWords: "Sample trip" });
  return {
    driver,
    customer,
    trips,
    owner,
    sources,
    initialBook: () => openingBook({ ...EXAMPLES, ...amounts }, { owner, driver, customer, sources }),
  };
}

export interface FixtureSubjects extends Pick<CompanyFixtures, "driver" | "customer"> {
  /**
   * Trips need no customer here, because the collection lookup adds the only one there is.
   */
  trips: readonly (TripFacts & { driverId: string })[];
  /** Stands behind every trip's id in a list. */
  tripWords: string;
}

/** Finds the subjects of a workspace that has one driver and one customer, and keeps no photos. */
export function fixtureSources({ driver, customer, trips, tripWords }: FixtureSubjects): FixtureSources {
  const tripOf = (id: string) => trips.find((trip) => trip.id === id) ?? null;
  return {
    customer: async (id) => (id === customer.id ? customer : null),
    driver: async (id) => (id === driver.id ? driver : null),
    operations: {
      expenseTrip: async (id) => tripOf(id),
      async collectionTrip(id) {
        const trip = tripOf(id);
        // An unknown trip stays null. Otherwise the customer is added to a copy, and the trip
        // itself is left as it was.
        return trip && { ...trip, customerId: customer.id };
      },
      expenseTripChoices: (count) =>
        trips.slice(0, count).map(({ id }) => ({ id, label: `${id} · ${tripWords}` })),
      evidence: async () => false,
    },
  };
}
