import { cleanup, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test } from "vitest";
import { openTab } from "../../../../test-support/screens/driver-screens";
import { pick } from "../../../../test-support/screens/forms";
import { button, enter, entered, line, press, tick } from "../../../../test-support/screens/hands";
import { openOfficeWorkspace } from "../../../../test-support/screens/office-screens";
import { ENTRIES } from "../../../../test-support/server/billed-company";
import { bill } from "../../../../test-support/workspaces/office-after-reports";
import { owner } from "../../../../test-support/workspaces/preview-workspace";
import { manilaDate } from "../../../basics/dates";

afterEach(cleanup);

async function approve(expense: string) {
  await press(expense);
  await press("Approve expense");
  await enter("Expense review note", "Receipt seen");
  await press("Review expense decision");
  await press("Confirm financial action");
}

test("an approved expense is named until it is recorded: as paid from the driver's cash, or as paid back", async () => {
  const spent = { kind: "expense", amount: "4200", description: "Diesel", photos: 0 } as const;
  await openOfficeWorkspace(owner, {
    reports: [
      { ...spent, paymentClaim: "company_funds" },
      { ...spent, amount: "900", description: "Toll", paymentClaim: "personal_funds" },
    ],
  });
  await press("2 expenses and collections to decide. Open");
  await approve("Review expense · FIELD-003");
  await line("Diesel · ₱4,200.00 still counts as cash held.");
  await button("Record it as paid");
  await press("Back to source records");
  await approve("Review expense · FIELD-002");
  await press("Back to source records");

  await openTab("Money");
  await line(/^₱900\.00 to pay back to /);
  await press(/ spent ₱4,200\.00 of company cash\. Open$/);
  await screen.findByText("Verified payment:", { exact: false });
  expect(entered("Cash verification note")).toBe("Diesel");
  await tick();
  await press("Review cash record");
  await press("Confirm financial action");
  await line("Cash held: ₱0.00 → -₱4,200.00");
  // Nobody recorded what the driver was given for it.
  await press("Record cash advance");
  expect(await screen.findByLabelText("Cash amount (PHP)")).toHaveProperty("value", "");
  await press("Back to source records");
  await line(/^₱900\.00 to pay back to /);
  expect(screen.queryByRole("button", { name: /of company cash/ })).toBeNull();
  await userEvent.click(screen.getByRole("radio", { name: "Drivers" }));
  await button("Sample Driver paid ₱4,200.00 more than was given. Open");
  await press(/^Sample Driver.*Check evidence$/);
  await button("Cash record: Choose cash record");
});

test("a payment that nobody applied to what its customer owes is named, and leads to the form that does", async () => {
  await openOfficeWorkspace(owner, {
    async before(workspace) {
      const [customer] = (await workspace.runtime.billingDirectory()).customers;
      const { id: sourceId } = customer!;
      const date = manilaDate(workspace.phone.clock.now());
      const owed = { date, debt: "12000", deposit: "0", credit: "0", reference: "L 1", note: "Agreed" };
      await bill(workspace, { kind: "record-opening", target: "customer", sourceId }, owed);
      const paid = { ...ENTRIES.receipt.entered, date, amount: "5500" };
      await bill(workspace, { kind: "record-customer-receipt", sourceId }, paid);
    },
  });
  await press(/^Sample Builders paid ₱5,500\.00, not yet applied/);
  await press("Payment receipt: Choose receipt");
  await button("OR 1 · Available ₱5,500.00");
});

test("a driver who holds nothing yet can be given cash from the Money tab", async () => {
  await openOfficeWorkspace(owner);
  await openTab("Money");
  await userEvent.click(await screen.findByRole("radio", { name: "Drivers" }));
  await press("Record cash · Sample Driver");
  await button("Cash record: Choose cash record");
});

test("who counts a driver's cash reads what it must come to, and how the rest is settled first", async () => {
  const { phone } = await openOfficeWorkspace(owner, {
    reports: [{ kind: "collection", amount: "900", reference: "OR 1", photos: 0 }],
  });
  await openTab("Money");
  await press("Money records");
  await press("Current cash · Sample Driver");
  await press("Open driver cash workspace");
  await line("Collected, not approved yet: ₱900.00");
  await line("On hand now: ₱900.00");
  await pick("Cash record: Choose cash record", "Actual cash count");
  await screen.findByText("Counted before that is settled, it stays a difference for good.");
  await enter("Cash counted (PHP)", "850");
  await enter("Cash date (YYYY-MM-DD)", manilaDate(phone.clock.now()));
  await enter("Cash evidence reference", "Count 1");
  await enter("Cash verification note", "Together");
  await tick();
  await press("Review cash record");
  await line("Observed difference: ₱850.00");
  await line("Difference once all is recorded: -₱50.00 · Check evidence");
  await press("Back to action entries");
  await press("Review driver reports");
  await press("Discard");
  await button("Review collection · FIELD-003");
});
