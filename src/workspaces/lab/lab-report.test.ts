/*
 * Follows a delivery report from its entry to the stored row and back, on a phone and a database
 * held in memory. Capturing copies the photo, hashes with the phone's crypto and inserts the row,
 * and each of these comes in as a function, so a test can make one fail. The tests cover the
 * stored form, the order in which missing things are told, and that a failure before the insert
 * leaves no row behind.
 */
import { expect, test } from "vitest";
import { createMemoryPhone } from "../../../test-support/phone/phone";
import { createMemoryStorage } from "../../../test-support/phone/storage";
import { createLabDatabase, type LabReportRow } from "../../storage/create-lab-database";
import { captureReport, savedReportDetails, validateReport, type LabReportEntry } from "./lab-report";
import { persistPhoto } from "./persist-photo";

const NOW = "2026-03-02T01:00:00.000Z";
/**
 * 15 × 1,024 × 1,024 bytes: a photo of exactly this size is still taken, and one byte more is
 * refused.
 */
const LARGEST = 15_728_640;

/**
 * Each test gets a phone, a database and a camera photo of its own, so a planned failure or a
 * stored report does not reach the next test.
 */
async function start() {
  const { files, crypto, failNext } = createMemoryPhone();
  const lab = createLabDatabase(createMemoryStorage());
  const photoUri = "file:///camera/1.jpg";
  await files.createFile(photoUri, Uint8Array.of(0xff, 0xd8, 0xff));
  const entry = (changes: Partial<LabReportEntry> = {}): LabReportEntry => ({
    tripId: "LAB-002",
    quantity: "2.5",
    receiver: " Juan Santos ",
    photoUri,
    ...changes,
  });
  // Each call asks for a new request id, so two captures of the same entry are two reports.
  const capture = (changes?: Partial<LabReportEntry>) =>
    captureReport(entry(changes), crypto.randomUuid(), NOW, {
      persistPhoto: (source, id) => persistPhoto(files, source, id),
      hash: crypto.sha256,
      insert: lab.insertReport,
    });
  return { files, failNext, lab, entry, capture };
}

test("a report is stored with its own copy of the photo, and read back as it was entered", async () => {
  const { files, lab, entry, capture } = await start();
  const row = await capture();
  // The camera's file is removed before anything is read back. The bytes found below can then only
  // come from the report's own copy.
  await files.delete(entry().photoUri);
  expect(await lab.listReports()).toEqual([row]);
  // Compared as text, so the order of the keys counts too. The receiver has lost the spaces around
  // it, and the photo has the id of the request.
  expect(row.payload).toBe(
    `{"protocolVersion":1,"requestId":"${row.id}","tripId":"LAB-002","quantity":"2.5","unit":"m3",` +
      `"receiver":"Juan Santos","photoId":"${row.id}","capturedAt":"${NOW}"}`,
  );
  expect(row.photo_uri).toBe(`file:///documents/delivery-evidence/${row.id}.jpg`);
  expect(await files.readBytes(row.photo_uri)).toEqual(Uint8Array.of(0xff, 0xd8, 0xff));
  expect(savedReportDetails(row)).toEqual({ quantity: "2.5 m³", receiver: "Juan Santos" });

  // Each change spoils one thing: text that does not parse, a list, a quantity of zero, a blank
  // receiver, or a column that no longer agrees with the payload, be it by one millisecond.
  const forged: Partial<LabReportRow>[] = [
    { payload: "{" },
    { payload: "[]" },
    { payload: row.payload.replace("2.5", "0.0") },
    { payload: row.payload.replace("Juan Santos", "  ") },
    { trip_id: "LAB-001" },
    { id: "another" },
    { created_at: "2026-03-02T01:00:00.001Z" },
  ];
  for (const change of forged) expect(savedReportDetails({ ...row, ...change })).toBeUndefined();
});

test("the first thing that is missing in a report is told", async () => {
  const { entry } = await start();
  const messageOf = (changes: Partial<LabReportEntry>) => validateReport(entry(changes));
  // The smallest and the largest quantity, and one with leading zeros, which is accepted as it
  // stands.
  for (const quantity of ["0.001", "999.999", "007"]) expect(messageOf({ quantity })).toBeUndefined();
  // At most three digits may stand on each side of the point, with nothing around them, not even a
  // line break. The receiver is empty too, which shows that the quantity is told first.
  for (const quantity of ["0", "0.000", "1000", "1.2345", ".5", "5.", " 5", "5\n"])
    expect(messageOf({ quantity, receiver: "" }), quantity).toMatch(/^Enter a quantity above 0/);
  // The limit of 80 counts after trimming: this text has 82 characters with its spaces and passes.
  expect(messageOf({ receiver: ` ${"a".repeat(80)} ` })).toBeUndefined();
  for (const receiver of ["  ", "a".repeat(81)])
    expect(messageOf({ receiver, photoUri: "" })).toMatch(/^Enter the sample receiver/);
  for (const photoUri of ["", "https://photos.test/1.jpg"])
    expect(messageOf({ photoUri })).toBe("Take a sample delivery photo before saving.");
  // The quantity is missing as well, but the assignment is looked at before it.
  expect(messageOf({ tripId: "LAB-004", quantity: "" })).toBe("Choose a sample assignment first.");
});

test("no report is stored without its photo, whole", async () => {
  const { files, failNext, lab, capture } = await start();
  // Just outside both ends of what is accepted: an empty file, and one byte above the largest.
  for (const bytes of [0, LARGEST + 1]) {
    const photoUri = `file:///camera/${bytes}.jpg`;
    await files.createFile(photoUri, new Uint8Array(bytes));
    await expect(capture({ photoUri })).rejects.toThrow(/^Photo is missing or too large/);
  }
  failNext("files.md5");
  await expect(capture()).rejects.toThrow(/^Photo could not be read/);

  const { copy } = files;
  // A full disk that cuts the copy short without a word.
  files.copy = async (_from, to) => files.createFile(to, Uint8Array.of(0xff));
  await expect(capture()).rejects.toThrow(/^Photo copy could not be verified/);
  // The real copy is put back, so that the next failure comes from the move and not from a copy
  // cut short.
  files.copy = copy;
  failNext("files.move", "after");
  await expect(capture()).rejects.toThrow();
  // None of the five failed captures above has left a row.
  expect(await lab.listReports()).toEqual([]);

  await files.createFile("file:///camera/largest.jpg", new Uint8Array(LARGEST));
  await capture({ photoUri: "file:///camera/largest.jpg" });
  // A second report on the same trip is refused by a UNIQUE rule of the database, though its photo
  // is fine, and the first report stays.
  await expect(capture()).rejects.toThrow(/UNIQUE/);
  expect(await lab.listReports()).toHaveLength(1);
});
