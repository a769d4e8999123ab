import { deepFreeze } from "../../basics/records";
import type { Digest } from "../../field-protocol/checks";
import { parseDownload, type FieldDownload, type FieldOwner } from "../../field-protocol/download";
import type { FieldQueueRecord } from "../../field-protocol/queue";
import { unseal, type SealedRow } from "../../field-protocol/sealed-row";
import type { SqlConnection } from "../../platform/ports";

/** The records that a phone gathers for a driver. */
export interface DriverRecords {
  /** In the order in which they were saved. */
  reports(connection: SqlConnection, owner: FieldOwner): Promise<FieldQueueRecord[]>;
  /** The newest first. */
  downloads(connection: SqlConnection, owner: FieldOwner): Promise<FieldDownload[]>;
}

export function createDriverRecords(digest: Digest): DriverRecords {
  return {
    // Reports are checked where they are used, so that one from a later version of the app is still listed.
    reports: sealedRows("field_queue", "ASC", (record) => deepFreeze(record) as FieldQueueRecord, digest),
    downloads: sealedRows("field_downloads", "DESC", parseDownload, digest),
  };
}

/**
 * Reads a driver's rows. A phone may have thousands, and checking them all at every step would keep the driver
 * waiting. So a row whose text is the same as at the last reading is not hashed and parsed again.
 */
function sealedRows<Value>(
  table: "field_queue" | "field_downloads",
  order: "ASC" | "DESC",
  parse: (record: unknown, owner: FieldOwner) => Value,
  digest: Digest,
) {
  let known = new Map<string, { payload: string; value: Value }>();
  let knownOwner = "";

  return async (connection: SqlConnection, owner: FieldOwner): Promise<Value[]> => {
    const { companyId, userId } = owner;
    const rows = await connection.queryAll<SealedRow>(
      `SELECT payload, sha256 FROM ${table} WHERE company_id = ? AND user_id = ? ORDER BY rowid ${order}`,
      [companyId, userId],
    );
    const sameOwner = `${companyId} ${userId}`;
    const before = sameOwner === knownOwner ? known : new Map<string, never>();
    const opened = await Promise.all(
      rows.map(async (row) => {
        const earlier = before.get(row.sha256);
        if (earlier?.payload === row.payload) return earlier;
        return { payload: row.payload, value: parse(await unseal(row, digest), owner) };
      }),
    );
    known = new Map(opened.map((entry, index) => [rows[index]!.sha256, entry]));
    knownOwner = sameOwner;
    return opened.map(({ value }) => value);
  };
}
