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
    // There the camera opens only for an app that may also store files.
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
  // The framework's own question for a size answers with that of a smaller copy, made for the screen.
  pixelSize: (uri) => drawn(uri, undefined, async ({ width, height }) => ({ width, height })),
  async samplePhoto() {
    const packed = await Asset.fromModule(sample as number).downloadAsync();
    if (packed.localUri?.startsWith("file://")) return packed.localUri;
    // A released app holds it among its resources, which are no files: it can only be copied from there.
    const { name, type, uri } = packed;
    const { localUri } = await new Asset({ name, type, uri }).downloadAsync();
    if (!localUri) throw new Error("The sample picture cannot be read.");
    return localUri;
  },
  drawable: async (uri) => reachedAddress(uri),
};

/** The phone covers the app for its question, even when it has nothing to ask. */
async function leave(look: () => Promise<PermissionResponse>, ask: () => Promise<PermissionResponse>) {
  const given = await look();
  return given.granted ? given : ask();
}

/**
 * Before the camera opens, the phone looks whether the app may use it, and the app is in front for a blink between the
 * two. Nobody has come back then: the phone's lock, asked for at that moment, could not be shown.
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

/** The phone empties its cache only when it is full. */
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

/** Upright, and in the picture's own size where no width is given. */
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
    // A picture takes a hundred megabytes of memory: the phone must not wait to get them back.
    image.release();
    drawing.release();
  }
}
