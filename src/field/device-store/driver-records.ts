import { deepFreeze } from "../../basics/records";
import type { Digest } from "../../field-protocol/checks";
import { parseDownload, type FieldDownload, type FieldOwner } from "../../field-protocol/download";
import type { FieldQueueRecord } from "../../field-protocol/queue";
import { unseal, type SealedRow } from "../../field-protocol/sealed-row";
import type { SqlConnection } from "../../platform/ports";

/** What a driver's phone gathers. */
export interface DriverRecords {
  /** In the order in which they were saved. */
  reports(connection: SqlConnection, owner: FieldOwner): Promise<FieldQueueRecord[]>;
  /** The newest first. */
  downloads(connection: SqlConnection, owner: FieldOwner): Promise<FieldDownload[]>;
}

export function createDriverRecords(digest: Digest): DriverRecords {
  return {
    // Whoever uses a report checks it: one of a later version of the app is still listed.
    reports: sealedRows("field_queue", "ASC", (record) => deepFreeze(record) as FieldQueueRecord, digest),
    downloads: sealedRows("field_downloads", "DESC", parseDownload, digest),
  };
}

/**
 * Reads an owner's rows. Thousands of them would keep a driver waiting at every step, and few have
 * changed since the last time: a row whose text is still the very same is not digested and parsed again.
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
