import { expect, test, vi } from "vitest";
import { files } from "./files";

const disk = vi.hoisted(() => ({ room: Infinity, sizes: new Map<string, number>() }));
vi.mock("expo-file-system", () => ({
  File: class {
    constructor(readonly uri: string) {}
    get exists() {
      return disk.sizes.has(this.uri);
    }
    get size() {
      return disk.sizes.get(this.uri) ?? 0;
    }
    create() {
      disk.sizes.set(this.uri, 0);
    }
    write(bytes: Uint8Array) {
      disk.sizes.set(this.uri, Math.min(bytes.length, disk.room));
    }
    delete() {
      disk.sizes.delete(this.uri);
    }
  },
}));

test("a file that a full disk has cut short is refused, and leaves its name free", async () => {
  disk.room = 10;
  await expect(files.createFile("file:///photo.jpg", new Uint8Array(11))).rejects.toThrow("no room");
  expect(await files.exists("file:///photo.jpg")).toBe(false);
  await files.createFile("file:///photo.jpg", new Uint8Array(10));
  expect(await files.size("file:///photo.jpg")).toBe(10);
});
