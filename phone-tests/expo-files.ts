import { createHash } from "node:crypto";
import { CACHE, DOCUMENTS, type Phone } from "./phone";
import { SharedObject } from "./shared-object";

/** The native side of the phone's files. As there, none is ever written over. */
export function createExpoFiles({ files, folders }: Phone) {
  const folderOf = (uri: string) => uri.slice(0, uri.lastIndexOf("/") + 1);
  function read(uri: string) {
    const bytes = files.get(uri);
    if (!bytes) throw new Error(`There is no file ${uri}`);
    return bytes;
  }
  function create(uri: string, bytes: Uint8Array) {
    if (files.has(uri) || !folders.has(folderOf(uri))) throw new Error(`Unable to create ${uri}`);
    files.set(uri, bytes);
  }

  class FileSystemFile extends SharedObject {
    constructor(readonly uri: string) {
      super();
    }
    validatePath() {}
    get exists() {
      return files.has(this.uri);
    }
    get size() {
      return files.get(this.uri)?.length ?? null;
    }
    get md5() {
      return createHash("md5").update(read(this.uri)).digest("hex");
    }
    async bytes() {
      return read(this.uri).slice();
    }
    create() {
      create(this.uri, new Uint8Array());
    }
    write(bytes: Uint8Array) {
      files.set(this.uri, bytes.slice());
    }
    async copy(to: FileSystemFile) {
      create(to.uri, read(this.uri));
    }
    async move(to: FileSystemFile) {
      await this.copy(to);
      this.delete();
    }
    delete() {
      read(this.uri);
      files.delete(this.uri);
    }
  }

  class FileSystemDirectory extends SharedObject {
    readonly uri: string;
    constructor(uri: string) {
      super();
      this.uri = uri.replace(/\/*$/, "/");
    }
    validatePath() {}
    create() {
      folders.add(this.uri);
    }
    listAsRecords() {
      const inside = Array.from(files.keys()).filter((uri) => folderOf(uri) === this.uri);
      return inside.map((uri) => ({ uri, isDirectory: false }));
    }
  }

  return {
    FileSystemFile,
    FileSystemDirectory,
    FileSystemUploadTask: SharedObject,
    FileSystemDownloadTask: SharedObject,
    documentDirectory: DOCUMENTS,
    cacheDirectory: CACHE,
  };
}
