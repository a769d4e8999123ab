/*
 * Opens the customer, driver and own statement screens on sample books and checks the history, its
 * date filter and the balances beside it. Events are placed by seconds from a common start, so
 * that the tests can work out on which day in Manila each was posted. The last test also changes
 * the book behind an open screen, which then has to read the records again to notice.
 */
import { cleanup, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import CustomerStatementsPreview from "../../../routes/customer-statements-preview";
import DriverStatementsPreview from "../../../routes/driver-statements-preview";
import OwnStatementPreview from "../../../routes/own-statement-preview";
import { event, recordDriverCash } from "../../../test-support/records/money";
import { opened as openingBalances, paid } from "../../../test-support/records/sample-events";
import { pick } from "../../../test-support/screens/forms";
import { enter, isEnabled, press } from "../../../test-support/screens/hands";
import { openSample } from "../../../test-support/screens/sample-screens";
import { createSampleBook, type SampleBook } from "../../../test-support/workspaces/sample-book";
import { cashDrivers, sampleExpenseOffice } from "../../workspaces/sample-money/fixtures";

afterEach(cleanup);

/**
 * A statement screen can open in two ways: with current balances, or with the notice of a retained
 * request that hides them. `openSample` gets a pattern for both, as one of the tests opens on the
 * notice.
 */
const opened = /^(Current · All saved records|A retained request)/;
const openCustomers = (book: SampleBook) =>
  openSample(book, "/customer-statements-preview", CustomerStatementsPreview, { opened });

/**
 * In seconds, the unit in which the sample events are placed.
 */
const HOUR = 3600;
/** Payments an hour apart, the first at nine in the morning of 1 March 2027 in Manila. */
const payments = (count: number) =>
  Array.from({ length: count }, (_, n) => paid(`OR-${n + 1}`, "10", n * HOUR));

test("the records of some days are shown beside the balances of all, by the days of Manila", async () => {
  // With 20 records to a page, 45 make pages of 20, 20 and 5. Two turns lead to the last page.
  await openCustomers(await createSampleBook(...payments(45)));
  screen.getByText("45 matching of 45 records · Newest first");
  screen.getByText("Posted in Manila: first record to latest record");
  await press("Older records");
  await press("Older records");
  screen.getByText("Page 3 of 3");
  expect(isEnabled("Older records")).toBe(false);
  expect(screen.getAllByRole("heading", { name: "Customer receipt" })).toHaveLength(5);

  // Typing a date hides the history straight away, so that no rows stand beside a range they
  // weren't selected by. It returns once a valid filter is applied or all dates are shown.
  await enter("From date (YYYY-MM-DD)", "2027-03-02");
  expect(screen.queryByText("Activity history")).toBeNull();
  // The range now starts on 2 March and ends on 1 March. It is refused, and the history stays
  // hidden.
  await enter("To date (YYYY-MM-DD)", "2027-03-01");
  await press("Apply date filter");
  expect(screen.getByRole("alert").textContent).toBe("Start date must be on or before end date.");
  expect(screen.queryByText("Activity history")).toBeNull();
  // This clears both dates and returns to the first page, so the next filter has an end but no
  // start.
  await press("Show all dates");
  screen.getByText("Page 1 of 3");
  await enter("To date (YYYY-MM-DD)", "2027-03-01");
  // The hourly payments run from 09:00, so those from 09:00 to 23:00 fall on 1 March in Manila,
  // which makes 15.
  await press("Apply date filter");
  // In Greenwich, 1 March ends eight hours later, and would have eight payments more.
  screen.getByText("15 matching of 45 records · Newest first");
  // The balance ignores the date filter: 45 payments of ₱10 make ₱450, though only 15 are listed.
  const current = screen.getByRole("heading", { name: "Current · All saved records" }).parentElement!;
  expect(current.textContent).toContain("Charges: ₱0.00 · Received: ₱450.00");

  // The filter stays when the customer changes. The new one has no records in it, so there is no
  // page to turn to either way.
  await pick("Statement customer: Sample Builders", "Example Construction");
  screen.getByText("No activity in this date range.");
  screen.getByText("Posted in Manila: first record to 2027-03-01");
  expect(isEnabled("Newer records") || isEnabled("Older records")).toBe(false);
});

test("each record says where its money came from", async () => {
  const book = await createSampleBook(openingBalances());
  await openCustomers(book);
  // `textContent` joins the lines without a gap, so this comparison fixes their order and rules
  // out extra ones. The posting date and the business date differ on purpose, to tell the two
  // apart.
  const credit = screen.getByRole("heading", { name: "Opening noncash credit" }).parentElement!;
  expect(credit.textContent).toBe(
    "Opening noncash credit₱50.00Ledger 12Posted: 2027-03-01 · ManilaOrigin: Noncash credit; not refundable" +
      "Business date: 2027-02-28Source: opening-1Recorded by: expense-sample-owner",
  );
});

test("drivers read their own cash, and the office that of each", async () => {
  // The office counts the cash of either driver. `seconds` sets the time and also makes the
  // request id and the reference distinct.
  const counted = (driver: (typeof cashDrivers)[number], amountPesos: string, seconds: number) =>
    event(
      recordDriverCash({
        requestId: `count-${seconds}`,
        reference: `CC ${seconds}`,
        driverId: driver.id,
        action: "count",
        amountPesos,
      }),
      seconds,
      { actor: sampleExpenseOffice, cashDriver: driver },
    );
  const [first, second] = cashDrivers;
  // Neither driver has other cash records, so a count of ₱0 agrees with the tracked balance and
  // one of ₱75 is off by ₱75.
  const book = await createSampleBook(counted(first, "0", 1), counted(second, "75", 2));
  // The driver's own screen offers no choice of driver. Its 0 unresolved differences show that the
  // other driver's ₱75 is not counted in.
  await openSample(book, "/own-statement-preview", OwnStatementPreview, { opened });
  screen.getByRole("heading", { name: "Sample Driver" });
  expect(screen.queryByRole("button", { name: /^Statement driver/ })).toBeNull();
  screen.getByText("Posted: 2027-03-01 · Manila");
  screen.getByText("Unresolved count differences: 0");
  cleanup();
  await openSample(book, "/driver-statements-preview", DriverStatementsPreview, { opened });
  await pick("Statement driver: Sample Driver", "Second Sample Driver");
  const card = screen.getByRole("heading", { name: "Cash count observation" }).parentElement!;
  expect(card.textContent).toContain("Count difference: ₱75.00 · No balance adjustment");
});

test("no balance is shown beside a request that may change it, nor from records that can't be read", async () => {
  const book = await createSampleBook(...payments(1));
  const other = book.open();
  await other.read();
  // The second opening of the book loses its commit, which leaves a request that may or may not
  // change the balance.
  book.loseNext("commit");
  // The payment is rebuilt with an expected revision of 1, as one payment has already been saved
  // in this book.
  const { command, ...payment } = paid("OR-9", "10", HOUR);
  await other.submit({ ...payment, command: { ...command, expectedRevision: 1 } });
  await openCustomers(book);
  expect(screen.queryByText("Current · All saved records")).toBeNull();
  // Once the request has been continued where it was made, reading again shows both payments and
  // the balances can return.
  await other.read();
  await other.continueOriginal();
  await press("Read local records");
  await screen.findByText("2 matching of 2 records · Newest first");
  // Overwrites the saved payload directly in the database, past the book's own checks. The
  // balances already on screen have to go when the next reading fails.
  await (await book.lab.database()).db.execute("UPDATE expense_samples SET payload='{}'");
  await press("Read local records");
  await screen.findByText(/^Local statement records could not be read/);
  expect(screen.queryByText("Current · All saved records")).toBeNull();
});
