import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { cameraNotes, jpegSegment, photographed, pngFile, pngPart } from "../../test-support/phone/pictures";
import { withoutNotes } from "./picture-notes";

const START = Buffer.from([0xff, 0xd8]);
const END = Buffer.from([0xff, 0xd9]);
const COLOURS = jpegSegment(0xe2, "ICC_PROFILE\0\x01\x01Display P3");
const ADOBE = jpegSegment(0xee, "Adobe\0d\0\0\0\0\x01");
/** Two scans, as in a progressive picture. The bytes of each hold what looks like a marker. */
const SCANS = [
  jpegSegment(0xdb, "quantities"),
  jpegSegment(0xc2, "sizes"),
  jpegSegment(0xda, "first"),
  Buffer.from([1, 0xff, 0, 0xe1, 0xff, 0xd0, 2]),
  jpegSegment(0xc4, "codes"),
  jpegSegment(0xda, "second"),
  Buffer.from([3, 0xff, 0]),
];
const bare = Buffer.concat([START, COLOURS, ADOBE, ...SCANS, END]);
const alone = (file: Uint8Array) => {
  const kept = withoutNotes(file);
  return kept && Buffer.from(kept);
};

test("a JPEG keeps its picture, its colours and how it was held, and nothing else", () => {
  expect(alone(bare)).toEqual(bare);
  for (const order of ["II", "MM"] as const) {
    expect(alone(photographed(bare, 1, order))).toEqual(bare);
    const turned = alone(photographed(bare, 6, order))!;
    expect(turned.toString("latin1")).not.toContain("GPS");
    const note = jpegSegment(
      0xe1,
      "Exif\0\0",
      Buffer.from("4d4d002a00000008000101120003000000010006", "hex"),
      "\0".repeat(6),
    );
    expect(turned).toEqual(Buffer.concat([START, note, bare.subarray(2)]));
    // Cutting the notes out twice changes nothing: a photo of this app may be chosen from the library.
    expect(alone(turned)).toEqual(turned);
  }
  // Camera notes that end early, or speak of an impossible turn.
  for (const notes of [cameraNotes(6).subarray(0, 24), cameraNotes(9)])
    expect(alone(Buffer.concat([START, jpegSegment(0xe1, "Exif\0\0", notes), bare.subarray(2)]))).toEqual(
      bare,
    );
});

test("a PNG keeps its picture, colours and transparency, and nothing else", () => {
  const colours = pngPart("gAMA", "\0\0\xb1\x8f");
  const png = pngFile(3, 2, colours);
  const notes = [
    pngPart("tEXt", "Comment\0GPS"),
    pngPart("eXIf", cameraNotes(1)),
    pngPart("tIME", "1234567"),
  ];
  expect(alone(Buffer.concat([pngFile(3, 2, ...notes, colours), Buffer.from("GPS")]))).toEqual(png);

  // Few programs look for how a PNG was held: drawn anew, it stands upright in all of them.
  expect(alone(pngFile(3, 2, pngPart("eXIf", cameraNotes(6))))).toBeUndefined();
  for (let length = 0; length < png.length; length += 1)
    expect(alone(png.subarray(0, length))).toBeUndefined();
});

test("a file that is cut short or holds something else is left to the one who can draw it", () => {
  const photo = photographed(bare, 6).subarray(0, -"GPS 14.5995 N 120.9842 E".length);
  for (let length = 0; length < photo.length; length += 1)
    expect(alone(photo.subarray(0, length))).toBeUndefined();
  for (const other of ["GIF89a", "RIFF\0\0\0\0WEBP", "\0\0\0\x18ftypheic"])
    expect(alone(Buffer.from(other))).toBeUndefined();
});

test("a real picture stays as it is, byte for byte", () => {
  const sample = readFileSync("assets/samples/delivery-receipt.jpg");
  const kept = alone(photographed(sample, 1))!;
  // The format's name and its resolution go too: they say nothing about how the picture looks.
  expect(kept).toEqual(Buffer.concat([START, sample.subarray(20)]));
});
