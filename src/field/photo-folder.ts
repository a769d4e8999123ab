import type { ExpenseAttachment } from "../money-book/costs/photos";
import type { Crypto, Files, Pictures } from "../platform/ports";
import { createEvidenceFiles, PHOTO_LIMITS, type EvidenceFiles } from "./evidence-files";

export interface PhotoServices {
  files: Files;
  pictures: Pictures;
  crypto: Pick<Crypto, "randomUuid" | "sha256">;
}

/** The errors of a store of photos, each with a sentence of its own. */
export interface PhotoRefusals {
  /** The app may not use the camera. */
  camera(): Error;
  /** What came back from the camera or the library holds no picture. */
  picture(): Error;
  /** A file is missing, empty or too large. */
  file(): Error;
}

export interface PhotoFolder extends EvidenceFiles {
  /** Takes or chooses a photo and keeps it here; null when the user cancelled. */
  acquire(source: "camera" | "library"): Promise<ExpenseAttachment | null>;
  /** Fails when the photo isn't here. */
  delete(photo: ExpenseAttachment): Promise<void>;
}

/** Evidence photos in one folder of the app's own documents. */
export function createPhotoFolder(
  { files, pictures, crypto }: PhotoServices,
  folder: string,
  refusals: PhotoRefusals,
): PhotoFolder {
  const addressOf = ({ id, mime }: Pick<ExpenseAttachment, "id" | "mime">) =>
    `${folder}${id}.${mime === "image/png" ? "png" : "jpg"}`;

  const evidence = createEvidenceFiles({
    async read(uri) {
      const size = await files.size(uri).catch(() => 0);
      if (size < 1 || size > PHOTO_LIMITS.bytes) throw refusals.file();
      return files.readBytes(uri);
    },
    async create(id, mime, bytes) {
      const uri = addressOf({ id, mime });
      await files.createFolder(folder);
      await files.createFile(uri, bytes);
      return uri;
    },
    locate: addressOf,
    hash: crypto.sha256,
    dimensions: pictures.pixelSize,
  });

  return {
    ...evidence,
    async acquire(source) {
      const fromCamera = source === "camera";
      if (fromCamera && !(await pictures.askForCamera()).granted) throw refusals.camera();
      const options = { limits: PHOTO_LIMITS };
      const taken = await (fromCamera ? pictures.takePhoto(options) : pictures.choosePhoto(options));
      if (!taken) return null;
      const [picture] = taken;
      if (picture === undefined) throw refusals.picture();
      return evidence.persist(picture, crypto.randomUuid());
    },
    delete: (photo) => files.delete(addressOf(photo)),
  };
}
