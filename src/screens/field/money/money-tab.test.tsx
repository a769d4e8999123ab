import { cleanup, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import { buttons, press } from "../../../../test-support/screens/hands";
import { showInHome } from "../../../../test-support/screens/home-screen";
import {
  bill,
  openBilling,
  openOfficeAfterReports,
} from "../../../../test-support/workspaces/office-after-reports";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { FinancialError } from "../../../money-book/financial-error";
import type { HistoricalFollowUpRow } from "../../../money-book/views/follow-up";
import { balanceLedger } from "./balance-ledger";
import { MoneyTab, type MoneyTabProps } from "./money-tab";

afterEach(cleanup);

const customer = (label: string, outstanding: number, more: object = {}) => {
  const row = { kind: "customer", id: label, label, outstanding, unapplied: 0, active: true, ...more };
  return row as HistoricalFollowUpRow;
};
const driver = (label: string, cash: number, more: object = {}) => {
  const settled = { personalPayable: 0, differences: 0, unverified: 0, active: true };
  return { kind: "driver", id: label, label, cash, ...settled, ...more } as HistoricalFollowUpRow;
};

test("balances are listed by their size, with what is odd about them", () => {
  const rows = [
    customer("Paid ahead", 0, { unapplied: 20_000, active: false }),
    customer("Zamora", 100_000),
    customer("Abad", 100_000),
    customer("Settled", 0),
    driver("Short", -5_000, { personalPayable: 25_000, differences: 2 }),
    driver("Empty", 0),
    driver("Owed", 20_000, { personalPayable: 90_000 }),
    driver("Unproven", 0, { unverified: 1, differences: 1 }),
  ];
  const told = (side: "customers" | "drivers") =>
    balanceLedger(rows, side).map(({ name, amount, tone, chip, detail }) =>
      [name, amount, tone, chip, detail].filter((word) => word !== undefined).join(" | "),
    );
  expect(told("customers")).toEqual([
    "Abad | ₱1,000.00",
    "Zamora | ₱1,000.00",
    "Paid ahead | ₱0.00 | ok | ₱200.00 paid, not yet applied · Archived customer",
  ]);
  expect(told("drivers")).toEqual([
    "Owed | ₱200.00 | Cash held | ₱900.00 owed to driver",
    "Unproven | ₱0.00 | 1 count difference so far · 1 payment to verify",
    "Short | -₱50.00 | due | Check evidence | ₱250.00 owed to driver · 2 count differences so far",
  ]);
});

function show(runtime: FieldRuntime, props: Partial<MoneyTabProps> = {}) {
  const open = { recovery: vi.fn(), billing: vi.fn(), history: vi.fn() };
  const tab = { runtime, busy: false, verify: undefined, reverify: undefined, open };
  showInHome(() => <MoneyTab {...tab} {...props} />);
  return open;
}

const TRIP = { kind: "record-charges", sourceId: "FIELD-003" } as const;
/** ₱1,000 for each of the 4 cubic metres. */
const CHARGES = { rates: { "field-line": "1000" }, mode: "none", note: "Agreed" };

test("the owner sees who owes the company, and goes on to bill them", async () => {
  const opened = await openBilling(2);
  await bill(opened, TRIP, CHARGES);
  const open = show(opened.runtime);
  const total = await screen.findByText("Total owed");
  expect(total.nextSibling?.textContent).toBe("₱4,000.00");
  screen.getByText("1 delivered trip not billed yet.");
  await userEvent.click(screen.getByRole("radio", { name: "Drivers" }));
  screen.getByText(/^No driver holds company cash right now/);
  await press("Customer billing");
  expect(open.billing).toHaveBeenCalled();
});

test("nothing is shown while a money save is open, and its check comes first", async () => {
  const opened = await openBilling(1);
  opened.runtime.billing.arm!("lost-reply");
  await expect(bill(opened, TRIP, CHARGES)).rejects.toThrow("needs checking");
  const open = show(opened.runtime);
  await screen.findByText("A money save is not confirmed yet. Balances stay hidden until you check it.");
  expect(buttons()).toEqual(["Check an unconfirmed money save", "Customer billing", "Money records"]);
  await press("Check an unconfirmed money save");
  expect(open.recovery).toHaveBeenCalled();
});

test("without the authenticator no money is read, and the server can ask for it again", async () => {
  const { runtime } = await openOfficeAfterReports();
  const money = vi.fn(() => Promise.reject(new FinancialError("mfa_required")));
  const guarded = { ...runtime, today: { ...runtime.today, money } };
  const verify = vi.fn();
  show(guarded, { verify });
  await press("Verify authenticator to see money");
  expect([verify.mock.calls.length, money.mock.calls.length]).toEqual([1, 0]);
  cleanup();

  const reverify = vi.fn();
  show(guarded, { reverify });
  await screen.findByText("Money needs your authenticator code again.");
  expect(buttons()).toEqual(["Verify authenticator to see money"]);
  cleanup();
  show(guarded);
  await screen.findByText("Money needs your authenticator code again.");
  expect(buttons()).toEqual(["Customer billing", "Money records"]);
});
