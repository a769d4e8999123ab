import { cleanup, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openTab } from "../../../../test-support/screens/driver-screens";
import { pick } from "../../../../test-support/screens/forms";
import { button, cardOf, enter, entered, heading, press, tick } from "../../../../test-support/screens/hands";
import { drawPictures, openOfficeWorkspace } from "../../../../test-support/screens/office-screens";
import { owner } from "../../../../test-support/workspaces/preview-workspace";
import { manilaDate } from "../../../basics/dates";

beforeEach(drawPictures);
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

async function charge(pesos: string) {
  await enter("Material rate 1 in pesos", pesos);
  await pick("Hauling treatment: Choose hauling treatment", "No hauling charge");
  await enter("Charge review note", "Agreed");
  await tick();
  await press("Review trip charges");
  await press("Confirm billing action");
}

async function apply() {
  await enter("Application note", "Agreed");
  await tick();
  await press("Review payment application");
  await press("Confirm billing action");
}

test("a delivery leads to its charge, the charge to money that came before, and a payment to what is owed", async () => {
  const { phone } = await openOfficeWorkspace(owner, {
    reports: [{}, { kind: "collection", amount: "1500", reference: "OR 1", photos: 0 }],
  });
  await press("1 delivery to review. Open");
  await press("Review delivery · FIELD-003");
  await press("Open delivery proof 1");
  await screen.findByText("Photo opened · File integrity checked");
  await press("Close photo");
  await press("Approve delivery");
  await press("Confirm approval");
  await heading("Trip FIELD-003 · Sample Builders");
  await press("Record charges · Trip FIELD-003");
  await charge("1000");
  await button("Customer account");
  expect(cardOf("Sample Builders")).toBe("Sample Builders₱4,000.00Owes: ₱0.00 → ₱4,000.00Customer account");

  // Nothing else is to be charged: the customer's account is next.
  await press("Customer account");
  await press("Record verified office receipt");
  await enter("Received amount (PHP)", "2500");
  await enter("Received date (YYYY-MM-DD)", manilaDate(phone.clock.now()));
  await pick("Payment method: Choose payment method", "Cash received");
  await enter("Company receipt reference", "OR 7");
  await enter("Payment verification note", "Counted");
  await tick();
  await press("Review customer receipt");
  await press("Confirm billing action");
  await screen.findByText("They owe less once you apply it.");
  await press("Apply existing receipt");
  await screen.findByLabelText("Application note");
  expect(entered("Total applied to this charge (PHP)")).toBe("2500.00");
  await apply();
  await heading("Sample Builders");
  expect(cardOf("Sample Builders")).toBe(
    "Sample Builders₱2,500.00Owes: ₱4,000.00 → ₱1,500.00Paid, not yet applied: ₱2,500.00 → ₱0.00",
  );
  expect(screen.queryByRole("button", { name: "Apply existing receipt" })).toBeNull();

  // What the driver collected pays the rest.
  await press("Back to customer billing");
  await openTab("Today");
  await press(/^1 expense or collection to decide/);
  await press("Review collection · FIELD-002");
  await press("Approve collection");
  await enter("Collection review note", "Counted");
  await tick();
  await press("Review collection decision");
  await press("Confirm financial action");
  await heading("Sample Builders · approved");
  await press("Apply existing receipt");
  await screen.findByLabelText("Application note");
});
