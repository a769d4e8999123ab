import type { MaterialUnit } from "../money-book/model/materials";

export type TripState = "draft" | "assigned" | "reported" | "confirmed" | "failed" | "cancelled";

/** A customer or truck, with the name that it had when the trip was planned. */
export interface LinkedRecord {
  id: string;
  companyId: string;
  active: boolean;
  label: string;
}

export interface LinkedSite extends LinkedRecord {
  customerId: string;
}

export interface LinkedMaterial extends LinkedRecord {
  unit: MaterialUnit;
}

export interface TripLine {
  id: string;
  materialId: string;
  label: string;
  unit: MaterialUnit;
  /** Thousandths of the unit. */
  quantity: number;
}

export interface TripReport {
  id: string;
  authorId: string;
  source: "driver" | "office_assisted";
  /** Why the office reported for the driver. */
  assistanceReason: string | null;
  outcome: "delivered" | "failed";
  receiver: string;
  failureReason: string | null;
  actual: readonly { lineId: string; quantity: number }[];
  photoIds: readonly string[];
}

export interface Trip {
  id: string;
  companyId: string;
  /** Raised by one on every change. */
  version: number;
  state: TripState;
  customer: LinkedRecord;
  site: LinkedSite;
  truck: LinkedRecord;
  lines: readonly TripLine[];
  driverId: string | null;
  report: TripReport | null;
  /** Set when the owner accepted this report without its proof. */
  exception: { reportId: string; ownerId: string; reason: string } | null;
  /** On a remainder trip: the trip it was split from. */
  parentId: string | null;
  remainderId: string | null;
  cancellationReason: string | null;
}
