import { expect, test } from "vitest";
import { createMemoryPhone, type MemoryPhone } from "../../test-support/phone/phone";
import type { ExpenseAttachment } from "../money-book/costs/photos";
import { createFieldEvidence, type FieldPhotoSource } from "./create-field-evidence";

const driver = { companyId: "company-1", userId: "driver-1" };
const MOST_BYTES = 8 * 1024 * 1024;
const jpeg = (length = 1000) => picture([0xff, 0xd8, 0xff, 0xe0], length);
const png = (length = 1000) => picture([137, 80, 78, 71, 13, 10, 26, 10], length);
function picture(start: number[], length: number) {
  const bytes = new Uint8Array(length).fill(7);
  bytes.set(start.slice(0, length));
  return bytes;
}

/** A driver's phone whose camera has taken this picture. */
async function phoneWith(bytes: Uint8Array) {
  const phone = createMemoryPhone();
  await phone.files.createFile("file:///camera/taken.jpg", bytes);
  phone.camera.pictures = ["file:///camera/taken.jpg"];
  const { acquireFieldPhoto, ...evidence } = createFieldEvidence(phone);
  const acquire = (source: FieldPhotoSource = "camera") => acquireFieldPhoto(driver, "report-1", source);
  return { ...evidence, phone, acquireFieldPhoto, acquire };
}
const folder = "file:///documents/field-workspace-evidence/company-1/driver-1/report-1";

test("a photo lies under its own id in the folder of its report, and is proved each time", async () => {
  for (const [bytes, mime, ending] of [
    [jpeg(MOST_BYTES), "image/jpeg", "jpg"],
    [png(8), "image/png", "png"],
  ] as const) {
    const { phone, acquire, fieldEvidence, verifyFieldEvidence } = await phoneWith(bytes);
    phone.camera.size = { width: 6000, height: 4000 };
    const first = (await acquire())!;
    const second = (await acquire("library"))!;
    const sha256 = await phone.crypto.sha256(bytes);
    expect(first).toEqual({ id: first.id, mime, sha256, bytes: bytes.length });
    const uris = [first, second].map(({ id }) => `${folder}/${id}.${ending}`);
    const evidence = fieldEvidence(driver, "report-1");
    expect(await Promise.all([first, second].map(evidence.verify))).toEqual(uris);
    expect((await evidence.bytes(second)).length).toBe(bytes.length);
    await verifyFieldEvidence(driver, "report-1", [first, second]);

    // Neither another report nor another driver of the company finds it.
    const elsewhere = [
      fieldEvidence(driver, "report-2"),
      fieldEvidence({ ...driver, userId: "b" }, "report-1"),
    ];
    for (const other of elsewhere) await expect(other.verify(first)).rejects.toThrow("unavailable");

    // A second photo under the same id would take the place of the proof.
    await expect(evidence.persist("file:///camera/taken.jpg", first.id)).rejects.toThrow("exists already");
    expect(await evidence.verify(first)).toBe(uris[0]);
  }
});

test("what is no photo within the limits is refused", async () => {
  const size = (width: number, height: number) => (phone: MemoryPhone) =>
    void (phone.camera.size = { width, height });
  const cases: [Uint8Array, (phone: MemoryPhone) => void, string][] = [
    [jpeg(0), () => {}, "unavailable"],
    [jpeg(MOST_BYTES + 1), () => {}, "unavailable"],
    [png(7), () => {}, "Use a JPEG or PNG photo."],
    [jpeg(2), () => {}, "Use a JPEG or PNG photo."],
    [jpeg(), size(6001, 4000), "Use a readable photo up to 24 megapixels."],
    [jpeg(), size(0, 4000), "Use a readable photo up to 24 megapixels."],
    [jpeg(), (phone) => phone.failNext("pictures.pixelSize"), "pixelSize failed"],
    [
      jpeg(),
      (phone) => (phone.camera.pictures = ["https://example.com/a.jpg"]),
      "Choose a local sample photo.",
    ],
    [jpeg(), (phone) => (phone.camera.pictures = ["file:///camera/gone.jpg"]), "unavailable"],
    [jpeg(), (phone) => (phone.camera.pictures = []), "unavailable"],
    [jpeg(), (phone) => (phone.camera.permission.granted = false), "unavailable"],
  ];
  for (const [bytes, change, refusal] of cases) {
    const { phone, acquire } = await phoneWith(bytes);
    change(phone);
    await expect(acquire()).rejects.toThrow(refusal);
  }
  const { fieldEvidence } = await phoneWith(jpeg());
  await expect(fieldEvidence(driver, "r").persist("file:///camera/taken.jpg", "ABC")).rejects.toThrow(
    "Invalid photo identifier",
  );
});

test("a file or a record that changed since is no proof", async () => {
  const { phone, acquire, fieldEvidence, verifyFieldEvidence } = await phoneWith(jpeg());
  const photo = (await acquire())!;
  const sound = (await acquire())!;
  const changes: [Partial<ExpenseAttachment>, string][] = [
    [{ bytes: 999 }, "Photo integrity check failed. Preserve the saved expense."],
    [{ sha256: "0".repeat(64) }, "Photo integrity check failed. Preserve the saved expense."],
    [{ id: "../report-2" }, "Invalid photo identifier"],
    [{ mime: "image/png" }, "unavailable"],
  ];
  for (const [change, refusal] of changes) {
    await expect(fieldEvidence(driver, "report-1").verify({ ...photo, ...change })).rejects.toThrow(refusal);
  }

  const uri = `${folder}/${photo.id}.jpg`;
  for (const [bytes, refusal] of [
    [jpeg().fill(8, 999), "Photo integrity check failed."],
    [png(), "Photo integrity check failed."],
    [new Uint8Array(1000), "Use a JPEG or PNG photo."],
  ] as const) {
    await phone.files.delete(uri);
    await phone.files.createFile(uri, bytes);
    await expect(verifyFieldEvidence(driver, "report-1", [sound, photo])).rejects.toThrow(refusal);
  }
});

test("photos are forgotten with their report, and no others", async () => {
  const { acquire, fieldEvidence, forgetFieldPhotos } = await phoneWith(jpeg());
  const [first, second, other] = [(await acquire())!, (await acquire())!, (await acquire())!];
  await forgetFieldPhotos(driver, "report-2", [first]);
  await forgetFieldPhotos(driver, "report-1", [first]);
  await forgetFieldPhotos(driver, "report-1", [first, second]);
  const { verify } = fieldEvidence(driver, "report-1");
  await verify(other);
  for (const photo of [first, second]) await expect(verify(photo)).rejects.toThrow("unavailable");
});

test("only an owner and a report with plain ids have a folder", async () => {
  const { acquireFieldPhoto, fieldEvidence, verifyFieldEvidence } = await phoneWith(jpeg());
  const wrong = ["", "a".repeat(101), "..", "a/b"];
  for (const id of wrong) {
    expect(() => fieldEvidence(driver, id)).toThrow("invalid");
    expect(() => fieldEvidence({ ...driver, userId: id }, "report-1")).toThrow("invalid");
    await expect(verifyFieldEvidence({ ...driver, companyId: id }, "report-1", [])).rejects.toThrow(
      "invalid",
    );
    await expect(acquireFieldPhoto(driver, id, "camera")).rejects.toThrow("invalid");
  }
  await verifyFieldEvidence(driver, "a".repeat(100), []);
});

test("cancelling gives no photo, and the packaged sample stands in for one", async () => {
  const { phone, acquire, fieldEvidence } = await phoneWith(jpeg());
  phone.camera.pictures = null;
  expect([await acquire("camera"), await acquire("library")]).toEqual([null, null]);

  const sample = (await acquire("sample"))!;
  await fieldEvidence(driver, "report-1").verify(sample);
  phone.failNext("pictures.samplePhoto");
  await expect(acquire("sample")).rejects.toThrow("unavailable");
});
