import { createObservable } from "../../basics/observable";
import { createSingleFlight } from "../../basics/single-flight";
import { json, type Digest } from "../../field-protocol/checks";
import { parseClaim } from "../../field-protocol/claim";
import { knownTime, type FieldDownload, type FieldOwner } from "../../field-protocol/download";
import { ensure } from "../../field-protocol/field-error";
import type { TripFate } from "../../field-protocol/intake";
import { createFieldQueue, type FieldGrant, type FieldQueueRecord } from "../../field-protocol/queue";
import type { VerifyEvidence } from "../../field-protocol/server-ports";
import type { FieldTransport } from "../../field-protocol/synchronizer";
import type { Refusal } from "../../money-book/cost-error";
import type { CompanySessionLease } from "../../session/company-session";
import type { DeviceStore, KnownTrips } from "../device-store-port";
import { draftClaim, type DraftCheckpoint, type FieldDraft } from "../draft";
import {
  isSameReport,
  lacksPhoto,
  mustBeChecked,
  NO_REPORT,
  reconciled,
  type ReportInHand,
} from "./report-in-hand";
import { SAVED_OTHERWISE, sentenceOf } from "./step-failures";

export interface FieldControllerPorts {
  store: Pick<
    DeviceStore,
    | "queue"
    | "countUnsent"
    | "drafts"
    | "downloads"
    | "saveDownloads"
    | "renewDownloads"
    | "knownTrips"
    | "noteTrips"
    | "grant"
    | "openGrants"
    | "disable"
    | "disableAll"
  >;
  digest: Digest;
  /** A new random UUID. */
  id(): string;
  now(): number;
  lease(): CompanySessionLease | null;
  /** The trips that are assigned to the driver now. */
  download(lease: CompanySessionLease, token: string): Promise<readonly FieldDownload[]>;
  /** What became of trips that are no longer the driver's. */
  fates(lease: CompanySessionLease, tripIds: readonly string[]): Promise<readonly TripFate[]>;
  verify: VerifyEvidence;
  transport: FieldTransport;
}

export interface FieldControllerSnapshot {
  /** Held while the driver's work is open; without it, nothing of theirs is shown. */
  readonly grant: FieldGrant | null;
  /** The newest of each trip, the newest first. */
  readonly downloads: readonly FieldDownload[];
  /**
   * Which of the downloads are still the driver's trips, and what the driver has seen; null before the first
   * download.
   */
  readonly known: KnownTrips | null;
  /** The company could not be asked for the trips the last time. */
  readonly isBehind: boolean;
  /** In the order in which the reports were saved. */
  readonly queue: readonly FieldQueueRecord[];
  /** The report that is being entered. */
  readonly draft: FieldDraft | null;
  /** A photo was begun and not finished. The driver can only call `resumePhoto` or `discard`. */
  readonly photoRecovery: boolean;
  /** It isn't known what the phone has stored of the draft. The driver can only call `refresh`. */
  readonly checkpointRecovery: boolean;
  readonly busy: boolean;
  /** What is being sent while the driver works on; empty when nothing is. */
  readonly sending: string;
  /** The hash of the report whose photos are being uploaded; empty when there is none. */
  readonly photosOnWay: string;
  /** The sentence that the screen shows; empty for none. */
  readonly message: string;
  /** What `message` ends with about the entries, until one is changed. */
  readonly refusal?: Refusal | undefined;
  /** Why the company's server keeps the user out. Missing or empty while it doesn't. */
  readonly keptOut?: string;
}

const NOT_VERIFIED =
  "Local records could not be verified. The workspace is locked. Preserve your original reports and reopen to check their state.";
const STILL_ENABLED =
  "Offline access could not be safely disabled. Keep this workspace locked and preserve its data.";

/** What the controller remembers beside its snapshot, in memory alone. */
interface ControllerMemory {
  grant: FieldGrant | null;
  /** Makes the same grant last until then. It must stay the same object, because steps under way compare it. */
  prolong(expiresAt: number): void;
  /** Kept while the app is locked, and shown again only to the driver whose report it is. */
  report: ReportInHand;
  /** Counts the locks. An operation that began before a lock must show nothing after it. */
  locks: number;
  /** What the last operation said if it was a download that failed. The next reading that succeeds takes it back. */
  downloadFailure: string;
  /** After a failed sign-out, nothing opens until the app is started again. */
  signOut: "none" | "running" | "failed";
}

export type ControllerCore = ReturnType<typeof createControllerCore>;

/** What all steps share: they run one operation at a time, and read in one way what the phone holds. */
export function createControllerCore(ports: FieldControllerPorts) {
  const { store, digest, verify, now } = ports;
  const flight = createSingleFlight();
  const reportingTime = () => knownTime(state.get().downloads, now());
  const queue = createFieldQueue(store.queue, digest, verify, now, reportingTime);
  const memory: ControllerMemory = {
    grant: null,
    prolong() {},
    report: NO_REPORT,
    locks: 0,
    downloadFailure: "",
    signOut: "none",
  };
  const state = createObservable<FieldControllerSnapshot>(lockedView());
  const reports = createNewest<readonly FieldQueueRecord[]>([]);
  const trips = createNewest<{ downloads: readonly FieldDownload[]; known: KnownTrips | null }>({
    downloads: [],
    known: null,
  });

  function lockedView(): FieldControllerSnapshot {
    return {
      grant: null,
      downloads: [],
      known: null,
      isBehind: false,
      queue: [],
      draft: null,
      photoRecovery: false,
      checkpointRecovery: false,
      busy: isBusy(),
      sending: "",
      photosOnWay: "",
      message: memory.signOut === "failed" ? STILL_ENABLED : "",
    };
  }

  function isBusy(): boolean {
    return flight.busy() || memory.signOut !== "none";
  }

  function publish(changes: Partial<FieldControllerSnapshot>) {
    state.set({ ...state.get(), ...changes });
  }

  /** Why the report in hand can't go on. While the workspace is locked, this isn't shown. */
  function recovery() {
    const { grant, report } = memory;
    return {
      photoRecovery: grant !== null && lacksPhoto(report),
      checkpointRecovery: grant !== null && mustBeChecked(report),
    };
  }

  /** Answers whether the operation was done. One that is asked for while another runs is refused. */
  async function run(operation: () => Promise<void>, doneText = ""): Promise<boolean> {
    if (isBusy()) return false;
    const { locks } = memory;
    const isOpenSince = () => locks === memory.locks;
    const isDone = await flight.run(async () => {
      memory.downloadFailure = "";
      publish({ busy: true, message: "" });
      try {
        await operation();
        const isToldMore = state.get().message === SAVED_OTHERWISE;
        if (doneText !== "" && isOpenSince() && !isToldMore) publish({ message: doneText });
        return true;
      } catch (failure) {
        if (isOpenSince()) publish({ ...recovery(), message: sentenceOf(failure) });
        return false;
      }
    });
    publish({ busy: isBusy() });
    return isDone === true;
  }

  /** Hides everything at once. A report in hand is kept for its driver, unless it is to be forgotten. */
  function lock(forgetReport = false) {
    if (forgetReport) memory.report = NO_REPORT;
    memory.locks += 1;
    memory.grant = null;
    state.set(lockedView());
  }

  function expire() {
    if (memory.grant && !openGrant()) lock();
  }

  /** The held grant, while it lasts. */
  function openGrant(): FieldGrant | null {
    return memory.grant && memory.grant.expiresAt > now() ? memory.grant : null;
  }

  function requireHeld(grant: FieldGrant) {
    ensure(openGrant() === grant, "forbidden");
  }

  /** Opens the driver's work with a new unlock. Another driver's report in hand is forgotten. */
  async function open({ companyId, userId, id, ...stored }: OpenedGrant) {
    const { draft } = memory.report;
    if (draft && !(draft.companyId === companyId && draft.userId === userId)) memory.report = NO_REPORT;
    let { expiresAt } = stored;
    const grant: FieldGrant = Object.freeze({
      companyId,
      userId,
      id,
      get expiresAt() {
        return expiresAt;
      },
      leaseId: ports.id(),
      unlocked: true,
    });
    memory.grant = grant;
    memory.prolong = (until) => {
      expiresAt = until;
    };
    await reload(grant);
  }

  /**
   * Shows what the phone holds. If its records can't be right, the workspace is locked and they stay as
   * they are.
   */
  async function reload(grant: FieldGrant, read = readPhone): Promise<void> {
    try {
      await read(grant);
    } catch (failure) {
      // If the grant has just run out, that is why the reading failed, and not a damaged record.
      expire();
      if (memory.grant === grant) {
        lock();
        publish({ message: NOT_VERIFIED });
      }
      throw failure;
    }
  }

  /** Shows how the saved reports stand. The report in hand stays as it is. */
  const reloadQueue = (grant: FieldGrant) =>
    reload(grant, async () => {
      await readQueue(grant);
      requireHeld(grant);
      const { draft } = state.get();
      // A report that is being saved is still the draft. The step that saves it shows it in the queue.
      if (!draft || !isInQueue(draft)) publish({ queue: reports.get() });
    });

  const readQueue = (grant: FieldGrant) => reports.read(() => queue.list(grant, () => memory.grant));

  const readTrips = (grant: FieldGrant) =>
    trips.read(async () => {
      const stored = { downloads: await store.downloads(grant), known: await store.knownTrips(grant) };
      // Another driver may have opened their work meanwhile, and must not be shown these.
      requireHeld(grant);
      return stored;
    });

  function shownTrips() {
    const { downloads, known } = trips.get();
    return { downloads: newestOfTrips(downloads), known };
  }

  /** Shows which trips the driver has now, and changes nothing else on the screen. */
  async function reloadTrips(grant: FieldGrant): Promise<void> {
    await readTrips(grant);
    requireHeld(grant);
    publish(shownTrips());
  }

  function isInQueue(report: Pick<FieldDraft, "sourceId" | "requestId">): boolean {
    return reports.get().some((record) => isReportIn(record, report));
  }

  /** Whether another window has saved this report without what was entered here since its last photo. */
  async function isOverruled({ draft, checkpoint }: ReportInHand): Promise<boolean> {
    if (!draft || !checkpoint || !isInQueue(draft)) return false;
    const bytesOf = async (report: DraftCheckpoint["draft"]) => json(await draftClaim(report, digest));
    const entered = await bytesOf(draft);
    const isSaved = reports.get().some(({ wire }) => wire.bytes === entered);
    return !isSaved && entered !== (await bytesOf(checkpoint.draft));
  }

  async function readPhone(grant: FieldGrant): Promise<void> {
    await readTrips(grant);
    await readQueue(grant);
    let checkpoint = await store.drafts.read(grant);
    requireHeld(grant);

    if (checkpoint) {
      const { draft } = checkpoint;
      const answered = trips.get().downloads.find(({ receiptId }) => receiptId === draft.download.receiptId);
      ensure(answered && json(answered) === json(draft.download), "unavailable");
      if (isInQueue(draft)) {
        // The app was ended after it had saved the report, and before it deleted the checkpoint.
        await store.drafts.clear(checkpoint, grant, now, () => requireHeld(grant));
        requireHeld(grant);
        checkpoint = null;
      }
    }
    const message = (await isOverruled(memory.report)) ? SAVED_OTHERWISE : "";
    requireHeld(grant);
    memory.report = reconciled(memory.report, checkpoint, isInQueue, grant.leaseId);
    publish({
      grant,
      ...shownTrips(),
      queue: reports.get(),
      draft: memory.report.draft,
      ...recovery(),
      message,
    });
  }

  return {
    ports,
    reportingTime,
    queue,
    memory,
    state,
    publish,
    isBusy,
    run,
    lock,
    expire,
    openGrant,
    requireHeld,
    open,
    reload,
    reloadQueue,
    reloadTrips,
  };
}

type OpenedGrant = FieldOwner & Pick<FieldGrant, "id" | "expiresAt">;

/**
 * Holds a value that several steps read at the same time. The reading that began last counts, whichever ends
 * first.
 */
function createNewest<Value>(initial: Value) {
  let readings = 0;
  let newest = { reading: 0, value: initial };
  return {
    get: () => newest.value,
    async read(work: () => Promise<Value>): Promise<void> {
      readings += 1;
      const reading = readings;
      const value = await work();
      if (reading > newest.reading) newest = { reading, value };
    },
  };
}

/** A record from a later version of the app can't be read, and so can't be a report of this one. */
function isReportIn(
  { wire, download }: FieldQueueRecord,
  report: Pick<FieldDraft, "sourceId" | "requestId">,
): boolean {
  if (!wire.bytes.includes(report.sourceId)) return false;
  try {
    return isSameReport(parseClaim(JSON.parse(wire.bytes), download), report);
  } catch {
    return false;
  }
}

function newestOfTrips(downloads: readonly FieldDownload[]): readonly FieldDownload[] {
  const tripIds = new Set<string>();
  return downloads.filter(({ tripId }) => !tripIds.has(tripId) && tripIds.add(tripId));
}
