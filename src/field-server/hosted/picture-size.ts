/**
 * How many pixels a PNG or JPEG file says that it has; 0 when it can't be drawn. Drawing a file of a few thousand
 * bytes can take more memory than a phone has.
 */
export function pixelsOf(file: Uint8Array): number {
  const view = new DataView(file.buffer, file.byteOffset, file.length);
  try {
    const isPng = view.getUint8(0) === 137;
    return isPng ? view.getUint32(16) * view.getUint32(20) : jpegPixels(file, view);
  } catch {
    // The file ends before its size is told.
    return 0;
  }
}

/** Finds the part of the file that tells its size, as decoders do: bytes before the next marker are skipped. */
function jpegPixels(file: Uint8Array, view: DataView): number {
  for (let at = 2; ;) {
    at = file.indexOf(0xff, at);
    if (at < 0) return 0;
    while (view.getUint8(at) === 0xff) at += 1;
    const marker = view.getUint8(at);
    at += 1;
    if (PICTURE_HEADS.has(marker)) return view.getUint16(at + 3) * view.getUint16(at + 5);
    const isAlone = marker < 0xc0 || (marker >= 0xd0 && marker <= 0xd8);
    if (!isAlone) at += view.getUint16(at);
  }
}

/** The markers from 0xC0 to 0xCF begin a part that tells the size, but for three that have other uses. */
const PICTURE_HEADS = new Set(
  Array.from({ length: 16 }, (_, n) => 0xc0 + n).filter((marker) => ![0xc4, 0xc8, 0xcc].includes(marker)),
);
