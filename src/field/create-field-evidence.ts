import { isIdentifier } from "../basics/identifiers";
import type { FieldOwner } from "../field-protocol/download";
import { ensure, FieldError } from "../field-protocol/field-error";
import type { ExpenseAttachment } from "../money-book/costs/photos";
import type { EvidenceFiles } from "./evidence-files";
import { createPhotoFolder, type PhotoServices } from "./photo-folder";

export type FieldPhotoSource = "camera" | "library" | "sample";

/** What field work does with photos. Only the phone's store may delete them. */
export type FieldEvidence = Omit<ReturnType<typeof createFieldEvidence>, "forgetFieldPhotos">;

/** The private photos of drivers' reports: a folder of its own for each report of each company user. */
export function createFieldEvidence(services: PhotoServices) {
  const unavailable = () => new FieldError("unavailable");
  const refusals = { camera: unavailable, picture: unavailable, file: unavailable };

  function folderOf({ companyId, userId }: FieldOwner, reportId: string) {
    const names = [companyId, userId, reportId];
    ensure(names.every(isIdentifier));
    const folder = `${services.files.documentsDirectory}field-workspace-evidence/${names.join("/")}/`;
    return createPhotoFolder(services, folder, refusals);
  }

  return {
    fieldEvidence: (owner: FieldOwner, reportId: string): EvidenceFiles => folderOf(owner, reportId),

    /** Fails with the first photo that is not there exactly as it was attached. */
    async verifyFieldEvidence(owner: FieldOwner, reportId: string, photos: readonly ExpenseAttachment[]) {
      const evidence = folderOf(owner, reportId);
      for (const photo of photos) await evidence.verify(photo);
    },

    /** Deletes the photos of a report that the company's server has, and the phone no longer lists. */
    async forgetFieldPhotos(owner: FieldOwner, reportId: string, photos: readonly ExpenseAttachment[]) {
      const folder = folderOf(owner, reportId);
      // Some may be gone already. The others are still deleted.
      for (const photo of photos) await folder.delete(photo).catch(() => {});
    },

    /** Null when the user cancelled the camera or the choice. */
    async acquireFieldPhoto(
      owner: FieldOwner,
      reportId: string,
      source: FieldPhotoSource,
    ): Promise<ExpenseAttachment | null> {
      const folder = folderOf(owner, reportId);
      if (source !== "sample") return folder.acquire(source);
      const sample = await services.pictures.samplePhoto().catch(() => "");
      ensure(sample.startsWith("file://"), "unavailable");
      return folder.persist(sample, services.crypto.randomUuid());
    },
  };
}
