/*
 * Tests the evidence rows against a test database, with a second company beside the first to show
 * that rows stay apart. One test covers verified photos and deliveries, with their duplicates and
 * the limit per report. The other covers the record that a reviewer was shown a photo.
 */
import { expect, test } from "vitest";
import { at, COMPANY, driver, office } from "../../../test-support/records/money";
import { createFieldDatabase } from "../../../test-support/server/field-server";
import type { EvidenceRows, ProofRead, VerifiedEvidence } from "../../field-protocol/server-ports";
import { evidenceRows } from "./evidence-rows";

const photo = (n: number): VerifiedEvidence => ({
  authorId: driver.userId,
  sourceId: "report-1",
  wireSha256: "wire",
  photoId: `photo-${n}`,
  sha256: `sha-${n}`,
  bytes: 1000 + n,
  mime: "image/jpeg",
  verifiedAt: at(n),
});
const read: ProofRead = {
  reviewerId: office.userId,
  sessionId: "session-1",
  authorId: driver.userId,
  sourceId: "report-1",
  wireSha256: "wire",
  photoId: "photo-1",
  photoSha256: "sha-1",
};

/**
 * Each call makes its own database, and each use of the result is one transaction on it, so a test
 * can go on after a refused write.
 */
const createRows = () => {
  const { transaction } = createFieldDatabase();
  return <Result>(work: (rows: EvidenceRows, ofSouth: EvidenceRows) => Promise<Result>) =>
    transaction((tx) => work(evidenceRows(tx, COMPANY), evidenceRows(tx, "south")));
};

test("a report's photos are written down once, and read by its company alone", async () => {
  const within = createRows();
  await within(async (rows, ofSouth) => {
    // Eight photos, numbered 0 to 7, are as many as one report may have.
    const photos = Array.from({ length: 8 }, (_, n) => photo(n));
    for (const row of photos) await rows.addVerified(row);
    expect(await rows.verified(driver.userId, "report-1")).toEqual(photos);
    for (const others of [
      ofSouth.verified(driver.userId, "report-1"),
      rows.verified(office.userId, "report-1"),
    ]) {
      expect(await others).toEqual([]);
    }
    await rows.addDelivery({ sourceId: "report-1", authorId: driver.userId });
  });
  // Another author does not make the delivery a new one: the source id is already taken within the
  // company.
  const again = within((rows) => rows.addDelivery({ sourceId: "report-1", authorId: "driver-2" }));
  await expect(again).rejects.toThrow(/unique/i);
  await expect(within((rows) => rows.addVerified(photo(1)))).rejects.toThrow(/unique/i);

  // The ninth photo can still be written; it is the next read that refuses the report.
  await within((rows) => rows.addVerified(photo(8)));
  await expect(within((rows) => rows.verified(driver.userId, "report-1"))).rejects.toThrow("unavailable");
});

test("a photo counts as seen for one reviewer, sign-in and upload, until the link expires", () =>
  createRows()(async (rows, ofSouth) => {
    await rows.addProofRead({ ...read, issuedAt: at(0), expiresAt: at(60) });
    expect(await rows.hasProofRead(read, at(59))).toBe(true);
    // The moment of expiry itself no longer counts.
    expect(await rows.hasProofRead(read, at(60))).toBe(false);
    expect(await ofSouth.hasProofRead(read, at(1))).toBe(false);
    // Changes one of the seven fields at a time, so a field left out of the query would make this
    // fail.
    for (const name of Object.keys(read)) {
      expect(await rows.hasProofRead({ ...read, [name]: "another" }, at(1))).toBe(false);
    }
  }));
