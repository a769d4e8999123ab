import { Asset } from "expo-asset";
import { Directory, Paths } from "expo-file-system";
import { ImageManipulator, SaveFormat, type ImageRef } from "expo-image-manipulator";
import {
  getCameraPermissionsAsync,
  getMediaLibraryPermissionsAsync,
  launchCameraAsync,
  launchImageLibraryAsync,
  requestCameraPermissionsAsync,
  requestMediaLibraryPermissionsAsync,
  type ImagePickerOptions,
  type ImagePickerResult,
  type PermissionResponse,
} from "expo-image-picker";
import { Platform } from "react-native";
import sample from "../../assets/samples/delivery-receipt.jpg";
import { holdAppState, isAnswered } from "./app-events";
import { files } from "./files";
import { pictureAlone } from "./picture-alone";
import type { PictureOptions, Pictures } from "./ports";
import { reachedAddress } from "./reached-address";

const ANDROID_10 = 29;
const DAY_MS = 24 * 60 * 60 * 1000;
/** Any other quality would make the picker draw the picture anew, and write the camera's notes back into it. */
const AS_TAKEN: ImagePickerOptions = {
  mediaTypes: ["images"],
  quality: 1,
  exif: false,
  allowsEditing: false,
};

export const pictures: Pictures = {
  async askForCamera() {
    const camera = await leave(getCameraPermissionsAsync, requestCameraPermissionsAsync);
    // Before Android 10 the camera opens only for an app that may also store files.
    const needsStorage = camera.granted && Number(Platform.Version) < ANDROID_10;
    const { granted, canAskAgain } = needsStorage
      ? await leave(
          () => getMediaLibraryPermissionsAsync(true),
          () => requestMediaLibraryPermissionsAsync(true),
        )
      : camera;
    return { granted, mayAskAgain: canAskAgain };
  },
  takePhoto: async (options) => handOver(await elsewhere(launchCameraAsync(AS_TAKEN)), options),
  choosePhoto: async (options) => handOver(await elsewhere(launchImageLibraryAsync(AS_TAKEN)), options),
  // The framework's own function gives the size of a smaller copy, made for the screen.
  pixelSize: (uri) => drawn(uri, undefined, async ({ width, height }) => ({ width, height })),
  async samplePhoto() {
    const packed = await Asset.fromModule(sample as number).downloadAsync();
    if (packed.localUri?.startsWith("file://")) return packed.localUri;
    // In a released app the sample picture is a resource and no file. This makes a copy that is one.
    const { name, type, uri } = packed;
    const { localUri } = await new Asset({ name, type, uri }).downloadAsync();
    if (!localUri) throw new Error("The sample picture cannot be read.");
    return localUri;
  },
  drawable: async (uri) => reachedAddress(uri),
};

/** Looks first whether the permission is there: even then, `ask` would cover the app for a moment. */
async function leave(look: () => Promise<PermissionResponse>, ask: () => Promise<PermissionResponse>) {
  const given = await look();
  return given.granted ? given : ask();
}

/**
 * The app counts as left until the picture is there. Between the phone's check of the permission and the
 * camera, the app is in front for a blink: whoever took that for a return would ask for the phone's lock,
 * which can't be shown then.
 */
async function elsewhere(picked: Promise<ImagePickerResult>) {
  await holdAppState("background", () => isAnswered(picked));
  return picked;
}

async function handOver({ assets }: ImagePickerResult, options?: PictureOptions) {
  if (!assets) return null;
  const handedOver: string[] = [];
  for (const { uri, width, height } of assets) {
    const draw = (scale: number, quality: number) => drawnAnew(uri, width * scale, quality);
    try {
      const bytes = await files.readBytes(uri);
      const alone = await pictureAlone({ bytes, width, height, draw }, options).catch(() => undefined);
      if (alone) handedOver.push(await keepForADay(alone));
    } finally {
      // The picker's copy still says where the photo was taken.
      await files.delete(uri);
    }
  }
  return handedOver;
}

/** The phone itself empties its cache only when storage runs out, so older pictures are deleted here. */
async function keepForADay(picture: Uint8Array): Promise<string> {
  const folder = new Directory(Paths.cache, "pictures");
  folder.create({ intermediates: true, idempotent: true });
  const now = Date.now();
  for (const kept of folder.list()) if (Number(kept.name) < now - DAY_MS) kept.delete();
  const uri = `${folder.uri}${now}`;
  await files.createFile(uri, picture);
  return uri;
}

function drawnAnew(uri: string, width: number, quality: number): Promise<Uint8Array> {
  return drawn(uri, Math.floor(width), async (image) => {
    const { uri: copy } = await image.saveAsync({ format: SaveFormat.JPEG, compress: quality });
    const bytes = await files.readBytes(copy);
    await files.delete(copy);
    return bytes;
  });
}

/** Draws the picture upright, and in its own size where no width is given. */
async function drawn<Result>(
  uri: string,
  width: number | undefined,
  work: (image: ImageRef) => Promise<Result>,
) {
  const drawing = ImageManipulator.manipulate(uri);
  if (width) drawing.resize({ width });
  const image = await drawing.renderAsync();
  try {
    return await work(image);
  } finally {
    // Frees some hundred megabytes at once, instead of when the garbage collector comes by.
    image.release();
    drawing.release();
  }
}
