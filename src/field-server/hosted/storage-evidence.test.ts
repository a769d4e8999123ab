/*
 * Checks how stored photos are fetched, compared with their records and shown through links. The
 * storage service is replaced by a function that records each request and gives a prepared answer,
 * so no network is used. A photo passes only if its bytes fit its record and its picture isn't too
 * large. Links and settings are tried with one fault at a time.
 */
import { createHash } from "node:crypto";
import { expect, test } from "vitest";
import { uuid } from "../../../test-support/records/field";
import { MAX_EXPENSE_PHOTO_BYTES, type ExpenseAttachment } from "../../money-book/costs/photos";
import { createStorageEvidence } from "./storage-evidence";

/**
 * The port and the closing slash are deliberate: the addresses expected below keep the port and
 * have no double slash.
 */
const settings = { url: "https://storage.example:8443/", publishableKey: "sb_publishable_key" };
const PATH = [uuid(1), uuid(2), "report-1", uuid(3)].join("/");
const OBJECT = `object/sign/field-evidence/${PATH}`;

/** The storage of one caller, which gives this answer. */
function storageWith(answer: () => Response) {
  const asked: [string, RequestInit][] = [];
  const evidence = createStorageEvidence({
    ...settings,
    // The answer is made anew for each request, because a response's body can be read only once.
    async fetch(...request) {
      asked.push(request);
      return answer();
    },
  })("a.b.c", "sign-in");
  return { asked, evidence };
}

/**
 * Only the first three bytes are of a JPEG and the rest are zeros, so the file tells no picture
 * size. The check is expected to accept it all the same.
 */
function jpeg(length: number) {
  const bytes = new Uint8Array(length);
  bytes.set([255, 216, 255]);
  return { bytes, photo: recordOf(bytes, "image/jpeg") };
}

/**
 * A record that fits the bytes; its id is the last part of `PATH`.
 */
function recordOf(bytes: Uint8Array, mime: ExpenseAttachment["mime"]): ExpenseAttachment {
  const sha256 = createHash("sha256").update(bytes).digest("hex");
  return { id: uuid(3), bytes: bytes.length, mime, sha256 };
}

/** A response without a Content-Length, unless the headers give one. */
const streamed = (bytes: Uint8Array<ArrayBuffer>, headers = {}) =>
  new Response(new Blob([bytes]).stream(), { headers });

// The largest length still passes; one byte more is refused in the table below. Redirects must
// fail, so that the caller's token isn't carried to another address.
test("a stored photo is downloaded with its caller's token, up to the largest that phones take", async () => {
  const { bytes, photo } = jpeg(MAX_EXPENSE_PHOTO_BYTES);
  const { asked, evidence } = storageWith(() => streamed(bytes));
  await evidence.check(PATH, photo);
  const [address, { headers, redirect }] = asked[0]!;
  expect(address).toBe(`https://storage.example:8443/storage/v1/object/authenticated/field-evidence/${PATH}`);
  expect({ headers, redirect }).toEqual({
    headers: { apikey: settings.publishableKey, authorization: "Bearer a.b.c" },
    redirect: "error",
  });
});

/**
 * A change falls on the record, never on the file. "invalid" means that a file came but isn't the
 * photo described, "unavailable" that none came. The file that "says so" has only 100 bytes: its
 * header alone, one byte over 8 MiB (8,388,608), gets it refused.
 */
const { bytes: small, photo: smallPhoto } = jpeg(100);
const large = new Uint8Array(MAX_EXPENSE_PHOTO_BYTES + 1);
test.each<[string, string, () => Response, object?]>([
  ["invalid", "a photo that is too long", () => streamed(large)],
  ["invalid", "one that says so", () => streamed(small, { "content-length": "8388609" })],
  ["invalid", "one of another length", () => streamed(small), { bytes: 99 }],
  ["invalid", "one of another kind", () => streamed(small), { mime: "image/png" }],
  ["invalid", "another photo", () => streamed(small), { sha256: "0".repeat(64) }],
  ["unavailable", "one that was never stored", () => new Response("{}", { status: 404 })],
  ["unavailable", "an answer without a body", () => new Response(null)],
])("%s for %s", async (reason, _, answer, change = {}) => {
  const { evidence } = storageWith(answer);
  await expect(evidence.check(PATH, { ...smallPhoto, ...change })).rejects.toThrow(reason);
});

// The limit lies between 6000 × 4000 = 24,000,000 pixels, which pass, and 6001 × 4000 =
// 24,004,000. `sides` writes the highest byte first: 4000 in two bytes is 15, 160.
test("a small file that unfolds to more than phones keep is no photo", async () => {
  const sides = (bytes: 2 | 4, ...lengths: number[]) =>
    lengths.flatMap((length) => [24, 16, 8, 0].slice(4 - bytes).map((shift) => (length >> shift) & 255));
  // The width stands at byte 16 and the height at byte 20, after the signature and the head of the
  // first chunk.
  const png = (width: number) =>
    Uint8Array.of(137, 80, 78, 71, 13, 10, 26, 10, 0, 0, 0, 13, 73, 72, 68, 82, ...sides(4, width, 4000));
  // Notes that look like the part with the file's size, then zeros, and a filling byte before the next marker.
  const notes = [255, 216, 255, 225, 0, 12, 255, 192, 0, 17, 8, 0, 1, 0, 1, 0, 0, 0];
  // The notes' length of 12 counts from byte 4 to byte 16, past the false head at byte 6. A search
  // that looked inside them would find 1 × 1 and let any picture pass. In the real head, marked
  // 194 (0xC2), the height comes before the width.
  const photo = (width: number) => Uint8Array.of(...notes, 255, 255, 194, 0, 17, 8, ...sides(2, 4000, width));
  for (const [mime, fileOf] of [
    ["image/png", png],
    ["image/jpeg", photo],
  ] as const) {
    // The record is made from the same bytes, so only the number of pixels can be the reason for a
    // refusal.
    const check = (width: number) => {
      const bytes = fileOf(width);
      return storageWith(() => streamed(bytes)).evidence.check(PATH, recordOf(bytes, mime));
    };
    await check(6000);
    await expect(check(6001)).rejects.toThrow("invalid");
  }
});

// The service answers with a path, which is put behind the storage address. The link lasts 60
// seconds.
test("a photo is shown through a link that soon ends", async () => {
  const { asked, evidence } = storageWith(() => Response.json({ signedURL: `/${OBJECT}?token=t` }));
  expect(await evidence.sign(PATH)).toBe(`https://storage.example:8443/storage/v1/${OBJECT}?token=t`);
  expect(asked[0]![1]).toMatchObject({ method: "POST", body: `{"expiresIn":60}` });
});

// In turn: another photo's path, no token, a space, a fragment, a misspelt field and no answer at
// all.
test.each([
  { signedURL: `/${OBJECT.replace("report-1", "report-2")}?token=t` },
  { signedURL: `/${OBJECT}` },
  { signedURL: `/${OBJECT}?token=a b` },
  { signedURL: `/${OBJECT}?token=t#part` },
  { signedUrl: `/${OBJECT}?token=t` },
  null,
])("the link %o is followed by nobody", async (answer) => {
  const { evidence } = storageWith(() => Response.json(answer));
  await expect(evidence.sign(PATH)).rejects.toThrow("unavailable");
});

// The address must be https and a bare origin. In "/?" the query is empty, so `search` of a parsed
// URL doesn't show it. The last key is a prefix with nothing after it.
test.each([
  { url: "http://storage.example" },
  { url: "https://user@storage.example" },
  { url: "https://storage.example/v1" },
  { url: "https://storage.example/?" },
  { publishableKey: "sb_publishable_" },
])("no storage is reached with %o", (change) => {
  // The error comes when the storage is set up, before `fetch` could be called.
  expect(() => createStorageEvidence({ ...settings, ...change, fetch })).toThrow(
    "Invalid storage configuration",
  );
});
