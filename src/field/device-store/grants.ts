import type { FieldOwner } from "../../field-protocol/download";
import type { SqlConnection } from "../../platform/ports";
import type { DeviceStore, StoredGrant } from "../device-store-port";
import type { DeviceDatabase } from "./device-database";

interface GrantRow {
  company_id: string;
  user_id: string;
  id: string;
  expires_at: number;
  enabled: number;
}

export function createGrants({
  read,
  write,
}: DeviceDatabase): Pick<DeviceStore, "grant" | "openGrants" | "disable" | "disableAll"> {
  return {
    grant: (owner) => read((connection) => readGrant(connection, owner)),
    openGrants: (userId, now) =>
      read(async (connection) => {
        const rows = await connection.queryAll<GrantRow>(
          `SELECT * FROM field_grants WHERE user_id = ? AND enabled = 1 AND expires_at > ?
            ORDER BY expires_at DESC`,
          [userId, now],
        );
        return rows.map(storedGrant);
      }),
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
    "SELECT * FROM field_grants WHERE company_id = ? AND user_id = ?",
    [companyId, userId],
  );
  return row && storedGrant(row);
}

function storedGrant({ company_id, user_id, id, expires_at, enabled }: GrantRow): StoredGrant {
  return { companyId: company_id, userId: user_id, id, expiresAt: expires_at, enabled: enabled === 1 };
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
