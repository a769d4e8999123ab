/*
 * Checks which texts the card of a money record shows. Each case feeds its events to a test book
 * server, reads one source back as the owner through the matching reader, and renders the detail
 * that comes out. The cases share the events built at module level and differ in which of them
 * they pass on, and in what order.
 */
import { cleanup, render } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import {
  allocateFuel,
  cashDriver,
  collectionFacts,
  COMPANY,
  driver,
  event,
  owner,
  recordDriverCash,
  recordReimbursement,
  reviewExpense,
  setCoverage,
  submitCollection,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import { createBookServer } from "../../../test-support/server/book-server";
import type { CostSourceRequest } from "../../money-book/messages/cost-source";
import type { MoneySourceRequest } from "../../money-book/messages/money-source";
import { sourceRequest, type SourceDetail, type SourceView } from "../../money-book/messages/source-actions";
import type { MoneyEvent } from "../../money-book/model/events";
import { SourceDetailCard } from "./source-detail-card";

// The assertion searches the whole document body, so a card left from an earlier case could supply
// a text that the next one expects to be hidden.
afterEach(cleanup);

const claim = (overrides: Parameters<typeof submitExpense>[0] = {}) =>
  event(submitExpense(overrides), 0, { actor: driver, trip: trip() });
const approval = event(reviewExpense(), 0, { trip: trip() });
const split = event(allocateFuel(), 0, { trip: trip(), allocationTrips: [trip({ id: "trip-2" })] });
const cash = (overrides: Parameters<typeof recordDriverCash>[0] = {}) =>
  event(recordDriverCash(overrides), 0, { cashDriver: cashDriver() });

async function showRecord(view: SourceView, sourceId: string, events: readonly MoneyEvent[]) {
  const { readers } = createBookServer(events);
  const request = sourceRequest(COMPANY, { view, sourceId });
  const { userId, role } = owner;
  // Expenses and trips go to the cost reader, the other views to the money reader. Comparing
  // `view` does not narrow the type of `request`, hence the casts.
  const detail =
    view === "expense" || view === "trip"
      ? await readers.cost.read(request as CostSourceRequest, userId, role, "")
      : await readers.money.read(request as MoneySourceRequest, userId, role, "");
  render(<SourceDetailCard detail={detail as SourceDetail} />);
}

const unsplit = "This unsplit cost currently belongs to trip-1. Splitting replaces that attribution.";
const observation =
  "A count records an observation. It does not change custody or create a payroll deduction.";
/**
 * The same expense as claim() gives, but claimed as paid from personal funds; both reimbursement
 * cases start from it.
 */
const ownClaim = claim({ paymentClaim: "personal_funds" });
const covered = event(setCoverage(), 0, { trip: trip() });

test.each<[string, SourceView, string, MoneyEvent[], string[], string[]]>([
  ["fuel that is one trip's alone", "expense", "expense-1", [claim(), approval], [unsplit], ["trip-2"]],
  ["split fuel", "expense", "expense-1", [claim(), approval, split], ["trip-2 · ₱500.00"], [unsplit]],
  [
    "costs that have changed since they were complete",
    "trip",
    "trip-1",
    [claim(), approval, covered, claim({ requestId: "expense-2" })],
    ["Fuel · Review again", "Approved ₱1,500.00 · 1 pending claims", "Last review: All receipts are in"],
    ["Fuel · Complete"],
  ],
  [
    "a collection",
    "collection",
    "collection-1",
    [event(submitCollection(), 0, { actor: driver, ...collectionFacts() })],
    ["Reported collection: ₱250.00", "This report has not created a customer receipt or driver cash."],
    ["Office decision"],
  ],
  ["an advance", "cash", "cash-1", [cash()], ["Recorded amount: ₱1,000.00"], [observation]],
  [
    "a count that fell short",
    "cash",
    "count-1",
    [cash(), cash({ requestId: "count-1", action: "count", amountPesos: "900", reference: "CC 1" })],
    ["Counted: ₱900.00", "Difference at this count: -₱100.00", observation],
    ["Recorded amount"],
  ],
  ["a driver's cash", "driver-cash", driver.userId, [cash()], ["Current tracked cash: ₱1,000.00"], []],
  [
    "an expense that nothing came back of",
    "reimbursement",
    "expense-1",
    [ownClaim, approval],
    ["Remaining payable: ₱1,500.00"],
    ["Latest payment"],
  ],
  [
    "an expense that was paid back in part",
    "reimbursement",
    "expense-1",
    [ownClaim, approval, event(recordReimbursement(), 0, { cashDriver: cashDriver() })],
    ["Remaining payable: ₱1,200.00", "Latest payment: ₱300.00", "2027-03-01 · Cash · RB 1"],
    [],
  ],
])("%s", async (_name, view, sourceId, events, shown, hidden) => {
  await showRecord(view, sourceId, events);
  // textContent joins neighbouring elements without a separator, so a label and its amount match
  // as one text even when they are drawn apart.
  const shows = (text: string) => document.body.textContent.includes(text);
  // Collects the expected texts that are missing and the hidden ones that appear, and compares
  // both with empty lists. A failure therefore names every wrong text of the case at once.
  expect([shown.filter((text) => !shows(text)), hidden.filter(shows)]).toEqual([[], []]);
});
