import { deepFreeze } from "../../basics/records";
import type {
  ActorFacts,
  ChargeSource,
  CollectionTripFacts,
  CustomerFacts,
  DriverFacts,
  TripFacts,
} from "../../money-book/model/snapshots";
import { assignmentOf, assignments, type SampleAssignment } from "../lab/assignments";

/** The one company of the sample money screens: its members, trips, customers and drivers never change. */
export const expenseCompany = "expense-sample-company";

export const sampleExpenseDriver = actor("driver");
export const sampleExpenseOffice = actor("office");
export const sampleExpenseOwner = actor("owner");

function actor(role: ActorFacts["role"]): ActorFacts {
  return deepFreeze({
    userId: `expense-sample-${role}`,
    companyId: expenseCompany,
    role,
    active: true,
    aal: "aal2",
  });
}

/** The drivers who can hold the company's cash. The second one has no trips. */
export const cashDrivers = deepFreeze([
  cashDriver(sampleExpenseDriver.userId, "Sample Driver"),
  cashDriver("expense-sample-driver-two", "Second Sample Driver"),
] as const);

function cashDriver(id: string, label: string): DriverFacts {
  return { id, companyId: expenseCompany, label, active: true, role: "driver" };
}

/** Who can pay: the customer of each assignment. */
export const receiptCustomers: readonly CustomerFacts[] = deepFreeze(
  assignments.map(({ id, customer }) => ({
    id: customerIdOf(id),
    companyId: expenseCompany,
    label: customer,
    active: true,
  })),
);

/** The trips on which the sample driver can take a customer's payment. */
export const collectionTrips: readonly (CollectionTripFacts & { readonly label: string })[] = deepFreeze(
  assignments.map(({ id, customer }) => ({
    id,
    label: `${id} · ${customer}`,
    companyId: expenseCompany,
    customerId: customerIdOf(id),
    driverId: sampleExpenseDriver.userId,
    active: true,
  })),
);

function customerIdOf(assignmentId: string): string {
  return `customer-${assignmentId}`;
}

/** The trip of an assignment, as the money book judges a cost of it. */
export function expenseTrip(id: string): TripFacts {
  if (!assignmentOf(id)) throw new Error("Choose a sample trip.");
  return { id, companyId: expenseCompany, driverId: sampleExpenseDriver.userId, active: true };
}

/** All that the money book asks about a payment that a driver took on a trip. */
export function collectionContext(tripId: string, driverId: string = sampleExpenseDriver.userId) {
  const collectionTrip = collectionTrips.find((trip) => trip.id === tripId && trip.driverId === driverId);
  const receiptCustomer = receiptCustomers.find(({ id }) => id === collectionTrip?.customerId);
  const driver = cashDrivers.find(({ id }) => id === driverId);
  if (!collectionTrip || !receiptCustomer || !driver) {
    throw new Error("Current sample collection source unavailable.");
  }
  return { collectionTrip, receiptCustomer, cashDriver: driver };
}

/** The delivery of an assignment as if it were confirmed: the drivers' own reports have no part in it. */
export function sampleChargeTrip(id: string): ChargeSource {
  const source = chargeTrips.find((trip) => trip.id === id);
  if (!source) throw new Error("Choose a sample charge trip.");
  return source;
}

const chargeTrips: readonly ChargeSource[] = deepFreeze(assignments.map(chargeTrip));

function chargeTrip({ id, customer, site, material, quantity }: SampleAssignment): ChargeSource {
  const ofCompany = { companyId: expenseCompany };
  const ofTrip = { ...ofCompany, tripId: id };
  const customerId = customerIdOf(id);
  return {
    id,
    ...ofCompany,
    version: 1,
    state: "confirmed",
    customer: { id: customerId, ...ofCompany, label: customer },
    site: { id: `site-${id}`, ...ofCompany, customerId, label: site },
    report: { id: `charge-report-${id}`, ...ofTrip, confirmed: true },
    lines: [
      {
        id: `line-${id}`,
        ...ofTrip,
        materialId: `material-${id}`,
        label: material,
        unit: "m3",
        quantityMilli: Number(quantity) * 1000,
      },
    ],
  };
}
