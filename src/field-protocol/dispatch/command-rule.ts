import type { ActorFacts } from "../../money-book/model/snapshots";
import type { DriverInput } from "../../trips/rules";
import type { DispatchCommand } from "./commands";
import type { DispatchPlan } from "./plan";

export type DispatchProtocol = 1 | 2;

/** All that dispatch needs to know of one kind of command. */
export interface DispatchRule<Command extends DispatchCommand = DispatchCommand> {
  /** The command's members beside `kind`, for each protocol. A protocol without an entry doesn't know the command. */
  members: Readonly<Partial<Record<DispatchProtocol, readonly Member<Command>[]>>>;
  /** Checks the values of the members. All of them are there. */
  check(command: Readonly<Record<Member<Command>, unknown>>): void;
  /** Whether office staff need their authenticator for it. */
  needsAuthenticator?(command: Command): boolean;
  /** What its receipt says. */
  outcome(command: Command): DispatchOutcome;
  /** Returns those lists of the plan that the command changes. */
  apply(plan: DispatchPlan, command: Command, facts: DispatchFacts): Partial<DispatchPlan>;
}

type Member<Command> = Exclude<keyof Command, "kind"> & string;

export interface DispatchOutcome {
  /** The setup record or trip that the command is about. */
  recordId: string;
  /** Its version after the command; where a day was planned, the schedule's. */
  version: number;
  /** The new trip that a remainder became. */
  childId: string | null;
}

export interface DispatchFacts {
  actor: ActorFacts;
  /** A driver of the company, as its directory knows them. */
  driver(id: string): DriverInput | null;
  /** How many trips the company may have. */
  mostTrips: number;
  /** How many trips a driver may have that are not reported yet: a phone accepts no more. */
  mostAssigned: number;
}

/** The outcome of a command that changes one trip. */
export function changedTrip(command: { tripId: string; expectedVersion: number }): DispatchOutcome {
  return { recordId: command.tripId, version: command.expectedVersion + 1, childId: null };
}
