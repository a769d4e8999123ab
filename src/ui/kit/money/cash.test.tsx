/*
 * Follows a driver's cash through the form, the confirmation and the summary. The form is worked
 * by its labels and its draft read from the store. The other two get commands and a book built by
 * the record helpers, so their amounts and differences are worked out by the real money book.
 * Their texts are compared as one run of words, which also fixes the order of the lines.
 */
import { cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import {
  bookOf,
  cashDriver,
  driver,
  event,
  inOrder,
  office,
  recordDriverCash,
  reviewExpense,
  submitExpense,
  trip,
} from "../../../../test-support/records/money";
import { pick, showForm } from "../../../../test-support/screens/forms";
import { enter, entered, isEnabled, isTicked, press, tick } from "../../../../test-support/screens/hands";
import type { MoneyBook } from "../../../money-book/book/money-book";
import type { RecordDriverCash } from "../../../money-book/model/commands";
import { driverCashBalance } from "../../../money-book/views/driver-cash";
import { createEntries } from "../entries";
import { CashCommandSummary } from "./cash-command-summary";
import { CashForm, emptyCashDraft, type CashFormProps } from "./cash-form";
import { CashSummary } from "./cash-summary";

afterEach(cleanup);

/**
 * 150,000 centavos, shown as ₱1,500.00 in the choices and as the verified payment.
 */
const diesel = {
  id: "expense-1",
  tripId: "trip-1",
  description: "Diesel",
  amountCentavos: 150_000,
  version: 2,
};

/**
 * The props are spread last and may bring other entries. The returned store is then a fresh one
 * that no form shows, so such a test goes on with its own.
 */
function openForm(props: Partial<CashFormProps> = {}) {
  const entries = createEntries(emptyCashDraft());
  const form = { entries, expenses: [diesel], review: () => {}, ...props };
  showForm((choose) => <CashForm {...form} choose={choose} />);
  return entries;
}

test("what is entered for one kind of cash record is not kept for the next", async () => {
  const entries = openForm();
  await enter("Cash amount (PHP)", "500");
  await enter("Cash evidence reference", "CC 1");
  await pick("Cash record: Choose cash record", "Actual cash count");
  screen.getByText("Count cash today against current records; use today’s Manila date.");
  // Choosing the kind has cleared the 500 entered before it, though the field is still there under
  // another label.
  expect(entered("Cash counted (PHP)")).toBe("");
  await enter("Cash counted (PHP)", "480");
  await tick();
  expect(isEnabled("Review cash record")).toBe(true);
  // One more letter in any text is enough to take back the tick.
  await enter("Cash verification note", "S");
  expect([isTicked(), isEnabled("Review cash record")]).toEqual([false, false]);

  await tick();
  await pick("Cash record: Actual cash count", "Cash handover received");
  // Compares the whole draft: the 480 counted and the tick are gone, while the reference and the
  // note have stayed.
  expect(entries.getSnapshot()).toEqual({
    ...emptyCashDraft(),
    action: "handover",
    reference: "CC 1",
    note: "S",
  });
});

test("an expense is paid with its own amount, and only while it is offered", async () => {
  const entries = openForm();
  await pick("Cash record: Choose cash record", "Company-cash expense paid");
  screen.getByText(/^Only approved company-funds expenses for this driver appear/);
  // An expense brings its own amount, so there must be no field for another.
  expect(screen.queryByLabelText("Cash amount (PHP)")).toBeNull();
  await pick("Approved company-cash expense: Choose approved expense", "trip-1 · Diesel · ₱1,500.00");
  screen.getByText("₱1,500.00");
  expect(isTicked()).toBe(false);
  await tick();
  expect(isEnabled("Review cash record")).toBe(true);
  // Takes the first form away, so that the same draft can be shown again with other expenses.
  cleanup();

  // The draft still names the expense, but the list no longer offers it.
  openForm({ entries, expenses: [], error: "Choose a current approved company-cash expense." });
  await press("Approved company-cash expense: Choose approved expense");
  // Showing a draft isn't an edit, so the tick remains. The button is disabled because the expense
  // isn't found.
  expect([isTicked(), isEnabled("Review cash record")]).toEqual([true, false]);
  expect(screen.getByRole("alert").textContent).toBe("Choose a current approved company-cash expense.");
});

/**
 * The driver's expense, submitted and then reviewed. A cash payment needs it in the book before
 * it, and the summaries take the trip and description from it.
 */
const claim = [
  event(submitExpense(), 0, { actor: driver, trip: trip() }),
  event(reviewExpense(), 0, { trip: trip() }),
];
/**
 * The place makes the request id and the reference unique and sets the order: `record(3)` is
 * "cash-3" with reference "CA 3". Unless overridden it is an advance of 10 pesos.
 */
const record = (place: number, overrides: Partial<RecordDriverCash> = {}) =>
  event(
    recordDriverCash({
      requestId: `cash-${place}`,
      reference: `CA ${place}`,
      amountPesos: "10",
      ...overrides,
    }),
    place,
    { cashDriver: cashDriver() },
  );
const payment = {
  action: "expense",
  amountPesos: "1500",
  expenseId: "expense-1",
  expectedExpenseVersion: 2,
} as const;

/**
 * `textContent` joins the lines without anything between them, which is why the expected texts run
 * on from an amount straight into the next label.
 */
const summaryOf = (book: MoneyBook) =>
  render(<CashSummary value={driverCashBalance(book, office, cashDriver())} book={book} />).container
    .textContent;

test("the latest records of a driver's cash are shown, and every count that came out wrong", () => {
  // Advances of 1,000 and 10 make 1,010, so counting 960 is 50 short. The count changes no
  // balance. Eight more advances bring the sum to 1,090, and the payment of 1,500 leaves -410.
  const records = [
    record(1, { amountPesos: "1000" }),
    record(2),
    record(3, { action: "count", amountPesos: "960" }),
    record(4, payment),
    ...Array.from({ length: 8 }, (_, place) => record(place + 5)),
  ];
  const text = summaryOf(bookOf(inOrder([...claim, ...records])));
  expect(text).toContain("Tracked sample cash-₱410.00Verified cash collections: ₱0.00Advances: ₱1,090.00");
  expect(text).toContain("CA 3 · Difference: -₱50.00 · Needs review");
  expect(text).toContain("Company-cash expense paid · ₱1,500.00Reference: CA 4Expense: trip-1 · Diesel");
  expect(text).toContain(
    "Expected at count: ₱1,010.00Count difference: -₱50.00For tolls and loading · 2027-03-01",
  );
  expect(text).toContain("Showing latest 10 of 12 cash records. Earlier history retained.");
  // The differences also name "CA 3", but without "Reference:" before it, so the pattern finds the
  // history alone. The two oldest of the 12 records are left out.
  expect([...text.matchAll(/Reference: CA (\d+)/g)].map(([, place]) => Number(place))).toEqual([
    12, 11, 10, 9, 8, 7, 6, 5, 4, 3,
  ]);
  // The negative balance is what raises the alert.
  screen.getByRole("alert");
});

test("cash that was never counted, and expenses that it did not pay yet, are told of", () => {
  // The claim alone is no cash record: the history is empty, and the expense still waits for its
  // payment.
  const text = summaryOf(bookOf(claim));
  expect(text).toContain("No cash count recorded. Balance is not independently reconciled.");
  expect(text).toContain("Unresolved count differences: 0");
  expect(text).toContain("1 approved company-funds expense(s) still need cash-payment verification.");
  expect(text).toContain("Showing latest 0 of 0 cash records.");
  expect(screen.queryByRole("alert")).toBeNull();
});

// Each row pairs what is changed in the default command with the full text expected. The amounts
// stay as they were entered, and only the payment has an expense line.
test.each<[Partial<RecordDriverCash>, string]>([
  [
    payment,
    "Company-cash expense paid · Ramon CruzExpense: trip-1 · Diesel · 2027-03-01Amount: PHP 1500" +
      "Cash date: 2027-03-01Reference: CA 1Verification: For tolls and loading" +
      "Records actual cash evidence only. No new expense, customer collection, revenue or transfer.",
  ],
  [
    { action: "count", amountPesos: "960.5" },
    "Actual cash count · Ramon CruzAmount: PHP 960.5Cash date: 2027-03-01Reference: CA 1" +
      "Verification: For tolls and loading" +
      "Observation only. This will not adjust cash or resolve earlier differences.",
  ],
])("the confirmation says what %j records", (overrides, expected) => {
  const command = recordDriverCash(overrides);
  const { container } = render(
    <CashCommandSummary command={command} driver={cashDriver()} book={bookOf(claim)} />,
  );
  // Compared whole, so that a line too many fails as well as a missing one.
  expect(container.textContent).toBe(expected);
});
