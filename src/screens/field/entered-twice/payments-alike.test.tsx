import { cleanup, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test } from "vitest";
import { openTab } from "../../../../test-support/screens/driver-screens";
import { pick } from "../../../../test-support/screens/forms";
import { enter, press, pressOn, tick } from "../../../../test-support/screens/hands";
import { openOfficeWorkspace } from "../../../../test-support/screens/office-screens";
import { ENTRIES } from "../../../../test-support/server/billed-company";
import { bill } from "../../../../test-support/workspaces/office-after-reports";
import { owner } from "../../../../test-support/workspaces/preview-workspace";
import { manilaDate } from "../../../basics/dates";

afterEach(cleanup);

test("money that a driver reported and brought is not entered twice without a word", async () => {
  const { phone } = await openOfficeWorkspace(owner, {
    reports: [{ kind: "collection", amount: "16000", reference: "DR 5", photos: 0 }],
  });
  const pay = async (reference: string) => {
    await press("Record verified office receipt");
    await enter("Received amount (PHP)", "16000");
    await enter("Received date (YYYY-MM-DD)", manilaDate(phone.clock.now()));
    await pick("Payment method: Choose payment method", "Cash received");
    await enter("Company receipt reference", reference);
    await enter("Payment verification note", "Counted");
    await tick();
    await press("Review customer receipt");
  };
  await openTab("Money");
  await press("Customer billing");
  await press("Customer account · Sample Builders");
  await screen.findByText(/^A Driver reported ₱16,000\.00 from this customer\./);
  await pay("OR 1");
  await press("Confirm billing action");
  await press("Back to customer billing");
  await pay("OR 2");
  await screen.findByText(/entered already: OR 1, .*If it is the same money, go back\.$/);
  await press("Edit billing details");
  await press("Back to customer billing");
  await press("Discard");

  await press("Open Review");
  await press("Review collection · FIELD-003");
  await screen.findByText(/entered already: OR 1, .*reject this report\.$/);
});

test("a payment that was sent twice is warned of once, with what is in the book", async () => {
  const payment = { kind: "collection", amount: "500", photos: 0 } as const;
  await openOfficeWorkspace(owner, {
    reports: [
      { ...payment, reference: "DR 5" },
      { ...payment, reference: "DR 6" },
    ],
  });
  await press("2 expenses and collections to decide. Open");
  await press("Review collection · FIELD-003");
  await press("They owed nothing");
  await screen.findByText(/^Sent twice\? Trip FIELD-002/);
  await press("Approve collection");
  await enter("Collection review note", "Counted");
  await tick();
  await press("Review collection decision");
  await press("Confirm financial action");
  await press("Back to source records");

  await press("Review collection · FIELD-002");
  await screen.findByText(/entered already: DR 5, .*reject this report\.$/);
  expect(screen.getAllByRole("alert")).toHaveLength(1);
});

test("a payment is found behind all that its customer has paid since, and its own report isn't to be approved", async () => {
  const payment = { kind: "collection", photos: 0 } as const;
  await openOfficeWorkspace(owner, {
    reports: [
      { ...payment, amount: "16000", reference: "DR 5" },
      { ...payment, amount: "100", reference: "OR 2" },
    ],
    async before(workspace) {
      const [customer] = (await workspace.runtime.billingDirectory()).customers;
      const date = manilaDate(workspace.phone.clock.now());
      for (let n = 1; n <= 21; n += 1) {
        const paid = { ...ENTRIES.receipt.entered, date, amount: n === 1 ? "16000" : "100" };
        const intent = { kind: "record-customer-receipt", sourceId: customer!.id } as const;
        await bill(workspace, intent, { ...paid, reference: `OR ${n}` });
      }
    },
  });
  await openTab("Money");
  await press("Customer billing");
  await press("Customer account · Sample Builders");
  await screen.findByText(/^A Driver reported ₱16,000\.00 from this customer\./);
  await press("Open Review");
  await press("Review collection · FIELD-003");
  await screen.findByText(/^₱16,000\.00 from this customer is entered already: OR 1, /);
});

test("cash that a driver brought is not entered twice without a word", async () => {
  const { phone } = await openOfficeWorkspace(owner);
  const bring = async (reference: string) => {
    await pick("Cash record: Choose cash record", "Cash handover received");
    await enter("Cash amount (PHP)", "200");
    // It begins with the real day, which isn't that of the company in this test.
    await userEvent.clear(screen.getByLabelText("Cash date (YYYY-MM-DD)"));
    await enter("Cash date (YYYY-MM-DD)", manilaDate(phone.clock.now()));
    await enter("Cash evidence reference", reference);
    await enter("Cash verification note", "Counted");
    await tick();
    await press("Review cash record");
  };
  await openTab("Money");
  await pressOn(await screen.findByRole("radio", { name: "Drivers" }));
  await press("Record cash · Sample Driver");
  await bring("HO 1");
  await press("Confirm financial action");
  await screen.findByText("They brought more than is recorded. Is a collection not reported yet?");
  await press("Back to source records");
  await pressOn(await screen.findByRole("radio", { name: "Drivers" }));
  await press(/^Sample Driver.*Check evidence$/);
  await bring("HO 2");
  await screen.findByText(/^₱200\.00 from this Driver is entered already: HO 1, .*go back\.$/);
});
