const PNG_START = [137, 80, 78, 71, 13, 10, 26, 10];
const JPEG_START = [0xff, 0xd8, 0xff];
/** The parts of a PNG that are kept besides those that each must have: its colours, transparency and proportions. */
const DRAWN_PNG_PARTS = ["cHRM", "cICP", "gAMA", "iCCP", "pHYs", "sBIT", "sRGB", "tRNS"];
const UPRIGHT = 1;

/**
 * A JPEG or PNG file without what cameras write beside the picture: place, time, device, previews, and
 * whatever follows its end. The picture itself is copied as it is, and still shown upright. Undefined
 * when only a picture drawn anew would be sound: for another format, or a damaged file.
 */
export function withoutNotes(file: Uint8Array): Uint8Array | undefined {
  if (startsWith(file, PNG_START)) return pngWithoutNotes(file);
  return startsWith(file, JPEG_START) ? jpegWithoutNotes(file) : undefined;
}

/** A JPEG is a list of segments: 255, a marker, and mostly a length that counts itself. */
function jpegWithoutNotes(file: Uint8Array) {
  const view = viewOf(file);
  const kept: Uint8Array[] = [];
  let orientation = UPRIGHT;
  for (let at = 2; at + 1 < file.length;) {
    const marker = view.getUint16(at);
    if (marker === 0xffff) {
      at += 1; // Any number of 255s may stand before a marker.
      continue;
    }
    if (marker === 0xffd9) {
      const start = [Uint8Array.of(0xff, 0xd8), ...(orientation === UPRIGHT ? [] : [turnedBy(orientation)])];
      return joined([...start, ...kept, Uint8Array.of(0xff, 0xd9)]);
    }
    const isSegment = marker >= 0xffc0 && (marker < 0xffd0 || marker > 0xffd8);
    if (!isSegment || at + 4 > file.length) return undefined;
    const end = at + 2 + view.getUint16(at + 2);
    if (end > file.length) return undefined;

    const content = file.subarray(at + 4, end);
    if (marker === 0xffe1 && startsWith(content, "Exif\0\0"))
      orientation = orientationIn(content.subarray(6));
    const next = marker === 0xffda ? endOfScan(file, end) : end;
    if (isDrawn(marker, content)) kept.push(file.subarray(at, next));
    at = next;
  }
  return undefined;
}

/** Among the notes, only a colour profile and Adobe's word on the colours change how a JPEG looks. */
function isDrawn(marker: number, content: Uint8Array): boolean {
  if (marker === 0xffe2) return startsWith(content, "ICC_PROFILE\0");
  return marker < 0xffe0 || (marker === 0xffee && startsWith(content, "Adobe"));
}

/** The picture's own bytes follow the head of their segment, up to a marker that is not one of theirs. */
function endOfScan(file: Uint8Array, start: number): number {
  for (let at = file.indexOf(0xff, start); at >= 0; at = file.indexOf(0xff, at + 2)) {
    const next = file[at + 1]!;
    const isOfTheScan = next === 0 || (next >= 0xd0 && next <= 0xd7);
    if (!isOfTheScan) return at;
  }
  return file.length;
}

/** How the camera was held: the one note that a picture needs. */
function orientationIn(notes: Uint8Array): number {
  const view = viewOf(notes);
  try {
    const littleEndian = view.getUint16(0) === 0x4949;
    const list = view.getUint32(4, littleEndian);
    for (let entry = 0; entry < view.getUint16(list, littleEndian); entry += 1) {
      const at = list + 2 + entry * 12;
      if (view.getUint16(at, littleEndian) !== 0x0112) continue;
      const orientation = view.getUint16(at + 8, littleEndian);
      return orientation >= 1 && orientation <= 8 ? orientation : UPRIGHT;
    }
  } catch {
    // Notes that end too early say nothing.
  }
  return UPRIGHT;
}

/** Camera notes that hold nothing but the turn. */
function turnedBy(orientation: number): Uint8Array {
  const exif = [0x45, 0x78, 0x69, 0x66, 0, 0];
  const start = [0x4d, 0x4d, 0, 42, 0, 0, 0, 8];
  const entries = [0, 1, 0x01, 0x12, 0, 3, 0, 0, 0, 1, 0, orientation, 0, 0, 0, 0, 0, 0];
  return Uint8Array.of(0xff, 0xe1, 0, 34, ...exif, ...start, ...entries);
}

/** A PNG is a list of parts: the length of their content, a name of four letters, the content and a checksum. */
function pngWithoutNotes(file: Uint8Array) {
  const view = viewOf(file);
  const kept = [file.subarray(0, 8)];
  for (let at = 8; at + 12 <= file.length;) {
    const end = at + 12 + view.getUint32(at);
    if (end > file.length) return undefined;
    const name = String.fromCharCode(...file.subarray(at + 4, at + 8));
    if (name === "eXIf" && orientationIn(file.subarray(at + 8, end - 4)) !== UPRIGHT) return undefined;
    const isNeeded = name[0]! < "a";
    if (isNeeded || DRAWN_PNG_PARTS.includes(name)) kept.push(file.subarray(at, end));
    if (name === "IEND") return joined(kept);
    at = end;
  }
  return undefined;
}

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.length);

function startsWith(bytes: Uint8Array, start: string | readonly number[]): boolean {
  const codes = typeof start === "string" ? Array.from(start, (letter) => letter.charCodeAt(0)) : start;
  return codes.every((code, place) => bytes[place] === code);
}

function joined(parts: readonly Uint8Array[]): Uint8Array {
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return whole;
}
