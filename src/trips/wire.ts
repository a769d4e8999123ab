import { financialJson } from "../money-book/canonical-json";
import { deepFreeze, type UnknownRecord } from "../money-book/records";
import { parseOneOf, parseRecord, parseUuid, parseVersion, requireKnownKeys } from "../session/api-checks";
import { wireForm } from "../session/api-client";
import { requireTeam } from "../session/team-error";
import { quantity, text } from "./checks";
import { LONGEST_REASON, MOST_LINES } from "./rules";

export interface TripDefinition {
  readonly customerId: string;
  readonly siteId: string;
  readonly truckId: string;
  readonly lines: readonly { readonly id: string; readonly materialId: string; readonly quantity: string }[];
}

interface Transition {
  readonly requestId: string;
  readonly tripId: string;
  /** Of the trip as the office saw it. */
  readonly expectedVersion: number;
}
interface Commands {
  create: { readonly requestId: string; readonly definition: TripDefinition };
  assign: Transition & { readonly driverId: string | null };
  cancel: Transition & { readonly reason: string };
}
type Action = keyof Commands;

/** One change that the office wants of the company's trips, as it is kept and sent. */
export type TripRequest = {
  [Each in Action]: { readonly action: Each; readonly command: Commands[Each] };
}[Action];

export interface TripSaved {
  readonly tripId: string;
  readonly version: number;
  readonly state: "draft" | "assigned" | "cancelled";
}

/** A checked request, with what the server must store of it and the outcome that it must have. */
export interface TripWrite {
  readonly companyId: string;
  readonly requestId: string;
  readonly operation: "create_trip" | "transition_trip";
  readonly input: TripDefinition | TripTransition;
  /** The id is null for a new trip: the server chooses it. */
  readonly outcome: Omit<TripSaved, "tripId"> & { readonly tripId: string | null };
}

/** An assignment has no reason, a cancellation no driver. */
export interface TripTransition {
  readonly tripId: string;
  readonly expectedVersion: number;
  readonly action: "assign" | "cancel";
  readonly driverId: string | null;
  readonly reason: string | null;
}

/** What the server stored of a write: who asked for what, and what came of it. */
export interface TripReceipt extends Pick<TripWrite, "companyId" | "requestId" | "operation" | "input"> {
  readonly userId: string;
  readonly result: TripSaved;
}

export const LONGEST_BODY = 24_000;

/** The text that is kept and sent, and what it says: that alone is checked, and used from here on. */
export function tripInput(companyId: string, input: TripRequest) {
  const { body, request } = wireForm(input);
  requireTeam(body.length <= LONGEST_BODY);
  return { body, request: request as TripRequest, write: parseTripWrite(companyId, request) };
}

/** Refuses with `TeamError`; a quantity or a reason that cannot stand, with the `TripError` of its rule. */
export function parseTripWrite(companyId: unknown, value: unknown): TripWrite {
  const request = parseRecord(value);
  requireKnownKeys(request, ["action", "command"]);
  const action = parseOneOf<Action>(request["action"], ["create", "assign", "cancel"]);
  const command = parseRecord(request["command"]);
  return deepFreeze({
    companyId: parseUuid(companyId),
    requestId: parseUuid(command["requestId"]),
    ...(action === "create" ? creationOf(command) : transitionOf(command, action)),
  });
}

/** The reply of a write. Any other outcome than the expected one is no reply to it. */
export function parseTripSaved(value: unknown, { outcome }: TripWrite): TripSaved {
  const reply = parseRecord(value);
  const tripId = parseUuid(reply["tripId"]);
  requireTeam(outcome.tripId === null || tripId === outcome.tripId);
  requireTeam(reply["version"] === outcome.version && reply["state"] === outcome.state);
  return deepFreeze({ ...outcome, tripId });
}

/** What the server stored for this very write; null when it stored nothing. */
export function parseTripReceipt(value: unknown, write: TripWrite): TripReceipt | null {
  if (value === null) return null;
  const stored = parseRecord(value);
  const userId = parseUuid(stored["userId"]);
  const { companyId, requestId, operation, input } = write;
  requireTeam(
    parseUuid(stored["companyId"]) === companyId &&
      parseUuid(stored["requestId"]) === requestId &&
      stored["operation"] === operation &&
      financialJson(parseRecord(stored["input"])) === financialJson(input),
  );
  const result = parseTripSaved(stored["result"], write);
  return deepFreeze({ userId, companyId, requestId, operation, input, result });
}

type Change = Pick<TripWrite, "operation" | "input" | "outcome">;

function creationOf(command: UnknownRecord): Change {
  requireKnownKeys(command, ["requestId", "definition"]);
  const definition = parseRecord(command["definition"]);
  requireKnownKeys(definition, ["customerId", "siteId", "truckId", "lines"]);
  const lines = parseLines(definition["lines"]);
  return {
    operation: "create_trip",
    input: {
      customerId: parseUuid(definition["customerId"]),
      siteId: parseUuid(definition["siteId"]),
      truckId: parseUuid(definition["truckId"]),
      lines,
    },
    outcome: { tripId: null, version: 1, state: "draft" },
  };
}

function parseLines(value: unknown): TripDefinition["lines"] {
  requireTeam(Array.isArray(value) && value.length >= 1 && value.length <= MOST_LINES);
  const seen = new Set<string>();
  return Array.from(value, (entry) => {
    const line = parseRecord(entry);
    requireKnownKeys(line, ["id", "materialId", "quantity"]);
    const id = parseUuid(line["id"]);
    requireTeam(!seen.has(id));
    seen.add(id);
    // Only the server knows the material's unit, and so whether its pieces must be whole.
    quantity(line["quantity"], "m3");
    return { id, materialId: parseUuid(line["materialId"]), quantity: line["quantity"] as string };
  });
}

function transitionOf(command: UnknownRecord, action: TripTransition["action"]): Change {
  const isAssignment = action === "assign";
  requireKnownKeys(command, ["requestId", "tripId", "expectedVersion", isAssignment ? "driverId" : "reason"]);
  const tripId = parseUuid(command["tripId"]);
  const expectedVersion = parseVersion(command["expectedVersion"]);
  const { driverId, reason } = command;
  return {
    operation: "transition_trip",
    input: {
      tripId,
      expectedVersion,
      action,
      driverId: isAssignment && driverId !== null ? parseUuid(driverId) : null,
      reason: isAssignment ? null : parseReason(reason),
    },
    outcome: { tripId, version: expectedVersion + 1, state: isAssignment ? "assigned" : "cancelled" },
  };
}

/** The reason as it was typed: the spaces around it are sent and compared like the rest. */
function parseReason(reason: unknown): string {
  requireTeam(typeof reason === "string");
  text(reason, LONGEST_REASON);
  return reason;
}
