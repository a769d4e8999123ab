import { done, inBrowserTable } from "./browser-storage";
import { md5 } from "./md5";
import type { Files } from "./ports";

type Table = IDBObjectStore;

/** Files by their address; a folder is an empty one whose address ends with "/". */
export const files: Files = {
  documentsDirectory: "file:///documents/",
  exists: (uri) => inBrowserTable("files", "readonly", async (table) => !isFolder(uri) && has(table, uri)),
  size: async (uri) => (await files.readBytes(uri)).length,
  md5: async (uri) => md5(await files.readBytes(uri)),
  readBytes: (uri) => inBrowserTable("files", "readonly", (table) => read(table, uri)),
  createFolder: (uri) =>
    inBrowserTable("files", "readwrite", async (table) => {
      for (const folder of withFoldersAbove(uri)) await done(table.put(new Uint8Array(), folder));
    }),
  createFile: (uri, bytes) => inBrowserTable("files", "readwrite", (table) => create(table, uri, bytes)),
  copy: (from, to) =>
    inBrowserTable("files", "readwrite", async (table) => create(table, to, await read(table, from))),
  move: (from, to) =>
    inBrowserTable("files", "readwrite", async (table) => {
      await create(table, to, await read(table, from));
      await done(table.delete(from));
    }),
  delete: (uri) =>
    inBrowserTable("files", "readwrite", async (table) => {
      await read(table, uri);
      await done(table.delete(uri));
    }),
};

const isFolder = (uri: string) => uri.endsWith("/");

async function has(table: Table, uri: string): Promise<boolean> {
  return (await done(table.getKey(uri))) !== undefined;
}

async function read(table: Table, uri: string): Promise<Uint8Array> {
  const bytes: Uint8Array | undefined = await done(table.get(uri));
  if (!bytes || isFolder(uri)) throw new Error("There is no such file.");
  return bytes;
}

async function create(table: Table, uri: string, bytes: Uint8Array) {
  if (await has(table, uri)) throw new Error("This file exists already.");
  const folder = uri.slice(0, uri.lastIndexOf("/") + 1);
  if (folder !== files.documentsDirectory && !(await has(table, folder)))
    throw new Error("Create the file's folder first.");
  await done(table.add(bytes, uri));
}

/** For "file:///a/b/": "file:///a/b/" and "file:///a/". */
function withFoldersAbove(uri: string): string[] {
  const names = uri.replace("file:///", "").split("/").filter(Boolean);
  return names.map((_, depth) => `file:///${names.slice(0, depth + 1).join("/")}/`);
}
