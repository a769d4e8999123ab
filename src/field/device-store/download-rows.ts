import type { Digest } from "../../field-protocol/checks";
import type { FieldDownload } from "../../field-protocol/download";
import { seal } from "../../field-protocol/sealed-row";
import type { SqlConnection } from "../../platform/ports";

const COLUMNS = "company_id, user_id, receipt_id, payload, sha256";

/** Stores a download as the newest. Fails when it is stored already. */
export async function addDownload(
  connection: SqlConnection,
  download: FieldDownload,
  digest: Digest,
): Promise<void> {
  await connection.execute(
    `INSERT INTO field_downloads (${COLUMNS}) VALUES (?, ?, ?, ?, ?)`,
    await valuesOf(download, digest),
  );
}

/**
 * Stores a download unless it is there already. A driver may have begun a report before its trip was taken
 * back. Its download then returns as the oldest, so that it never hides a newer one of the same trip.
 */
export async function keepDownload(
  connection: SqlConnection,
  download: FieldDownload,
  digest: Digest,
): Promise<void> {
  await connection.execute(
    `INSERT OR IGNORE INTO field_downloads (rowid, ${COLUMNS})
      SELECT coalesce(min(rowid), 1) - 1, ?, ?, ?, ?, ? FROM field_downloads`,
    await valuesOf(download, digest),
  );
}

export async function deleteDownloads(
  connection: SqlConnection,
  downloads: readonly FieldDownload[],
): Promise<void> {
  for (const { companyId, userId, receiptId } of downloads) {
    await connection.execute(
      "DELETE FROM field_downloads WHERE company_id = ? AND user_id = ? AND receipt_id = ?",
      [companyId, userId, receiptId],
    );
  }
}

async function valuesOf(download: FieldDownload, digest: Digest) {
  const { companyId, userId, receiptId } = download;
  const { payload, sha256 } = await seal(download, digest);
  return [companyId, userId, receiptId, payload, sha256];
}
