/*
 * Exercises the refund screen as the owner and the history screen as the office, against a sample
 * book filled with ready-made events. A payment of ₱1,000 is the common starting point, and a
 * numbered refund helper adds earlier or competing refunds to it. The tests cover what may be
 * refunded, recovery when saving breaks off at different moments, a review overtaken by other
 * records, and what the office may see and do.
 */
import { cleanup, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import RefundHistory from "../../../routes/refund-history-preview";
import Refunds from "../../../routes/refunds-preview";
import { at, customerOpening, event, recordReceipt, recordRefund } from "../../../test-support/records/money";
import { pick } from "../../../test-support/screens/forms";
import { enter, entered, isEnabled, press, tick } from "../../../test-support/screens/hands";
import { goBack, isLeft, openSample } from "../../../test-support/screens/sample-screens";
import { createSampleBook, type SampleBook } from "../../../test-support/workspaces/sample-book";
import type { MoneyCommand } from "../../money-book/model/commands";
import {
  receiptCustomers,
  sampleExpenseOffice,
  sampleExpenseOwner,
} from "../../workspaces/sample-money/fixtures";

// Just Date is faked, so that queries which wait for the screen still run on real timers.
beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"], now: new Date(at(1000)) }));
afterEach(cleanup);
afterEach(() => void vi.useRealTimers());

const [receiptCustomer] = receiptCustomers;
const { id: customerId } = receiptCustomer!;
/**
 * The seconds set when the event happened, which keeps several events of one test in order.
 */
const ownerRecords = (command: MoneyCommand, seconds = 0) =>
  event(command, seconds, { actor: sampleExpenseOwner, receiptCustomer: receiptCustomer! });
/** The customer paid ₱1,000. */
const paid = event(recordReceipt({ customerId, amountPesos: "1000" }), 0, {
  actor: sampleExpenseOffice,
  receiptCustomer: receiptCustomer!,
});
/**
 * The command states the total refunded to date, not the new amount. So refund(40) brings the
 * total to ₱400, and refund(1) to refund(21) in a row add ₱10 each and end at ₱210.
 */
const refund = (count: number) =>
  ownerRecords(
    recordRefund({
      requestId: `refund-${count}`,
      reference: `RF ${count}`,
      customerId,
      totalRefundedPesos: `${count * 10}`,
    }),
    count,
  );

const open = (book: SampleBook) => openSample(book, "/refunds-preview", Refunds);

/**
 * Takes the total to date and goes as far as the review. A receipt must be picked first, because
 * the entry form is shown for a chosen receipt.
 */
async function enterRefund(total: string) {
  await enter("Total refunded to date (PHP)", total);
  await enter("Refund date (YYYY-MM-DD)", "2027-03-01");
  await pick("Refund method: Choose payment method", "Cash");
  await enter("Refund reference", "RF 100");
  await enter("Refund verification reason", "Paid twice");
  await tick();
  await press("Review refund");
}

test("only what is new of a refund is recorded, from money that is there", async () => {
  const opening = customerOpening({ customerId });
  // Of the ₱1,000 paid, refund(40) has taken ₱400, which leaves the ₱600 offered for OR 1001
  // below.
  const book = await createSampleBook(ownerRecords(opening), paid, refund(40));
  await open(book);
  await press("Refund receipt: Choose original receipt");
  // The opening credit of ₱50 was never paid in money, so it can't be refunded.
  screen.getByRole("button", { name: /^Ledger 12 · .*₱100.00 available$/ });
  await press("OR 1001 · ₱600.00 available");
  // One peso above the ₱1,000 received, so the limit is the receipt's original money and the entry
  // is refused.
  await enterRefund("1001");
  expect(screen.getByRole("alert").textContent).toBe(
    "Refund total must be positive and within original money received",
  );
  await press("Clear unsaved refund");
  // Clearing the entry also dropped the chosen receipt, so it has to be picked again.
  await pick("Refund receipt: Choose original receipt", "OR 1001 · ₱600.00 available");
  // A total of 600 with 400 already refunded makes a new refund of ₱200 and leaves ₱400 of the
  // ₱1,000.
  await enterRefund("600");
  const card = screen.getByRole("heading", { name: "Confirm refund?" }).parentElement!;
  expect(card.textContent).toContain(
    "New refund: ₱200.00Total refunded after: ₱600.00Receipt available after: ₱400.00",
  );
  // The history gives way while a refund awaits confirmation and returns once it is saved.
  expect(screen.queryByRole("heading", { name: "Refund history" })).toBeNull();
  await press("Confirm refund");
  await screen.findByText(/^Refund recorded locally/);
  screen.getByText("2 verified customer refunds");
  screen.getByRole("button", { name: "Refund receipt: Choose original receipt" });
});

// Each row names the moment of the loss, the message after reading the records, and the button
// that finishes the job. Lost at retain, the refund must be confirmed again; at commit, the
// retained request is continued; at answer, it is already recorded and no button is needed.
test.for([
  ["retain", "Local refund records checked.", "Confirm refund"],
  ["commit", "Original request retained. Review it before continuing.", "Continue original refund"],
  ["answer", "Original request confirmed in local records.", null],
] as const)("a refund that was lost at %s is recorded once", async ([moment, message, next]) => {
  const book = await createSampleBook(paid);
  await open(book);
  await pick("Refund receipt: Choose original receipt", "OR 1001 · ₱1,000.00 available");
  await enterRefund("300");
  book.loseNext(moment);
  await press("Confirm refund");
  // Going back with the outcome unknown asks first, and the screen stays open when told to keep
  // editing.
  goBack();
  await press("Keep editing");
  await press("Read local records");
  await screen.findByText(message);
  // Balances that may be about to change are not shown.
  expect(screen.queryByText("Customer money") === null).toBe(moment === "commit");
  if (next) await press(next);
  await screen.findByText("1 verified customer refunds");
  // The payment made revision 1 and the refund revision 2, so no path recorded the refund twice.
  expect((await book.read()).book.revision).toBe(2);
  goBack();
  expect(isLeft()).toBe(true);
});

test("a refund that was reviewed before others were saved is reviewed again", async () => {
  const book = await createSampleBook(paid);
  await open(book);
  await pick("Refund receipt: Choose original receipt", "OR 1001 · ₱1,000.00 available");
  await enterRefund("300");
  // Posted past the screen, this raises the refunded total to ₱400, so the reviewed total of ₱300
  // no longer fits.
  await book.post(refund(40));
  await press("Confirm refund");
  await press("Read local records");
  await screen.findByText("Records changed. Review the refund again before saving.");
  expect(isEnabled("Confirm refund")).toBe(false);
  await press("Back to refund entry");
  expect(entered("Total refunded to date (PHP)")).toBe("300");
});

test("the office reads the history, and settles no request of the owner", async () => {
  const book = await createSampleBook(paid, ...Array.from({ length: 21 }, (_, n) => refund(n + 1)));
  await openSample(book, "/refund-history-preview", RefundHistory);
  screen.getByText("Office read-only history. Only the Owner can record a refund.");
  expect(screen.queryByRole("button", { name: /^Refund receipt/ })).toBeNull();
  screen.getByRole("heading", { name: "RF 21" });
  // The name matches in full, so RF 10 to RF 19 don't count as RF 1, which sits alone on the
  // second page.
  expect(screen.queryByRole("heading", { name: "RF 1" })).toBeNull();
  await press("Older refunds");
  screen.getByRole("heading", { name: "RF 1" });
  screen.getByText("Refund page 2 of 2");
  expect(isEnabled("Older refunds")).toBe(false);
  cleanup();

  // A second opening of the same book plays the owner, whose request is retained but loses its
  // commit.
  const owner = book.open();
  await owner.read();
  book.loseNext("commit");
  // The payment and 21 refunds make 22 events, hence the expected revision of 22.
  await owner.submit({
    ...refund(30),
    command: { ...refund(30).command, expectedRevision: 22 },
  } as typeof paid);
  // The office screen on the same book now meets a request it can't continue, so it hides the
  // figures and points to the owner's workspace.
  await openSample(book, "/refund-history-preview", RefundHistory);
  screen.getByText(
    "A retained request needs recovery in its original owner workspace. Refund details are hidden.",
  );
  screen.getByText("Open the original workspace to resolve the request. No payment is resent here.");
  expect(screen.queryByText("Customer money")).toBeNull();
});
