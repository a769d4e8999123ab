import { crc32, deflateSync } from "node:zlib";

const PLACE = "GPS 14.5995 N 120.9842 E";

/** What a camera writes into a picture: the place, and how it was held. */
export function cameraNotes(orientation: number, order: "II" | "MM" = "II"): Buffer {
  const turned = `0${orientation}`;
  const list = {
    II: `49492a0008000000 0200 2588040001000000 26000000 1201030001000000 ${turned}000000 00000000`,
    MM: `4d4d002a00000008 0002 8825000400000001 00000026 0112000300000001 00${turned}0000 00000000`,
  };
  return Buffer.concat([Buffer.from(list[order].replaceAll(" ", ""), "hex"), Buffer.from(PLACE)]);
}

/** One part of a JPEG file. */
export function jpegSegment(marker: number, ...content: (string | Uint8Array)[]): Buffer {
  const bytes = Buffer.concat(content.map((part) => Buffer.from(part as string, "latin1")));
  const head = Buffer.from([0xff, marker, 0, 0]);
  head.writeUInt16BE(bytes.length + 2, 2);
  return Buffer.concat([head, bytes]);
}

/** A JPEG file as a phone's camera would have written it, with the place in every corner. */
export function photographed(jpeg: Uint8Array, orientation: number, order?: "II" | "MM"): Buffer {
  return Buffer.concat([
    jpeg.subarray(0, 2),
    jpegSegment(0xe1, "Exif\0\0", cameraNotes(orientation, order)),
    jpegSegment(0xe1, "http://ns.adobe.com/xap/1.0/\0", PLACE),
    jpegSegment(0xe2, "MPF\0", PLACE),
    jpegSegment(0xfe, PLACE),
    jpeg.subarray(2),
    Buffer.from(PLACE),
  ]);
}

/** One part of a PNG file. */
export function pngPart(name: string, content: string | Uint8Array = ""): Buffer {
  const part = Buffer.concat([
    Buffer.alloc(4),
    Buffer.from(name),
    Buffer.from(content as string),
    Buffer.alloc(4),
  ]);
  part.writeUInt32BE(part.length - 12);
  part.writeUInt32BE(crc32(part.subarray(4, -4)), part.length - 4);
  return part;
}

/** A black picture of this size, with these parts between its head and its pixels. */
export function pngFile(width: number, height: number, ...parts: Buffer[]): Buffer {
  const head = Buffer.from("00000000000000000100000000", "hex");
  head.writeUInt32BE(width);
  head.writeUInt32BE(height, 4);
  const pixels = deflateSync(Buffer.alloc(height * (1 + Math.ceil(width / 8))));
  const start = Buffer.from("89504e470d0a1a0a", "hex");
  return Buffer.concat([start, pngPart("IHDR", head), ...parts, pngPart("IDAT", pixels), pngPart("IEND")]);
}
