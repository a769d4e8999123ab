import { deepFreeze } from "../basics/records";
import { json } from "./checks";
import type { FieldDownload } from "./download";
import { ensure } from "./field-error";
import type { FieldState } from "./state";

/**
 * Phones read their trips all day, and mostly nothing is new: that must neither fill a company's server nor be
 * written. So what the driver was handed before is only repeated. Its receipt names the stored download that says
 * the same, and the moment of the reading, which is all that sets the two apart.
 */
const REPETITION = /^([\w-]+)_(\d{1,13})_[A-Za-z0-9-]+$/;

export const isRepetition = ({ receiptId }: Pick<FieldDownload, "receiptId">): boolean =>
  REPETITION.test(receiptId);

/** Whether the two differ in nothing but their reading. */
export function saysTheSame(one: FieldDownload, other: FieldDownload): boolean {
  const { receiptId, downloadedAt } = one;
  return json({ ...other, receiptId, downloadedAt }) === json(one);
}

/** A driver's trips as they are handed out now: each as new, unless the last that was stored of it says the same. */
export function repeatedWherePossible(
  stored: readonly FieldDownload[],
  downloads: readonly FieldDownload[],
): readonly FieldDownload[] {
  return downloads.map((download) => {
    const { downloadedAt, receiptId } = download;
    const before = lastOfTrip(stored, download);
    if (!before || !saysTheSame(before, download)) return download;
    // Two phones of the driver may read in the same moment.
    const reading = `${Date.parse(downloadedAt)}_${receiptId.slice(-6)}`;
    return deepFreeze({ ...download, receiptId: `${before.receiptId}_${reading}` });
  });
}

/** The trip as its driver was handed it last. Repetitions are stored later, when a report answers them. */
export const lastOfTrip = (
  stored: readonly FieldDownload[],
  { userId, tripId }: Pick<FieldDownload, "userId" | "tripId">,
): FieldDownload | undefined =>
  stored.findLast((other) => other.tripId === tripId && other.userId === userId && !isRepetition(other));

/** What was handed out under this receipt, unless it is forgotten. */
export function handedOut(stored: readonly FieldDownload[], receiptId: string): FieldDownload | undefined {
  const withReceipt = (wanted: string) => stored.find((download) => download.receiptId === wanted);
  const [, repeatedId = "", readAt] = REPETITION.exec(receiptId) ?? [];
  const repeated = withReceipt(repeatedId);
  if (!repeated) return withReceipt(receiptId);
  return { ...repeated, receiptId, downloadedAt: new Date(Number(readAt)).toISOString() };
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
 * weeks first asks for its trips anew. So those go first that were replaced longest ago. Repetitions take no place
 * of theirs: there are no more of them than reports.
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
  /** Where the next one of the same driver and trip stands. */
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
