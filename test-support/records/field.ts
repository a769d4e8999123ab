/*
 * Plays both ends of field reporting in memory: a server that holds one company's document, and
 * the phone's queue of reports. Claims are built from a download, sealed as text with its hash,
 * and then queued or answered with a receipt. The intake rules run over the server, whose
 * transactions take turns and keep their changes only when the body succeeds. Ids, times and
 * hashes come from small numbers, so the same calls give the same records.
 */
import { createHash } from "node:crypto";
import { json, type Digest } from "../../src/field-protocol/checks";
import type { FieldClaim, FieldWire } from "../../src/field-protocol/claim";
import type { FieldDownload, FieldOwner } from "../../src/field-protocol/download";
import { ensure } from "../../src/field-protocol/field-error";
import { createFieldIntake } from "../../src/field-protocol/intake";
import type { FieldLimits } from "../../src/field-protocol/limits";
import type { FieldGrant, FieldQueueRecord, FieldQueueRows } from "../../src/field-protocol/queue";
import type { FieldReceipt } from "../../src/field-protocol/receipt";
import type { DeliveryReview } from "../../src/field-protocol/review-messages";
import type {
  EvidenceRows,
  FieldServer,
  ProofRead,
  ReadProof,
  StorageEvidence,
  VerifiedEvidence,
} from "../../src/field-protocol/server-ports";
import { emptyFieldState, type FieldState } from "../../src/field-protocol/state";
import type { ExpenseAttachment } from "../../src/money-book/costs/photos";
import type { ActorFacts } from "../../src/money-book/model/snapshots";
import type { CompanySessionLease } from "../../src/session/company-session";
import type { Trip } from "../../src/trips/trip";
import { at, COMPANY, driver } from "./money";
import { assignedTrip } from "./trips";

export const sha256 = (content: string | Uint8Array) => createHash("sha256").update(content).digest("hex");
export const digest: Digest = async (text) => sha256(text);

/** The n-th made-up id, as a lower-case UUID. */
export const uuid = (n: number) => `00000000-0000-4000-8000-${n.toString(16).padStart(12, "0")}`;

export function photo(n: number): ExpenseAttachment {
  // The hash is that of the words, not of an image: `photo(3)` hashes "photo 3" and claims 1003
  // bytes.
  return { id: uuid(n), sha256: sha256(`photo ${n}`), bytes: 1000 + n, mime: "image/jpeg" };
}

/** A company's document with these trips, each assigned once. */
export function fieldState(trips: readonly Trip[] = [assignedTrip()]): FieldState {
  return {
    ...emptyFieldState(COMPANY),
    trips,
    assignments: trips.map((trip) => ({ tripId: trip.id, version: 1 })),
  };
}

export interface MemoryFieldServer extends FieldServer {
  state: FieldState;
  /** Null where photos are files on the phone. */
  evidence: MemoryEvidence | null;
  /** Members by their token. */
  members: Map<string, ActorFacts>;
  /** The server's clock: each look at it moves it on by a second. */
  seconds: number;
}

/** One company's field document in memory, with one transaction at a time. */
export function createMemoryFieldServer(
  state: FieldState,
  members: readonly ActorFacts[],
): MemoryFieldServer {
  // The end of the line: a new transaction waits for it. A body must not await another transaction
  // of the same server, since that one would wait for the body to end.
  let line: Promise<unknown> = Promise.resolve();
  const server: MemoryFieldServer = {
    state,
    evidence: null,
    members: new Map(members.map((member) => [member.userId, member])),
    seconds: 0,
    transaction(companyId, token, body) {
      const turn = line.then(async () => {
        ensure(companyId === server.state.companyId, "forbidden");
        let next: FieldState | null = null;
        // The body writes its evidence to a copy, which replaces the old one only after the body
        // has succeeded. If it throws, the copy is dropped together with any state it saved.
        const evidence = structuredClone(server.evidence);
        const result = await body({
          state: server.state,
          ...(evidence && { evidence: evidenceRows(evidence) }),
          async authorize() {
            // Looked up at each call, so a test can remove or change a member in the middle of a
            // transaction.
            const member = server.members.get(token);
            ensure(member, "forbidden");
            return member;
          },
          // The clock isn't set back when a transaction fails.
          now: () => at((server.seconds += 1)),
          async save(wanted) {
            // One save for each transaction, and exactly one revision on: at revision 4 only 5
            // passes, and a second save is a conflict.
            ensure(next === null && wanted.revision === server.state.revision + 1, "conflict");
            next = wanted;
          },
        });
        if (next) server.state = next;
        server.evidence = evidence;
        return result;
      });
      // The line swallows a failure so that the next transaction still runs; the caller gets it
      // through `turn`.
      line = turn.catch(() => {});
      return turn;
    },
  };
  return server;
}

/**
 * The server, with a caller who changes during a request: after it has been authorized once, or after something was
 * written. By default the token then belongs to another member in the same role.
 */
export function handedOn(
  server: FieldServer,
  since: "seen" | "written",
  changes: Partial<ActorFacts> = { userId: "somebody" },
): FieldServer {
  // Shared by all transactions of this wrapper: once handed on, the token stays so in later
  // requests.
  let isHandedOn = false;
  const after = async <Result>(moment: typeof since, work: Promise<Result>) => {
    const result = await work;
    // Reached only when the work succeeded, so a refused save or authorization hands nothing on.
    isHandedOn ||= moment === since;
    return result;
  };
  return {
    // Of the evidence writes, only `addProofRead` counts as something written; the others pass
    // through unchanged.
    transaction: (companyId, token, body) =>
      server.transaction(companyId, token, ({ evidence, ...transaction }) =>
        body({
          ...transaction,
          ...(evidence && {
            evidence: { ...evidence, addProofRead: (row) => after("written", evidence.addProofRead(row)) },
          }),
          async authorize() {
            // Noted before the call, since with "seen" the call itself sets the flag: the first
            // authorization gives the real member, the second the changed one.
            const before = isHandedOn;
            const member = await after("seen", transaction.authorize());
            return before ? { ...member, ...changes } : member;
          },
          save: (next) => after("written", transaction.save(next)),
        }),
      ),
  };
}

export interface MemoryEvidence {
  verified: VerifiedEvidence[];
  deliveries: { authorId: string; sourceId: string }[];
  proofReads: (ProofRead & { issuedAt: string; expiresAt: string })[];
}

function evidenceRows({ verified, deliveries, proofReads }: MemoryEvidence): EvidenceRows {
  // Rows are pushed into the arrays that were handed in. Within a transaction these belong to its
  // copy, so reads see what the same body has just added.
  return {
    verified: async (authorId, sourceId) =>
      verified.filter((row) => row.authorId === authorId && row.sourceId === sourceId),
    addVerified: async (row) => void verified.push(row),
    addDelivery: async (row) => void deliveries.push(row),
    addProofRead: async (row) => void proofReads.push(row),
    // Two reads are the same when all but their issue and expiry times agree. One that expires at
    // this very moment no longer counts.
    hasProofRead: async (read, now) =>
      proofReads.some(
        ({ issuedAt: _issuedAt, expiresAt, ...row }) => json(row) === json(read) && expiresAt > now,
      ),
  };
}

/** The intake rules over a server in memory, with photos that are always there. */
export function memoryIntake(
  server: FieldServer,
  { hosted, limits }: { hosted?: StorageEvidence; limits?: FieldLimits } = {},
) {
  // Each intake counts from 1, so two intakes over one server give out the same ids again.
  let ids = 0;
  const newId = () => uuid((ids += 1));
  const readProof: ReadProof = async (_owner, _sourceId, { id }) => `file:///${id}`;
  return createFieldIntake(server, digest, async () => {}, newId, readProof, hosted, limits);
}

/** A delivery report that answers the download in full. */
export function deliveryClaim(
  download: FieldDownload,
  n = 1,
  overrides: Partial<FieldClaim> = {},
): FieldClaim {
  // `n` sets the report, request, time and photo together. Quantities turn from thousandths into
  // decimal text: 2500 becomes "2.5". Overrides come last and replace the payload whole, which the
  // expense and collection makers rely on.
  return {
    protocol: 1,
    companyId: download.companyId,
    sourceId: `report-${n}`,
    requestId: `request-${n}`,
    downloadId: download.receiptId,
    snapshotHash: sha256(json(download)),
    capturedAt: at(n),
    kind: "delivery",
    payload: {
      outcome: "delivered",
      receiver: "J. Santos",
      reason: "",
      actual: download.lines.map((line) => ({
        lineId: line.id,
        quantity: String(line.quantityMilli / 1000),
      })),
    },
    evidence: [photo(n)],
    ...overrides,
  } as FieldClaim;
}

export function expenseClaim(download: FieldDownload, n: number, incurredDate = "2027-03-01"): FieldClaim {
  const payload = {
    category: "fuel",
    amountPesos: String(n),
    incurredDate,
    description: "Diesel",
    paymentClaim: "company_funds",
  };
  // The photo and ids of the delivery claim stay. With the same `n`, an expense and a delivery
  // therefore share a request id, and the memory queue refuses the second.
  return deliveryClaim(download, n, { kind: "expense", payload } as Partial<FieldClaim>);
}

export function collectionClaim(download: FieldDownload, n: number): FieldClaim {
  const payload = {
    amountPesos: String(n),
    receivedDate: "2027-03-01",
    method: "cash",
    reference: `CR ${n}`,
    note: "Paid at the gate",
  };
  return deliveryClaim(download, n, { kind: "collection", payload, evidence: [] } as Partial<FieldClaim>);
}

/** The office's plain approval of the first delivery report, with its photo. */
export function reviewOf(overrides: Partial<DeliveryReview> = {}): DeliveryReview {
  // Report 1 and photo 1 are what `deliveryClaim` makes by default; another `n` needs both
  // overridden.
  return {
    protocol: 1,
    companyId: COMPANY,
    requestId: "review-1",
    claimId: "report-1",
    expectedVersion: 1,
    viewedPhotoIds: [photo(1).id],
    exceptionReason: "",
    ...overrides,
  };
}

/** A claim as it travels. */
export function sealed(claim: FieldClaim): FieldWire {
  // The hash covers this exact text, so a test that alters `bytes` must hash again unless it wants
  // a mismatch.
  const bytes = json(claim);
  return { protocol: 1, companyId: claim.companyId, bytes, sha256: sha256(bytes) };
}

/** The server's first answer to a report. */
export function receiptOf(wire: FieldWire): FieldReceipt {
  const { companyId, requestId, sourceId, kind } = JSON.parse(wire.bytes) as FieldClaim;
  // A claim names no user, so the answer is in this driver's name whoever the download belongs to.
  const { userId } = driver;
  const reported = {
    protocol: 1,
    companyId,
    userId,
    requestId,
    sourceId,
    kind,
    sha256: wire.sha256,
  } as const;
  return { ...reported, receivedAt: at(2), review: "needs_review", reviewVersion: 2 };
}

/** A report in the phone's queue. */
export function queued(
  claim: FieldClaim,
  download: FieldDownload,
  transfer: FieldQueueRecord["transfer"] = "saved",
): FieldQueueRecord {
  const { companyId, userId } = download;
  const wire = sealed(claim);
  // A receipt goes only with "uploaded" and a reason only with "blocked". Otherwise the receipt is
  // null, but the reason is absent altogether.
  return {
    companyId,
    userId,
    wire,
    download,
    transfer,
    receipt: transfer === "uploaded" ? receiptOf(wire) : null,
    attempts: 0,
    version: 1,
    ...(transfer === "blocked" && { blockedReason: "conflict" }),
  };
}

/**
 * Lasts eight hours, longer than the one hour of the lease it names.
 */
export const grant: FieldGrant = {
  companyId: COMPANY,
  userId: driver.userId,
  unlocked: true,
  id: "grant-1",
  leaseId: "lease-1",
  expiresAt: Date.parse(at(28_800)),
};

/**
 * The token is the user id, since that is the key under which the memory server finds its members.
 */
export const driverLease: CompanySessionLease = {
  companyId: COMPANY,
  userId: driver.userId,
  role: "driver",
  active: true,
  aal: "aal1",
  online: true,
  expiresAt: Date.parse(at(3600)),
  token: driver.userId,
  leaseId: "lease-1",
};

export interface MemoryQueue extends FieldQueueRows {
  records: FieldQueueRecord[];
  /** How often the whole queue was read. */
  reads: number;
}

/** The phone's queue table in memory: compare-and-set on the whole record. */
export function createMemoryQueue(records: FieldQueueRecord[] = []): MemoryQueue {
  // The record has the request id only inside its sealed text, so it must be parsed out.
  const requestIdOf = (record: FieldQueueRecord) => (JSON.parse(record.wire.bytes) as FieldClaim).requestId;
  const isOf = (owner: FieldOwner) => (record: FieldQueueRecord) =>
    record.companyId === owner.companyId && record.userId === owner.userId;
  const queue: MemoryQueue = {
    records,
    reads: 0,
    async list(owner) {
      queue.reads += 1;
      return queue.records.filter(isOf(owner));
    },
    async insert(record, check) {
      // Request ids are unique over the whole queue, not just for one owner. The caller's check
      // runs before the push, so a throw from either leaves the queue as it was.
      ensure(!queue.records.some((other) => requestIdOf(other) === requestIdOf(record)), "conflict");
      check();
      queue.records.push(record);
    },
    async update(current, next, check) {
      const bytes = json(current);
      // Comparing the hashes first spares turning other reports into text.
      const index = queue.records.findIndex(
        (record) => record.wire.sha256 === current.wire.sha256 && json(record) === bytes,
      );
      // The record was changed or removed since the caller read it. Nothing is written, and the
      // check isn't run.
      if (index === -1) return false;
      // Nothing is awaited between the comparison and the write, so no other call can change the
      // record in between.
      check();
      queue.records[index] = next;
      return true;
    },
  };
  return queue;
}
