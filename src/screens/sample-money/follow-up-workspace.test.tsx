/*
 * Tests the financial follow-up screen against a sample book. Each test opens the screen through
 * its route, changes the book from outside with a post, a lost commit or a raw database update,
 * and then checks what is shown. Except in the first test, which holds the screen in its loading
 * state, the checks are on whether balances appear whole or are withheld behind a notice. A change
 * made outside reaches the screen when refresh is pressed, so the steps that alter the book are
 * followed by one.
 */
import { cleanup, screen } from "@testing-library/react";
import { Text } from "react-native";
import { afterEach, expect, test, vi } from "vitest";
import FinancialFollowUp from "../../../routes/financial-followup-preview";
import { customer, event, recordReceipt } from "../../../test-support/records/money";
import { charged, corrected } from "../../../test-support/records/sample-events";
import { isEnabled, press } from "../../../test-support/screens/hands";
import { openSample } from "../../../test-support/screens/sample-screens";
import { createSampleBook, type SampleBook } from "../../../test-support/workspaces/sample-book";
import { expenseCompany, sampleExpenseOffice } from "../../workspaces/sample-money/fixtures";

afterEach(cleanup);

/**
 * The default pattern matches the three ways a finished read can show: the figures, the notice
 * about a retained request, or the alert. A test that expects the screen to stay in loading passes
 * its own pattern.
 */
const open = (
  book: SampleBook,
  opened = /^(Review priorities|A retained request|Financial follow-up is unavailable)/,
) =>
  openSample(book, "/financial-followup-preview", FinancialFollowUp, {
    opened,
    others: { "customer-statements-preview": () => <Text>The statements</Text> },
  });
const refresh = () => press("Refresh financial follow-up");
const isShown = (label: string) => screen.queryByRole("heading", { name: label }) !== null;

test("the book is read once as the screen opens, and can't be asked for again meanwhile", async () => {
  const book = await createSampleBook();
  // This read resolves without reading anything, so the book's state doesn't move on and the
  // screen stays in its loading phase long enough to be checked.
  const read = vi.fn(async () => {});
  await open({ ...book, open: () => ({ ...book.open(), read }) }, /^Reading financial follow-ups…$/);
  expect(read).toHaveBeenCalledOnce();
  expect(isEnabled("Refresh financial follow-up")).toBe(false);
});

test("balances are shown whole and current, or not at all", async () => {
  const book = await createSampleBook();
  await open(book);
  expect(screen.queryByRole("alert")).toBeNull();
  screen.getByText("0 of 0 subjects shown · All follow-ups");
  screen.getByText("No matches in this filter");

  await book.post(charged("100"));
  await refresh();
  await screen.findByText("Due date is not established in this sample.", { exact: false });
  expect(isShown("Sample Builders")).toBe(true);

  // A second opening of the same book acts as another workspace. It reads before it submits, and
  // losing the commit leaves its request retained, which the follow-up screen finds on its next
  // refresh.
  const owner = book.open();
  await owner.read();
  book.loseNext("commit");
  await owner.submit(corrected("90"));
  await refresh();
  await screen.findByText(/^A retained request needs recovery/);
  screen.getByText("Open Charge corrections to resolve it.");
  expect(isShown("Sample Builders")).toBe(false);

  // Continuing the retained request settles it, after which the same customer is listed again.
  await owner.read();
  await owner.continueOriginal();
  await refresh();
  await screen.findByRole("heading", { name: "Sample Builders" });
  await press("Open customer statements");
  await screen.findByText("The statements");
});

test("nothing is shown of a book that can't be read, until it can be", async () => {
  const book = await createSampleBook(charged("100"));
  const { db } = await book.lab.database();
  // One character in front of the payload makes it unreadable. SQLite counts from 1, so
  // substr(payload,2) later drops exactly that character and restores the record.
  await db.execute("UPDATE expense_samples SET payload='?'||payload");
  await open(book);
  expect(screen.getByRole("alert").textContent).toMatch(/^Financial follow-up is unavailable/);
  expect(isShown("Review priorities")).toBe(false);
  await db.execute("UPDATE expense_samples SET payload=substr(payload,2)");
  await refresh();
  await screen.findByRole("heading", { name: "Sample Builders" });
  expect(screen.queryByRole("alert")).toBeNull();
});

test("a book about somebody unknown shows nothing", async () => {
  // The receipt agrees with its own customer, but customer-9 is not among the sample's customers,
  // so no figures can be worked out.
  const stranger = customer({ id: "customer-9", companyId: expenseCompany });
  const paid = event(recordReceipt({ customerId: stranger.id }), 0, {
    actor: sampleExpenseOffice,
    receiptCustomer: stranger,
  });
  await open(await createSampleBook(paid));
  expect(screen.getByRole("alert").textContent).toMatch(/^Financial follow-up is unavailable/);
  expect(isShown("Review priorities")).toBe(false);
});
