import { deepFreeze } from "../basics/records";
import { json } from "./checks";
import type { FieldDownload } from "./download";
import type { FieldState } from "./state";

/**
 * Phones read their trips all day, and mostly nothing is new: that must neither fill a company's server nor be
 * written. So what the driver was handed before is only repeated. Its receipt names the stored download that says
 * the same, and the moment of the reading, which is all that sets the two apart.
 */
const REPETITION = /^([\w-]+)_(\d{13})_[A-Za-z0-9-]+$/;

export const isRepetition = ({ receiptId }: Pick<FieldDownload, "receiptId">): boolean =>
  REPETITION.test(receiptId);

/** Whether the two differ in nothing but their reading. */
export function saysTheSame(one: FieldDownload, other: FieldDownload): boolean {
  const { receiptId, downloadedAt } = one;
  return json({ ...other, receiptId, downloadedAt }) === json(one);
}

/** The trips as their driver is handed them now: each as new, unless the last that was stored of it says the same. */
export function repeatedWherePossible(
  stored: readonly FieldDownload[],
  downloads: readonly FieldDownload[],
): readonly FieldDownload[] {
  const last = new Map<string, FieldDownload>();
  for (const download of stored) if (!isRepetition(download)) last.set(driverAndTrip(download), download);
  return downloads.map((download) => {
    const before = last.get(driverAndTrip(download));
    if (!before || !saysTheSame(before, download)) return download;
    // Two phones of the driver may read in the same moment.
    const receiptId = `${before.receiptId}_${Date.parse(download.downloadedAt)}_${download.receiptId.slice(-6)}`;
    return deepFreeze({ ...download, receiptId });
  });
}

/** What was handed out under this receipt, unless it is forgotten. */
export function handedOut(stored: readonly FieldDownload[], receiptId: unknown): FieldDownload | undefined {
  const found = stored.find((download) => download.receiptId === receiptId);
  const [, repeatedId, readAt] = REPETITION.exec(String(receiptId)) ?? [];
  if (found || repeatedId === undefined) return found;
  const before = stored.find((download) => download.receiptId === repeatedId);
  const downloadedAt = new Date(Number(readAt)).toISOString();
  return before && { ...before, receiptId: String(receiptId), downloadedAt };
}

/** A repetition is stored once a report answers it: whoever reads the report needs it. */
export function withAnswered(
  stored: readonly FieldDownload[],
  answered: FieldDownload,
): readonly FieldDownload[] {
  return stored.some(({ receiptId }) => receiptId === answered.receiptId) ? stored : [...stored, answered];
}

/**
 * The stored downloads and the new ones. A full server forgets some that were replaced and no report answers, or
 * one day no driver would get another trip. Reports that answer them may still come: a phone that was away for
 * weeks first asks for its trips anew. So those go first that were replaced longest ago.
 */
export function downloadsToKeep(
  { downloads, claims }: Pick<FieldState, "downloads" | "claims">,
  added: readonly FieldDownload[],
  most: number,
): readonly FieldDownload[] {
  const all = [...downloads, ...added];
  if (all.length <= most) return all;
  const answered = new Set(claims.map(({ claim }) => claim.downloadId));
  /** Where the next one of the same driver and trip stands. */
  const nextPlaces = new Map<string, number>();
  const replaced: { download: FieldDownload; nextPlace: number }[] = [];
  for (let place = all.length - 1; place >= 0; place -= 1) {
    const download = all[place]!;
    if (isRepetition(download)) continue;
    const ofTrip = driverAndTrip(download);
    const nextPlace = nextPlaces.get(ofTrip);
    nextPlaces.set(ofTrip, place);
    if (nextPlace === undefined || answered.has(download.receiptId)) continue;
    replaced.push({ download, nextPlace });
  }
  replaced.sort((a, b) => a.nextPlace - b.nextPlace);
  const forgotten = new Set(replaced.slice(0, all.length - most).map(({ download }) => download));
  return all.filter((download) => !forgotten.has(download));
}

const driverAndTrip = ({ userId, tripId }: FieldDownload) => `${userId} ${tripId}`;
