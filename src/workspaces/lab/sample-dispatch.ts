/*
 * Keeps practice trips in the lab database and answers requests as a remote store would, with a
 * switch that loses a reply. A request becomes a command, and one transaction then looks for its
 * receipt, lets the trip rules make the next state from the stored trip or the samples, and writes
 * trip and receipt together. Because the receipt is looked up first, a repeated request gets its
 * first answer and changes nothing. Refusals are thrown inside the transaction, before anything is
 * written.
 */
import { requireTeam } from "../../app-api/team-error";
import type { ActorFacts } from "../../money-book/model/snapshots";
import type { SqlConnection } from "../../platform/ports";
import { tripScopeKey } from "../../trips/journal";
import type { TripListRecord } from "../../trips/list";
import { assign, cancel, draft } from "../../trips/rules";
import type { Trip } from "../../trips/trip";
import {
  tripInput,
  tripReceipt,
  type TripCommand,
  type TripDefinition,
  type TripReceipt,
  type TripRequest,
  type TripSaveResult,
} from "../../trips/wire";
import { dispatchSamples, sampleTripScope } from "./dispatch-samples";

/** The most trips that the lab's office can have. None is ever deleted. */
export const MOST_SAMPLE_TRIPS = 50;

/** Stands in for the company's trips server, on this phone. */
export interface SampleDispatch {
  authorize(): Promise<void>;
  /** The next save is stored, and its reply lost. */
  loseNextResponse(): void;
  /**
   * Lets a caller see whether the lost reply is still due, without using it up.
   */
  isReplyLossArmed(): boolean;
  /** All trips, by their id. */
  list(): Promise<TripListRecord[]>;
  receipt(request: TripRequest): Promise<TripReceipt | null>;
  save(request: TripRequest): Promise<TripSaveResult>;
}

type Transaction = <Result>(work: (connection: SqlConnection) => Promise<Result>) => Promise<Result>;

const { userId, companyId } = sampleTripScope;
const SCOPE_KEY = tripScopeKey(sampleTripScope);
/**
 * The trip rules ask who is acting. Every practice change is made as this one active office
 * member.
 */
const OFFICE: ActorFacts = { userId, companyId, active: true, aal: "aal2", role: "office" };

export function createSampleDispatch(
  /** The lab database's long-lived connection, opened when it is first needed. */
  connection: () => Promise<SqlConnection>,
  transaction: Transaction,
  newId: () => string,
): SampleDispatch {
  // Belongs to this store object and not to the database, so two stores on the same trips lose
  // replies independently.
  let losesNextReply = false;

  return {
    authorize: async () => {},
    loseNextResponse: () => void (losesNextReply = true),
    isReplyLossArmed: () => losesNextReply,

    async list() {
      const rows = await (
        await connection()
      ).queryAll<{ payload: string }>(
        "SELECT payload FROM trip_samples WHERE scope_key = ? ORDER BY id LIMIT ?",
        [SCOPE_KEY, MOST_SAMPLE_TRIPS],
      );
      // Whole trips are stored, and cut down to what a list shows only when they are read.
      return rows.map(({ payload }) => listed(JSON.parse(payload) as Trip));
    },

    async receipt(request) {
      const { command } = tripInput(companyId, request);
      return storedReceipt(await connection(), command);
    },

    async save(request) {
      const { command } = tripInput(companyId, request);
      const result = await transaction((own) => saveOnce(own, command, newId));
      // Reached only when the transaction has succeeded, so a refusal doesn't use up the switch.
      // It is cleared before the throw, so one reply is lost and the next save answers.
      if (losesNextReply) {
        losesNextReply = false;
        throw new Error("Simulated lost reply after local commit");
      }
      return result;
    },
  };
}

/**
 * Needs the transaction's own connection for all its steps: the receipt must be stored with the
 * trip or not at all, or else a repeat would plan the trip twice.
 */
async function saveOnce(
  connection: SqlConnection,
  command: TripCommand,
  newId: () => string,
): Promise<TripSaveResult> {
  // Comes before the rules on purpose. A repeated assignment still expects version 1 while the
  // trip is at 2, and the rules would refuse it as a version conflict.
  const earlier = await storedReceipt(connection, command);
  if (earlier) return earlier.result;

  const trip = await tripAfter(connection, command, newId);
  // A planned trip has a new id and adds a row; an assigned or cancelled one replaces its own.
  await connection.execute(
    `INSERT INTO trip_samples (scope_key, id, payload) VALUES (?, ?, ?)
      ON CONFLICT (scope_key, id) DO UPDATE SET payload = excluded.payload`,
    [SCOPE_KEY, trip.id, JSON.stringify(trip)],
  );
  const { request: requestId, operation, expected_body: input } = command.receipt;
  // The rules have made the trip's new state, which is the one that the command expects.
  const result = { ...command.expected, tripId: trip.id };
  // Keeps the request's body beside the result, so that a later request under the same id can be
  // compared with it.
  const receipt: TripReceipt = { userId, companyId, requestId, operation, input, result };
  await connection.execute(
    "INSERT INTO trip_sample_receipts (scope_key, request_id, payload) VALUES (?, ?, ?)",
    [SCOPE_KEY, requestId, JSON.stringify(receipt)],
  );
  return result;
}

/** What was stored of this very request; null when nothing was. */
async function storedReceipt(connection: SqlConnection, command: TripCommand) {
  const row = await connection.queryFirst<{ payload: string }>(
    "SELECT payload FROM trip_sample_receipts WHERE scope_key = ? AND request_id = ?",
    [SCOPE_KEY, command.receipt.request],
  );
  // Does more than parse: it refuses a stored receipt that doesn't fit the command, such as the
  // same request id with another quantity. A missing row is passed on, too, and comes out as null.
  return tripReceipt(row && JSON.parse(row.payload), command);
}

/**
 * Gives the trip's next state without storing it. The command's arguments tell the action: a
 * definition plans, a reason cancels, and what is left assigns.
 */
async function tripAfter(connection: SqlConnection, { args }: TripCommand, newId: () => string) {
  if ("definition" in args) {
    // Looked up before the count, so an unknown customer, site, truck or material is refused
    // whether or not there is room.
    const plan = planOf(args.definition);
    const stored = await connection.queryFirst<{ count: number }>(
      "SELECT count(*) AS count FROM trip_samples WHERE scope_key = ?",
      [SCOPE_KEY],
    );
    // With 49 trips stored another one fits, and with 50 it is refused. Only planning is counted,
    // so a full store still assigns and cancels.
    requireTeam(stored && stored.count < MOST_SAMPLE_TRIPS);
    return draft(OFFICE, { id: newId(), ...plan });
  }
  // Searched by scope as well as by id, so a trip of another scope counts as not found and is
  // forbidden.
  const row = await connection.queryFirst<{ payload: string }>(
    "SELECT payload FROM trip_samples WHERE scope_key = ? AND id = ?",
    [SCOPE_KEY, args.trip],
  );
  requireTeam(row, "forbidden");
  const trip = JSON.parse(row.payload) as Trip;
  if ("reason" in args) return cancel(trip, OFFICE, args.expected_version, args.reason);
  // Null means that no driver is chosen, and passes without a lookup; an id must be that of a
  // sample driver.
  const driver = args.driver === null ? null : sampleOf(dispatchSamples.drivers, "userId", args.driver);
  return assign(trip, OFFICE, args.expected_version, driver);
}

/**
 * Swaps the ids of a definition for whole samples, since the rules check facts that ids don't
 * carry, such as which customer a site belongs to.
 */
function planOf({ customerId, siteId, truckId, lines }: TripDefinition) {
  const { customers, sites, trucks, materials } = dispatchSamples;
  return {
    customer: sampleOf(customers, "id", customerId),
    site: sampleOf(sites, "id", siteId),
    truck: sampleOf(trucks, "id", truckId),
    lines: lines.map(({ id, materialId, quantity }) => ({
      id,
      material: sampleOf(materials, "id", materialId),
      quantity,
    })),
  };
}

/**
 * Finds a sample by the field that identifies it, which is userId for drivers and id for the rest.
 * An unknown id is refused as an invalid request.
 */
function sampleOf<Key extends string, Sample extends Readonly<Record<Key, string>>>(
  samples: readonly Sample[],
  key: Key,
  id: string,
): Sample {
  const sample = samples.find((other) => other[key] === id);
  requireTeam(sample);
  return sample;
}

function listed(trip: Trip): TripListRecord {
  const { id, version, state, customer, site, truck, driverId, cancellationReason, lines } = trip;
  return {
    id,
    companyId: trip.companyId,
    version,
    // Nobody reports a delivery to this store, so no trip goes further than these three states.
    state: state as TripListRecord["state"],
    customer: { id: customer.id, label: customer.label },
    site: { id: site.id, label: site.label },
    truck: { id: truck.id, label: truck.label, ownership: "owned" },
    driverId,
    cancellationReason,
    lines: lines.map(({ quantity, ...line }) => ({ ...line, quantityMilli: quantity })),
  };
}
