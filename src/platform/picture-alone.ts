import { withoutNotes } from "./picture-notes";
import type { PictureOptions } from "./ports";

/** The JPEG quality of pictures that are drawn anew: no loss that the eye can see, in less than half the bytes. */
const BEST_DRAWN = 0.9;

/** A picture as the camera or the library gave it. */
export interface GivenPicture {
  bytes: Uint8Array;
  width: number;
  height: number;
  /** Draws the picture as an upright JPEG without the camera's notes. */
  draw(scale: number, quality: number): Promise<Uint8Array>;
}

/**
 * The picture without the camera's notes: the same file where it is small enough and its notes can be cut
 * out, else drawn anew.
 */
export async function pictureAlone(
  { bytes, width, height, draw }: GivenPicture,
  { quality = 1, limits = { bytes: Infinity, pixels: Infinity } }: PictureOptions = {},
): Promise<Uint8Array> {
  let scale = Math.min(1, Math.sqrt(limits.pixels / (width * height)));
  if (quality === 1 && scale === 1) {
    const alone = withoutNotes(bytes);
    if (alone && alone.length <= limits.bytes) return alone;
  }
  for (;;) {
    const drawn = await draw(scale, Math.min(quality, BEST_DRAWN));
    if (drawn.length <= limits.bytes) return drawn;
    scale *= 0.8;
  }
}
