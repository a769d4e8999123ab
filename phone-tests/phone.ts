import { copyOfTexts, createKeptTexts, type KeptTexts } from "../test-support/phone/sealed-texts";
import { createMemorySqlFiles, type MemorySqlFiles } from "../test-support/phone/sql-engine";

/** Where the phone keeps the app's files, and where it keeps temporary ones. */
export const DOCUMENTS = "file:///data/files/";
export const CACHE = "file:///data/cache/";

/** What a phone keeps when the app ends. */
export interface Phone {
  secrets: KeptTexts;
  files: Map<string, Uint8Array>;
  folders: Set<string>;
  databases: MemorySqlFiles;
}

export const createPhone = (): Phone => ({
  secrets: createKeptTexts(),
  files: new Map(),
  folders: new Set([DOCUMENTS, CACHE]),
  databases: createMemorySqlFiles(),
});

/** The same phone after the app was killed: what still runs of the old app reaches nothing of it. */
export const afterKill = async ({ secrets, files, folders, databases }: Phone): Promise<Phone> => ({
  secrets: copyOfTexts(secrets),
  files: new Map(files),
  folders: new Set(folders),
  databases: await databases.afterKill(),
});
