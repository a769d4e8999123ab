import { deepFreeze } from "../../basics/records";
import { json, type SendMode } from "../../field-protocol/checks";
import {
  parseDispatchRequest,
  parseDispatchResult,
  type DispatchDirectory,
  type DispatchPreview,
  type DispatchReceipt,
  type DispatchRequest,
} from "../../field-protocol/dispatch/dispatch-messages";
import { requireDispatchWindow } from "../../field-protocol/dispatch/work-dates";
import { ensure } from "../../field-protocol/field-error";
import type { DriverFacts } from "../../money-book/model/snapshots";
import type { CompanySessionLease } from "../../session/company-session";
import type { DeviceStore } from "../device-store-port";
import type { FieldPendingWork } from "../journals/work-admission";
import { requireAdmittedOrCommitted } from "./admission";

/** The company's dispatch service, on this phone or hosted. */
export interface DispatchServer {
  directory(): Promise<unknown>;
  preview(request: DispatchRequest): Promise<unknown>;
  validate(request: DispatchRequest): Promise<void>;
  send(request: DispatchRequest, mode: SendMode): Promise<unknown>;
}

export interface DispatchLeasePort {
  /** Returns the current lease. Fails unless its user may dispatch. */
  capture(): CompanySessionLease;
  /** Fails once the lease has ended, or when what the request or the list says about drivers has changed. */
  check(lease: CompanySessionLease, request?: DispatchRequest, drivers?: readonly DriverFacts[]): void;
}

export interface DispatchServicePorts {
  store: Pick<DeviceStore, "dispatch"> & { financial: Pick<DeviceStore, "pending" | "admit"> };
  server: DispatchServer;
  lease: DispatchLeasePort;
  /** In milliseconds. */
  now(): number;
}

export interface OfficeDirectory extends DispatchDirectory {
  /** The requests that this office user has kept and not settled. */
  readonly pending: FieldPendingWork;
}

/** The company's dispatch, for an office user who has one request under way at a time. */
export interface OfficeDispatchService {
  directory(): Promise<OfficeDirectory>;
  /** The request that is kept until its receipt is known. */
  original(): Promise<DispatchRequest | null>;
  /** What the request would change. Refused while any other request is kept. */
  preview(request: DispatchRequest): Promise<DispatchPreview>;
  retain(request: DispatchRequest): Promise<void>;
  /** Returns the server's reply as it came. */
  send(request: DispatchRequest, mode: SendMode): Promise<unknown>;
  complete(request: DispatchRequest, receipt: DispatchReceipt): Promise<void>;
  /** Gives the kept request up. Only for one that the server refused for good, and holds no result of. */
  discard(request: DispatchRequest): Promise<void>;
}

export function createFieldDispatchService({
  store,
  server,
  lease: leases,
  now,
}: DispatchServicePorts): OfficeDispatchService {
  /** The caller's lease, and the check that the store calls around each reading and writing. */
  function begin() {
    const lease = leases.capture();
    return { lease, check: () => leases.check(lease) };
  }

  async function requireAdmission(request: DispatchRequest) {
    const { lease, check } = begin();
    const bytes = json(parseDispatchRequest(request));
    const original = await store.dispatch.original(lease, check);
    // A kept request was checked before it was kept, and may be sent again even after its day has passed.
    if (original && json(original) === bytes) return;
    await requireAdmittedOrCommitted(
      async () => {
        await store.financial.admit(lease, { protocol: "dispatch", bytes }, check);
        requireDispatchWindow(request, now());
      },
      () => server.send(request, "result"),
    );
  }

  return {
    async directory() {
      const { lease } = begin();
      const directory = (await server.directory()) as DispatchDirectory;
      const pending = await store.financial.pending(lease, () =>
        leases.check(lease, undefined, directory.drivers),
      );
      return deepFreeze({ ...directory, pending });
    },

    async original() {
      const { lease, check } = begin();
      return store.dispatch.original(lease, check);
    },

    async preview(request) {
      const { lease, check } = begin();
      const preview = (await server.preview(request)) as DispatchPreview;
      await store.financial.admit(lease, undefined, check);
      return deepFreeze(preview);
    },

    async retain(request) {
      const { lease } = begin();
      const wanted = parseDispatchRequest(request);
      await server.validate(wanted);
      await store.dispatch.retain(lease, json(wanted), () => leases.check(lease, wanted));
    },

    async send(request, mode) {
      if (mode === "post") await requireAdmission(request);
      return server.send(request, mode);
    },

    async complete(request, receipt) {
      const { lease, check } = begin();
      const committed = parseDispatchRequest(request);
      ensure(committed.companyId === lease.companyId, "forbidden");
      parseDispatchResult({ status: "committed", receipt }, committed, lease.userId);
      await store.dispatch.complete(lease, json(committed), check);
    },

    async discard(request) {
      const { lease, check } = begin();
      await store.dispatch.discard(lease, json(parseDispatchRequest(request)), check);
    },
  };
}
