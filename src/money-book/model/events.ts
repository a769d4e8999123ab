import type { CommandKind, CommandTypes, MoneyCommand } from "./commands";
import type {
  ActorFacts,
  ChargeSource,
  CollectionTripFacts,
  CustomerFacts,
  DriverFacts,
  TripFacts,
} from "./snapshots";

/** One admitted command, with the facts it was checked against. A book is the list of these. */
export interface MoneyEvent<Command extends MoneyCommand = MoneyCommand> {
  actor: ActorFacts;
  command: Command;
  /** The posting time: UTC with milliseconds, so that texts sort in time. */
  at: string;
  trip?: TripFacts;
  allocationTrips?: readonly TripFacts[];
  collectionTrip?: CollectionTripFacts;
  receiptCustomer?: CustomerFacts;
  cashDriver?: DriverFacts;
  chargeTrip?: ChargeSource;
}

export function isEventOf<Kind extends CommandKind>(
  event: MoneyEvent,
  kind: Kind,
): event is MoneyEvent<CommandTypes[Kind]> {
  return event.command.kind === kind;
}

/** An event in its place in the book. */
export interface BookJournalEntry {
  index: number;
  /** The latest event time before this event, or null for the first. */
  maxAtBefore: string | null;
  event: MoneyEvent;
}
