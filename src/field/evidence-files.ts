import { deepFreeze } from "../basics/records";
import {
  MAX_EXPENSE_PHOTO_BYTES,
  MOST_PHOTO_PIXELS,
  photoMime,
  validateExpenseAttachments,
  type ExpenseAttachment,
} from "../money-book/costs/photos";
import type { PictureLimits } from "../platform/ports";

export const PHOTO_LIMITS: PictureLimits = { bytes: MAX_EXPENSE_PHOTO_BYTES, pixels: MOST_PHOTO_PIXELS };

export interface EvidencePorts {
  /** Refuses a file that is missing, empty or too large in the store's own words. */
  read(uri: string): Promise<Uint8Array>;
  /** Writes a new file, never over another, and returns its address. */
  create(id: string, mime: ExpenseAttachment["mime"], bytes: Uint8Array): Promise<string>;
  /** Where this photo's file lies. */
  locate(photo: ExpenseAttachment): string;
  /** Lower-case hexadecimal SHA-256. */
  hash(bytes: Uint8Array): Promise<string>;
  dimensions(uri: string): Promise<{ width: number; height: number }>;
}

/** Photos as the app's own files. Each is tested against its record whenever it is shown or sent. */
export interface EvidenceFiles {
  /** The address of the tested file. */
  verify(photo: ExpenseAttachment): Promise<string>;
  bytes(photo: ExpenseAttachment): Promise<Uint8Array>;
  /** Copies a picture under a new id. If the copy then fails a test, its file stays, but no report has it. */
  persist(source: string, id: string): Promise<ExpenseAttachment>;
}

export function createEvidenceFiles(ports: EvidencePorts): EvidenceFiles {
  async function tested(photo: ExpenseAttachment) {
    validateExpenseAttachments([photo]);
    const uri = ports.locate(photo);
    const bytes = await ports.read(uri);
    const isSame =
      bytes.length === photo.bytes &&
      mimeOf(bytes) === photo.mime &&
      (await ports.hash(bytes)) === photo.sha256;
    refuseUnless(isSame, "Photo integrity check failed. Preserve the saved expense.");
    return { uri, bytes };
  }

  return {
    verify: async (photo) => (await tested(photo)).uri,
    bytes: async (photo) => (await tested(photo)).bytes,
    async persist(source, id) {
      refuseUnless(/^(file|content):\/\//i.test(source), "Choose a local sample photo.");
      const bytes = await ports.read(source);
      const mime = mimeOf(bytes);
      const photo = deepFreeze({ id, mime, sha256: await ports.hash(bytes), bytes: bytes.length });
      validateExpenseAttachments([photo]);

      const { width, height } = await ports.dimensions(await ports.create(id, mime, bytes));
      const isReadable = [width, height].every((side) => Number.isInteger(side) && side > 0);
      refuseUnless(
        isReadable && width * height <= PHOTO_LIMITS.pixels,
        "Use a readable photo up to 24 megapixels.",
      );
      await tested(photo);
      return photo;
    },
  };
}

function mimeOf(bytes: Uint8Array): ExpenseAttachment["mime"] {
  refuseUnless(bytes.length > 0 && bytes.length <= PHOTO_LIMITS.bytes, "Use a photo under 8 MB.");
  const mime = photoMime(bytes);
  refuseUnless(mime, "Use a JPEG or PNG photo.");
  return mime;
}

function refuseUnless(condition: unknown, message: string): asserts condition {
  if (!condition) throw new Error(message);
}
