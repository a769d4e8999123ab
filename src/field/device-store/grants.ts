import type { FieldOwner } from "../../field-protocol/download";
import type { SqlConnection } from "../../platform/ports";
import type { DeviceStore, StoredGrant } from "../device-store-port";
import type { DeviceDatabase } from "./device-database";

interface GrantRow {
  id: string;
  expires_at: number;
  enabled: number;
}

export function createGrants({
  read,
  write,
}: DeviceDatabase): Pick<DeviceStore, "grant" | "disable" | "disableAll"> {
  return {
    grant: (owner) => read((connection) => readGrant(connection, owner)),
    disable: (userId) =>
      write(async (connection) => {
        await connection.execute("UPDATE field_grants SET enabled = 0 WHERE user_id = ?", [userId]);
      }),
    disableAll: () => write((connection) => connection.exec("UPDATE field_grants SET enabled = 0")),
  };
}

export async function readGrant(
  connection: SqlConnection,
  { companyId, userId }: FieldOwner,
): Promise<StoredGrant | null> {
  const row = await connection.queryFirst<GrantRow>(
    "SELECT id, expires_at, enabled FROM field_grants WHERE company_id = ? AND user_id = ?",
    [companyId, userId],
  );
  return row && { companyId, userId, id: row.id, expiresAt: row.expires_at, enabled: row.enabled === 1 };
}

/** A company user has one grant: each download replaces it. */
export async function saveGrant(
  connection: SqlConnection,
  { companyId, userId, id, expiresAt }: StoredGrant,
): Promise<void> {
  await connection.execute(
    `INSERT INTO field_grants (company_id, user_id, id, expires_at, enabled) VALUES (?, ?, ?, ?, 1)
      ON CONFLICT(company_id, user_id) DO UPDATE SET id = excluded.id, expires_at = excluded.expires_at, enabled = 1`,
    [companyId, userId, id, expiresAt],
  );
}
