/*
 * Starts a server for several companies and answers requests without a network: the fetcher hands
 * them straight to the Hono service. For each request the member is looked up first, then a lease
 * and a set of services are built around that member, all over the one store. The helpers that are
 * returned go around the front and work on the same store, so a change made there is what the next
 * request finds. Photos are kept apart from the store, in a map.
 */
import { Hono } from "hono";
import type { Fetcher } from "../../src/app-api/http-request";
import type { ErrorReport } from "../../src/error-reporting/error-reporter";
import { scheduleOf } from "../../src/field-protocol/dispatch/work-dates";
import { FieldError } from "../../src/field-protocol/field-error";
import { verifiedEvidence } from "../../src/field-protocol/hosted/hosted-proof-reads";
import { createFieldIntake } from "../../src/field-protocol/intake";
import { PILOT_FIELD_LIMITS } from "../../src/field-protocol/limits";
import {
  assignmentVersion,
  emptyFieldState,
  schedulesOf,
  type FieldState,
} from "../../src/field-protocol/state";
import { createFieldDispatchService } from "../../src/field-server/dispatch-service";
import { createFieldFront } from "../../src/field-server/hosted/field-front";
import type { HostedFieldServer } from "../../src/field-server/hosted/hosted-field-server";
import { createFieldBillingReads } from "../../src/field-server/money/billing-reads";
import { createFieldBillingService } from "../../src/field-server/money/billing-service";
import { createFieldFinancialReaders } from "../../src/field-server/money/financial-readers";
import { createFieldFinancialService } from "../../src/field-server/money/financial-service";
import type { FieldServiceDeps } from "../../src/field-server/ports";
import { MONEY_IN_ROWS } from "../../src/field-server/rows/money-in-rows";
import { createServerStore } from "../../src/field-server/store/server-store";
import type { ActorFacts, DriverFacts } from "../../src/money-book/model/snapshots";
import { assign, draft } from "../../src/trips/rules";
import { createMemoryStorage, type MemoryStorage } from "../phone/storage";
import { digest, uuid } from "../records/field";
import { actor } from "../records/money";
import type { OfficeChange } from "../workspaces/office-changes";
import { storeCompany, type CompanyRecords } from "./booked-company";
import { createPhoneDatabase, leaseOf } from "./field-server";
import { createMemoryPhotos } from "./memory-photos";

export interface HostedServerPorts {
  /** Each has two trips for each driver. */
  companyIds: readonly string[];
  driverIds: readonly string[];
  /** The member whom the token belongs to. Refuses everybody who isn't a member of that company. */
  memberOf(token: string, companyId: string): ActorFacts & { sessionId: string };
  /** In milliseconds. */
  now(): number;
}

export type HostedServer = Awaited<ReturnType<typeof startHostedServer>>;

/** Databases as they are after a first start, which takes longer than a copy. */
const started = new Map<string, MemoryStorage>();

/**
 * The companies' hosted server as phones reach it: its real front and services, over a store in memory. Of the rest
 * of the hosted service there is only the storage of photos.
 */
export async function startHostedServer({ companyIds, driverIds, memberOf, now }: HostedServerPorts) {
  const key = [...companyIds, ...driverIds].join();
  // The saved storage is copied again for each start, so what one server writes doesn't reach the
  // next one with the same companies and drivers. Another list, or another order, makes another
  // key and a full start.
  const storage = (await started.get(key)?.afterKill()) ?? createMemoryStorage();
  const database = createPhoneDatabase(storage);
  // A copy, so a test can change the returned limits of this server and leave the shared constant
  // as it was. The store, the intake and the services are all given this one object.
  const limits = { ...PILOT_FIELD_LIMITS };
  const store = createServerStore(database.transaction, digest, undefined, limits, MONEY_IN_ROWS);
  await store.initialize(companyIds.map((companyId) => firstState(companyId, driverIds)));
  await store.financial.initialize(companyIds);
  // Saved only after both initialize calls, so a later start copies a finished database. If either
  // of them throws, nothing is kept under this key.
  if (!started.has(key)) started.set(key, await storage.afterKill());

  const { storage: photoStorage, evidence } = createMemoryPhotos();
  const reportedErrors: ErrorReport[] = [];
  let ids = 0;
  // One counter for all requests, so no two of them get the same ID: the first is uuid(1), the
  // next uuid(2). Each server starts over.
  const newId = () => uuid((ids += 1));

  const request: HostedFieldServer["request"] = async (token, companyId) => {
    // Comes first because memberOf throws for anybody who isn't a member, and then no service is
    // built. The session's ID goes to the photo evidence and stays out of the lease.
    const { sessionId, ...member } = memberOf(token, companyId);
    // Counted from this request, so every request gets a full minute: at 5,000 the lease runs
    // until 65,000.
    const lease = leaseOf(member, { token, expiresAt: now() + 60_000 });
    const drivers = driverIds.map((id) => driverFacts(companyId, id));
    const hosted = evidence(sessionId);
    const readProof = async () => "";
    const server = store.server(memberOf, () => new Date(now()).toISOString());
    // The session and the guard hand out the same lease. It is never replaced within a request, so
    // subscribe has nobody to tell and only returns an empty unsubscribe.
    const deps: FieldServiceDeps = {
      store: store.financial,
      server,
      session: { getSnapshot: () => lease, subscribe: () => () => {} },
      guard: { capture: () => lease, check: () => lease },
      digest,
      verify: verifiedEvidence,
      readProof,
      hosted,
      authorize: memberOf,
      now,
      limits,
      // The company argument can be ignored: the list was already made for the company of this
      // request. An unknown ID gives null.
      driver: (_, id) => drivers.find((driver) => driver.id === id) ?? null,
      drivers: () => drivers,
    };
    return {
      session: lease,
      // push returns the new length, which is at least 1, so the answer is always true.
      reportError: async (report) => reportedErrors.push(report) > 0,
      formerDrivers: async () => [],
      intake: createFieldIntake(server, digest, verifiedEvidence, newId, readProof, hosted, limits),
      dispatch: createFieldDispatchService({ ...deps, store }),
      financial: createFieldFinancialService(deps),
      readers: createFieldFinancialReaders(deps),
      billing: createFieldBillingService(deps),
      billingReads: createFieldBillingReads(deps),
    };
  };
  const onboard = () => Promise.reject(new FieldError("forbidden"));
  const service = new Hono();
  service.mount("/functions/v1", createFieldFront({ request, onboard }).fetch);
  service.route("/storage/v1", photoStorage);

  // The helpers below open the store with an authorizer that accepts any token as an office user
  // of the company, which is why they pass an empty one. remember and plan raise the revision by
  // one, from 4 to 5 for example, but spread their records after it: a revision among those
  // records wins.
  return {
    reportedErrors,
    /** How much it holds for a company. */
    limits,
    /** The reports that have arrived. */
    claims: (companyId: string) =>
      store
        .server(
          () => actor("office", { companyId }),
          () => "",
        )
        .transaction(companyId, "", async ({ state }) => state.claims),
    /** Adds what an earlier run of the server had, and phones still know of. */
    remember: (companyId: string, earlier: Partial<FieldState>) =>
      store
        .server(
          () => actor("office", { companyId }),
          () => "",
        )
        .transaction(companyId, "", ({ state, save }) =>
          save({ ...state, revision: state.revision + 1, ...earlier }),
        ),
    /** The office plans anew, while its drivers are on the road. */
    plan: (companyId: string, change: OfficeChange) =>
      store
        .server(
          () => actor("office", { companyId }),
          () => "",
        )
        .transaction(companyId, "", ({ state, save }) =>
          save({ ...state, revision: state.revision + 1, ...change(state) }),
        ),
    /** What a driver is to drive now. */
    tripsOf: (companyId: string, userId: string) =>
      store
        .server(
          () => actor("office", { companyId }),
          () => "",
        )
        .transaction(companyId, "", async ({ state }) =>
          state.trips
            .filter((trip) => trip.state === "assigned" && trip.driverId === userId)
            .map(({ id }) => ({
              tripId: id,
              assignmentVersion: assignmentVersion(state, id)!,
              workDate: scheduleOf(schedulesOf(state), id).workDate,
            })),
        ),
    /** Replaces what a new company began with by these records. */
    takeOver: (records: CompanyRecords) => storeCompany({ store, database }, records, companyIds),
    fetcher: (async (address, init) => service.request(address, init)) satisfies Fetcher,
  };
}

/**
 * Labelled by the last two characters of the ID, so "driver-07" becomes "Driver 07".
 */
function driverFacts(companyId: string, id: string): DriverFacts {
  return { id, companyId, label: `Driver ${id.slice(-2)}`, active: true, role: "driver" };
}

/**
 * Two drivers give four trips, in the order a and b of the first, then a and b of the second. Trip
 * IDs hold the driver but not the company, so the same IDs occur in each company.
 */
function firstState(companyId: string, driverIds: readonly string[]): FieldState {
  const office = actor("office", { companyId });
  const record = (id: string) => ({ id, companyId, active: true, label: `${id} label` });
  const customer = record("customer-1");
  const trips = driverIds.flatMap((userId) =>
    ["a", "b"].map((name) => {
      const planned = draft(office, {
        id: `trip-${name}-${userId}`,
        customer,
        site: { ...record("site-1"), customerId: customer.id },
        truck: record("truck-1"),
        lines: [{ id: "line-1", material: { ...record("sand"), unit: "m3" }, quantity: "10" }],
      });
      return assign(planned, office, 1, { userId, companyId, active: true, role: "driver" });
    }),
  );
  // The versions are read from the trips after assign has run, so each assignment agrees with its
  // trip from the start.
  return {
    ...emptyFieldState(companyId),
    trips,
    assignments: trips.map(({ id, version }) => ({ tripId: id, version })),
  };
}
