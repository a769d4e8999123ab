import { json, type Digest } from "../../field-protocol/checks";
import type { FieldOwner } from "../../field-protocol/download";
import { ensure } from "../../field-protocol/field-error";
import type { FieldGrant } from "../../field-protocol/queue";
import { seal, unseal, type SealedRow } from "../../field-protocol/sealed-row";
import type { SqlConnection } from "../../platform/ports";
import type { EncryptedDatabase } from "../../storage/encrypted-database";
import type { DraftCheckpoints, StoreCheck } from "../device-store-port";
import type { DraftCheckpoint } from "../draft";
import { parseDraftCheckpoint } from "../draft-checkpoint";
import { createDeviceDatabase } from "./device-database";
import { keepDownload } from "./download-rows";
import { readGrant } from "./grants";

export function createDraftCheckpoints(
  open: EncryptedDatabase["open"],
  transaction: EncryptedDatabase["transaction"],
  digest: Digest,
  ready: (connection: SqlConnection) => Promise<void>,
): DraftCheckpoints {
  const { read, write } = createDeviceDatabase(open, transaction, ready);

  /**
   * Changes the driver's one checkpoint, or nothing. Before and after that, the stored grant must be the
   * driver's.
   */
  const change = (
    grant: FieldGrant,
    now: () => number,
    check: StoreCheck,
    statement: (connection: SqlConnection) => Promise<{ changes: number }>,
  ) =>
    write(async (connection) => {
      const requireDriver = async () => {
        await requireHeld(connection, grant, now);
        check();
      };
      await requireDriver();
      const { changes } = await statement(connection);
      ensure(changes === 1, "conflict");
      await requireDriver();
    });

  return {
    read: (owner) => read((connection) => readDraftCheckpoint(connection, owner, digest)),

    async write(previous, wanted, grant, now, check) {
      const next = parseDraftCheckpoint(wanted, grant);
      const { revision, draft } = next;
      const { companyId, userId } = draft;
      const { payload, sha256 } = await seal(next, digest);
      ensure(revision === (previous?.revision ?? 0) + 1, "conflict");
      // A checkpoint never turns into another report.
      ensure(!previous || json(reportIn(previous)) === json(reportIn(next)), "conflict");
      await change(grant, now, check, async (connection) => {
        await keepDownload(connection, draft.download, digest);
        return previous
          ? connection.execute(
              `UPDATE field_capture_drafts SET revision = ?, payload = ?, sha256 = ?
                WHERE company_id = ? AND user_id = ? AND revision = ? AND payload = ?`,
              [revision, payload, sha256, companyId, userId, previous.revision, json(previous)],
            )
          : connection.execute(
              `INSERT OR IGNORE INTO field_capture_drafts (company_id, user_id, revision, payload, sha256)
                VALUES (?, ?, ?, ?, ?)`,
              [companyId, userId, revision, payload, sha256],
            );
      });
    },

    async clear(checkpoint, grant, now, check) {
      const { revision, draft } = parseDraftCheckpoint(checkpoint, grant);
      await change(grant, now, check, (connection) =>
        connection.execute(
          `DELETE FROM field_capture_drafts
            WHERE company_id = ? AND user_id = ? AND revision = ? AND payload = ?`,
          [draft.companyId, draft.userId, revision, json(checkpoint)],
        ),
      );
    },
  };
}

export async function readDraftCheckpoint(
  connection: SqlConnection,
  owner: FieldOwner,
  digest: Digest,
): Promise<DraftCheckpoint | null> {
  const row = await connection.queryFirst<SealedRow & { revision: number }>(
    "SELECT revision, payload, sha256 FROM field_capture_drafts WHERE company_id = ? AND user_id = ?",
    [owner.companyId, owner.userId],
  );
  if (!row) return null;
  const checkpoint = parseDraftCheckpoint(await unseal(row, digest), owner);
  ensure(checkpoint.revision === row.revision, "unavailable");
  return checkpoint;
}

/** Fails after a sign-out, another download or the end of the grant. */
async function requireHeld(connection: SqlConnection, grant: FieldGrant, now: () => number): Promise<void> {
  const stored = await readGrant(connection, grant);
  ensure(
    stored?.enabled &&
      stored.id === grant.id &&
      stored.expiresAt >= grant.expiresAt &&
      grant.unlocked === true &&
      grant.expiresAt > now(),
    "forbidden",
  );
}

function reportIn({ draft: { sourceId, requestId, capturedAt, download } }: DraftCheckpoint) {
  return [sourceId, requestId, capturedAt, download];
}
