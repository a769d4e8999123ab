/*
 * Makes the setup records, trip commands, requests and receipts that dispatch tests start from.
 * The defaults fit together: a new trip names its customer, site, truck and material by the ids
 * and the version that the setup list gives them. A command goes into a request, and the receipt
 * is derived from that request. Overrides replace whole top-level members and are not merged more
 * deeply.
 */
import type { CreateTrip, DispatchCommand } from "../../src/field-protocol/dispatch/commands";
import {
  outcomeOf,
  type DispatchReceipt,
  type DispatchRequest,
} from "../../src/field-protocol/dispatch/dispatch-messages";
import type { SetupDefinition, SetupRecord } from "../../src/field-protocol/dispatch/setup-records";
import type { ActorFacts } from "../../src/money-book/model/snapshots";
import { uuid } from "./field";
import { at, COMPANY, office } from "./money";

/** Small makers of dispatch in company "north", which has what the trips of `./trips` are planned with. */

export function definition(overrides: Partial<SetupDefinition> = {}): SetupDefinition {
  return {
    kind: "customer",
    label: "Santos Builders",
    status: "active",
    parentId: null,
    ownership: null,
    unit: null,
    ...overrides,
  };
}

export function record(id: string, overrides: Partial<SetupRecord> = {}): SetupRecord {
  // The defaults are those of a customer, so a record of another kind must bring its own `kind`,
  // label and whatever else differs.
  return { ...definition(), id, companyId: COMPANY, version: 1, legacy: false, ...overrides };
}

export const SETUP: readonly SetupRecord[] = [
  record("customer-1"),
  record("site-1", { kind: "site", label: "Taguig tower", parentId: "customer-1" }),
  record("truck-1", { kind: "truck", label: "Truck 7", ownership: "owned" }),
  record("sand", { kind: "material", label: "Sand", unit: "m3" }),
  record("pipe", { kind: "material", label: "Pipe", unit: "piece" }),
];

/** 10 m3 of sand, on a new trip. */
export function createTrip(n: number, overrides: Partial<CreateTrip> = {}): CreateTrip {
  // Only the trip's id follows `n`; the line keeps `uuid(1)` on every trip unless `lines` is
  // overridden.
  return {
    kind: "create-trip",
    tripId: uuid(n),
    customer: { id: "customer-1", version: 1 },
    site: { id: "site-1", version: 1 },
    truck: { id: "truck-1", version: 1 },
    lines: [{ id: uuid(1), material: { id: "sand", version: 1 }, quantity: "10" }],
    workDate: null,
    ...overrides,
  };
}

export function dispatch(
  command: DispatchCommand,
  overrides: Partial<DispatchRequest> = {},
): DispatchRequest {
  // The request id is the same on each call, so tests that need two distinct requests must
  // override it.
  return { protocol: 2, companyId: COMPANY, requestId: uuid(900), command, ...overrides };
}

/** The server's word that the request was committed. */
export function dispatchReceipt(request: DispatchRequest, { userId }: ActorFacts = office): DispatchReceipt {
  // The request names no user, so the receipt takes the actor's: pass the sender when it isn't the
  // office.
  const { protocol, companyId, requestId, command } = request;
  const { kind } = command;
  return { protocol, companyId, userId, requestId, kind, ...outcomeOf(command), committedAt: at(5) };
}
