import type { ExpenseAttachment } from "../money-book/costs/photos";
import type { ActorFacts } from "../money-book/model/snapshots";
import type { FieldOwner } from "./download";
import type { FieldState } from "./state";

/** What one operation of the field server is given for its one transaction. */
export interface FieldServerTransaction {
  /** The company's document as it was when the transaction began. */
  readonly state: FieldState;
  /** The caller as a member of this company, now. Every call looks again. */
  authorize(): Promise<ActorFacts>;
  now(): string;
  /** The rows about photos. Undefined unless photos are hosted. */
  readonly evidence?: EvidenceRows;
  /** Stores the next document, one revision further; "conflict" when another save came between. */
  save(next: FieldState): Promise<void>;
}

export interface FieldServer {
  /** Runs the body in one transaction of the company. Nothing of a body that fails is stored. */
  transaction<Result>(
    companyId: string,
    token: string,
    body: (transaction: FieldServerTransaction) => Promise<Result>,
  ): Promise<Result>;
}

/** A photo that was tested in storage when its report came in. */
export interface VerifiedEvidence {
  authorId: string;
  sourceId: string;
  wireSha256: string;
  photoId: string;
  sha256: string;
  bytes: number;
  mime: string;
  verifiedAt: string;
}

/** One reviewer saw one photo of one upload, under one sign-in. */
export interface ProofRead {
  reviewerId: string;
  sessionId: string;
  authorId: string;
  sourceId: string;
  wireSha256: string;
  photoId: string;
  photoSha256: string;
}

export interface EvidenceRows {
  verified(authorId: string, sourceId: string): Promise<readonly VerifiedEvidence[]>;
  addVerified(row: VerifiedEvidence): Promise<void>;
  addDelivery(row: { authorId: string; sourceId: string }): Promise<void>;
  addProofRead(row: ProofRead & { issuedAt: string; expiresAt: string }): Promise<void>;
  /** True while such a proof read has not expired. */
  hasProofRead(read: ProofRead, now: string): Promise<boolean>;
}

/** Hosted photos, as one signed-in request may reach them. */
export interface StorageEvidence {
  sessionId: string;
  /** Fails with "invalid" when the stored object is not this photo, "unavailable" when it cannot be read. */
  check(path: string, photo: ExpenseAttachment): Promise<void>;
  /** A time-limited address of the object. */
  sign(path: string): Promise<string>;
}

/** Says that the photos of one exact upload were found in storage. */
export interface EvidenceCheck {
  authorId: string;
  sourceId: string;
  wireSha256: string;
  /** The canonical text of the report's photo list. */
  photos: string;
}

export interface EvidenceContext {
  rows: EvidenceRows | undefined;
  wireSha256: string;
}

/** Resolves when every photo of a report is there and matches its record. */
export type VerifyEvidence = (
  owner: FieldOwner,
  sourceId: string,
  photos: readonly ExpenseAttachment[],
  context?: EvidenceContext,
) => Promise<void>;

/** An address of a stored photo that was tested against its record. */
export type ReadProof = (owner: FieldOwner, sourceId: string, photo: ExpenseAttachment) => Promise<string>;
