import type { MaterialUnit } from "./materials";

/**
 * The facts about members, trips, customers and drivers that an event carries: how they stood when
 * the command was admitted. The book judges a command against these, and keeps them with it.
 */

export type CompanyRole = "owner" | "office" | "driver";

export interface ActorFacts {
  userId: string;
  companyId: string;
  role: CompanyRole;
  active: boolean;
  /** How surely the member signed in: "aal2" is after the authenticator. */
  aal: "aal1" | "aal2";
}

export interface TripFacts {
  id: string;
  companyId: string;
  /** Null while the trip has no driver. Its costs can be checked off all the same. */
  driverId: string | null;
  active: boolean;
}

export interface CollectionTripFacts extends TripFacts {
  driverId: string;
  customerId: string;
}

export interface CustomerFacts {
  id: string;
  companyId: string;
  label: string;
  active: boolean;
}

/** The most drivers that a company can have at a time. Its field server refuses a longer list. */
export const MOST_DRIVERS = 50;

export interface DriverFacts {
  id: string;
  companyId: string;
  label: string;
  active: boolean;
  role: "driver";
}

export interface ChargeSourceLine {
  id: string;
  companyId: string;
  tripId: string;
  materialId: string;
  label: string;
  unit: MaterialUnit;
  /** Thousandths of the unit. */
  quantityMilli: number;
}

/** A confirmed delivery, as it is charged. */
export interface ChargeSource {
  id: string;
  companyId: string;
  version: number;
  state: "confirmed";
  customer: { id: string; companyId: string; label: string };
  site: { id: string; companyId: string; customerId: string; label: string };
  report: { id: string; companyId: string; tripId: string; confirmed: true };
  lines: readonly ChargeSourceLine[];
}
