/*
 * Writes and reads a company's evidence: verified photos, deliveries, and which reviewer was shown
 * which photo. The company id is fixed when the object is made and goes into every statement, so
 * callers cannot choose another one per call. Everything runs in the transaction that was handed
 * in.
 */
import { ensure } from "../../field-protocol/field-error";
import type { EvidenceRows, ProofRead, VerifiedEvidence } from "../../field-protocol/server-ports";
import { MOST_PHOTOS } from "../../trips/rules";
import type { FieldSql } from "../ports";

/** What is written down of one company's hosted photos. */
export function evidenceRows(tx: FieldSql, companyId: string): EvidenceRows {
  return {
    async verified(authorId, sourceId) {
      // The aliases give the columns the field names of VerifiedEvidence, since the rows are
      // returned as they come.
      const rows = await tx.queryAll<VerifiedEvidence>(
        `SELECT author_id AS "authorId",source_id AS "sourceId",wire_sha256 AS "wireSha256",photo_id AS "photoId",sha256,bytes,mime,verified_at AS "verifiedAt" FROM field_evidence_verified WHERE company_id=? AND author_id=? AND source_id=? LIMIT ${MOST_PHOTOS + 1}`,
        [companyId, authorId, sourceId],
      );
      // The query asks for one row more than a report may have, so a report with too many photos
      // is refused and not quietly cut short.
      ensure(rows.length <= MOST_PHOTOS, "unavailable");
      return rows;
    },

    async addVerified(row) {
      await tx.execute(
        "INSERT INTO field_evidence_verified(company_id,author_id,source_id,wire_sha256,photo_id,sha256,bytes,mime,verified_at) VALUES (?,?,?,?,?,?,?,?,?)",
        [
          companyId,
          row.authorId,
          row.sourceId,
          row.wireSha256,
          row.photoId,
          row.sha256,
          row.bytes,
          row.mime,
          row.verifiedAt,
        ],
      );
    },

    // Takes no care of duplicates itself: a second delivery of the same source fails in the
    // database.
    async addDelivery({ sourceId, authorId }) {
      await tx.execute("INSERT INTO field_delivery_evidence(company_id,source_id,author_id) VALUES (?,?,?)", [
        companyId,
        sourceId,
        authorId,
      ]);
    },

    async addProofRead(read) {
      await tx.execute(
        "INSERT INTO field_proof_reads(company_id,reviewer_id,session_id,author_id,source_id,wire_sha256,photo_id,photo_sha256,issued_at,expires_at) VALUES (?,?,?,?,?,?,?,?,?,?)",
        [companyId, ...proofReadOf(read), read.issuedAt, read.expiresAt],
      );
    },

    async hasProofRead(read, now) {
      // All seven fields must match and the expiry must be later than now. Reads that have expired
      // stay in the table and are merely not found.
      const found = await tx.queryFirst(
        "SELECT 1 FROM field_proof_reads WHERE company_id=? AND reviewer_id=? AND session_id=? AND author_id=? AND source_id=? AND wire_sha256=? AND photo_id=? AND photo_sha256=? AND expires_at>? LIMIT 1",
        [companyId, ...proofReadOf(read), now],
      );
      return found !== null;
    },
  };
}

/** In the order of the columns. */
function proofReadOf(read: ProofRead) {
  // Both statements bind these values by position, so a change of order here must be made in the
  // insert's columns and in the conditions of the query too.
  const { reviewerId, sessionId, authorId, sourceId, wireSha256, photoId, photoSha256 } = read;
  return [reviewerId, sessionId, authorId, sourceId, wireSha256, photoId, photoSha256];
}
