import { deepFreeze } from "../basics/records";
import { json } from "./checks";
import type { FieldDownload } from "./download";
import { ensure } from "./field-error";
import type { FieldState } from "./state";

/**
 * Phones read their trips all day, and mostly nothing is new. That must not fill the company's records, or be
 * written at all. So a trip that has not changed is handed out as a repetition, which isn't stored. Its receipt
 * id names the stored download that it repeats, and the time of the reading.
 */
const REPETITION = /^([\w-]+)_(\d{1,13})_[A-Za-z0-9-]+$/;

export const isRepetition = ({ receiptId }: Pick<FieldDownload, "receiptId">): boolean =>
  REPETITION.test(receiptId);

/** Whether two downloads differ only in their receipt id and in when they were read. */
export function saysTheSame(one: FieldDownload, other: FieldDownload): boolean {
  const { receiptId, downloadedAt } = one;
  return json({ ...other, receiptId, downloadedAt }) === json(one);
}

/**
 * A driver's trips as they are handed out now. A trip that hasn't changed since its last stored download
 * becomes a repetition of it.
 */
export function repeatedWherePossible(
  stored: readonly FieldDownload[],
  downloads: readonly FieldDownload[],
): readonly FieldDownload[] {
  return downloads.map((download) => {
    const { downloadedAt, receiptId } = download;
    const before = lastOfTrip(stored, download);
    if (!before || !saysTheSame(before, download)) return download;
    // Two phones of the driver may read in the same moment: the end of the id tells them apart.
    const reading = `${Date.parse(downloadedAt)}_${receiptId.slice(-6)}`;
    return deepFreeze({ ...download, receiptId: `${before.receiptId}_${reading}` });
  });
}

/**
 * The download that was stored last for this driver and trip. Repetitions don't count, because they are stored
 * later, when a report answers them.
 */
export const lastOfTrip = (
  stored: readonly FieldDownload[],
  { userId, tripId }: Pick<FieldDownload, "userId" | "tripId">,
): FieldDownload | undefined =>
  stored.findLast((other) => other.tripId === tripId && other.userId === userId && !isRepetition(other));

/** The download with this receipt id, or undefined if the server has forgotten it. */
export function handedOut(stored: readonly FieldDownload[], receiptId: string): FieldDownload | undefined {
  const withReceipt = (wanted: string) => stored.find((download) => download.receiptId === wanted);
  const [, repeatedId = "", readAt] = REPETITION.exec(receiptId) ?? [];
  const repeated = withReceipt(repeatedId);
  if (!repeated) return withReceipt(receiptId);
  return { ...repeated, receiptId, downloadedAt: new Date(Number(readAt)).toISOString() };
}

/** Stores the download that a report answers, if it was a repetition: whoever reads the report needs it. */
export function withAnswered(
  stored: readonly FieldDownload[],
  answered: FieldDownload,
): readonly FieldDownload[] {
  return stored.some(({ receiptId }) => receiptId === answered.receiptId) ? stored : [...stored, answered];
}

/**
 * The stored downloads and the new ones. When there are too many, some are forgotten that were replaced by a
 * newer one and that no report answers; otherwise one day no driver would get another trip. A phone that was
 * away for weeks may still report on an old download. But it reads its trips first, and only that replaces the
 * old one: so those that were replaced longest ago are forgotten first. Repetitions don't count, as there are
 * no more of them than reports.
 */
export function downloadsToKeep(
  { downloads, claims }: Pick<FieldState, "downloads" | "claims">,
  added: readonly FieldDownload[],
  most: number,
): readonly FieldDownload[] {
  const all = [...downloads, ...added];
  const places = all.filter((download) => !isRepetition(download));
  const tooMany = places.length - most;
  if (tooMany <= 0) return all;
  const answered = new Set(claims.map(({ claim }) => claim.downloadId));
  /** The place of the next newer download of each driver and trip. */
  const nextPlaces = new Map<string, number>();
  const replaced: { download: FieldDownload; nextPlace: number }[] = [];
  for (let place = places.length - 1; place >= 0; place -= 1) {
    const download = places[place]!;
    const ofTrip = `${download.userId} ${download.tripId}`;
    const nextPlace = nextPlaces.get(ofTrip);
    nextPlaces.set(ofTrip, place);
    if (nextPlace === undefined || answered.has(download.receiptId)) continue;
    replaced.push({ download, nextPlace });
  }
  ensure(replaced.length >= tooMany, "unavailable");
  replaced.sort((a, b) => a.nextPlace - b.nextPlace);
  const forgotten = new Set(replaced.slice(0, tooMany).map(({ download }) => download));
  return all.filter((download) => !forgotten.has(download));
}
