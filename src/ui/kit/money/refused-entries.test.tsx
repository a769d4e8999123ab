/*
 * Checks that a refusal is told at the entry it concerns, across the money forms, and that it
 * falls back to the screen's status when no shown entry matches. The forms are built once as
 * elements with their own entries, and the rows of the table share them, which works because no
 * test edits an entry. Each test goes through refuse, which first shows the form without a refusal
 * and then renders it again with one.
 */
import { cleanup, render, screen } from "@testing-library/react";
import type { ReactElement } from "react";
import { SafeAreaProvider } from "react-native-safe-area-context";
import { afterEach, expect, test } from "vitest";
import { refused } from "../../../../test-support/screens/hands";
import type { EntryName, Refusal } from "../../../money-book/cost-error";
import type { CostSourceDetail } from "../../../money-book/messages/cost-source";
import type { ChargeSource } from "../../../money-book/model/snapshots";
import { emptyActionDraft } from "../../../requests/source-actions/action-draft";
import { createEntries } from "../entries";
import { CashForm, emptyCashDraft } from "./cash-form";
import { ChargeForm, emptyChargeDraft } from "./charge-form";
import { CostActionFields } from "./cost-action-fields";
import { FuelForm } from "./fuel-form";
import { MoneyScreen } from "./money-screen";
import { emptyOpeningDraft, OpeningForm } from "./opening-form";
import { emptyReceiptDraft, ReceiptForm } from "./receipt-form";
import { ReviewFields, type ReviewDraft } from "./review-fields";

// The message is the same in each test, so a page left over from the one before would make the
// lookups by text and by role find two matches and throw.
afterEach(cleanup);

const form = { choose() {}, review() {} };
/**
 * The cast lets a detail stand in with no more than a null expense; fields that come to read more
 * of it need more here.
 */
const detail = { expense: null } as CostSourceDetail;
const line = { label: "Sand", unit: "m³", quantityMilli: 1000 };
const source = { lines: ["line-1", "line-2"].map((id) => ({ ...line, id })) } as unknown as ChargeSource;

const receipt = <ReceiptForm {...form} entries={createEntries(emptyReceiptDraft())} />;
/**
 * The mode is set to "separate" so that the hauling fee has a field for the "hauling" row to find.
 */
const charge = (
  <ChargeForm
    {...form}
    source={source}
    entries={createEntries({ ...emptyChargeDraft(), mode: "separate" as const })}
  />
);
const opening = (target: "customer" | "driver") => (
  <OpeningForm {...form} target={target} entries={createEntries(emptyOpeningDraft())} />
);
const payment = (
  <CashForm {...form} expenses={[]} entries={createEntries({ ...emptyCashDraft(), action: "expense" })} />
);
/**
 * Two lines, so that a refusal of the second can be told from one of the first. The names "trip 1"
 * and "amount 1" count from zero, while the labels count from one: index 1 is "Fuel amount 2 in
 * pesos".
 */
const lines = ["1", "2"].map((tripId) => ({ tripId, amountPesos: "" }));
const fuel = <FuelForm {...form} trips={[]} allocated={0} entries={createEntries({ lines, note: "" })} />;
const reversal = (
  <CostActionFields {...form} detail={detail} entries={createEntries(emptyActionDraft("reverse-fuel"))} />
);
const coverage = (
  <CostActionFields {...form} detail={detail} entries={createEntries(emptyActionDraft("set-coverage"))} />
);
/**
 * Already approved, since the tick of a collection is drawn only for that decision, and the
 * "verified" row needs it.
 */
const decision: ReviewDraft = { kind: "review-collection", decision: "approved", note: "", verified: false };
const review = <ReviewFields {...form} entries={createEntries(decision)} />;

// Each row holds the name of the refused entry, the form that shows it and the label under which
// the entry must be reported as refused.
test.for<[EntryName, ReactElement, string]>([
  ["amount", receipt, "Received amount (PHP)"],
  ["date", receipt, "Received date (YYYY-MM-DD)"],
  ["method", receipt, "Payment method: Choose payment method"],
  ["reference", receipt, "Company receipt reference"],
  ["note", receipt, "Payment verification note"],
  ["verified", receipt, "I checked the customer, amount and payment evidence"],
  ["rate line-2", charge, "Material rate 2 in pesos"],
  ["mode", charge, "Hauling treatment: Separate hauling fee"],
  ["hauling", charge, "Hauling fee in pesos"],
  ["debt", opening("customer"), "Opening debt (PHP)"],
  ["deposit", opening("customer"), "Historical cash deposit (PHP)"],
  ["credit", opening("customer"), "Noncash credit (PHP)"],
  ["custody", opening("driver"), "Opening driver custody (PHP)"],
  ["expense", payment, "Approved company-cash expense: Choose approved expense"],
  ["trip 1", fuel, "Allocation trip 2: 2"],
  ["amount 1", fuel, "Fuel amount 2 in pesos"],
  ["line", reversal, "Allocation to reverse: Choose original allocation"],
  ["note", reversal, "Correction reason"],
  ["category", coverage, "Cost category: Choose category"],
  ["state", coverage, "Checklist status: Missing"],
  ["verified", review, "I verified payment, customer and cash custodian"],
])("a refusal of %s is said once, by the entry that it means", async ([entry, shown, label]) => {
  const { container } = await refuse(shown, entry);
  // Throws on a second match too. The page also passes the refusal's text as its plain message, so
  // this proves that the status doesn't repeat what the entry says.
  const told = screen.getByText(REFUSED);
  // The whole list is compared, so a second entry marked as refused would fail as well.
  expect(refused()).toEqual([label]);
  const marked = container.querySelector("[aria-invalid=true]")!;
  // The text has to come before the marked entry and stand outside it. The result is a bit mask
  // compared whole: following alone is 4, but an entry inside the text would give 4 + 16 = 20 and
  // fail.
  expect(told.compareDocumentPosition(marked)).toBe(Node.DOCUMENT_POSITION_FOLLOWING);
  expect(document.activeElement).toBe(told);
});

test("a refusal of what the form doesn't show is the screen's status", async () => {
  // Credit belongs to the customer's balances, and the driver's form shows only custody, so no
  // field can take up the message.
  await refuse(opening("driver"), "credit");
  expect(screen.getByRole("alert").textContent).toBe(REFUSED);
});

const REFUSED = "Not like this.";

/** Shows the form as its screen does, and then again with the refusal. */
async function refuse(shown: ReactElement, entry: EntryName) {
  const page = (refusal?: Refusal) => (
    <MoneyScreen
      title="Form"
      phase="editing"
      message={refusal?.message ?? ""}
      isAlert={false}
      refusal={refusal}
    >
      {shown}
    </MoneyScreen>
  );
  const rendered = render(page(), { wrapper: SafeAreaProvider });
  await Promise.resolve();
  // Rendering into the same tree keeps the form mounted, so the refusal reaches a form that is
  // already on screen.
  rendered.rerender(page({ message: REFUSED, entry }));
  return rendered;
}
