/*
 * Takes expense photos from an in-memory phone and proves them again from the app's own folder.
 * The two tests stand on both sides of the size limit: 8,388,608 bytes are accepted, one more is
 * refused.
 */
import { expect, test } from "vitest";
import { createMemoryPhone } from "../../../test-support/phone/phone";
import { createExpensePhotos } from "./create-expense-photos";

const TAKEN = "file:///camera/taken.jpg";

async function phoneWith(length: number) {
  const phone = createMemoryPhone();
  const bytes = new Uint8Array(length).fill(7);
  // The file begins as a JPEG does; the remaining bytes are mere filler.
  bytes.set([0xff, 0xd8, 0xff]);
  await phone.files.createFile(TAKEN, bytes);
  phone.camera.pictures = [TAKEN];
  return { phone, ...createExpensePhotos(phone) };
}

test("a photo is kept for good, and each is proved in turn", async () => {
  const { phone, acquireExpensePhoto, verifyExpensePhoto, verifyExpensePhotos } = await phoneWith(8_388_608);
  const first = (await acquireExpensePhoto("camera"))!;
  const second = (await acquireExpensePhoto("library"))!;
  const uri = `file:///documents/expense-evidence/${second.id}.jpg`;
  expect(await verifyExpensePhoto(second)).toBe(uri);
  await verifyExpensePhotos([first, second]);
  // Only the second photo is deleted, so the failure below shows that checking goes on after the
  // first has passed.
  await phone.files.delete(uri);
  await expect(verifyExpensePhotos([first, second])).rejects.toThrow("Photo unavailable or too large.");
});

test("each failure says what to do instead", async () => {
  const { phone, acquireExpensePhoto } = await phoneWith(8_388_609);
  await expect(acquireExpensePhoto("camera")).rejects.toThrow("Photo unavailable or too large.");
  phone.camera.pictures = [];
  await expect(acquireExpensePhoto("library")).rejects.toThrow("No readable sample photo was selected.");
  // There is still no picture to take, yet the message is about the permission: that is checked
  // first.
  phone.camera.permission.granted = false;
  await expect(acquireExpensePhoto("camera")).rejects.toThrow(
    "Camera permission is unavailable. Your entries are kept; choose a sample photo instead.",
  );
});
