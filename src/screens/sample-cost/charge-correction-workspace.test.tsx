/*
 * Drives the owner's correction screen as a user would, on a sample book that each test fills with
 * its own records. The tests follow a correction from entry through review and confirmation to the
 * saved history, and check both the text on screen and, where it matters, the records in the book.
 * They also lose a request at different moments, save a competing correction behind the screen and
 * make the costs too large to add.
 */
import { cleanup, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import ChargeCorrectionsPreview from "../../../routes/charge-corrections-preview";
import {
  allocateReceipt,
  at,
  customerOpening,
  event,
  recordReceipt,
} from "../../../test-support/records/money";
import { approvedFuel, charged, corrected } from "../../../test-support/records/sample-events";
import { pick } from "../../../test-support/screens/forms";
import { cardOf, enter, isEnabled, line, press, tick } from "../../../test-support/screens/hands";
import { openSample } from "../../../test-support/screens/sample-screens";
import { createSampleBook, type SampleBook } from "../../../test-support/workspaces/sample-book";
import { openingSourceId } from "../../money-book/receipts/opening-parts";
import {
  receiptCustomers,
  sampleChargeTrip,
  sampleExpenseOffice,
  sampleExpenseOwner,
} from "../../workspaces/sample-money/fixtures";

// Only Date is faked. Real timers keep running, which the polling of the findBy queries depends
// on.
beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"], now: new Date(at(1000)) }));
afterEach(cleanup);
afterEach(() => void vi.useRealTimers());

const open = (book: SampleBook) => openSample(book, "/charge-corrections-preview", ChargeCorrectionsPreview);

/**
 * Expects a form whose hauling treatment is still unchosen, because the picker is found by its
 * "Choose hauling treatment" text. A second call on the same screen therefore needs the form
 * cleared first.
 */
async function enterCorrection(rate: string) {
  await enter("Material rate 1 in pesos", rate);
  await pick("Hauling treatment: Choose hauling treatment", "Included in material rates");
  await enter("Charge correction reason", "Agreed by phone");
  await tick();
  await press("Review charge correction");
}

test("a lower charge gives the newest payments back, and the review stays as it was", async () => {
  const [receiptCustomer] = receiptCustomers;
  const { id: customerId } = receiptCustomer!;
  const facts = { actor: sampleExpenseOffice, receiptCustomer: receiptCustomer! };
  // The seconds make each request id distinct and also date the payment, so the payment at 2 is
  // newer than the one at 1.
  const pay = (receiptId: string, totalAppliedPesos: string, seconds: number) =>
    event(
      allocateReceipt({
        requestId: `pay-${seconds}`,
        customerId,
        receiptId,
        chargeId: "charge-LAB-001",
        totalAppliedPesos,
      }),
      seconds,
      { ...facts, chargeTrip: sampleChargeTrip("LAB-001") },
    );
  // The charge is 6 m3 × ₱1,000 = ₱6,000. The opening credit covers ₱3,000 of it and the bank
  // transfer ₱2,000, so ₱5,000 is applied before the correction.
  await open(
    await createSampleBook(
      event(customerOpening({ customerId, creditPesos: "3000" }), 0, { ...facts, actor: sampleExpenseOwner }),
      event(recordReceipt({ customerId, method: "bank_transfer" }), 0, facts),
      charged("1000"),
      pay(openingSourceId("opening-1", "credit"), "3000", 1),
      pay("receipt-1", "2000", 2),
    ),
  );
  // The same rate as the saved charge, so the review is refused and no confirmation is reached.
  await enterCorrection("1000");
  expect(screen.getByRole("alert").textContent).toBe("Charge correction has no changed rates or hauling.");
  await press("Clear unsaved correction");
  // The new total is 6 × ₱400 = ₱2,400, which is ₱3,600 less than before.
  await enterCorrection("400");
  const card = cardOf("Confirm linked charge correction?");
  expect(card).toContain("LAB-001 · Sample BuildersBefore correction: ₱6,000.00");
  expect(card).toContain("Change in charges: -₱3,600.00Correction reason: Agreed by phoneAppend version 2.");
  // ₱5,000 applied against ₱2,400 leaves ₱2,600 to give back. The newest payment goes first and in
  // full, ₱2,000, and the older credit gives up the remaining ₱600.
  expect(card).toContain(
    "Returns to unapplied: ₱2,600.00OR 1001 · Bank transfer received · ₱2,000.00" +
      "Ledger 12 · Noncash credit; not refundable · ₱600.00Newest applications",
  );
  await press("Confirm charge correction");

  await screen.findByText("Charge correction saved locally. Original review preserved; no cash moved.");
  await line("1 linked owner correction included. Original review: ₱6,000.00.");
  expect(cardOf("Charge version 2 · ₱2,400.00")).toContain("Previous total: ₱6,000.00 · Change: -₱3,600.00");
  expect(cardOf("Saved charge review")).toContain("Total trip charges: ₱6,000.00");
});

// Each row names the moment of loss, the message after reading the records again, and the button
// that finishes the job. After "retain" the correction is confirmed anew, after "commit" the kept
// request is continued, and after "answer" it is already saved, so nothing is left to press.
test.for([
  ["retain", "Local expense records checked.", "Confirm charge correction"],
  [
    "commit",
    "Original request retained. Review it before continuing.",
    "Continue original charge correction",
  ],
  ["answer", "Original request confirmed in local records.", null],
] as const)("a correction that was lost at %s is saved once", async ([moment, message, next]) => {
  const book = await createSampleBook(charged("100", { tripId: "LAB-002" }));
  await open(book);
  screen.getByText(/^No saved charge review for this trip/);
  await pick("Correction trip: LAB-001 · Sample Builders", "LAB-002 · Example Construction");
  await enterCorrection("110");
  book.loseNext(moment);
  await press("Confirm charge correction");
  await press("Read local records");
  await screen.findByText(message);
  if (moment === "commit") {
    // LAB-002 carries 4 m3, so going from ₱100 to ₱110 adds ₱40. No payment was applied to it,
    // hence nothing returns.
    expect(cardOf("Retained original request")).toContain("Change in charges: ₱40.00");
    expect(cardOf("Retained original request")).toContain("Returns to unapplied: ₱0.00Newest applications");
  }
  if (next) await press(next);
  await screen.findByRole("heading", { name: "Charge version 2 · ₱440.00" });
  // A single record shows that the repeated attempt did not append the correction twice.
  expect((await book.read()).book.chargeCorrections).toHaveLength(1);
});

test("a correction that was reviewed before another was saved tells nothing of its effects", async () => {
  // The original charge is version 1, so the first correction expects version 1 and creates
  // version 2. The eleventh creates version 12.
  const corrections = Array.from({ length: 11 }, (_, n) =>
    corrected(`${n + 1}`, { requestId: `correction-${n}`, expectedVersion: n + 1 }, n),
  );
  const book = await createSampleBook(charged("100"), ...corrections.slice(0, 10));
  await open(book);
  await enterCorrection("50");
  // Saved past the screen, whose review still rests on the tenth correction. Confirming it must
  // not go through.
  await book.post(corrections[10]!);
  await press("Confirm charge correction");
  await press("Read local records");
  await screen.findByText("Read current records before confirming release effects.");
  expect(isEnabled("Confirm charge correction")).toBe(false);
  screen.getByText("Showing latest 10 of 11 corrections. Earlier history is retained.");
  const versions = screen.getAllByRole("heading", { name: /^Charge version/ });
  // The newest comes first: rate 11 × 6 m3 = ₱66.00.
  expect(versions[0]!.textContent).toBe("Charge version 12 · ₱66.00");
});

test("a charged trip whose costs can't be added up leaves the way to the others", async () => {
  // In centavos one such claim is 9,000,000,000,000,000, just below the largest integer a number
  // holds exactly. Two of them together pass it.
  const most = "90000000000000";
  await open(
    await createSampleBook(...approvedFuel("fuel-1", most), ...approvedFuel("fuel-2", most), charged("100")),
  );
  expect(screen.getByRole("alert").textContent).toBe(
    "Expense summary unavailable. Keep the saved claims; no partial total is shown.",
  );
  expect(isEnabled("Read local records")).toBe(true);
  // Failed sums must not be taken for a trip without a charge, or the screen would send the owner
  // to create one that exists.
  expect(screen.queryByText(/^No saved charge review/)).toBeNull();
  await pick("Correction trip: LAB-001 · Sample Builders", "LAB-002 · Example Construction");
  screen.getByText(/^No saved charge review for this trip/);
});
