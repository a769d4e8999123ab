import { Directory, File, Paths } from "expo-file-system";
import type { Files } from "./ports";

export const files: Files = {
  get documentsDirectory() {
    return Paths.document.uri;
  },
  exists: async (uri) => new File(uri).exists,
  size: async (uri) => existing(uri).size,
  async md5(uri) {
    const digest = existing(uri).md5;
    if (!digest) throw new Error("This file cannot be read.");
    return digest;
  },
  readBytes: async (uri) => existing(uri).bytes(),
  async createFolder(uri) {
    new Directory(uri).create({ intermediates: true, idempotent: true });
  },
  async createFile(uri, bytes) {
    const file = new File(uri);
    file.create();
    try {
      file.write(bytes);
      // A full disk cuts a file short without a word.
      if (file.size !== bytes.length) throw new Error("This phone has no room for the file.");
    } catch (failure) {
      // A file that was cut short must not stay under this name.
      file.delete();
      throw failure;
    }
  },
  copy: async (from, to) => existing(from).copy(new File(to)),
  move: async (from, to) => existing(from).move(new File(to)),
  delete: async (uri) => existing(uri).delete(),
};

function existing(uri: string): File {
  const file = new File(uri);
  if (!file.exists) throw new Error("There is no such file.");
  return file;
}
