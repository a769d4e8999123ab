/*
 * Plays through reimbursements on the office's and the driver's screens, and checks what each
 * shows. The builders below make events, `createSampleBook` saves them, and the screens are then
 * opened on that book. Several tests open a second screen on the same book, with `cleanup` between
 * them so that queries only find the one that is mounted. Requests are left without a result by
 * calling `loseNext` just before the step that commits.
 */
import { cleanup, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import Reimbursements from "../../../routes/reimbursements-preview";
import OwnReimbursements from "../../../routes/your-reimbursements-preview";
import { at, event, recordReimbursement, reviewExpense } from "../../../test-support/records/money";
import { claimed } from "../../../test-support/records/sample-events";
import { pick } from "../../../test-support/screens/forms";
import { enter, entered, isEnabled, isTicked, press, tick } from "../../../test-support/screens/hands";
import { goBack, isLeft, openSample } from "../../../test-support/screens/sample-screens";
import { createSampleBook, type SampleBook } from "../../../test-support/workspaces/sample-book";
import type { ActorFacts } from "../../money-book/model/snapshots";
import { cashDrivers, sampleExpenseOffice, sampleExpenseOwner } from "../../workspaces/sample-money/fixtures";

// Only `Date` is faked. The timers stay real, since the `findBy` queries poll with them while they
// wait for a screen to change.
beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"], now: new Date(at(1000)) }));
afterEach(cleanup);
// The real clock comes back after each test, so that the fixed date can't reach into another one.
afterEach(() => void vi.useRealTimers());

/**
 * Payments below are recorded for this driver. The second sample driver has no expenses or
 * payments here, and serves as the empty case.
 */
const [driver] = cashDrivers;
/** An approved expense of ₱1,000 that the driver paid. */
const expense = (id = "expense-1") => [
  claimed(id, { amountPesos: "1000", description: `Tyre ${id}`, paymentClaim: "personal_funds" }),
  event(reviewExpense({ requestId: `${id}-review`, expenseId: id }), 0, { actor: sampleExpenseOffice }),
];
/** Each payment pays ₱10 more of the expense back. */
const payment = (count: number, actor: ActorFacts = sampleExpenseOffice) =>
  event(
    recordReimbursement({
      requestId: `payment-${count}`,
      driverId: driver.id,
      totalReimbursedPesos: `${count * 10}`,
      reference: `RB ${count}`,
      note: "Paid at the yard",
    }),
    0,
    { actor, cashDriver: driver },
  );

/**
 * The query can name an expense, as in `?sourceId=expense-1`, which the office screen then opens
 * with instead of waiting for a choice.
 */
const open = (book: SampleBook, query = "") =>
  openSample(book, `/reimbursements-preview${query}`, Reimbursements);

/**
 * Fills in the whole form and asks for the review, but does not confirm. `total` is what has been
 * paid back to date, including earlier payments, so it is not the amount of the new payment. An
 * expense has to be chosen first, as the form isn't there without one.
 */
async function enterPayment(total: string) {
  await enter("Total reimbursed to date (PHP)", total);
  await enter("Payment date (YYYY-MM-DD)", "2027-03-01");
  await pick("Reimbursement method: Choose payment method", "Cash");
  await enter("Payment reference", "RB 100");
  await enter("Payment verification note", "Signed for");
  await tick();
  await press("Review reimbursement");
}

test("only what is new of a reimbursement is recorded, up to what the driver paid", async () => {
  // The payment numbered 40 brings the total to 40 × ₱10 = ₱400, which leaves ₱600 of the ₱1,000
  // payable.
  const book = await createSampleBook(...expense(), payment(40));
  await open(book);
  await pick(
    "Personal expense: Choose approved expense",
    "LAB-001 · Sample Builders · Tyre expense-1 · ₱600.00 payable",
  );
  // A total of ₱400 equals what was already paid back, so the new payment would be nothing and the
  // review is refused.
  await enterPayment("400");
  expect(screen.getByRole("alert").textContent).toBe(
    "Total reimbursed must increase. Read original payments before continuing.",
  );
  await enter("Total reimbursed to date (PHP)", "0");
  // The tick from `enterPayment` outlasts both the refusal and the change of the total.
  expect(isTicked()).toBe(true);
  await press("Review reimbursement");
  expect(screen.getByRole("alert").textContent).toBe("Reimbursement exceeds the approved personal expense");
  // Clearing drops the chosen expense along with the draft, which is why it is picked once more
  // below.
  await press("Clear unsaved reimbursement");
  await pick(
    "Personal expense: Choose approved expense",
    "LAB-001 · Sample Builders · Tyre expense-1 · ₱600.00 payable",
  );
  // Only the difference is new: ₱1,000 to date less ₱400 already paid back makes a payment of
  // ₱600, with nothing remaining.
  await enterPayment("1000");
  const card = screen.getByRole("heading", { name: "Confirm reimbursement?" }).parentElement!;
  expect(card.textContent).toContain(
    "New payment: ₱600.00Total reimbursed after: ₱1,000.00Remaining payable after: ₱0.00",
  );
  // The driver can't be switched during a review, as the reviewed payment belongs to this one.
  expect(isEnabled("Reimbursement driver: Sample Driver")).toBe(false);
  await press("Confirm reimbursement");

  await screen.findByText(/^Reimbursement recorded locally\./);
  screen.getByText("2 verified reimbursement payments");
  await press("Personal expense: Choose approved expense");
  // The option labels end in "payable". None is left, because an expense with nothing remaining is
  // not offered.
  expect(screen.queryByRole("button", { name: /payable$/ })).toBeNull();
  cleanup();

  // A link still finds the paid-off expense, though the choices leave it out. It gets a sentence
  // in place of the form, hence no text boxes.
  await open(book, "?sourceId=expense-1");
  screen.getByText("This expense is fully reimbursed. No remaining payment to record.");
  expect(screen.queryByRole("textbox")).toBeNull();
});

test("a payment that was lost is continued in the office, and its driver sees no balance meanwhile", async () => {
  const book = await createSampleBook(...expense());
  await open(book, "?sourceId=expense-1");
  await enterPayment("300");
  // The commit goes missing, so the screen can't tell whether the payment was saved until the
  // records are read again.
  book.loseNext("commit");
  await press("Confirm reimbursement");
  await press("Read local records");
  await screen.findByText("Original request retained. Review it before continuing.");
  screen.getByText("Remaining payable after:");
  cleanup();

  // The driver's screen meets the same retained request. It hides the totals, since they depend on
  // how that request ends.
  await openSample(book, "/your-reimbursements-preview", OwnReimbursements);
  screen.getByText(
    "A retained request needs recovery in its original workspace. Reimbursement details are hidden.",
  );
  expect(screen.queryByText("Personal expense payable")).toBeNull();
  cleanup();

  await open(book);
  // This is a newly mounted screen, so the request is taken from what was retained and not from
  // the state of the screen that sent it. One payment in the end shows that it was not recorded
  // twice.
  await press("Continue original reimbursement");
  await screen.findByText("1 verified reimbursement payments");
});

test("a payment that the owner has retained is not the office's to continue", async () => {
  const book = await createSampleBook(...expense());
  // The owner submits through a separate opening of the book. The office screen comes later and
  // finds a request that another actor has to resolve.
  const owner = book.open();
  await owner.read();
  book.loseNext("commit");
  await owner.submit(payment(30, sampleExpenseOwner));
  await open(book);
  screen.getByText("Open the original workspace to resolve the request. No payment is resent here.");
});

test("a payment that was reviewed before others were saved is reviewed again", async () => {
  const book = await createSampleBook(...expense());
  await open(book, "?sourceId=expense-1");
  await enterPayment("300");
  // Another payment is saved between review and confirmation. The review of ₱300 started from
  // nothing paid back, whereas the book now stands at ₱400.
  await book.post(payment(40));
  await press("Confirm reimbursement");
  await press("Read local records");
  await screen.findByText("Records changed. Review the reimbursement again before saving.");
  // The outdated review can't be confirmed again. The draft outlives it, so the office returns to
  // the form with ₱300 still entered.
  expect(isEnabled("Confirm reimbursement")).toBe(false);
  await press("Back to payment entry");
  expect(entered("Total reimbursed to date (PHP)")).toBe("300");
  // Going back with unsaved details asks first, and "Keep editing" stays on the screen.
  goBack();
  await press("Keep editing");
  expect(isLeft()).toBe(false);
});

test("drivers read their payments in pages, without the office's notes", async () => {
  // A page holds 20 rows, so 21 of each is the smallest number that needs a second page. The
  // payment totals climb from ₱10 to ₱210, as each has to exceed the one before.
  const expenses = Array.from({ length: 21 }, (_, place) => expense(`expense-${place + 1}`)).flat();
  const payments = Array.from({ length: 21 }, (_, place) => payment(place + 1));
  const book = await createSampleBook(...expenses, ...payments);
  await openSample(book, "/your-reimbursements-preview", OwnReimbursements);
  screen.getByRole("heading", { name: driver.label });
  expect(screen.queryByRole("button", { name: /^(Reimbursement driver|Personal expense)/ })).toBeNull();
  expect(screen.queryByText("Paid at the yard")).toBeNull();

  screen.getByRole("heading", { name: "Tyre expense-1" });
  // Expenses keep their order, which puts the 21st on the second page. Payments run from the
  // newest, so there it is the first, `RB 1`.
  expect(screen.queryByRole("heading", { name: "Tyre expense-21" })).toBeNull();
  await press("More expenses");
  screen.getByRole("heading", { name: "Tyre expense-21" });
  screen.getByText("Payment page 1 of 2");
  expect(screen.queryByRole("heading", { name: "RB 1" })).toBeNull();
  await press("Older payments");
  screen.getByRole("heading", { name: "RB 1" });
  cleanup();

  await open(book);
  // The office does see the notes, once for each of the 20 payments on the first page.
  expect(screen.getAllByText("Paid at the yard")).toHaveLength(20);
  await pick("Reimbursement driver: Sample Driver", "Second Sample Driver");
  screen.getByText("No approved personal expenses for this driver.");
  // An empty payment list still says that it is page 1 of 1, whereas an empty expense list isn't
  // drawn and has no page line.
  screen.getByText("Payment page 1 of 1");
  expect(screen.queryByText(/^Expense page/)).toBeNull();
});

test("a link to an expense that nobody approved leads nowhere", async () => {
  // The claim has no review event after it, so it is not among the approved expenses that a link
  // can open.
  const book = await createSampleBook(claimed("expense-1", { paymentClaim: "personal_funds" }));
  await open(book, "?sourceId=expense-1");
  expect(screen.getByRole("alert").textContent).toBe(
    "The selected personal expense is unavailable. Return to current money records.",
  );
  expect(screen.queryByText("Personal expense payable")).toBeNull();
});
