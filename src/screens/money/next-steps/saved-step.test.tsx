import { cleanup, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openTab } from "../../../../test-support/screens/driver-screens";
import { pick } from "../../../../test-support/screens/forms";
import { button, cardOf, enter, entered, heading, press, tick } from "../../../../test-support/screens/hands";
import { drawPictures, openOfficeWorkspace } from "../../../../test-support/screens/office-screens";
import { ENTRIES } from "../../../../test-support/server/billed-company";
import { bill } from "../../../../test-support/workspaces/office-after-reports";
import { owner, type PreviewWorkspace } from "../../../../test-support/workspaces/preview-workspace";
import { manilaDate } from "../../../basics/dates";

beforeEach(drawPictures);
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

async function approveFirst({ runtime: { review, session } }: PreviewWorkspace) {
  await review.refresh();
  await review.confirm(review.getSnapshot().rows[0]!, session.getSnapshot()!, [], "Seen at the site");
}

async function charge(pesos: string, note = "Charge review note", review = "Review trip charges") {
  await enter("Material rate 1 in pesos", pesos);
  await pick("Hauling treatment: Choose hauling treatment", "No hauling charge");
  await enter(note, "Agreed");
  await confirm(review);
}

async function confirm(review: string) {
  await tick();
  await press(review);
  await press("Confirm billing action");
}

async function apply() {
  await enter("Application note", "Agreed");
  await confirm("Review payment application");
}

async function refund(now: number) {
  await enter("Refund date (YYYY-MM-DD)", manilaDate(now));
  await pick("Refund method: Choose payment method", "Bank transfer");
  await enter("Refund reference", "RF 1");
  await enter("Refund verification reason", "Agreed");
  await confirm("Review refund");
}

test("a delivery leads to its charge, the charge to money that came before, and a payment to what is owed", async () => {
  const { phone } = await openOfficeWorkspace(owner, {
    reports: [{}, { kind: "collection", amount: "1500", reference: "DR 1", photos: 0 }],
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
  await confirm("Review customer receipt");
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
  await button("Driver handed over the cash");
  await press("Apply existing receipt");
  await screen.findByLabelText("Application note");
});

test("money that a driver collected waits while its trip can't be charged yet", async () => {
  const { runtime } = await openOfficeWorkspace(owner, {
    reports: [{ photos: 0 }, { kind: "collection", amount: "900", reference: "DR 1", photos: 0 }],
  });
  await press(/^1 expense or collection to decide/);
  await press(/^Review collection/);
  vi.spyOn(runtime.finance, "prepare").mockRejectedValueOnce(new Error("No signal"));
  await press("They owed nothing");
  await screen.findByText("This report could not be prepared. Refresh it; no money decision was sent.");
  await press("They owed nothing");
  await press("Approve collection");
  await enter("Collection review note", "Counted");
  await tick();
  await press("Review collection decision");
  await press("Confirm financial action");
  await screen.findByText("It waits for their next charge.");
  await button("Driver handed over the cash");
  expect(screen.queryByRole("button", { name: "Apply existing receipt" })).toBeNull();
});

test("a payment that bounced is led out of the charge that it paid, and the trip is charged again", async () => {
  const trip = "FIELD-003";
  const { phone, runtime } = await openOfficeWorkspace(owner, {
    reports: [{ photos: 0 }],
    async before(workspace) {
      await approveFirst(workspace);
      const [customer] = (await workspace.runtime.billingDirectory()).customers;
      const sourceId = customer!.id;
      const rates = { "field-line": "100" };
      const charged = { rates, mode: "none", note: "Agreed" } as const;
      const chargeId = await bill(workspace, { kind: "record-charges", sourceId: trip }, charged);
      const date = manilaDate(workspace.phone.clock.now());
      const paid = { ...ENTRIES.receipt.entered, date, amount: "400" };
      const receiptId = await bill(workspace, { kind: "record-customer-receipt", sourceId }, paid);
      const applied = { receiptId, chargeId, total: "400", note: "Agreed" };
      await bill(workspace, { kind: "allocate-receipt", sourceId }, applied);
    },
  });
  await openTab("Money");
  await press("Customer billing");
  await press("Customer account · Sample Builders");
  await press("Record refund · OR 1");
  await heading("₱400.00 of it is applied");
  await press(`Correct charges · Trip ${trip}`);
  await charge("0", "Correction reason", "Review charge correction");
  expect(await runtime.today.money()).toMatchObject({ unpriced: { total: 0 }, chargedNothing: [trip] });

  await press("Record refund");
  await screen.findByLabelText("Refund reference");
  expect(entered("Total refunded to date (PHP)")).toBe("400.00");
  await refund(phone.clock.now());
  await screen.findByText(
    "Is the trip still to be paid? Charge it again. Was it another customer's payment? Enter it for them, with a new reference.",
  );
  await press(`Correct charges · Trip ${trip}`);
  expect((await screen.findByText("Before that:")).parentElement?.textContent).toBe("Before that: ₱400.00");
  await charge("100", "Correction reason", "Review charge correction");
  await heading("Sample Builders");
  expect(cardOf("Sample Builders")).toBe("Sample Builders₱400.00Owes: ₱0.00 → ₱400.00");
});

test("of two payments for one trip, the user says which one bounced", async () => {
  const trip = "FIELD-003";
  await openOfficeWorkspace(owner, {
    reports: [{ photos: 0 }],
    async before(workspace) {
      await approveFirst(workspace);
      const [customer] = (await workspace.runtime.billingDirectory()).customers;
      const sourceId = customer!.id;
      const charged = { rates: { "field-line": "250" }, mode: "none", note: "Agreed" } as const;
      const chargeId = await bill(workspace, { kind: "record-charges", sourceId: trip }, charged);
      const date = manilaDate(workspace.phone.clock.now());
      for (const [amount, reference] of [
        ["400", "OR 1"],
        ["600", "OR 2"],
      ] as const) {
        const paid = { ...ENTRIES.receipt.entered, date, amount, reference };
        const receiptId = await bill(workspace, { kind: "record-customer-receipt", sourceId }, paid);
        const applied = { receiptId, chargeId, total: amount, note: "Agreed" };
        await bill(workspace, { kind: "allocate-receipt", sourceId }, applied);
      }
    },
  });
  await openTab("Money");
  await press("Customer billing");
  await press("Customer account · Sample Builders");
  await press("Record refund · OR 2");
  await press(`Correct charges · Trip ${trip}`);
  await charge("0", "Correction reason", "Review charge correction");
  await screen.findByText("Did a payment bounce, or was it another customer's? Refund that one now.");
  await press("Customer account");
  await press("Record refund · OR 2");
  await screen.findByLabelText("Refund reference");
});

const WHOSE = "Was it another customer's payment? Enter it for them, with a new reference.";
const APPLY = "Apply existing receipt";

test.each([
  ["400", WHOSE, APPLY],
  ["300", APPLY, WHOSE],
])(
  "a refund of ₱%s out of ₱400 asks whose payment it was only if that is all of it, and else leads to what is owed",
  async (total, shown, missing) => {
    const { phone } = await openOfficeWorkspace(owner, {
      reports: [],
      async before(workspace) {
        const [customer] = (await workspace.runtime.billingDirectory()).customers;
        const date = manilaDate(workspace.phone.clock.now());
        const paid = { ...ENTRIES.receipt.entered, date, amount: "400" };
        const opening = { kind: "record-opening", target: "customer", sourceId: customer!.id } as const;
        const owed = { date, debt: "500", deposit: "0", credit: "0", reference: "L 1", note: "Agreed" };
        await bill(workspace, opening, owed);
        await bill(workspace, { kind: "record-customer-receipt", sourceId: customer!.id }, paid);
      },
    });
    await openTab("Money");
    await press("Customer billing");
    await press("Customer account · Sample Builders");
    await press("Record refund · OR 1");
    await enter("Total refunded to date (PHP)", total);
    await refund(phone.clock.now());
    await screen.findByText(shown);
    expect(screen.queryByText(missing)).toBeNull();
  },
);

test.each([
  [
    "charge",
    { reports: [{ photos: 0 }], before: approveFirst },
    ["Money", "Customer billing", "Record charges · Trip FIELD-003"],
    "Record charges · Trip FIELD-003",
  ],
  [
    "payment, which a driver reported",
    { reports: [{ kind: "collection", amount: "900", reference: "DR 1", photos: 0 }] },
    [/^1 expense or collection to decide/, "Review collection · FIELD-003"],
    "Back to customer billing",
  ],
] as const)(
  "what a customer owed before is asked for ahead of their first %s",
  async (_first, day, way, next) => {
    const { phone } = await openOfficeWorkspace(owner, day);
    for (const step of way) await (step === "Money" ? openTab(step) : press(step));
    await heading("Did Sample Builders owe you before?");
    await press("Enter opening balances");
    await enter("Cutover date (YYYY-MM-DD)", manilaDate(phone.clock.now()));
    await enter(/^Opening debt/, "500");
    await enter(/^Historical cash deposit/, "0");
    await enter(/^Noncash credit/, "0");
    await enter("Opening reference", "L 1");
    await enter(/^Opening .*note/, "Agreed");
    await confirm("Review opening balances");
    await heading("Sample Builders");
    expect(cardOf("Sample Builders")).toMatch(/^Sample BuildersOwes: ₱0\.00 → ₱500\.00/);
    await press(next);
  },
);

test("a save whose answer was lost says what it was once it is found, in place of an empty form", async () => {
  await openOfficeWorkspace(owner, { reports: [{ photos: 0 }], before: approveFirst });
  await openTab("Money");
  await press("Customer billing");
  await press("Simulate missing billing reply");
  await press("Record charges · Trip FIELD-003");
  await charge("1000");
  await press("Recover retained original");
  await press("Check local result");
  await heading("Original request confirmed");
  await press("Back to source record");
  await press("Customer account");
  await heading("Trip FIELD-003 · Due ₱4,000.00");
});
