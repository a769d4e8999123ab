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
  /** What became of trips that are no longer theirs. */
  fates(lease: CompanySessionLease, tripIds: readonly string[]): Promise<readonly TripFate[]>;
  verify: VerifyEvidence;
  transport: FieldTransport;
}

export interface FieldControllerSnapshot {
  /** Held while the driver's work is open; without it, nothing of theirs is shown. */
  readonly grant: FieldGrant | null;
  /** The newest of each trip, the newest first. */
  readonly downloads: readonly FieldDownload[];
  /** Which of them are still the driver's, and what the driver has seen; null before the first download. */
  readonly known: KnownTrips | null;
  /** The company could not be asked for the trips the last time. */
  readonly isBehind: boolean;
  /** In the order in which the reports were saved. */
  readonly queue: readonly FieldQueueRecord[];
  /** The report that is being entered. */
  readonly draft: FieldDraft | null;
  /** A photo was begun and not finished: only `resumePhoto` and `discard` lead on. */
  readonly photoRecovery: boolean;
  /** It is open what the phone keeps of the draft: only `refresh` leads on. */
  readonly checkpointRecovery: boolean;
  readonly busy: boolean;
  /** What the phone is sending beside all this; empty while it sends nothing. */
  readonly sending: string;
  /** The hash of the report whose photos go up beside that; empty for none. */
  readonly photosOnWay: string;
  /** The sentence that the screen shows; empty for none. */
  readonly message: string;
  /** What `message` ends with about the entries, until one is changed. */
  readonly refusal?: Refusal | undefined;
}

const NOT_VERIFIED =
  "Local records could not be verified. The workspace is locked. Preserve your original reports and reopen to check their state.";
const STILL_ENABLED =
  "Offline access could not be safely disabled. Keep this workspace locked and preserve its data.";

/** What the controller remembers beside its snapshot, in memory alone. */
interface ControllerMemory {
  grant: FieldGrant | null;
  /** Makes that very grant last until then: the steps under way hold on to it. */
  prolong(expiresAt: number): void;
  /** Outlasts a lock, and is shown again only to the driver whose report it is. */
  report: ReportInHand;
  /** Counts the locks: an operation that began before one must not show its end after it. */
  locks: number;
  /** Once it failed, nothing opens until the app is started again. */
  signOut: "none" | "running" | "failed";
}

export type ControllerCore = ReturnType<typeof createControllerCore>;

/** What all operations stand on: one of them at a time, and one way to read what the phone holds. */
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

  /** What keeps the report in hand from going on. A locked workspace says nothing of it. */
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

  /** Shows what the phone holds. Records that can't be explained lock the workspace, and stay as they are. */
  async function reload(grant: FieldGrant, read = readPhone): Promise<void> {
    try {
      await read(grant);
    } catch (failure) {
      // A grant that has run out is no damaged record.
      expire();
      if (memory.grant === grant) {
        lock();
        publish({ message: NOT_VERIFIED });
      }
      throw failure;
    }
  }

  /** Shows how the saved reports stand, and leaves the one in hand alone. */
  const reloadQueue = (grant: FieldGrant) =>
    reload(grant, async () => {
      await readQueue(grant);
      requireHeld(grant);
      const { draft } = state.get();
      // A report that is just being saved is shown by that step, which lets go of its draft.
      if (!draft || !isInQueue(draft)) publish({ queue: reports.get() });
    });

  const readQueue = (grant: FieldGrant) => reports.read(() => queue.list(grant, () => memory.grant));

  const readTrips = (grant: FieldGrant) =>
    trips.read(async () => ({
      downloads: await store.downloads(grant),
      known: await store.knownTrips(grant),
    }));

  function shownTrips() {
    const { downloads, known } = trips.get();
    return { downloads: newestOfTrips(downloads), known };
  }

  /** Shows which trips the driver has by now, and leaves all else alone. */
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
        // The app was ended between saving the report and letting go of its checkpoint.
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

/** What several steps read side by side: what was read last counts, whichever ends first. */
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

/** A record that a later version of the app wrote is no report that this one could have saved. */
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
