import { createPhotoFolder, type PhotoServices } from "../../field/photo-folder";
import type { ExpenseAttachment } from "../../money-book/costs/photos";

/** The supporting photos of the sample company's expenses. None is ever deleted: a saved expense may rely on it. */
export function createExpensePhotos(services: PhotoServices) {
  const folder = createPhotoFolder(services, `${services.files.documentsDirectory}expense-evidence/`, {
    camera: () =>
      new Error("Camera permission is unavailable. Your entries are kept; choose a sample photo instead."),
    picture: () => new Error("No readable sample photo was selected."),
    file: () => new Error("Photo unavailable or too large."),
  });

  return {
    /** Null when the user cancelled the camera or the choice. */
    acquireExpensePhoto: folder.acquire,
    verifyExpensePhoto: folder.verify,
    /** Fails with the first photo that is not there exactly as it was attached. */
    async verifyExpensePhotos(photos: readonly ExpenseAttachment[]) {
      for (const photo of photos) await folder.verify(photo);
    },
  };
}
