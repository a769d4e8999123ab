import sample from "../../assets/samples/delivery-receipt.jpg";
import { bytesOf } from "../basics/bytes";
import { holdAppState } from "./app-events";
import { done, inBrowserTable } from "./browser-storage";
import { files } from "./files";
import { pictureAlone } from "./picture-alone";
import type { PictureOptions, Pictures } from "./ports";
import { reachedAddress } from "./reached-address";

const FOLDER = "file:///pictures/";
const DAY_MS = 24 * 60 * 60 * 1000;

export const pictures: Pictures = {
  /** The browser asks by itself, where it has a camera to offer. */
  askForCamera: async () => ({ granted: true, mayAskAgain: true }),
  takePhoto: async (options) => handOver(await chosenFile("environment"), options),
  choosePhoto: async (options) => handOver(await chosenFile(), options),
  async pixelSize(uri) {
    const picture = await createImageBitmap(await blobAt(uri));
    const { width, height } = picture;
    picture.close();
    return { width, height };
  },
  async samplePhoto() {
    const answer = await fetch((sample as { uri: string }).uri);
    if (!answer.ok) throw new Error("The sample picture cannot be read.");
    return keepForADay(new Uint8Array(await answer.arrayBuffer()));
  },
  /** A data address: unlike one from `createObjectURL`, it needs no release when its screen is gone. */
  async drawable(uri) {
    if (!uri.startsWith("file:")) return reachedAddress(uri);
    const reader = new FileReader();
    const text = new Promise<string>((resolve, reject) => {
      reader.addEventListener("load", () => resolve(reader.result as string));
      reader.addEventListener("error", () => reject(reader.error ?? new Error("A picture cannot be read.")));
    });
    reader.readAsDataURL(await blobAt(uri));
    return text;
  },
};

/** While the file chooser is open the app counts as left, although the page stays in front. */
function chosenFile(camera?: "environment"): Promise<File | undefined> {
  const chooser = document.createElement("input");
  chooser.type = "file";
  chooser.accept = "image/*";
  chooser.hidden = true;
  if (camera) chooser.capture = camera;
  // Some browsers drop a chooser that isn't part of the page before the file is chosen.
  document.body.append(chooser);
  return holdAppState("background", async () => {
    try {
      await new Promise((resolve) => {
        chooser.addEventListener("change", resolve);
        chooser.addEventListener("cancel", resolve);
        chooser.showPicker();
      });
      return chooser.files?.[0];
    } finally {
      chooser.remove();
    }
  });
}

async function handOver(file: File | undefined, options?: PictureOptions) {
  if (!file) return null;
  // What the browser cannot draw is no picture.
  const picture = await createImageBitmap(file).catch(() => undefined);
  if (!picture) return [];
  const { width, height } = picture;
  const draw = (scale: number, quality: number) => drawnAnew(picture, scale, quality);
  const bytes = new Uint8Array(await file.arrayBuffer());
  const alone = await pictureAlone({ bytes, width, height, draw }, options);
  picture.close();
  return [await keepForADay(alone)];
}

async function drawnAnew(picture: ImageBitmap, scale: number, quality: number): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(Math.floor(picture.width * scale), Math.floor(picture.height * scale));
  const pen = canvas.getContext("2d")!;
  // Where a picture is transparent, a JPEG would be black.
  pen.fillStyle = "white";
  pen.fillRect(0, 0, canvas.width, canvas.height);
  pen.imageSmoothingQuality = "high";
  pen.drawImage(picture, 0, 0, canvas.width, canvas.height);
  const drawn = await canvas.convertToBlob({ type: "image/jpeg", quality });
  return new Uint8Array(await drawn.arrayBuffer());
}

/** A browser empties no folder by itself, so older pictures are deleted here. */
async function keepForADay(picture: Uint8Array): Promise<string> {
  const now = Date.now();
  const old = IDBKeyRange.bound(FOLDER, `${FOLDER}${now - DAY_MS}`, true);
  await inBrowserTable("files", "readwrite", (table) => done(table.delete(old)));
  await files.createFolder(FOLDER);
  const uri = `${FOLDER}${now}`;
  await files.createFile(uri, picture);
  return uri;
}

async function blobAt(uri: string): Promise<Blob> {
  return new Blob([bytesOf(await files.readBytes(uri))]);
}
