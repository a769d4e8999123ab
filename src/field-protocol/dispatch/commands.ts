import type { SetupDefinition } from "./setup-records";

/** What the office asks of dispatch. */
export interface DispatchCommandTypes {
  "save-setup": SaveSetup;
  "create-trip": CreateTrip;
  "schedule-trip": ScheduleTrip;
  "assign-trip": AssignTrip;
  "cancel-trip": CancelTrip;
  "create-remainder": CreateRemainder;
}

export type DispatchKind = keyof DispatchCommandTypes;
export type DispatchCommand = DispatchCommandTypes[DispatchKind];

export interface SaveSetup {
  kind: "save-setup";
  recordId: string;
  /** 0 creates the record. */
  expectedVersion: number;
  definition: SetupDefinition;
}

/** A setup record, as the office saw it. */
export interface RecordReference {
  id: string;
  version: number;
}

export interface CreateTrip {
  kind: "create-trip";
  tripId: string;
  customer: RecordReference;
  site: RecordReference;
  truck: RecordReference;
  lines: readonly { id: string; material: RecordReference; quantity: string }[];
  /** From protocol 2 on. */
  workDate?: string | null;
}

/** Plans a trip for another day, or for none. */
export interface ScheduleTrip {
  kind: "schedule-trip";
  tripId: string;
  /** 0 for a trip that never had a day. */
  expectedScheduleVersion: number;
  workDate: string | null;
}

interface TripCommand<Kind extends string> {
  kind: Kind;
  tripId: string;
  expectedVersion: number;
}

export interface AssignTrip extends TripCommand<"assign-trip"> {
  /** Null takes the trip back from its driver. */
  driverId: string | null;
}

export interface CancelTrip extends TripCommand<"cancel-trip"> {
  reason: string;
}

/** Plans what a delivery left over as a trip of its own. */
export interface CreateRemainder extends TripCommand<"create-remainder"> {
  childId: string;
}
