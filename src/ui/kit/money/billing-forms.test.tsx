/*
 * Drives the allocation, refund, write-off and opening forms as a user would, finding fields and
 * buttons by their words, and compares the screen with the drafts in the entries store. Most of
 * what is checked is when a tick holds: editing an allocation or an opening balance takes it back,
 * while a refund or write-off keeps it. The sums that the forms show are checked against centavos
 * passed in as props. Each form must be taken off the screen before the next is shown in the same
 * test, or queries by words could meet both.
 */
import { act, cleanup, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { uuid } from "../../../../test-support/records/field";
import { pick, showForm } from "../../../../test-support/screens/forms";
import { enter, entered, isEnabled, isTicked, tick } from "../../../../test-support/screens/hands";
import type { CustomerSettlement } from "../../../money-book/views/customer-settlement";
import { createEntries } from "../entries";
import { AllocationForm, emptyAllocationDraft, type AllocationFormProps } from "./allocation-form";
import { emptyOpeningDraft, OpeningForm } from "./opening-form";
import { emptyRefundDraft, RefundForm } from "./refund-form";
import { emptyWriteOffDraft, WriteOffForm } from "./write-off-form";

afterEach(cleanup);

/**
 * Does nothing, because these tests look at whether the review button is enabled and don't go past
 * it.
 */
const review = () => {};
/** A charge is named by the whole id of its trip, as in the records behind it. */
const TRIP = uuid(7);

/** Two receipts, of which each has paid a part of the trip's charge, and a debt from before. */
const settlement = {
  receipts: [
    { id: "r1", unapplied: 50_000 },
    { id: "r2", unapplied: 0 },
  ],
  charges: [
    { id: "c1", tripId: TRIP, due: 120_000 },
    { id: "c2", opening: true, tripId: "", due: 900_000 },
  ],
  applications: [
    { receiptId: "r1", chargeId: "c1", activeCentavos: 30_000 },
    { receiptId: "r1", chargeId: "c1", activeCentavos: 10_050 },
    { receiptId: "r2", chargeId: "c1", activeCentavos: 70_000 },
    { receiptId: "r1", chargeId: "c2", activeCentavos: 1_000 },
  ],
} as unknown as CustomerSettlement;

/**
 * The overrides are spread last, so a test can replace any prop. One that passes its own entries
 * must keep hold of them, since the store returned here is then not the one on the screen.
 */
function showAllocation(form: Partial<AllocationFormProps> = {}) {
  const entries = createEntries(emptyAllocationDraft());
  const references = { r1: "OR 101", r2: "OR 102" };
  showForm((choose) => (
    <AllocationForm {...{ entries, value: settlement, references, choose, review }} {...form} />
  ));
  return entries;
}
/**
 * Relies on the amount being the element right after its words, as `AmountLine` lays them out. The
 * query trims the space at the end of the label, so the words are given without it.
 */
const amountAfter = (words: string) => screen.getByText(words).nextSibling?.textContent;

test("a payment is applied to one charge, by what this receipt has paid of it in all", async () => {
  const entries = showAllocation();
  // With nothing chosen no application matches, and the sum of none is zero.
  expect(amountAfter("Already applied from this receipt to this charge:")).toBe("₱0.00");
  await pick("Payment receipt: Choose receipt", "OR 101 · Available ₱500.00");
  await pick("Trip charge: Choose customer charge", `${TRIP} · Due ₱1,200.00`);
  expect(amountAfter("Available from receipt:")).toBe("₱500.00");
  expect(amountAfter("Remaining charge due:")).toBe("₱1,200.00");
  // 30,000 + 10,050 = 40,050 centavos. The 70,000 from the other receipt and the 1,000 paid on the
  // other charge must stay out of it.
  expect(amountAfter("Already applied from this receipt to this charge:")).toBe("₱400.50");
  await enter("Total applied to this charge (PHP)", "900");
  await tick();
  expect(isEnabled("Review payment application")).toBe(true);
  // The note changes no money, yet even this edit takes back the tick.
  await enter("Application note", "Paid");
  expect([isTicked(), isEnabled("Review payment application")]).toEqual([false, false]);

  await tick();
  // The total was meant for the first charge, so it goes together with the tick. The note and the
  // receipt aren't tied to the charge and stay.
  await pick(`Trip charge: ${TRIP}`, "Opening debt · Due ₱9,000.00");
  screen.getByRole("button", { name: "Trip charge: Opening debt" });
  expect(entries.getSnapshot()).toMatchObject({ chargeId: "c2", total: "", reviewed: false, note: "Paid" });
});

test("a receipt that the customer no longer has is not applied", async () => {
  // The charge exists and the check is ticked, which leaves the unknown receipt as the one reason
  // for the button to be disabled.
  const entries = createEntries({
    ...emptyAllocationDraft(),
    receiptId: "gone",
    chargeId: "c1",
    reviewed: true,
  });
  showAllocation({ entries });
  screen.getByRole("button", { name: "Payment receipt: Choose receipt" });
  expect(isEnabled("Review payment application")).toBe(false);
});

test("a refund and a write-off need the user's word, which later edits leave to the screen", async () => {
  const refund = createEntries(emptyRefundDraft());
  const { unmount } = showForm((choose) => <RefundForm entries={refund} choose={choose} review={review} />);
  // Ticked before the other entries on purpose: the snapshot below still has `verified: true`
  // after the method and the total came in.
  await tick();
  expect(isEnabled("Review refund")).toBe(false);
  await pick("Refund method: Choose payment method", "Cash");
  await enter("Total refunded to date (PHP)", "250");
  expect(isEnabled("Review refund")).toBe(true);
  expect(refund.getSnapshot()).toMatchObject({ total: "250", method: "cash", verified: true });
  unmount();

  const writeOff = createEntries(emptyWriteOffDraft());
  showForm(() => <WriteOffForm entries={writeOff} reversing={false} review={review} />);
  await tick();
  await enter("Total active write-off (PHP)", "80");
  expect(isEnabled("Review adjustment")).toBe(true);
});

test("a total says what it counts already, and what it would add", async () => {
  const entries = createEntries({ ...emptyRefundDraft(), total: "300" });
  const { unmount } = showForm((choose) => (
    <RefundForm entries={entries} refunded={80_000} {...{ choose, review }} />
  ));
  // Goes up from the words to their line, and from there to the block around it, to read both sums
  // as one text.
  const sums = () => screen.getByText(/ so far:$/).parentElement?.parentElement?.textContent;
  // The entered total of 300 is below the ₱800.00 already refunded, and the refund is shown as
  // zero and not as a negative amount.
  expect(sums()).toMatch("Refunded so far: ₱800.00This refund: ₱0.00");
  // The store is changed from outside an event of the screen, so `act` lets React render before
  // the text is read. A total of 1,100 less the 800 refunded leaves ₱300.00.
  act(() => entries.change({ total: "1100" }));
  expect(sums()).toMatch("Refunded so far: ₱800.00This refund: ₱300.00");
  unmount();

  const charge = { writtenOff: 0, due: 500_000 };
  showForm(() => (
    <WriteOffForm entries={createEntries(emptyWriteOffDraft())} reversing={false} {...{ charge, review }} />
  ));
  expect(sums()).toMatch("Written off so far: ₱0.00Still due: ₱5,000.00");
});

test("a write-off is taken back whole", () => {
  // Reversing offers no total to enter, since no part of a write-off can be kept this way.
  showForm(() => <WriteOffForm entries={createEntries(emptyWriteOffDraft())} reversing review={review} />);
  screen.getByRole("heading", { name: "Reverse an incorrect write-off" });
  expect(screen.queryByLabelText("Total active write-off (PHP)")).toBeNull();
});

test("opening balances are confirmed as they stand, the customer's apart from the driver's", async () => {
  // Both targets share this one draft. The driver's form must neither show nor lose the customer's
  // debt, and the custody entered there must still be in the draft after the customer's form has
  // replaced it.
  const entries = createEntries({ ...emptyOpeningDraft(), debt: "100" });
  const show = (target: "customer" | "driver") =>
    showForm(() => <OpeningForm entries={entries} target={target} review={review} />);
  const { unmount } = show("driver");
  expect(screen.queryByLabelText("Opening debt (PHP)")).toBeNull();
  await tick();
  expect(isEnabled("Review opening balances")).toBe(true);
  await enter("Opening driver custody (PHP)", "5");
  expect([isTicked(), isEnabled("Review opening balances")]).toEqual([false, false]);
  unmount();

  show("customer");
  expect(entered("Opening debt (PHP)")).toBe("100");
  expect(screen.queryByLabelText("Opening driver custody (PHP)")).toBeNull();
  expect(entries.getSnapshot()).toMatchObject({ debt: "100", custody: "5" });
});
