import { expect, test, vi } from "vitest";
import { photographed } from "../../test-support/phone/pictures";
import { files } from "./files";
import { pictures } from "./pictures";

const GIVEN = "file:///cache/picker/photo.jpeg";
const phone = vi.hoisted(() => ({
  /** The files on the phone by address, without folders. */
  disk: new Map<string, Uint8Array>(),
  given: null as null | { uri: string; width: number; height: number }[],
  /** How many bytes a picture has when the phone draws it at this width. */
  drawnBytes: (width: number) => width,
  drawnWidths: [] as number[],
  platform: { Version: 36 },
  allows: {
    camera: { granted: true, canAskAgain: true },
    storage: { granted: false, canAskAgain: false },
  },
  packed: { name: "receipt", type: "jpg", uri: "assets_receipt", localUri: "assets_receipt" },
}));

vi.mock("./files", () => ({
  files: {
    readBytes: async (uri: string) => phone.disk.get(uri),
    createFile: async (uri: string, bytes: Uint8Array) => void phone.disk.set(uri, bytes),
    delete: async (uri: string) => void phone.disk.delete(uri),
  },
}));
vi.mock("./app-events", () => ({
  holdAppState: (_as: string, work: () => Promise<unknown>) => work(),
  isAnswered: (answer: Promise<unknown>) => answer,
}));
vi.mock("./reached-address", () => ({ reachedAddress: (address: string) => address }));
vi.mock("expo-file-system", () => ({
  Paths: { cache: "file:///cache/" },
  Directory: class {
    uri: string;
    constructor(above: string, name: string) {
      this.uri = `${above}${name}/`;
    }
    create() {}
    list() {
      const inside = Array.from(phone.disk.keys()).filter((uri) => uri.startsWith(this.uri));
      return inside.map((uri) => ({ name: uri.split("/").at(-1), delete: () => phone.disk.delete(uri) }));
    }
  },
}));
vi.mock("react-native", () => ({ Platform: phone.platform }));
vi.mock("expo-image-picker", () => ({
  getCameraPermissionsAsync: async () => ({ granted: false }),
  getMediaLibraryPermissionsAsync: async () => ({ granted: false }),
  requestCameraPermissionsAsync: async () => phone.allows.camera,
  requestMediaLibraryPermissionsAsync: async (toWrite: boolean) =>
    toWrite ? phone.allows.storage : undefined,
  launchImageLibraryAsync: async () => ({ assets: phone.given }),
  launchCameraAsync: async () => ({ assets: phone.given }),
}));
vi.mock("expo-image-manipulator", () => ({
  SaveFormat: { JPEG: "jpeg" },
  ImageManipulator: {
    manipulate() {
      let width = 4000;
      return {
        resize: (size: { width: number }) => (width = size.width),
        release() {},
        async renderAsync() {
          if (phone.disk.get(GIVEN)?.[0] !== 0xff) throw new Error("Loading bitmap failed");
          phone.drawnWidths.push(width);
          return {
            width,
            height: 3000,
            release() {},
            async saveAsync() {
              phone.disk.set("file:///cache/drawn.jpg", new Uint8Array(phone.drawnBytes(width)));
              return { uri: "file:///cache/drawn.jpg" };
            },
          };
        },
      };
    },
  },
}));
vi.mock("expo-asset", () => ({
  Asset: class {
    localUri: string | null = null;
    constructor(readonly from: { uri: string }) {}
    static fromModule = () => ({ downloadAsync: async () => phone.packed });
    downloadAsync = async () => ({ localUri: `file:///cache/copy-of-${this.from.uri}.jpg` });
  },
}));

/** What the app is handed when the user has chosen a picture of this size. */
async function choose(bytes: Uint8Array, width = 4000, height = 3000) {
  phone.disk.clear();
  phone.disk.set(GIVEN, bytes);
  phone.disk.set("file:///cache/pictures/1000", Uint8Array.of());
  phone.drawnWidths = [];
  phone.given = [{ uri: GIVEN, width, height }];
  const handed = await pictures.choosePhoto({ limits: { bytes: 5000, pixels: 24_000_000 } });
  expect(phone.disk.has(GIVEN)).toBe(false);
  return Promise.all(handed!.map(files.readBytes));
}
const bare = Uint8Array.of(0xff, 0xd8, 0xff, 0xda, 0, 2, 7, 7, 0xff, 0xd9);

test("a photo is handed over without the place, and no copy that names it stays behind", async () => {
  expect(await choose(photographed(bare, 1))).toEqual([bare]);
  expect([phone.drawnWidths, phone.disk.size]).toEqual([[], 1]);
  phone.given = null;
  expect([await pictures.choosePhoto(), await pictures.takePhoto()]).toEqual([null, null]);
});

test("a photo beyond the limits is drawn smaller, until it fits", async () => {
  // 8,000 by 6,000 pixels are twice the limit.
  expect((await choose(bare, 8000, 6000))[0]).toHaveLength(Math.floor(8000 * Math.sqrt(0.5) * 0.8));
  expect(phone.drawnWidths).toEqual([5656, 4525]);
  const large = Buffer.concat([bare.subarray(0, 8), Buffer.alloc(5000), bare.subarray(8)]);
  expect((await choose(large))[0]).toHaveLength(4000);
  expect(await choose(Buffer.from("%PDF"))).toEqual([]);
});

test("the packaged sample is copied out of a released app, where it is no file", async () => {
  expect(await pictures.samplePhoto()).toBe("file:///cache/copy-of-assets_receipt.jpg");
});

test("before Android 10 the camera needs leave to store files, too", async () => {
  expect(await pictures.askForCamera()).toEqual({ granted: true, mayAskAgain: true });
  phone.platform.Version = 28;
  expect(await pictures.askForCamera()).toEqual({ granted: false, mayAskAgain: false });
  phone.allows.camera = { granted: false, canAskAgain: true };
  expect(await pictures.askForCamera()).toEqual({ granted: false, mayAskAgain: true });
});
