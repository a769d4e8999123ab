/*
 * Checks what is recorded about an expense's photos and which of them a reviewer has opened, and
 * tells an image's type from its first bytes. Apart from that last step it works on descriptions
 * alone and never reads a file.
 */
import { UUID_PATTERN } from "../../basics/identifiers";
import { hasExactKeys, isRecord } from "../../basics/records";
import { requireCost } from "../cost-error";

export const MAX_EXPENSE_PHOTOS = 3;
/**
 * This is 8,388,608 bytes, and a photo of exactly that size still passes.
 */
export const MAX_EXPENSE_PHOTO_BYTES = 8 * 1024 * 1024;
export const MOST_PHOTO_PIXELS = 24_000_000;

/** What the book knows of a photo: enough to prove that a file shown later is the one attached. */
export interface ExpenseAttachment {
  id: string;
  sha256: string;
  bytes: number;
  mime: "image/jpeg" | "image/png";
}

const PHOTO_ID = new RegExp(`^${UUID_PATTERN}$`);
/**
 * Only lower-case digits pass, so one checksum can't be recorded in two spellings.
 */
const CHECKSUM = /^[0-9a-f]{64}$/;

/**
 * Undefined and an empty list both pass, as an expense may have no photos.
 */
export function validateExpenseAttachments(
  photos: unknown,
): asserts photos is readonly ExpenseAttachment[] | undefined {
  if (photos === undefined) return;
  requireCost(
    Array.isArray(photos) && photos.length <= MAX_EXPENSE_PHOTOS,
    "Attach up to three sample photos.",
  );
  const seen = new Set<string>();
  for (const photo of photos as unknown[]) {
    requireCost(
      isRecord(photo) && typeof photo["id"] === "string" && PHOTO_ID.test(photo["id"]),
      "Invalid photo identifier",
    );
    // Only the ID is proven to be text by now. The other fields may still be missing or of any
    // type until their own checks below.
    const { id, sha256, bytes, mime } = photo as Partial<ExpenseAttachment> & { id: string };
    requireCost(!seen.has(id), "Duplicate expense photo");
    seen.add(id);
    requireCost(typeof sha256 === "string" && CHECKSUM.test(sha256), "Invalid photo checksum");
    requireCost(
      Number.isInteger(bytes) && bytes! > 0 && bytes! <= MAX_EXPENSE_PHOTO_BYTES,
      "Photo must be under 8 MB.",
    );
    requireCost(mime === "image/jpeg" || mime === "image/png", "Use a JPEG or PNG photo.");
    // Refuses extra fields, so `attachmentSignature` covers everything a photo's record holds.
    requireCost(hasExactKeys(photo, ["id", "sha256", "bytes", "mime"]), "Invalid photo metadata");
  }
}

/** What the file is by its first bytes: its name, and whoever sends it, may say anything. */
export function photoMime(file: Uint8Array): ExpenseAttachment["mime"] | undefined {
  // Past the end of a short file the byte is undefined and equals no number, so an empty file has
  // no type.
  const startsWith = (...start: number[]) => start.every((byte, place) => file[place] === byte);
  if (startsWith(137, 80, 78, 71, 13, 10, 26, 10)) return "image/png";
  return startsWith(255, 216, 255) ? "image/jpeg" : undefined;
}

/** A reviewer may only name photos of this expense, and approves it only after opening every one. */
export function validateViewedAttachments(
  photos: readonly ExpenseAttachment[],
  viewedIds: unknown,
  approving: boolean,
): void {
  requireCost(
    viewedIds === undefined || (Array.isArray(viewedIds) && viewedIds.length <= MAX_EXPENSE_PHOTOS),
    "Invalid viewed evidence",
  );
  const listed = (viewedIds ?? []) as unknown[];
  const viewed = new Set(listed);
  // A repeated ID makes the set smaller than the list: two equal entries give 1 against 2.
  requireCost(
    viewed.size === listed.length && listed.every((id) => photos.some((photo) => photo.id === id)),
    "Viewed evidence does not match this expense",
  );
  // Without photos this holds at once, and a rejection may leave some unopened.
  requireCost(
    !approving || photos.every((photo) => viewed.has(photo.id)),
    "Open every attached photo before approval.",
  );
}

/**
 * Lists have a fixed order of fields, whatever order the object's keys have. The order of the
 * photos still counts.
 */
export function attachmentSignature(photos: readonly ExpenseAttachment[]) {
  return photos.map(({ id, sha256, bytes, mime }) => [id, sha256, bytes, mime]);
}
