import { deepFreeze } from "../../basics/records";
import { exact, type Digest } from "../../field-protocol/checks";
import type { FieldOwner } from "../../field-protocol/download";
import { seal, unseal, type SealedRow } from "../../field-protocol/sealed-row";
import type { SqlConnection } from "../../platform/ports";
import type { KnownTrips } from "../device-store-port";

/** Phones in use get this table at their next start. Earlier builds can still open a database that has it. */
export const KNOWN_TRIPS_TABLE = `
  CREATE TABLE IF NOT EXISTS field_known_trips (
    company_id TEXT NOT NULL, user_id TEXT NOT NULL, payload TEXT NOT NULL, sha256 TEXT NOT NULL,
    PRIMARY KEY(company_id, user_id)
  );`;

export async function readKnownTrips(
  connection: SqlConnection,
  owner: FieldOwner,
  digest: Digest,
): Promise<KnownTrips | null> {
  const row = await connection.queryFirst<SealedRow>(
    "SELECT payload, sha256 FROM field_known_trips WHERE company_id = ? AND user_id = ?",
    [owner.companyId, owner.userId],
  );
  if (!row) return null;
  const known = await unseal(row, digest);
  exact(known, "listed seen gone");
  return deepFreeze(known) as unknown as KnownTrips;
}

export async function saveKnownTrips(
  connection: SqlConnection,
  { companyId, userId }: FieldOwner,
  known: KnownTrips,
  digest: Digest,
): Promise<void> {
  const { payload, sha256 } = await seal(known, digest);
  await connection.execute(
    "INSERT OR REPLACE INTO field_known_trips (company_id, user_id, payload, sha256) VALUES (?, ?, ?, ?)",
    [companyId, userId, payload, sha256],
  );
}
