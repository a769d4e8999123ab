/*
 * Drives the office's charge screen on a sample book, from entering rates to the saved charge and
 * its margin. The tests check that a trip is charged once even when a request is lost on the way,
 * that a review made on older records can't be confirmed, and that unsaved entries hold the user
 * on the trip. The last two open trips that already have a charge, one with an owner's correction
 * pending and one with costs too large to add.
 */
import { cleanup, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import TripChargesPreview from "../../../routes/trip-charges-preview";
import { at } from "../../../test-support/records/money";
import { approvedFuel, charged, corrected } from "../../../test-support/records/sample-events";
import { pick } from "../../../test-support/screens/forms";
import { enter, isEnabled, press, tick } from "../../../test-support/screens/hands";
import { goBack, isLeft, openSample } from "../../../test-support/screens/sample-screens";
import { createSampleBook, type SampleBook } from "../../../test-support/workspaces/sample-book";

// Only Date is faked, so the waiting done by the findBy queries still works.
beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"], now: new Date(at(1000)) }));
afterEach(cleanup);
afterEach(() => void vi.useRealTimers());

const open = (book: SampleBook) => openSample(book, "/trip-charges-preview", TripChargesPreview);

/**
 * An empty rate skips the field, which lets a test review a form whose rate was never entered. The
 * hauling picker must still be unchosen, since it is found by that text.
 */
async function enterCharges(rate: string) {
  if (rate !== "") await enter("Material rate 1 in pesos", rate);
  await pick("Hauling treatment: Choose hauling treatment", "Separate hauling fee");
  await enter("Hauling fee in pesos", "1200");
  await enter("Charge review note", "As agreed");
  await tick();
  await press("Review trip charges");
}

test("a delivery is charged once, and then shows what it earned", async () => {
  // Approved fuel of ₱7,000 gives the trip a cost, so that the margin after charging can be
  // checked.
  await open(await createSampleBook(...approvedFuel("fuel-1", "7000")));
  await enterCharges("");
  expect(screen.getByRole("alert").textContent).toBe("Use plain nonnegative pesos with at most two decimals");
  await enter("Material rate 1 in pesos", "850.50");
  // Editing a field takes the old error away, before any new review.
  expect(screen.queryByRole("alert")).toBeNull();
  await tick();
  await press("Review trip charges");
  const card = screen.getByRole("heading", { name: "Confirm trip charges?" }).parentElement!;
  // 6 m3 × ₱850.50 = ₱5,103.00, and the ₱1,200.00 fee brings it to ₱6,303.00. The parts run
  // together because textContent puts nothing between elements.
  expect(card.textContent).toContain(
    "Washed sand · ₱5,103.006 m3 × ₱850.50 per m3Separate hauling fee · ₱1,200.00Total trip charges: ₱6,303.00",
  );
  await press("Confirm trip charges");

  await screen.findByText("Trip charges saved locally. No collection or cash movement.");
  screen.getByText("Charge review already saved for this trip. A second copy is blocked.");
  // ₱6,303 charged less ₱7,000 of fuel: a loss is shown as it is, not cut off at zero.
  screen.getByText("-₱697.00");
  expect(screen.queryByRole("button", { name: "Review trip charges" })).toBeNull();
  await pick("Charge trip: LAB-001 · Sample Builders", "LAB-002 · Example Construction");
  screen.getByRole("heading", { name: "Example Construction" });
  screen.getByRole("heading", { name: "Trip margin unavailable" });
  // The trip just chosen has no charge, so the form is back, but empty and not ready for review.
  expect(isEnabled("Review trip charges")).toBe(false);
});

// The rows give the moment of loss, the message after reading again and the button to press next.
// With "answer" the charges were already saved and only the reply was lost, so there is no next
// step.
test.for([
  ["retain", "Local expense records checked.", "Confirm trip charges"],
  ["commit", "Original request retained. Review it before continuing.", "Continue original charge review"],
  ["answer", "Original request confirmed in local records.", null],
] as const)("charges that were lost at %s are saved once", async ([moment, message, next]) => {
  const book = await createSampleBook();
  await open(book);
  // Deliberately not the first trip, so the last checks can tell whether the screen follows the
  // charge.
  await pick("Charge trip: LAB-001 · Sample Builders", "LAB-003 · Practice Hardware");
  await enterCharges("100");
  book.loseNext(moment);
  await press("Confirm trip charges");
  await press("Read local records");
  await screen.findByText(message);
  if (next) await press(next);
  await screen.findByText(/already saved for this trip/);
  // The screen opens on another trip, and has turned to the one that was charged.
  screen.getByRole("button", { name: "Charge trip: LAB-003 · Practice Hardware" });
  // 8 m3 × ₱100 plus the ₱1,200 fee is ₱2,000, or 200,000 centavos. The list has one entry, so the
  // retry added no second charge.
  expect((await book.read()).book.charges).toMatchObject([{ tripId: "LAB-003", totalCentavos: 200_000 }]);
});

test("a fee that no longer counts is not charged, and a rate that was emptied again holds nobody", async () => {
  const book = await createSampleBook();
  await open(book);
  // Typing and deleting leaves an empty string as the rate, which must count as no entry. The trip
  // picker therefore stays enabled.
  await enter("Material rate 1 in pesos", "5{Backspace}");
  expect(isEnabled("Charge trip: LAB-001 · Sample Builders")).toBe(true);
  await enterCharges("100");
  await press("Back to charges");
  // The ₱1,200 typed earlier belongs to the separate fee and must drop out once hauling is
  // included.
  await pick("Hauling treatment: Separate hauling fee", "Included in material rates");
  expect(isEnabled("Charge trip: LAB-001 · Sample Builders")).toBe(false);
  // Going back with entries in the form asks first, and "Keep editing" must leave them as they
  // were.
  goBack();
  await press("Keep editing");
  await tick();
  await press("Review trip charges");
  await press("Confirm trip charges");
  await screen.findByText(/already saved for this trip/);
  // 6 m3 × ₱100 = ₱600, or 60,000 centavos, with no trace of the fee.
  expect((await book.read()).book.charges).toMatchObject([{ totalCentavos: 60_000 }]);
  goBack();
  // Saving emptied the form, so this time going back leaves without a question.
  expect(isLeft()).toBe(true);
});

test("charges that were reviewed before others were saved are reviewed again", async () => {
  const book = await createSampleBook();
  await open(book);
  await enterCharges("100");
  // Any newer record will do, even fuel: the review was made against the book as it stood before.
  await book.post(...approvedFuel("fuel-1", "700"));
  await press("Confirm trip charges");
  await press("Read local records");
  await screen.findByText("Local expense records checked.");
  expect(isEnabled("Confirm trip charges")).toBe(false);
});

test("a correction under way is settled by the owner, and leaves everything in sight", async () => {
  const book = await createSampleBook(charged("100"));
  // A second user of the same book stands in for the owner. The request is lost at commit, so it
  // stays retained when the office screen opens.
  const owner = book.open();
  await owner.read();
  book.loseNext("commit");
  await owner.submit(corrected("90"));
  await open(book);
  screen.getByText(
    "Resolve the retained request in its original expense, fuel, checklist or owner Charge corrections workspace first.",
  );
  // The pending correction blocks a change of trip, yet the saved charge can still be read.
  expect(isEnabled("Charge trip: LAB-001 · Sample Builders")).toBe(false);
  screen.getByRole("heading", { name: "Saved charge review" });
});

test("a charged trip whose costs can't be added up leaves the way to the others", async () => {
  const most = "90000000000000";
  await open(
    await createSampleBook(...approvedFuel("fuel-1", most), ...approvedFuel("fuel-2", most), charged("100")),
  );
  expect(screen.getByRole("alert").textContent).toBe(
    "Expense summary unavailable. Keep the saved claims; no partial total is shown.",
  );
  expect(isEnabled("Read local records")).toBe(true);
  // The form must stay away while the figures fail, because this trip already has a charge.
  expect(screen.queryByRole("button", { name: "Review trip charges" })).toBeNull();
  await pick("Charge trip: LAB-001 · Sample Builders", "LAB-002 · Example Construction");
  expect(screen.queryByRole("alert")).toBeNull();
  screen.getByRole("button", { name: "Review trip charges" });
});
