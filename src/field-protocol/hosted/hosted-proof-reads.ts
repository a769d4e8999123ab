import { isUuid, isIdentifier } from "../../basics/identifiers";
import { together } from "../../basics/together";
import type { ExpenseAttachment } from "../../money-book/costs/photos";
import type { ActorFacts } from "../../money-book/model/snapshots";
import { MOST_PHOTOS } from "../../trips/rules";
import { authorize, json } from "../checks";
import type { FieldOwner } from "../download";
import { ensure } from "../field-error";
import { proofOf, type ProofReads } from "../proof-reads";
import type {
  EvidenceCheck,
  EvidenceContext,
  FieldServer,
  FieldServerTransaction,
  StorageEvidence,
} from "../server-ports";

export const PROOF_READ_TTL_MS = 12 * 3_600_000;

/** Where a report's photo lies in hosted storage. */
export function evidencePath(companyId: string, userId: string, sourceId: string, photoId: string): string {
  const isLowerCaseUuid = (part: string) => isUuid(part) && part === part.toLowerCase();
  ensure([companyId, userId, photoId].every(isLowerCaseUuid) && isIdentifier(sourceId));
  return [companyId, userId, sourceId, photoId].join("/");
}

/** Requires that every photo was tested in storage when its report came in. */
export async function verifiedEvidence(
  owner: FieldOwner,
  sourceId: string,
  photos: readonly ExpenseAttachment[],
  context?: EvidenceContext,
): Promise<void> {
  if (photos.length === 0) return;
  ensure(context?.rows, "unavailable");
  const rows = await context.rows.verified(owner.userId, sourceId);
  ensure(
    photos.every((photo) =>
      rows.some(
        (row) =>
          row.wireSha256 === context.wireSha256 &&
          row.photoId === photo.id &&
          row.sha256 === photo.sha256 &&
          row.bytes === photo.bytes &&
          row.mime === photo.mime,
      ),
    ),
    "unavailable",
  );
}

/**
 * Photos in hosted storage. A row notes that a reviewer has seen a photo, and counts for 12 hours under the
 * same sign-in.
 */
export function createHostedProofReads(server: FieldServer, hosted: StorageEvidence): Required<ProofReads> {
  async function eligible(
    transaction: FieldServerTransaction,
    companyId: string,
    sourceId: string,
    photoId: string,
  ) {
    const reviewer = await transaction.authorize();
    authorize(reviewer, companyId, "field");
    const { row, photo } = proofOf(transaction.state, reviewer, sourceId, photoId);
    // Phones take "forbidden" for a refusal of their sign-in, and here a colleague was merely faster.
    ensure(row.receipt.review === "needs_review", "conflict");
    const { evidence: rows } = transaction;
    ensure(rows, "unavailable");
    const wireSha256 = row.wire.sha256;
    await verifiedEvidence({ companyId, userId: row.authorId }, sourceId, [photo], { rows, wireSha256 });
    const seen = { reviewerId: reviewer.userId, authorId: row.authorId, wireSha256, photo: json(photo) };
    return { rows, photo, seen };
  }

  return {
    clear() {},

    async check(actor, claim, wire) {
      const { evidence, sourceId } = claim;
      ensure(evidence.length <= MOST_PHOTOS);
      for (const photo of evidence) {
        await hosted.check(evidencePath(actor.companyId, actor.userId, sourceId, photo.id), photo);
      }
      return Object.freeze({
        authorId: actor.userId,
        sourceId,
        wireSha256: wire.sha256,
        photos: json(evidence),
      });
    },

    async record(transaction, actor, claim, wire, check) {
      const { evidence: photos, sourceId } = claim;
      if (photos.length === 0) return;
      const { evidence: rows } = transaction;
      ensure(rows && check && isCheckOf(check, actor, sourceId, wire.sha256, json(photos)), "unavailable");
      const upload = { authorId: actor.userId, sourceId };
      const verifiedAt = transaction.now();
      await together([
        ...photos.map(({ id: photoId, sha256, bytes, mime }) =>
          rows.addVerified({
            ...upload,
            wireSha256: wire.sha256,
            photoId,
            sha256,
            bytes,
            mime,
            verifiedAt,
          }),
        ),
        claim.kind === "delivery" && rows.addDelivery(upload),
      ]);
    },

    async requireViewed(actor, { authorId, claim, wire }, rows, now) {
      ensure(rows, "unavailable");
      const seen = await together(
        claim.evidence.map((photo) => {
          const read = {
            reviewerId: actor.userId,
            sessionId: hosted.sessionId,
            authorId,
            sourceId: claim.sourceId,
            wireSha256: wire.sha256,
            photoId: photo.id,
            photoSha256: photo.sha256,
          };
          return rows.hasProofRead(read, now);
        }),
      );
      ensure(
        seen.every((isSeen) => isSeen),
        "forbidden",
      );
    },

    async open(companyId, token, sourceId, photoId) {
      const before = await server.transaction(companyId, token, async (transaction) => {
        const { seen } = await eligible(transaction, companyId, sourceId, photoId);
        return seen;
      });
      const uri = await hosted.sign(evidencePath(companyId, before.authorId, sourceId, photoId));

      await server.transaction(companyId, token, async (transaction) => {
        // Signing took its time: the report may have been approved, or the reviewer changed, meanwhile.
        const { rows, photo, seen } = await eligible(transaction, companyId, sourceId, photoId);
        ensure(json(seen) === json(before), "forbidden");
        const issuedAt = transaction.now();
        await rows.addProofRead({
          reviewerId: seen.reviewerId,
          sessionId: hosted.sessionId,
          authorId: seen.authorId,
          sourceId,
          wireSha256: seen.wireSha256,
          photoId,
          photoSha256: photo.sha256,
          issuedAt,
          expiresAt: new Date(Date.parse(issuedAt) + PROOF_READ_TTL_MS).toISOString(),
        });
        const still = await transaction.authorize();
        authorize(still, companyId, "field");
        ensure(still.userId === seen.reviewerId, "forbidden");
      });
      return { uri, loaded: async () => {} };
    },
  };
}

function isCheckOf(
  check: EvidenceCheck,
  actor: ActorFacts,
  sourceId: string,
  wireSha256: string,
  photos: string,
): boolean {
  return (
    check.authorId === actor.userId &&
    check.sourceId === sourceId &&
    check.wireSha256 === wireSha256 &&
    check.photos === photos
  );
}
