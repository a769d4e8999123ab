import { parseOneOf, parseRecord, parseUuid, parseVersion, requireKnownKeys } from "../app-api/api-checks";
import { wireForm } from "../app-api/api-client";
import { requireTeam } from "../app-api/team-error";
import { deepFreeze, type UnknownRecord } from "../basics/records";
import { financialJson } from "../money-book/canonical-json";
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
  /** The version of the trip that the office saw. */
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

/** The outcome of a write. */
export interface TripSaveResult {
  readonly tripId: string;
  readonly version: number;
  readonly state: "draft" | "assigned" | "cancelled";
}

/** A checked request, in the three forms that its sender and the server need. All ids are in lower case. */
export interface TripCommand {
  /** The values that the server applies. */
  readonly args: TripArgs;
  /** What the stored outcome must say about this request. */
  readonly receipt: {
    readonly company: string;
    readonly request: string;
    readonly operation: "create_trip" | "transition_trip";
    readonly expected_body: TripDefinition | TripTransition;
  };
  /** The outcome that the server must answer with. The id is null for a new trip, since the server chooses it. */
  readonly expected: Omit<TripSaveResult, "tripId"> & { readonly tripId: string | null };
}

type TripArgs = { readonly company: string; readonly request: string } & (
  | { readonly definition: TripDefinition }
  | ({ readonly trip: string; readonly expected_version: number } & (
      | { readonly driver: string | null }
      | { readonly reason: string }
    ))
);

/** An assignment has no reason, a cancellation no driver. */
export interface TripTransition {
  readonly tripId: string;
  readonly expectedVersion: number;
  readonly action: "assign" | "cancel";
  readonly driverId: string | null;
  readonly reason: string | null;
}

/** What the server stored of a write: who asked for what, and what came of it. */
export interface TripReceipt {
  readonly userId: string;
  readonly companyId: string;
  readonly requestId: string;
  readonly operation: TripCommand["receipt"]["operation"];
  readonly input: TripCommand["receipt"]["expected_body"];
  readonly result: TripSaveResult;
}

export const LONGEST_BODY = 24_000;

/**
 * The text that is kept and sent, and the request as it is read back from that text. Only the latter is
 * checked and used from here on.
 */
export function tripInput(companyId: string, input: TripRequest) {
  const { body, request } = wireForm(input);
  requireTeam(body.length <= LONGEST_BODY);
  return { body, snapshot: request as TripRequest, command: tripReceiptCommand(companyId, request) };
}

/** Checks a whole request, as it is kept on the phone and sent to look up its stored outcome. */
export function tripReceiptCommand(companyId: unknown, value: unknown): TripCommand {
  const request = parseRecord(value);
  requireKnownKeys(request, ["action", "command"]);
  return tripCommand(companyId, request["action"], request["command"]);
}

/**
 * Checks the command of one action, as it is sent. Fails with `TeamError`; for a quantity or a reason that
 * breaks a rule of trips, with `TripError`.
 */
export function tripCommand(companyId: unknown, action: unknown, value: unknown): TripCommand {
  const change = parseOneOf<Action>(action, ["create", "assign", "cancel"]);
  const company = parseUuid(companyId);
  const command = parseRecord(value);
  const write = { company, request: parseUuid(command["requestId"]) };
  return deepFreeze(change === "create" ? creationOf(write, command) : transitionOf(write, command, change));
}

/** Checks the reply to a write. Fails if it names another outcome than the expected one. */
export function tripSaved(value: unknown, { expected }: TripCommand): TripSaveResult {
  const reply = parseRecord(value);
  const tripId = parseUuid(reply["tripId"]);
  requireTeam(expected.tripId === null || tripId === expected.tripId);
  requireTeam(reply["version"] === expected.version && reply["state"] === expected.state);
  return deepFreeze({ ...expected, tripId });
}

/** Checks the outcome that the server has stored for this request; null when it has stored none. */
export function tripReceipt(value: unknown, command: TripCommand): TripReceipt | null {
  if (value === null) return null;
  const stored = parseRecord(value);
  const userId = parseUuid(stored["userId"]);
  const { company, request, operation, expected_body: input } = command.receipt;
  requireTeam(
    parseUuid(stored["companyId"]) === company &&
      parseUuid(stored["requestId"]) === request &&
      stored["operation"] === operation &&
      financialJson(parseRecord(stored["input"])) === financialJson(input),
  );
  const result = tripSaved(stored["result"], command);
  return deepFreeze({ userId, companyId: company, requestId: request, operation, input, result });
}

type Write = Pick<TripCommand["receipt"], "company" | "request">;

function creationOf(write: Write, command: UnknownRecord): TripCommand {
  requireKnownKeys(command, ["requestId", "definition"]);
  const given = parseRecord(command["definition"]);
  requireKnownKeys(given, ["customerId", "siteId", "truckId", "lines"]);
  const lines = parseLines(given["lines"]);
  const definition = {
    customerId: parseUuid(given["customerId"]),
    siteId: parseUuid(given["siteId"]),
    truckId: parseUuid(given["truckId"]),
    lines,
  };
  return {
    args: { ...write, definition },
    receipt: { ...write, operation: "create_trip", expected_body: definition },
    expected: { tripId: null, version: 1, state: "draft" },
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
    // Checked as m3, which allows decimals: only the server knows the material's unit.
    quantity(line["quantity"], "m3");
    return { id, materialId: parseUuid(line["materialId"]), quantity: line["quantity"] as string };
  });
}

function transitionOf(write: Write, command: UnknownRecord, action: TripTransition["action"]): TripCommand {
  const isAssignment = action === "assign";
  requireKnownKeys(command, ["requestId", "tripId", "expectedVersion", isAssignment ? "driverId" : "reason"]);
  const tripId = parseUuid(command["tripId"]);
  const expectedVersion = parseVersion(command["expectedVersion"]);
  const driverId = isAssignment && command["driverId"] !== null ? parseUuid(command["driverId"]) : null;
  const reason = isAssignment ? null : parseReason(command["reason"]);
  return {
    args: {
      ...write,
      trip: tripId,
      expected_version: expectedVersion,
      ...(reason === null ? { driver: driverId } : { reason }),
    },
    receipt: {
      ...write,
      operation: "transition_trip",
      expected_body: { tripId, expectedVersion, action, driverId, reason },
    },
    expected: { tripId, version: expectedVersion + 1, state: isAssignment ? "assigned" : "cancelled" },
  };
}

/** The reason as it was typed: the spaces around it are sent and compared like the rest. */
function parseReason(reason: unknown): string {
  requireTeam(typeof reason === "string");
  text(reason, LONGEST_REASON);
  return reason;
}
