import { json, type Digest } from "../../field-protocol/checks";
import type { FieldClaim } from "../../field-protocol/claim";
import type { FieldOwner } from "../../field-protocol/download";
import { ensure } from "../../field-protocol/field-error";
import {
  isUnsent,
  validateQueue,
  type FieldQueueRecord,
  type FieldQueueRows,
} from "../../field-protocol/queue";
import { seal } from "../../field-protocol/sealed-row";
import type { ExpenseAttachment } from "../../money-book/costs/photos";
import type { SqlConnection } from "../../platform/ports";
import type { DeviceDatabase } from "./device-database";
import { deleteDownloads } from "./download-rows";
import { readDraftCheckpoint } from "./draft-checkpoints";
import type { DriverRecords } from "./driver-records";

/** When a phone has more reports than these, each new one replaces the oldest that has arrived. */
const MOST_KEPT = 900;

/** Deletes the photos of a report that the phone no longer holds. */
export type ForgetPhotos = (
  owner: FieldOwner,
  reportId: string,
  photos: readonly ExpenseAttachment[],
) => Promise<void>;

export function createQueueRows(
  { read, write }: DeviceDatabase,
  records: DriverRecords,
  digest: Digest,
  forgetPhotos: ForgetPhotos = async () => {},
): FieldQueueRows {
  /**
   * Deletes the oldest reports that have arrived, or one day the phone could take no more. Blocked and unsent
   * reports exist nowhere else, and stay. Returns the deleted ones.
   */
  async function makeRoom(connection: SqlConnection, owner: FieldOwner): Promise<FieldClaim[]> {
    const { companyId, userId } = owner;
    const forgotten: FieldClaim[] = [];
    const stored = await connection.queryFirst<{ reports: number }>(
      "SELECT count(*) AS reports FROM field_queue WHERE company_id = ? AND user_id = ?",
      [companyId, userId],
    );
    let tooMany = stored!.reports + 1 - MOST_KEPT;
    if (tooMany <= 0) return forgotten;
    // A checkpoint may be left of a report that was just saved. If that report were deleted, the driver would
    // be asked to enter it again.
    const checkpoint = await readDraftCheckpoint(connection, owner, digest);
    const tripInHand = checkpoint?.draft.download.tripId;
    for (const report of await records.reports(connection, owner)) {
      if (tooMany <= 0) break;
      if (report.transfer !== "uploaded" || report.download.tripId === tripInHand) continue;
      const claim = await validateQueue(report, owner, digest).catch(() => null);
      // A later version of the app wrote this report, and only that version can read it.
      if (!claim) continue;
      await forget(connection, report, claim);
      forgotten.push(claim);
      tooMany -= 1;
    }
    return forgotten;
  }

  /**
   * Deletes a report. With a delivery report go the trip's downloads up to its assignment: otherwise the trip
   * would be shown as still to be reported, and the server takes one such report for each assignment. Downloads
   * of a later assignment stay, since that one is still open.
   */
  async function forget(connection: SqlConnection, { download }: FieldQueueRecord, claim: FieldClaim) {
    const { companyId, userId, tripId, assignmentVersion } = download;
    await connection.execute(
      "DELETE FROM field_queue WHERE company_id = ? AND user_id = ? AND request_id = ?",
      [companyId, userId, claim.requestId],
    );
    if (claim.kind !== "delivery") return;
    const downloads = await records.downloads(connection, download);
    const settled = downloads.filter(
      (other) => other.tripId === tripId && other.assignmentVersion <= assignmentVersion,
    );
    await deleteDownloads(connection, settled);
  }

  return {
    list: (owner) => read((connection) => records.reports(connection, owner)),

    async insert(record, check) {
      const forgotten = await write(async (connection) => {
        const claims = await makeRoom(connection, record);
        await addReport(connection, record, digest);
        check();
        return claims;
      });
      // Photos are deleted after their report. If the app is ended here, some of them stay on the phone.
      for (const { sourceId, evidence } of forgotten) {
        await forgetPhotos(record, sourceId, evidence).catch(() => {});
      }
    },

    async update(current, next, check) {
      ensure(
        next.version === current.version + 1 && json(reportIn(next)) === json(reportIn(current)),
        "conflict",
      );
      const { companyId, userId, version } = next;
      const { requestId } = await validateQueue(next, next, digest);
      const { payload, sha256 } = await seal(next, digest);
      return write(async (connection) => {
        const { changes } = await connection.execute(
          `UPDATE field_queue SET version = ?, payload = ?, sha256 = ?
            WHERE company_id = ? AND user_id = ? AND request_id = ? AND version = ? AND payload = ?`,
          [version, payload, sha256, companyId, userId, requestId, current.version, json(current)],
        );
        check();
        return changes === 1;
      });
    },
  };
}

export async function countUnsent(
  connection: SqlConnection,
  records: DriverRecords,
  userId: string | null,
): Promise<number> {
  const owners = await connection.queryAll<{ company_id: string; user_id: string }>(
    "SELECT DISTINCT company_id, user_id FROM field_queue",
  );
  let unsent = 0;
  for (const owner of owners) {
    if (userId !== null && owner.user_id !== userId) continue;
    const reports = await records.reports(connection, { companyId: owner.company_id, userId: owner.user_id });
    unsent += reports.filter(isUnsent).length;
  }
  return unsent;
}

/** The part of a record that never changes while the report is on its way. */
function reportIn({ companyId, userId, wire, download }: FieldQueueRecord) {
  return [companyId, userId, wire.bytes, wire.sha256, download];
}

/** Checks a new report and stores it; "conflict" when it is stored already. */
export async function addReport(
  connection: SqlConnection,
  record: FieldQueueRecord,
  digest: Digest,
): Promise<void> {
  const { companyId, userId, version } = record;
  const { sourceId, requestId } = await validateQueue(record, record, digest);
  const { payload, sha256 } = await seal(record, digest);
  const { changes } = await connection.execute(
    `INSERT OR IGNORE INTO field_queue
      (company_id, user_id, source_id, request_id, version, payload, sha256) VALUES (?, ?, ?, ?, ?, ?, ?)`,
    [companyId, userId, sourceId, requestId, version, payload, sha256],
  );
  ensure(changes === 1, "conflict");
}
