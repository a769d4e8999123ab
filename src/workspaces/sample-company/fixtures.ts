import { deepFreeze } from "../../basics/records";
import type { AdmissionSources } from "../../money-book/admission";
import type { MoneyBook } from "../../money-book/book/money-book";
import type {
  ActorFacts,
  CollectionTripFacts,
  CustomerFacts,
  DriverFacts,
} from "../../money-book/model/snapshots";
import { driversOf, sampleDriver, sampleOwner, workspaceCompanies } from "./accounts";
import { openingBook } from "./opening-book";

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
  operations: NonNullable<AdmissionSources["operations"]> & {
    /** The first trips, as somebody chooses among them. */
    expenseTripChoices(count: number): readonly { id: string; label: string }[];
  };
}

/** In the order of the companies. */
const DIFFERENCES = [
  { customerName: "Narra Builders", tollPesos: "75.25", fuelPesos: "1000", advancePesos: "1000" },
  { customerName: "Acacia Builders", tollPesos: "90.50", fuelPesos: "2000", advancePesos: "1500" },
];
const TRIP_IDS = ["WORK-001", "WORK-002", "WORK-003"];

/** What the money workspace of a sample company finds: a driver, a customer, trips, and a book with some history. */
export function companyFixtures(companyId: string): CompanyFixtures {
  const differences = DIFFERENCES[workspaceCompanies.findIndex(({ id }) => id === companyId)];
  if (!differences) throw new Error("Unknown local company");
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
  deepFreeze([customer, trips, owner]);

  const trip = async (id: string) => trips.find((other) => other.id === id) ?? null;
  const sources: FixtureSources = {
    customer: async (id) => (id === customer.id ? customer : null),
    driver: async (id) => (id === driver.id ? driver : null),
    operations: {
      expenseTrip: trip,
      collectionTrip: trip,
      expenseTripChoices: (count) =>
        trips.slice(0, count).map(({ id }) => ({ id, label: `${id} · Sample trip` })),
      // This workspace keeps no photos.
      evidence: async () => false,
    },
  };
  return {
    driver,
    customer,
    trips,
    owner,
    sources,
    initialBook: () => openingBook(amounts, { owner, driver, customer, sources }),
  };
}
