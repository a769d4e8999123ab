import type { DispatchRequest } from "../field-protocol/dispatch/dispatch-messages";
import type { FieldDownload, FieldOwner } from "../field-protocol/download";
import type { TripFate } from "../field-protocol/intake";
import type { FieldGrant, FieldQueueRows } from "../field-protocol/queue";
import type { ReviewReceipt } from "../field-protocol/review-messages";
import type { FinancialReceipt } from "../money-book/messages/financial-request";
import type { OperationReceipt } from "../money-book/messages/operation-request";
import type { SqlConnection } from "../platform/ports";
import type { RetainedJournalStore } from "../requests/retained-journal";
import type { DraftCheckpoint } from "./draft";
import type { FieldPendingWork, FieldWork } from "./journals/work-admission";

/**
 * Throws when the caller's lease or grant is no longer the one that the operation began with. Inside a
 * transaction, that undoes the write.
 */
export type StoreCheck = () => void;

/** A driver's leave to work offline, as it is stored. `FieldGrant` is the same one, unlocked. */
export interface StoredGrant extends FieldOwner {
  id: string;
  /** In milliseconds since the epoch. */
  expiresAt: number;
  enabled: boolean;
}

/** Which trips are the driver's now, and which the driver has seen: the difference is shown to them as news. */
export interface KnownTrips {
  /** The receipts of the downloads that the server listed last. Others stay for the driver's work on them. */
  readonly listed: readonly string[];
  /** With those that have gone from the list before the driver said that they had seen them. */
  readonly seen: readonly FieldDownload[];
  /** Why trips in `seen` are no longer listed, as far as the server has told. */
  readonly gone: readonly TripFate[];
}

/** The one checkpoint of each driver. */
export interface DraftCheckpoints {
  read(owner: FieldOwner): Promise<DraftCheckpoint | null>;
  /** Replaces the checkpoint `previous`, or stores the first one; "conflict" when another is stored. */
  write(
    previous: DraftCheckpoint | null,
    next: DraftCheckpoint,
    grant: FieldGrant,
    now: () => number,
    check: StoreCheck,
  ): Promise<void>;
  /** Deletes exactly this checkpoint; "conflict" when it is not the stored one. */
  clear(checkpoint: DraftCheckpoint, grant: FieldGrant, now: () => number, check: StoreCheck): Promise<void>;
}

/** The one dispatch request of each office user that is retained until its receipt is known. */
export interface DispatchOriginals {
  original(owner: FieldOwner, check: StoreCheck): Promise<DispatchRequest | null>;
  retain(owner: FieldOwner, bytes: string, check: StoreCheck): Promise<void>;
  complete(owner: FieldOwner, bytes: string, check: StoreCheck): Promise<void>;
  /**
   * Gives up exactly this request; "conflict" when another is kept. Only for a request that the server refused
   * for certain, and has no result of.
   */
  discard(owner: FieldOwner, bytes: string, check: StoreCheck): Promise<void>;
}

/** What the in-process server of preview builds asks of the phone's tables before it fills its own. */
export interface SeedChecks {
  tables(): Promise<void>;
  empty(connection: SqlConnection): Promise<void>;
  company(connection: SqlConnection, companyId: string): Promise<void>;
  journals(connection: SqlConnection): Promise<void>;
}

/**
 * The phone's store of field work, for all company users who work on it. A damaged record is refused as
 * "unavailable", and so is every call before `initialize`.
 */
export interface DeviceStore {
  queue: FieldQueueRows;
  drafts: DraftCheckpoints;
  /** How many reports have not reached the server, in all companies: those of this user, or of everybody for null. */
  countUnsent(userId: string | null): Promise<number>;
  /** The office's requests about costs and drivers' money. */
  journal(owner: FieldOwner): RetainedJournalStore<OperationReceipt>;
  /** The office's requests about customers' money. */
  billingJournal(owner: FieldOwner): RetainedJournalStore<FinancialReceipt>;
  initialize(): Promise<void>;
  seed: SeedChecks;
  pending(owner: FieldOwner, check?: StoreCheck): Promise<FieldPendingWork>;
  /** "conflict" while any request but this one is kept; without `work`, while any request is. */
  admit(owner: FieldOwner, work?: FieldWork, check?: StoreCheck): Promise<void>;
  /**
   * Stores the trips that the server lists now, and the grant that comes with them. Earlier trips go when
   * the driver has no work on them, and old forms of a trip when they have become many.
   */
  saveDownloads(
    owner: FieldOwner,
    downloads: readonly FieldDownload[],
    grant: StoredGrant,
    check: StoreCheck,
  ): Promise<void>;
  /**
   * Does the same for a driver who works on: their grant stays, and lasts until `expiresAt`. "forbidden" when
   * it has ended or was replaced.
   */
  renewDownloads(
    grant: FieldGrant,
    downloads: readonly FieldDownload[],
    expiresAt: number,
    check: StoreCheck,
  ): Promise<void>;
  /** The newest first. */
  downloads(owner: FieldOwner): Promise<readonly FieldDownload[]>;
  /** Null before the first download. */
  knownTrips(owner: FieldOwner): Promise<KnownTrips | null>;
  /** Notes what the driver has seen, or why trips are gone. */
  noteTrips(
    owner: FieldOwner,
    changes: Partial<Pick<KnownTrips, "seen" | "gone">>,
    check: StoreCheck,
  ): Promise<void>;
  grant(owner: FieldOwner): Promise<StoredGrant | null>;
  /** The user's grants that are still good, of every company: the one that lasts longest first. */
  openGrants(userId: string, now: number): Promise<readonly StoredGrant[]>;
  /** Ends the user's offline work in every company. */
  disable(userId: string): Promise<void>;
  disableAll(): Promise<void>;
  /** The canonical text of the delivery review that is retained until its receipt is known. */
  reviewOriginal(owner: FieldOwner): Promise<string | null>;
  retainReview(owner: FieldOwner, bytes: string, check: StoreCheck): Promise<void>;
  completeReview(owner: FieldOwner, bytes: string, receipt: ReviewReceipt, check: StoreCheck): Promise<void>;
  /** Gives up exactly this review, under the same condition as `discard` of `dispatch`. */
  discardReview(owner: FieldOwner, bytes: string, check: StoreCheck): Promise<void>;
  dispatch: DispatchOriginals;
}
