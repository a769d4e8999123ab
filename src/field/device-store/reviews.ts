/*
 * Keeps the exact text of an office user's review in the database while its outcome is open. A
 * review is retained first, can then be read back, and is at last either completed with its
 * receipt or discarded. Both endings go through the same release, which demands the very text that
 * was retained. The caller's check runs last within each write, after the statements.
 */
import { json, type Digest } from "../../field-protocol/checks";
import type { FieldOwner } from "../../field-protocol/download";
import { ensure } from "../../field-protocol/field-error";
import { parseReview, parseReviewResult } from "../../field-protocol/review-messages";
import type { SqlConnection } from "../../platform/ports";
import type { DeviceStore } from "../device-store-port";
import { requireFieldWorkAdmission } from "../journals/work-admission";
import type { DeviceDatabase } from "./device-database";

/** The one delivery review of each office user that is kept from before it is sent until it is settled. */
export function createReviews(
  { read, write }: DeviceDatabase,
  digest: Digest,
): Pick<DeviceStore, "reviewOriginal" | "retainReview" | "completeReview" | "discardReview"> {
  return {
    async reviewOriginal({ companyId, userId }) {
      const row = await read((connection) =>
        connection.queryFirst<{ bytes: string }>(
          "SELECT bytes FROM field_review_originals WHERE company_id = ? AND user_id = ?",
          [companyId, userId],
        ),
      );
      return row?.bytes ?? null;
    },

    async retainReview(owner, bytes, check) {
      const { companyId, userId } = owner;
      // The review names its own company, which must be the owner's before anything is written.
      ensure(parseReview(JSON.parse(bytes)).companyId === companyId, "forbidden");
      await write(async (connection) => {
        await requireFieldWorkAdmission(connection, owner, digest, { protocol: "review", bytes });
        // The table's key is company and user, so a second review fails here instead of replacing
        // the one that is still open.
        await connection.execute(
          "INSERT INTO field_review_originals (company_id, user_id, bytes) VALUES (?, ?, ?)",
          [companyId, userId, bytes],
        );
        check();
      });
    },

    completeReview: (owner, bytes, receipt, check) =>
      write(async (connection) => {
        const { companyId, userId } = owner;
        const review = parseReview(JSON.parse(bytes));
        ensure(review.companyId === companyId, "unavailable");
        // The receipt is wrapped as a full result so that the parser can hold it against this
        // review and user before it is stored.
        parseReviewResult({ status: "reviewed", receipt }, review, userId);
        await connection.execute(
          `INSERT INTO field_review_completed (company_id, user_id, request_id, bytes, receipt)
            VALUES (?, ?, ?, ?, ?)`,
          [companyId, userId, review.requestId, bytes, json(receipt)],
        );
        // The review moves from one table to the other within one write callback. If the retained
        // text differs, this fails with "conflict" after the insert.
        await release(connection, owner, bytes);
        check();
      }),

    discardReview: (owner, bytes, check) =>
      write(async (connection) => {
        await release(connection, owner, bytes);
        check();
      }),
  };
}

/**
 * Matching the bytes as well as the owner keeps a late ending of one review from deleting another:
 * with other bytes no row is deleted, changes is 0, and the call fails.
 */
async function release(connection: SqlConnection, { companyId, userId }: FieldOwner, bytes: string) {
  const { changes } = await connection.execute(
    "DELETE FROM field_review_originals WHERE company_id = ? AND user_id = ? AND bytes = ?",
    [companyId, userId, bytes],
  );
  ensure(changes === 1, "conflict");
}
