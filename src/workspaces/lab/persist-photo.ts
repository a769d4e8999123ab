import type { Files } from "../../platform/ports";

const LARGEST_BYTES = 15 * 1024 * 1024;

/**
 * Copies a photo to where the lab's reports keep theirs, and gives the address of the copy. It gets its
 * name only once it was compared with the photo: a copy that was cut short is never taken for it.
 */
export async function persistPhoto(files: Files, source: string, photoId: string): Promise<string> {
  if (!/^[0-9a-f-]{36}$/.test(photoId)) throw new Error("Invalid photo identifier.");
  const size = await files.size(source).catch(() => 0);
  if (size < 1 || size > LARGEST_BYTES) {
    throw new Error("Photo is missing or too large. Take another sample photo (under 15 MB).");
  }
  const md5 = await files.md5(source).catch(() => "");
  if (md5 === "") throw new Error("Photo could not be read. Your report has not been saved.");
  const isSame = async (uri: string) =>
    (await files.exists(uri)) && (await files.size(uri)) === size && (await files.md5(uri)) === md5;

  const folder = `${files.documentsDirectory}delivery-evidence/`;
  await files.createFolder(folder);
  const pending = `${folder}${photoId}.pending`;
  await files.copy(source, pending);
  if (!(await isSame(pending))) {
    throw new Error("Photo copy could not be verified. Your report has not been saved.");
  }
  const stored = `${folder}${photoId}.jpg`;
  await files.move(pending, stored);
  if (!(await isSame(stored))) {
    throw new Error("Photo could not be stored. Your report has not been saved.");
  }
  return stored;
}
