/*
 * Drives the owner's write-off screen and the office's history screen through their routes, each
 * on a sample book filled with prepared events. The tests cover the limits on an amount, reversal,
 * a book that changes between review and approval, a lost commit, and what the office may see and
 * do. Queries go by visible text and accessible names, so a change of wording in the screens
 * breaks them.
 */
import { cleanup, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import WriteOffHistory from "../../../routes/writeoff-history-preview";
import WriteOffs from "../../../routes/writeoffs-preview";
import { at, event, recordWriteOff } from "../../../test-support/records/money";
import { applied, charged, opened, paid } from "../../../test-support/records/sample-events";
import { pick } from "../../../test-support/screens/forms";
import { enter, isEnabled, line, press, tick } from "../../../test-support/screens/hands";
import { openSample } from "../../../test-support/screens/sample-screens";
import { createSampleBook, type SampleBook } from "../../../test-support/workspaces/sample-book";
import {
  receiptCustomers,
  sampleChargeTrip,
  sampleExpenseOwner,
} from "../../workspaces/sample-money/fixtures";

// Only Date is faked. Real timers keep running, which the waiting findBy queries rely on.
beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"], now: new Date(at(1000)) }));
afterEach(cleanup);
afterEach(() => void vi.useRealTimers());

const [receiptCustomer] = receiptCustomers;
/** A write-off that brings the total for the first trip's charge to this amount. */
const writtenOff = (totalWrittenOffPesos: string, seconds: number) =>
  event(
    recordWriteOff({
      requestId: `writeoff-${seconds}`,
      reference: `WO ${seconds}`,
      customerId: receiptCustomer!.id,
      chargeId: "charge-LAB-001",
      totalWrittenOffPesos,
    }),
    seconds,
    {
      actor: sampleExpenseOwner,
      receiptCustomer: receiptCustomer!,
      chargeTrip: sampleChargeTrip("LAB-001"),
    },
  );

const open = (book: SampleBook) => openSample(book, "/writeoffs-preview", WriteOffs);
const refusal = () => screen.getByRole("alert").textContent;
/**
 * Reads everything beside the heading as one string. Neighbouring lines run together without
 * spaces, which is why the expected text below does too.
 */
const confirmation = () =>
  screen.getByRole("heading", { name: "Approve adjustment?" }).parentElement!.textContent;

/**
 * The total is left out for a reversal, which always takes back a whole write-off and has no
 * amount to enter.
 */
async function enterAdjustment(reference: string, total?: string) {
  if (total !== undefined) await enter("Total active write-off (PHP)", total);
  await enter("Adjustment reference", reference);
  await enter("Adjustment reason", "Short delivery");
  await tick();
  await press("Review adjustment");
}

// The charge is ₱12,000: with ₱4,000 applied and ₱1,000 written off, ₱7,000 is due.
test("only what is new of a write-off is recorded, and a reversal restores it whole", async () => {
  const book = await createSampleBook(
    charged("2000"),
    paid("OR-7", "4000", 1),
    applied("OR-7", "4000", 2),
    writtenOff("1000", 3),
  );
  await open(book);
  await pick("Adjustment charge: Choose original charge", "LAB-001 · Sample Builders · Due ₱7,000.00");
  // One centavo too many: a total of ₱8,000.01 would add ₱7,000.01 to the ₱1,000 written off, more
  // than the ₱7,000 due.
  await enterAdjustment("WO 100", "8000.01");
  expect(refusal()).toBe("Write-off exceeds outstanding charge");
  // A refused draft holds its charge until it is cleared. Clearing keeps the charge selected, so
  // the next entry needs no new pick.
  expect(isEnabled("Adjustment charge: LAB-001 · Sample Builders")).toBe(false);
  await press("Clear unsaved adjustment");
  // Equal to the total already active, so nothing new would be written off.
  await enterAdjustment("WO 100", "1000");
  expect(refusal()).toBe("Active written-off total must increase. Read original adjustments first.");
  await press("Clear unsaved adjustment");
  await enterAdjustment("WO 100", "8000");
  expect(confirmation()).toContain(
    "Adjustment amount: ₱7,000.00Active written-off after: ₱8,000.00Customer outstanding after: ₱0.00",
  );
  await press("Approve adjustment");
  await screen.findByText(/^Adjustment approved locally/);
  await line("This charge: ₱12,000.00 · Applied: ₱4,000.00 · Written off: ₱8,000.00");

  await pick("Adjustment action: Record a write-off", "Reverse a write-off");
  // Nothing is due any more, yet the charge is still offered, because reversing looks for
  // written-off money instead.
  await pick("Adjustment charge: Choose original charge", "LAB-001 · Sample Builders · Due ₱0.00");
  await pick("Original write-off: Choose active write-off", "WO 100 · ₱7,000.00");
  await enterAdjustment("WO 101");
  expect(confirmation()).toContain("Linked write-off reversal");
  await press("Approve adjustment");
  await screen.findByText("3 preserved adjustments");
  const history = screen.getAllByRole("heading", { name: /^(Receivable write-off|Write-off reversal)$/ });
  expect(history.map(({ textContent }) => textContent)).toEqual([
    "Write-off reversal",
    "Receivable write-off",
    "Receivable write-off",
  ]);
  // Newest first, index 1 is WO 100, now fully reversed; WO 3 stays active and is the only one
  // left to choose.
  expect(history[1]!.parentElement!.textContent).toContain("Active from this entry: ₱0.00");
  await press("Original write-off: Choose active write-off");
  expect(screen.queryByRole("button", { name: /^WO 100/ })).toBeNull();
  await press("WO 3 · ₱1,000.00");
});

test("what a customer owed when the book began is written off without a trip, on the records as they are", async () => {
  const book = await createSampleBook(opened());
  await open(book);
  await pick("Adjustment charge: Choose original charge", "Opening debt · Due ₱500.00");
  await enterAdjustment("WO 100", "200");
  // Posted behind the open confirmation, so the reviewed request no longer matches the book and
  // can't be approved. Going back and reviewing again builds it on the current records.
  await book.post(charged("2000", {}, 1));
  await press("Approve adjustment");
  await press("Read local records");
  await screen.findByText("Original adjustment could not be verified. Preserve it and read local records.");
  expect(isEnabled("Approve adjustment")).toBe(false);
  await press("Back to adjustment entry");
  await press("Review adjustment");
  // After the lost commit the original is still shown, and continuing it must leave one
  // adjustment, not two.
  book.loseNext("commit");
  await press("Approve adjustment");
  await press("Read local records");
  await screen.findByText("Adjustment amount:");
  await press("Continue original adjustment");
  await screen.findByText("1 preserved adjustments");
  screen.getByRole("button", { name: "Adjustment charge: Opening debt" });
});

test("the office reads each customer's history from its newest page, and settles no request of the owner", async () => {
  // Totals rise from ₱1 to ₱11, so each event adds ₱1 and none is refused for lack of an increase.
  const adjustments = Array.from({ length: 11 }, (_, n) => writtenOff(`${n + 1}`, n + 1));
  const book = await createSampleBook(charged("2000"), ...adjustments);
  const openHistory = () => openSample(book, "/writeoff-history-preview", WriteOffHistory);
  await openHistory();
  screen.getByText("Office read-only history. Only the Owner approves adjustments.");
  expect(screen.queryByRole("button", { name: /^Adjustment (action|charge)/ })).toBeNull();
  screen.getByText("WO 11");
  // String queries match the whole text, so WO 10 and WO 11 don't count as WO 1.
  expect(screen.queryByText("WO 1")).toBeNull();
  await press("Older adjustments");
  screen.getByText("WO 1");
  screen.getByText("Adjustment page 2 of 2");
  // Switching from page 2 must land on page 1 of the other customer's empty history.
  await pick("Adjustment customer: Sample Builders", "Example Construction");
  screen.getByText("0 preserved adjustments");
  screen.getByText("Adjustment page 1 of 1");
  // Unmounts the first screen, or the queries below would search two at once.
  cleanup();

  const owner = book.open();
  await owner.read();
  book.loseNext("commit");
  const { command, ...facts } = writtenOff("50", 50);
  // One charge and 11 adjustments make revision 12, the state this request must be based on. Its
  // lost commit leaves it unresolved, and the office screen may only point to the workspace it
  // came from.
  await owner.submit({ ...facts, command: { ...command, expectedRevision: 12 } });
  await openHistory();
  screen.getByText("A retained request needs its original workspace. Details are hidden here.");
  screen.getByText("Resolve this request in its original workspace.");
  expect(screen.queryByRole("button", { name: /^Adjustment customer/ })).toBeNull();
});
