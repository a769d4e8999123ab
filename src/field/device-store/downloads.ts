import type { Digest } from "../../field-protocol/checks";
import { parseDownload, type FieldDownload, type FieldOwner } from "../../field-protocol/download";
import { ensure } from "../../field-protocol/field-error";
import { saysTheSame } from "../../field-protocol/stored-downloads";
import type { SqlConnection } from "../../platform/ports";
import type { DeviceStore } from "../device-store-port";
import type { DeviceDatabase } from "./device-database";
import { addDownload, deleteDownloads } from "./download-rows";
import { readDraftCheckpoint } from "./draft-checkpoints";
import type { DriverRecords } from "./driver-records";
import { readGrant, saveGrant } from "./grants";
import { readKnownTrips, saveKnownTrips } from "./known-trips";

/** Above this number, the oldest downloads are deleted that a newer one of the same trip has replaced. */
const MOST_KEPT = 1000;
/** More than the phone ever keeps. */
const MOST_READ = 2000;

export function createDownloads(
  { read, write }: DeviceDatabase,
  records: DriverRecords,
  digest: Digest,
): Pick<DeviceStore, "saveDownloads" | "renewDownloads" | "downloads" | "knownTrips" | "noteTrips"> {
  /** The downloads that the driver no longer needs, now that the server lists these trips. */
  async function outdated(
    connection: SqlConnection,
    owner: FieldOwner,
    listed: readonly FieldDownload[],
    stored: readonly FieldDownload[],
  ): Promise<FieldDownload[]> {
    const reports = await records.reports(connection, owner);
    const checkpoint = await readDraftCheckpoint(connection, owner, digest);
    const inHand = checkpoint?.draft.download;
    const work = [...listed, ...reports.map(({ download }) => download)];
    if (inHand) work.push(inHand);
    const needed = new Set(work.map(({ tripId }) => tripId));

    const gone: FieldDownload[] = [];
    const replaced: FieldDownload[] = [];
    const newer = new Map<string, FieldDownload>();
    for (const download of stored) {
      const { tripId, receiptId } = download;
      const next = newer.get(tripId);
      if (!needed.has(tripId)) gone.push(download);
      // A draft can only go on with the very download that it answers.
      else if (next && receiptId !== inHand?.receiptId) {
        // Trips are read every few minutes: repeated downloads of an unchanged trip would fill the phone.
        (saysTheSame(download, next) ? gone : replaced).push(download);
      }
      newer.set(tripId, download);
    }
    const tooMany = stored.length - gone.length - MOST_KEPT;
    return [...gone, ...replaced.slice(Math.max(0, replaced.length - tooMany))];
  }

  /** Stores the trips that the server lists now, and deletes downloads that are no longer needed. */
  async function keep(connection: SqlConnection, owner: FieldOwner, downloads: readonly FieldDownload[]) {
    const listed = downloads.map((download) => parseDownload(download, owner));
    for (const download of listed) await addDownload(connection, download, digest);
    const stored = await records.downloads(connection, owner);
    await deleteDownloads(connection, await outdated(connection, owner, listed, stored));
    const before = await readKnownTrips(connection, owner, digest);
    // At a driver's first download on a phone, all trips count as seen.
    const { seen, gone } = before ?? { seen: listed, gone: [] };
    // So does each trip that goes from the list: its driver may count on it, and must be told. One that was taken back
    // and given again is another one: they may have reported only what it was before.
    const went = stored.filter(
      ({ receiptId, tripId, assignmentVersion }) =>
        before?.listed.includes(receiptId) &&
        listed.every((trip) => trip.tripId !== tripId) &&
        seen.every((trip) => trip.tripId !== tripId || trip.assignmentVersion !== assignmentVersion),
    );
    // What was not taken from the driver, they have reported. Nothing is said of it, and it would only gather here.
    const reported = gone.filter(({ since }) => since === null).map(({ tripId }) => tripId);
    const known = {
      listed: listed.map(({ receiptId }) => receiptId),
      seen: [...seen, ...went].filter(({ tripId }) => !reported.includes(tripId)),
      gone: gone.filter(
        (fate) => fate.since !== null && listed.every(({ tripId }) => tripId !== fate.tripId),
      ),
    };
    await saveKnownTrips(connection, owner, known, digest);
  }

  return {
    async saveDownloads(owner, downloads, grant, check) {
      const { companyId, userId } = owner;
      ensure(grant.companyId === companyId && grant.userId === userId && grant.enabled, "forbidden");
      await write(async (connection) => {
        await keep(connection, owner, downloads);
        await saveGrant(connection, grant);
        check();
      });
    },

    async renewDownloads(grant, downloads, expiresAt, check) {
      await write(async (connection) => {
        const stored = await readGrant(connection, grant);
        ensure(stored?.enabled && stored.id === grant.id, "forbidden");
        await keep(connection, grant, downloads);
        await saveGrant(connection, { ...stored, expiresAt });
        check();
      });
    },

    knownTrips: (owner) => read((connection) => readKnownTrips(connection, owner, digest)),

    async noteTrips(owner, changes, check) {
      await write(async (connection) => {
        const known = await readKnownTrips(connection, owner, digest);
        ensure(known, "unavailable");
        await saveKnownTrips(connection, owner, { ...known, ...changes }, digest);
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
