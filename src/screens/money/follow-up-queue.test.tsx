import { act, cleanup, screen, within } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import {
  bookOf,
  cashDriver,
  chargeSource,
  customer,
  driver,
  event,
  inOrder,
  office,
  recordCharges,
  recordDriverCash,
  reviewExpense,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import { press } from "../../../test-support/screens/hands";
import { showInHome } from "../../../test-support/screens/home-screen";
import { createObservable } from "../../basics/observable";
import type { MoneyBook } from "../../money-book/book/money-book";
import { historicalFinancialFollowUp, type FollowUpList } from "../../money-book/views/follow-up";
import { DetailScreen } from "../../ui/frames/detail-screen";
import { useSnapshot } from "../../ui/use-snapshot";
import { useFollowUpQueue } from "./follow-up-queue";

afterEach(cleanup);

const charged = event(recordCharges(), 0, { chargeTrip: chargeSource() });
const advanced = event(recordDriverCash(), 1, { cashDriver: cashDriver() });
/** The driver paid ₱1,500 of the ₱1,000 that they had. */
const overspent = [
  event(submitExpense(), 2, { actor: driver, trip: trip() }),
  event(reviewExpense(), 3, { trip: trip() }),
  event(
    recordDriverCash({
      requestId: "cash-2",
      reference: "CA 2",
      action: "expense",
      amountPesos: "1500",
      expenseId: "expense-1",
      expectedExpenseVersion: 2,
    }),
    4,
    { cashDriver: cashDriver() },
  ),
];

const followUpOf = (book: MoneyBook, active = true) =>
  historicalFinancialFollowUp(book, office, [customer({ active })], [{ ...cashDriver(), active }]);
const cardOf = (label: string) => screen.getByRole("heading", { name: label }).parentElement!;
const isShown = (label: string) => screen.queryByRole("heading", { name: label }) !== null;

test("a company's list is narrowed by what is open, and stays so when it is read again", async () => {
  const lists = createObservable<FollowUpList | null>(followUpOf(bookOf(inOrder([charged, advanced]))));
  const openBilling = vi.fn();
  function Money() {
    const value = useSnapshot({ getSnapshot: lists.get, subscribe: lists.subscribe });
    const { head, rows } = useFollowUpQueue(value, { company: { openBilling } });
    return (
      <DetailScreen title="Money" rows={rows}>
        {head}
      </DetailScreen>
    );
  }
  showInHome(Money);
  screen.getByText("2 of 2 subjects shown · All follow-ups");
  expect(cardOf("Santos Builders").textContent).toBe(
    "Santos BuildersOutstanding: ₱1,050.00Unapplied: ₱0.00Available cash-origin: ₱0.00 · Noncash credit: ₱0.00" +
      "Noncash credit cannot be refunded. Review charges and receipt allocations separately. " +
      "Due dates are not recorded, so nothing is marked overdue.",
  );
  await press("Company Driver cash: 1");
  screen.getByText("1 of 2 subjects shown · Driver cash");
  expect([isShown("Santos Builders"), isShown("Ramon Cruz")]).toEqual([false, true]);
  expect(within(cardOf("Ramon Cruz")).queryByText(/^Negative/)).toBeNull();

  act(() => lists.set(null));
  act(() => lists.set(followUpOf(bookOf(inOrder([advanced, ...overspent])), false)));
  screen.getByText("1 of 1 subjects shown · Driver cash");
  expect(cardOf("Ramon Cruz").textContent).toContain(
    "Removed driver · History only. No new cash work.Tracked cash: -₱500.00Negative recorded cash · Needs evidence review.",
  );
  await press("Company Personal payables: 0");
  screen.getByText("No matches in this filter");
  await press("Open field billing");
  expect(openBilling).toHaveBeenCalledOnce();
});
