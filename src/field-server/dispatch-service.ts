import { deepFreeze, frozenCopy } from "../basics/records";
import { nameKey } from "../basics/texts";
import { authorize, json, sendMode, type SendMode } from "../field-protocol/checks";
import { applyFieldDispatch, type DispatchChange } from "../field-protocol/dispatch/dispatch-apply";
import {
  parseDispatchRequest,
  parseDispatchResult,
  type DispatchDirectory,
  type DispatchPreview,
  type DispatchRequest,
  type DispatchResult,
} from "../field-protocol/dispatch/dispatch-messages";
import type { SetupRecord } from "../field-protocol/dispatch/setup-records";
import { requireDispatchWindow, scheduleOf } from "../field-protocol/dispatch/work-dates";
import { ensure } from "../field-protocol/field-error";
import { SAMPLE_FIELD_LIMITS } from "../field-protocol/limits";
import { schedulesOf, type FieldState } from "../field-protocol/state";
import type { DriverFacts } from "../money-book/model/snapshots";
import type { CompanySessionLease } from "../session/company-session";
import type { Trip } from "../trips/trip";
import { isDriverOf, requireDrivers } from "./company-drivers";
import { hasOpenMoney } from "./money/unrecorded-money";
import type { FieldServerStore, FieldServiceDeps, FieldSql, SyntheticFault } from "./ports";
import { readDispatchReceipt, saveDispatchReceipt } from "./store/dispatch-receipts";
import { createSyntheticFaults } from "./synthetic-faults";

export type DispatchServiceDeps = Pick<
  FieldServiceDeps<Pick<FieldServerStore, "setup" | "financial">>,
  "store" | "session" | "guard" | "digest" | "limits" | "now" | "driver" | "drivers"
>;

/** The office's setup list and trips: what is there, what a request would change, and the change itself. */
export interface FieldDispatchService {
  /** The caller's lease, if they may dispatch. */
  current(): CompanySessionLease;
  /** Refuses a lease that has ended, and with "conflict" a request for a driver who has left the company. */
  check(lease: CompanySessionLease, request?: DispatchRequest): void;
  /** Makes the next post fail in this way. */
  arm(fault: SyntheticFault): void;
  directory(): Promise<DispatchDirectory>;
  /** What the request would change. `also` names the newer members of the answer that the caller can read. */
  preview(request: unknown, also?: readonly string[]): Promise<DispatchPreview>;
  /** Refuses a request that could not be committed now, or has been committed already. */
  validate(request: unknown): Promise<void>;
  send(request: unknown, mode: SendMode): Promise<DispatchResult>;
}

export function createFieldDispatchService({
  store,
  session,
  guard,
  digest,
  limits = SAMPLE_FIELD_LIMITS,
  now,
  driver,
  drivers,
}: DispatchServiceDeps): FieldDispatchService {
  const faults = createSyntheticFaults({
    "before-post": "Synthetic dispatch interruption before posting",
    "lost-reply": "Synthetic reply loss after dispatch commit",
  });
  const time = () => new Date(now()).toISOString();

  function current() {
    const lease = session.getSnapshot();
    ensure(lease, "forbidden");
    const captured = guard.capture(lease.companyId, lease.userId, lease.role, lease.token);
    authorize(captured, captured.companyId, "field");
    return captured;
  }

  function check(lease: CompanySessionLease, request?: DispatchRequest) {
    guard.check(lease);
    authorize(lease, lease.companyId, "field");
    const driverId = request && assigneeOf(request);
    if (driverId) requireDriver(lease, driverId);
  }

  /** For a driver who has left: phones would take "forbidden" for the end of their own access. */
  function requireDriver({ companyId }: CompanySessionLease, id: string): DriverFacts {
    const found = driver(companyId, id);
    ensure(isDriverOf(found, companyId, id), "conflict");
    return found;
  }

  /** A request that the caller may make. */
  function requested(value: unknown) {
    const lease = current();
    const request = parseDispatchRequest(value);
    ensure(request.companyId === lease.companyId, "forbidden");
    return { lease, request };
  }

  function apply(
    state: FieldState,
    records: readonly SetupRecord[],
    { lease, request }: ReturnType<typeof requested>,
  ) {
    const driverInput = (id: string) => {
      const { companyId, role, active } = requireDriver(lease, id);
      return { userId: id, companyId, role, active };
    };
    return applyFieldDispatch(state, records, lease, request, driverInput, time(), limits);
  }

  /** Whether a request ends an assignment whose money is still to be approved or recorded. */
  async function leavesMoney({ lease, request }: ReturnType<typeof requested>): Promise<boolean> {
    const { command } = request;
    if (command.kind !== "assign-trip" && command.kind !== "cancel-trip") return false;
    return store.financial.transaction(
      lease.companyId,
      async ({ state, money }) => ({ result: await hasOpenMoney(state, money, command.tripId) }),
      () => check(lease, request),
    );
  }

  /** Dispatch, reviews and the office's money events share their request ids: within a company, each is used once. */
  async function requireUnusedId(tx: FieldSql, { companyId, reviews }: FieldState, requestId: string) {
    ensure(!reviews.some((review) => review.requestId === requestId), "conflict");
    await store.financial.requireUnusedId(tx, companyId, requestId);
  }

  return {
    current,
    check,
    arm: faults.arm,

    async directory() {
      const lease = current();
      const { companyId } = lease;
      let listed: readonly DriverFacts[] = [];
      return store.setup.transaction(
        companyId,
        (_tx, state, records) => {
          const { trips } = state;
          ensure(
            trips.length <= limits.trips && trips.every((trip) => trip.companyId === companyId),
            "unavailable",
          );
          listed = requireDrivers(drivers(companyId), companyId);
          return { result: deepFreeze({ records, trips, schedules: schedulesOf(state), drivers: listed }) };
        },
        () => {
          check(lease);
          for (const known of listed) {
            ensure(json(driver(companyId, known.id)) === json(known), "forbidden");
          }
        },
      );
    },

    async preview(value, also = []) {
      const asked = requested(value);
      const { lease, request } = asked;
      requireDispatchWindow(request, now());
      const openMoney = also.includes("openMoney") && { openMoney: await leavesMoney(asked) };
      return store.setup.transaction(
        lease.companyId,
        async (_tx, state, records) => {
          const driverId = assigneeOf(request);
          const change = apply(state, records, asked);
          const alike = alikeTo(request, change, also.includes("alikeTruck"));
          const last = change.state.trips.find(({ id }) => id === alike.at(-1));
          const preview = {
            request,
            ...shownOf(request, change),
            driver: driverId === null ? null : frozenCopy(driver(lease.companyId, driverId)),
            ...(also.includes("alike") && { alike }),
            ...(last && also.includes("alikeTruck") && { alikeTruck: last.truck.label }),
            ...openMoney,
          };
          const fingerprint = await digest(json(preview));
          return { result: deepFreeze({ ...preview, fingerprint }) };
        },
        () => check(lease, request),
      );
    },

    async validate(value) {
      const asked = requested(value);
      const { lease, request } = asked;
      requireDispatchWindow(request, now());
      await store.setup.transaction(
        lease.companyId,
        async (tx, state, records) => {
          ensure((await readDispatchReceipt(tx, lease, request, digest)) === null, "conflict");
          await requireUnusedId(tx, state, request.requestId);
          apply(state, records, asked);
          return { result: undefined };
        },
        () => check(lease, request),
      );
    },

    async send(value, mode) {
      sendMode(mode);
      const asked = requested(value);
      const { lease, request } = asked;

      /** A new request needs its driver; the result of an earlier one is told even if they have left. */
      let isChange = false;
      return faults.meet(mode, () =>
        store.setup.transaction<DispatchResult>(
          lease.companyId,
          async (tx, state, records) => {
            const earlier = await readDispatchReceipt(tx, lease, request, digest);
            if (earlier) return { result: deepFreeze({ status: "committed", receipt: earlier }) };
            if (mode === "result") return { result: deepFreeze({ status: "not_found" }) };

            await requireUnusedId(tx, state, request.requestId);
            isChange = true;
            check(lease, request);
            const { records: nextRecords, state: nextState, ...outcome } = apply(state, records, asked);
            const { protocol, companyId, requestId, command } = request;
            const answered = { protocol, companyId, userId: lease.userId, requestId, kind: command.kind };
            const receipt = { ...answered, ...outcome, committedAt: time() };
            await saveDispatchReceipt(tx, lease, request, receipt, digest);
            return {
              result: parseDispatchResult({ status: "committed", receipt }, request, lease.userId),
              next: { records: nextRecords, state: nextState },
            };
          },
          () => check(lease, isChange ? request : undefined),
        ),
      );
    },
  };
}

/** The driver whom a request gives a trip to. */
function assigneeOf({ command }: DispatchRequest): string | null {
  return command.kind === "assign-trip" ? command.driverId : null;
}

/** The ids of other records that look like the saved one: a colleague may have entered the same just before. */
function alikeTo(
  { command }: DispatchRequest,
  change: DispatchChange,
  withOtherTrucks: boolean,
): readonly string[] {
  switch (command.kind) {
    case "save-setup":
      return recordsLike(change);
    case "create-trip":
    case "schedule-trip":
      return tripsLike(change, withOtherTrucks);
    default:
      return [];
  }
}

/** Records of the same kind and name as the saved one; for a site, of the same customer too. */
function recordsLike({ records, recordId }: DispatchChange): readonly string[] {
  const saved = records.find(({ id }) => id === recordId)!;
  const name = nameKey(saved.label);
  const isAlike = ({ id, legacy, kind, parentId, label }: SetupRecord) =>
    id !== recordId &&
    !legacy &&
    kind === saved.kind &&
    parentId === saved.parentId &&
    nameKey(label) === name;
  return records.filter(isAlike).map(({ id }) => id);
}

/**
 * Trips to the same site on the same day, unless they were cancelled or failed: with the same truck, or with the same
 * load and another truck. The rest of a trip isn't like that trip.
 */
function tripsLike({ state, recordId }: DispatchChange, withOtherTrucks: boolean): readonly string[] {
  const dayById = new Map(schedulesOf(state).map(({ tripId, workDate }) => [tripId, workDate]));
  const day = dayById.get(recordId) ?? null;
  if (day === null) return [];
  const saved = state.trips.find(({ id }) => id === recordId)!;
  const isAlike = (trip: Trip) =>
    trip.id !== recordId &&
    trip.id !== saved.parentId &&
    dayById.get(trip.id) === day &&
    trip.site.id === saved.site.id &&
    (trip.truck.id === saved.truck.id || (withOtherTrucks && loadOf(trip) === loadOf(saved))) &&
    trip.state !== "cancelled" &&
    trip.state !== "failed";
  // Phones name the last one: the newest with the same truck, if there is any.
  const hasTruck = ({ truck }: Trip) => Number(truck.id === saved.truck.id);
  return state.trips
    .filter(isAlike)
    .sort((a, b) => hasTruck(a) - hasTruck(b))
    .map(({ id }) => id);
}

const loadOf = ({ lines }: Trip) =>
  lines
    .map(({ materialId, quantity }) => `${materialId} ${quantity}`)
    .sort()
    .join();

/** The records that the request has changed, as the answer shows them. */
function shownOf({ command }: DispatchRequest, { records, state, recordId, childId }: DispatchChange) {
  if (command.kind === "save-setup") {
    const record = records.find(({ id }) => id === recordId)!;
    return { record, trip: null, child: null, schedule: null };
  }
  const tripOf = (tripId: string) => state.trips.find(({ id }) => id === tripId)!;
  return {
    record: null,
    trip: tripOf(recordId),
    child: childId === null ? null : tripOf(childId),
    schedule: scheduleOf(schedulesOf(state), recordId),
  };
}
