import type { Digest } from "../../field-protocol/checks";
import { parseDownload, type FieldDownload, type FieldOwner } from "../../field-protocol/download";
import { ensure } from "../../field-protocol/field-error";
import type { SqlConnection } from "../../platform/ports";
import type { DeviceStore } from "../device-store-port";
import type { DeviceDatabase } from "./device-database";
import { addDownload, deleteDownloads } from "./download-rows";
import { readDraftCheckpoint } from "./draft-checkpoints";
import type { DriverRecords } from "./driver-records";
import { saveGrant } from "./grants";

/** Above this number the oldest go that a newer download of the same trip has replaced. */
const MOST_KEPT = 1000;
/** More than the phone ever keeps. */
const MOST_READ = 2000;

export function createDownloads(
  { read, write }: DeviceDatabase,
  records: DriverRecords,
  digest: Digest,
): Pick<DeviceStore, "saveDownloads" | "downloads"> {
  /** What a driver no longer needs to whom the server now lists these trips. */
  async function outdated(
    connection: SqlConnection,
    owner: FieldOwner,
    listed: readonly FieldDownload[],
  ): Promise<FieldDownload[]> {
    const reports = await records.reports(connection, owner);
    const checkpoint = await readDraftCheckpoint(connection, owner, digest);
    const inHand = checkpoint?.draft.download;
    const work = [...listed, ...reports.map(({ download }) => download)];
    if (inHand) work.push(inHand);
    const needed = new Set(work.map(({ tripId }) => tripId));

    const stored = await records.downloads(connection, owner);
    const gone: FieldDownload[] = [];
    const replaced: FieldDownload[] = [];
    const seen = new Set<string>();
    for (const download of stored) {
      const { tripId, receiptId } = download;
      if (!needed.has(tripId)) gone.push(download);
      // A draft can only be gone on with beside the very download that it answers.
      else if (seen.has(tripId) && receiptId !== inHand?.receiptId) replaced.push(download);
      seen.add(tripId);
    }
    const tooMany = stored.length - gone.length - MOST_KEPT;
    return [...gone, ...replaced.slice(Math.max(0, replaced.length - tooMany))];
  }

  return {
    async saveDownloads(owner, downloads, grant, check) {
      const { companyId, userId } = owner;
      ensure(grant.companyId === companyId && grant.userId === userId && grant.enabled, "forbidden");
      await write(async (connection) => {
        for (const download of downloads) {
          await addDownload(connection, parseDownload(download, owner), digest);
        }
        await deleteDownloads(connection, await outdated(connection, owner, downloads));
        await saveGrant(connection, grant);
        check();
      });
    },

    async downloads(owner) {
      const stored = await read((connection) => records.downloads(connection, owner));
      ensure(stored.length <= MOST_READ, "unavailable");
      return stored;
    },
  };
}
