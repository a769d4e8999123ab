import { deepFreeze } from "../basics/records";
import { isWhole } from "../basics/whole-numbers";
import { json, type Digest } from "./checks";
import { parseNewClaim, parseWire, type FieldClaim, type FieldWire } from "./claim";
import { parseDownload, type FieldDownload, type FieldOwner } from "./download";
import { ensure, FieldError } from "./field-error";
import { parseReceipt, type FieldReceipt } from "./receipt";
import type { VerifyEvidence } from "./server-ports";

export type BlockedReason = "unsupported" | "conflict" | "invalid";

/** One report on its way to the server. It never leaves the phone's storage. */
export interface FieldQueueRecord extends FieldOwner {
  wire: FieldWire;
  download: FieldDownload;
  /**
   * "saved": never sent. "uncertain": a post may have reached the server. "uploaded": the server's
   * receipt is stored. "blocked": refused for good.
   */
  transfer: "saved" | "uncertain" | "uploaded" | "blocked";
  receipt: FieldReceipt | null;
  attempts: number;
  /** Raised by one with every stored change. */
  version: number;
  blockedReason?: BlockedReason;
  /** With the reason "conflict": the company has this trip's delivery from another phone. */
  alreadyReported?: true;
}

/** Stores the records. If `check` throws, the write that it runs in is undone. */
export interface FieldQueueRows {
  /** All of the driver's records, in the order in which they were saved. A limit would lock the driver out. */
  list(owner: FieldOwner): Promise<readonly FieldQueueRecord[]>;
  /** "conflict" when the request or the report is stored already. */
  insert(record: FieldQueueRecord, check: () => void): Promise<void>;
  /** Replaces the record only while it is still exactly `current`; answers whether it did. */
  update(current: FieldQueueRecord, next: FieldQueueRecord, check: () => void): Promise<boolean>;
}

/** A driver's leave to work with what was downloaded, also without signal. */
export interface FieldGrant extends FieldOwner {
  unlocked: boolean;
  id: string;
  leaseId: string;
  expiresAt: number;
}

export interface FieldQueue {
  capture(
    owner: FieldOwner,
    download: FieldDownload,
    claim: FieldClaim,
    getGrant: () => FieldGrant | null,
  ): Promise<FieldQueueRecord>;
  list(owner: FieldOwner, getGrant: () => FieldGrant | null): Promise<readonly FieldQueueRecord[]>;
}

const MOST_UNSENT = 1000;

/** Refuses a report before it is saved. Its message is the sentence that the driver reads. */
export class QueueFull extends Error {
  override readonly name = "QueueFull";

  constructor() {
    super(
      "This phone holds 1,000 reports that still wait to be sent. Connect and sync them, then save this report.",
    );
  }
}

const TRANSFERS: readonly unknown[] = ["saved", "uncertain", "uploaded", "blocked"];
const BLOCKED_REASONS: readonly unknown[] = ["unsupported", "conflict", "invalid"] satisfies BlockedReason[];

export function validGrant(
  grant: FieldGrant | null,
  owner: FieldOwner,
  now: number,
): asserts grant is FieldGrant {
  ensure(
    grant?.unlocked === true &&
      grant.companyId === owner.companyId &&
      grant.userId === owner.userId &&
      grant.id &&
      grant.leaseId &&
      Number.isFinite(grant.expiresAt) &&
      Number.isFinite(now) &&
      grant.expiresAt > now,
    "forbidden",
  );
}

/**
 * The reports of frozen records that were checked already. A phone holds a thousand of them, which are read
 * at every step of its driver, and storage gives the same record until it changes.
 */
const checked = new WeakMap<FieldQueueRecord, FieldClaim>();

/** Checks a stored record, and returns the report it carries. */
export async function validateQueue(
  record: FieldQueueRecord,
  owner: FieldOwner,
  digest: Digest,
): Promise<FieldClaim> {
  ensure(record?.companyId === owner.companyId && record.userId === owner.userId, "unavailable");
  const claim = checked.get(record) ?? (await checkRecord(record, owner, digest));
  if (Object.isFrozen(record)) checked.set(record, claim);
  return claim;
}

async function checkRecord(record: FieldQueueRecord, owner: FieldOwner, digest: Digest): Promise<FieldClaim> {
  ensure(
    TRANSFERS.includes(record.transfer) && isWhole(record.version, 1) && isWhole(record.attempts, 0),
    "unavailable",
  );
  const download = parseDownload(record.download, owner);
  const { wire, claim } = await parseWire(record.wire, download, digest);
  ensure(
    record.transfer === "blocked"
      ? BLOCKED_REASONS.includes(record.blockedReason)
      : (record.transfer === "uploaded") === Boolean(record.receipt),
    "unavailable",
  );
  if (record.receipt) parseReceipt(record.receipt, claim, wire, owner);
  return claim;
}

export function createFieldQueue(
  rows: FieldQueueRows,
  digest: Digest,
  verify: VerifyEvidence,
  now: () => number = Date.now,
  /** The time by which the date of a report is judged. The phone's own clock may be behind it. */
  reportingTime: () => number = now,
): FieldQueue {
  /** Returns a check that fails unless the driver's grant is still the one found now, and still valid. */
  function holdGrant(owner: FieldOwner, getGrant: () => FieldGrant | null): () => void {
    const held = getGrant();
    validGrant(held, owner, now());
    return () => {
      const grant = getGrant();
      validGrant(grant, owner, now());
      ensure(grant === held, "forbidden");
    };
  }

  async function asShown(record: FieldQueueRecord, owner: FieldOwner): Promise<FieldQueueRecord> {
    try {
      await validateQueue(record, owner, digest);
      return record;
    } catch (error) {
      // Written by a later version of the app: shown as it is, and left alone in storage.
      if (!(error instanceof FieldError && error.reason === "unsupported")) throw error;
      return deepFreeze({ ...record, transfer: "blocked", blockedReason: "unsupported", receipt: null });
    }
  }

  return {
    async capture(owner, wantedDownload, wantedClaim, getGrant) {
      const requireGrant = holdGrant(owner, getGrant);
      const download = parseDownload(wantedDownload, owner);
      const claim = parseNewClaim(wantedClaim, download, reportingTime());
      ensure(claim.snapshotHash === (await digest(json(download))), "conflict");
      requireGrant();
      await verify(owner, claim.sourceId, claim.evidence);
      requireGrant();
      const bytes = json(claim);
      const sha256 = await digest(bytes);
      requireGrant();

      const stored = await rows.list(owner);
      requireGrant();
      const same = stored.find(({ wire }) => wire.bytes === bytes && wire.sha256 === sha256);
      if (same) {
        await validateQueue(same, owner, digest);
        requireGrant();
        return same;
      }
      // Uploaded reports don't count: the storage makes room among them by itself.
      if (stored.filter(isUnsent).length >= MOST_UNSENT) throw new QueueFull();

      const { companyId, userId } = owner;
      const record: FieldQueueRecord = deepFreeze({
        companyId,
        userId,
        wire: { protocol: 1, companyId, bytes, sha256 },
        download,
        transfer: "saved",
        receipt: null,
        attempts: 0,
        version: 1,
      });
      await rows.insert(record, requireGrant);
      requireGrant();
      return record;
    },

    async list(owner, getGrant) {
      const requireGrant = holdGrant(owner, getGrant);
      const records = await rows.list(owner);
      const shown: FieldQueueRecord[] = [];
      for (const record of records) shown.push(await asShown(record, owner));
      requireGrant();
      return shown;
    },
  };
}

/** Whether the report still waits to reach the server, as far as the phone knows. */
export function isUnsent({ transfer }: FieldQueueRecord): boolean {
  return transfer === "saved" || transfer === "uncertain";
}
