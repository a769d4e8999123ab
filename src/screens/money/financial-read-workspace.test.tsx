import { cleanup, screen } from "@testing-library/react";
import { useState } from "react";
import { Text } from "react-native";
import { afterEach, expect, test } from "vitest";
import {
  allocateReceipt,
  bookOf,
  cashDriver,
  chargeSource,
  correctCharges,
  customer,
  driver,
  event,
  inOrder,
  owner,
  recordCharges,
  recordDriverCash,
  recordReceipt,
  reviewExpense,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import { enter, entered, isEnabled, press } from "../../../test-support/screens/hands";
import { showInHome } from "../../../test-support/screens/home-screen";
import { claims, openReading } from "../../../test-support/server/money-reading";
import type { MoneyEvent } from "../../money-book/model/events";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { FinancialReadWorkspace, type FinancialReadWorkspaceProps } from "./financial-read-workspace";

afterEach(cleanup);

const EXPENSES = { view: "expenses", subjectId: null } as const;

function show(book = claims(45), props: Partial<FinancialReadWorkspaceProps> = {}) {
  const reading = openReading(book);
  const { container } = showInHome(() => (
    <FinancialReadWorkspace controller={reading.controller} selection={EXPENSES} {...props} />
  ));
  return { ...reading, container };
}

test("records are read page by page, each with what can be done with it", async () => {
  show(undefined, { rowActions: ({ sourceId }, { page }) => <Text>{`open ${sourceId} of ${page}`}</Text> });
  await screen.findByText("45 matching records · 45 total");
  screen.getByText("open expense-44 of 0");
  expect([isEnabled("Newer records"), isEnabled("Older records")]).toEqual([false, true]);
  await press("Older records");
  await screen.findByText("open expense-24 of 1");
  await press("Older records");
  await screen.findByText("Page 3 of 3 · Newest first");
  expect([isEnabled("Newer records"), isEnabled("Older records")]).toEqual([true, false]);
});

test("activity is shown for the days that stand there, and for no others", async () => {
  const { server } = show();
  const [from, to] = ["From date (YYYY-MM-DD)", "To date (YYYY-MM-DD)"] as const;
  await screen.findByText("Activity history");
  await enter(from, "2027-02-30");
  screen.getByText("Apply the dates to show matching activity.");
  expect(screen.queryByText("Current · All records")).toBeNull();
  expect(isEnabled("Refresh financial records")).toBe(false);

  await press("Apply date filter");
  expect(screen.getByRole("alert").textContent).toBe("Enter a valid calendar date.");
  await enter(to, "2027/03/01");
  expect(screen.queryByRole("alert")).toBeNull();
  await press("Show all dates");
  await screen.findByText("45 matching records · 45 total");
  expect([entered(from), entered(to), server.asked]).toEqual(["", "", 2]);

  await enter(from, "2027-03-02");
  await press("Apply date filter");
  await screen.findByText("No activity in this date range.");
  screen.getByText("0 matching records · 45 total");
  await press("Refresh financial records");
  await screen.findByText("0 matching records · 45 total");
  await enter(to, "2027-03-01");
  await press("Apply date filter");
  expect(screen.getByRole("alert").textContent).toBe("Start date must be on or before end date.");
  expect(server.asked).toBe(4);
});

test("another record is read anew, without the days of the former", async () => {
  const { controller } = openReading(claims(1));
  function Records() {
    const [view, select] = useState<"expenses" | "collections">("expenses");
    return (
      <>
        <FinancialReadWorkspace controller={controller} selection={{ view, subjectId: null }} />
        <ReceiptAction onPress={() => select("collections")}>Collections</ReceiptAction>
      </>
    );
  }
  showInHome(Records);
  await enter("From date (YYYY-MM-DD)", "2027");
  await press("Collections");
  await screen.findByText("0 matching records · 0 total");
  screen.getByRole("heading", { name: "Collection reports" });
  expect(entered("From date (YYYY-MM-DD)")).toBe("");
});

const claim = (overrides: Parameters<typeof submitExpense>[0]) =>
  event(submitExpense(overrides), 0, { actor: driver, trip: trip() });
const charged = event(recordCharges(), 0, { chargeTrip: chargeSource() });
const cash = { cashDriver: cashDriver() };

test.each<[string, FinancialReadWorkspaceProps["selection"], MoneyEvent[], string[]]>([
  [
    "a customer",
    { view: "customer", subjectId: "customer-1" },
    [
      charged,
      event(recordReceipt(), 1, { receiptCustomer: customer() }),
      event(allocateReceipt({ totalAppliedPesos: "900" }), 2, {
        receiptCustomer: customer(),
        chargeTrip: chargeSource(),
      }),
      event(correctCharges(), 3, { actor: owner, chargeTrip: chargeSource() }),
    ],
    [
      "Outstanding₱0.00Unapplied balance₱1,150.00Charges₱850.00Received₱2,000.00",
      "Payment released₱50.00Available again for allocation. No refund or new receipt.",
      "Charge adjustment-₱200.00Reference: trip-1Posted: 2027-03-01 · ManilaSource: correction-1Linked records: charge-1 · trip-1",
      "Trip charge₱1,050.00Reference",
    ],
  ],
  [
    "a driver's cash",
    { view: "driver", subjectId: driver.userId },
    [
      event(recordDriverCash(), 0, cash),
      event(
        recordDriverCash({ requestId: "cash-2", reference: "CC 1", action: "count", amountPesos: "950" }),
        1,
        cash,
      ),
    ],
    [
      "Tracked cash₱1,000.00",
      "Unresolved count differences1",
      "Business date: 2027-03-01",
      "Cash change: ₱0.00Tracked balance after record: ₱1,000.00Count difference: -₱50.00Source: cash-2",
    ],
  ],
  [
    "a trip without charges",
    { view: "trip", subjectId: "trip-1" },
    [claim({})],
    ["Charges not verifiedTrip marginNot availableVerified chargesNot available", "Pending expense reports1"],
  ],
  [
    "a trip with charges",
    { view: "trip", subjectId: "trip-1" },
    [charged],
    ["Provisional marginTrip margin₱1,050.00", "Categories awaiting review7"],
  ],
  [
    "expenses",
    EXPENSES,
    [
      claim({ category: "hired_truck", paymentClaim: "personal_funds" }),
      event(reviewExpense(), 1, { trip: trip() }),
    ],
    [
      "Pending reports0Approved reports1",
      "hired truck expense reportDiesel₱1,500.00",
      "Status: approvedMethod: personal funds",
    ],
  ],
])("shows %s", async (_, selection, events, texts) => {
  const { container } = show(bookOf(inOrder(events)), { selection });
  await screen.findByText("Current · All records");
  for (const text of texts) expect(container.textContent).toContain(text);
  const isTrip = selection.view === "trip";
  expect(screen.queryByText("Filter activity") === null).toBe(isTrip);
  expect(screen.queryByText("Activity history") === null).toBe(isTrip);
});
