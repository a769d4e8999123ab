/*
 * Tests how openings are entered, reviewed and approved by the owner, and how the office sees
 * them. The helpers fill in the form the way a person would, up to the review. One test follows
 * the cutover date from the first opening to the second; the other loses a commit and moves
 * between the owner's and the office's screen over the same book. Each change of screen is
 * preceded by a cleanup, so that queries find one screen at a time.
 */
import { cleanup, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import OpeningBalances from "../../../routes/opening-balances-preview";
import OpeningHistory from "../../../routes/opening-history-preview";
import { at } from "../../../test-support/records/money";
import { pick } from "../../../test-support/screens/forms";
import { enter, isEnabled, press, tick } from "../../../test-support/screens/hands";
import { goBack, isLeft, openSample } from "../../../test-support/screens/sample-screens";
import { createSampleBook, type SampleBook } from "../../../test-support/workspaces/sample-book";

// Fixes the date alone. Timers stay real, because the queries that wait for an element depend on
// them.
beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"], now: new Date(at(1000)) }));
afterEach(cleanup);
afterEach(() => void vi.useRealTimers());

const open = (book: SampleBook) => openSample(book, "/opening-balances-preview", OpeningBalances);

/**
 * Expects a subject to be chosen already, since the form isn't drawn without one. The amounts are
 * keyed by the label of their field, which lets customers and drivers share this helper.
 */
async function enterOpening(date: string, amounts: Record<string, string>, reference: string) {
  await enter("Cutover date (YYYY-MM-DD)", date);
  for (const [label, amount] of Object.entries(amounts)) await enter(label, amount);
  await enter("Opening reference", reference);
  await enter("Opening evidence note", "Agreed in writing");
  await tick();
  await press("Review opening balances");
}

async function enterCustomer() {
  await pick("Opening subject: Choose customer or driver", "Sample Builders");
  const amounts = {
    "Opening debt (PHP)": "1500",
    "Historical cash deposit (PHP)": "0",
    "Noncash credit (PHP)": "20.5",
  };
  await enterOpening("2027-02-28", amounts, "Ledger 12");
}

test("the first opening sets the date of all others", async () => {
  const book = await createSampleBook();
  await open(book);
  screen.getByText("Company cutover: Not established");
  screen.getByText("0 approved snapshots");
  await enterCustomer();
  // The card's text is joined without separators, so the expected string runs from the name
  // straight into the cutover line.
  const card = screen.getByRole("heading", { name: "Approve opening snapshot?" }).parentElement!;
  expect(card.textContent).toContain(
    "Sample BuildersCutover: 2027-02-28Opening debt: ₱1,500.00Historical cash deposit: ₱0.00Noncash credit: ₱20.50",
  );
  await press("Approve opening snapshot");
  await screen.findByText("Opening balances approved locally. No new revenue, collection or expense.");
  screen.getByText("Company cutover: 2027-02-28");
  screen.getByText("1 approved snapshots");
  screen.getByRole("button", { name: "Opening subject: Sample Builders" });

  await pick("Opening type: Customer balances", "Driver custody");
  await pick("Opening subject: Choose customer or driver", "Second Sample Driver");
  // One day before the established cutover, which the book refuses at review. The entries stay in
  // the form, and the type can't be changed while they do.
  await enterOpening("2027-02-27", { "Opening driver custody (PHP)": "300" }, "Cash sheet 3");
  expect(screen.getByRole("alert").textContent).toBe("Use the established company cutover date");
  expect(isEnabled("Opening type: Driver custody")).toBe(false);
  // Clears the entries but keeps the type and the subject, so the form can be filled in again at
  // once.
  await press("Clear unsaved opening");
  await enterOpening("2027-02-28", { "Opening driver custody (PHP)": "300" }, "Cash sheet 3");
  await press("Approve opening snapshot");
  await screen.findByText("2 approved snapshots");
  const names = screen.getAllByRole("heading", { name: /^S.* (Builders|Driver)$/ });
  // The later approval comes first in the list.
  expect(names.map((name) => name.textContent)).toEqual(["Second Sample Driver", "Sample Builders"]);
  goBack();
  expect(isLeft()).toBe(true);
});

test("an opening that was lost is continued by the owner alone", async () => {
  const book = await createSampleBook();
  await open(book);
  await enterCustomer();
  // Armed after the form is filled in and just before the approval, so that it is the approval
  // whose commit is lost. Reading the local records then finds the retained request.
  book.loseNext("commit");
  await press("Approve opening snapshot");
  await press("Read local records");
  await screen.findByRole("button", { name: "Continue original opening" });
  cleanup();

  await openSample(book, "/opening-history-preview", OpeningHistory);
  screen.getByText("A request needs its original workspace. Details are hidden here.");
  screen.getByText("Resolve it in the original workspace. No opening is posted here.");
  // The office learns that something is retained, but sees neither the subject nor the company's
  // cutover date.
  expect(screen.queryByText(/^Company cutover|Sample Builders/)).toBeNull();
  cleanup();

  await open(book);
  screen.getByRole("heading", { name: "Sample Builders" });
  // Settles the retained request itself. The count of 1 shows that it was not posted a second
  // time.
  await press("Continue original opening");
  await screen.findByText("1 approved snapshots");
  cleanup();

  await openSample(book, "/opening-history-preview", OpeningHistory);
  screen.getByText("Office read-only history. Only the Owner approves opening balances.");
  screen.getByText("1 approved snapshots");
  expect(screen.queryByRole("button", { name: /^Opening type/ })).toBeNull();
});
