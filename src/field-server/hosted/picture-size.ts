/**
 * How many pixels a PNG or JPEG file unfolds to when it is drawn, as it says itself; 0 for what cannot be drawn.
 * A few thousand bytes can ask for more memory than a phone has.
 */
export function pixelsOf(file: Uint8Array): number {
  const view = new DataView(file.buffer, file.byteOffset, file.length);
  try {
    const isPng = view.getUint8(0) === 137;
    return isPng ? view.getUint32(16) * view.getUint32(20) : jpegPixels(file, view);
  } catch {
    // It ends too early.
    return 0;
  }
}

/** Finds the head of the picture as decoders do: whatever stands before the next marker is passed over. */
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

/** Between 0xC0 and 0xCF; three of those markers have other uses. */
const PICTURE_HEADS = new Set(
  Array.from({ length: 16 }, (_, n) => 0xc0 + n).filter((marker) => ![0xc4, 0xc8, 0xcc].includes(marker)),
);
