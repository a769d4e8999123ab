/*
 * Fills in the money forms as a user would and checks which buttons are enabled and what the draft
 * holds. Each draft lives in an entries store made by the test, outside the form, so it can be
 * read with `getSnapshot` and outlasts an unmounted form. `showForm` hands over the `choose`
 * callback by which a form asks for a list of options, and `pick` opens such a list and takes one.
 */
import { cleanup, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { pick, showForm } from "../../../../test-support/screens/forms";
import { enter, entered, isEnabled, isTicked, press, tick } from "../../../../test-support/screens/hands";
import type { CostSourceDetail } from "../../../money-book/messages/cost-source";
import { emptyActionDraft } from "../../../requests/source-actions/action-draft";
import { createEntries } from "../entries";
import { CostActionFields } from "./cost-action-fields";
import { FuelForm } from "./fuel-form";
import { emptyReceiptDraft, ReceiptForm } from "./receipt-form";
import { emptyReimbursementDraft, ReimbursementForm } from "./reimbursement-form";
import { ReviewFields, type ReviewDraft } from "./review-fields";

afterEach(cleanup);

/**
 * Does nothing, since the tests look at whether the review button is enabled and not at what it
 * starts.
 */
const review = () => {};

test("fuel is split across as many trips as can take a part of it", async () => {
  const entries = createEntries({ lines: [{ tripId: "trip-1", amountPesos: "" }], note: "" });
  const trips = ["trip-1", "trip-2", "trip-3"].map((value) => ({ value, label: `Load of ${value}` }));
  showForm((choose) => <FuelForm {...{ entries, trips, choose, review }} allocated={0} />);
  expect(screen.queryByText("Remove row")).toBeNull();
  await enter("Fuel amount 1 in pesos", "123456789012345678");
  await press("Add another trip");
  await enter("Fuel amount 2 in pesos", "20.50");
  await press("Allocation trip 2: Choose trip");
  // The first row has this trip already, so the second row must not offer it.
  expect(screen.queryByText("Load of trip-1")).toBeNull();
  await press("Load of trip-2");
  await press("Add another trip");
  // Three rows now stand for three trips, so a fourth row would have no trip left to take.
  expect(isEnabled("Add another trip")).toBe(false);

  await press("Remove allocation row 1");
  // Rows are numbered by their present place. Once the first is gone, the row with 20.50 is row 1,
  // and row 2 is the blank one added last.
  await press("Remove allocation row 2");
  expect(entered("Fuel amount 1 in pesos")).toBe("20.50");
  // The last row can't be removed, so the form keeps at least one line.
  expect(screen.queryByText("Remove row")).toBeNull();
  await enter("Fuel allocation note", "Shared");
  expect(entries.getSnapshot()).toEqual({
    lines: [{ tripId: "trip-2", amountPesos: "20.50" }],
    note: "Shared",
  });
});

test("an amount of fuel has a digit less than others, and 20 trips at the most have a part of it", async () => {
  const trips = Array.from({ length: 25 }, (_, place) => ({ value: `trip-${place}`, label: "" }));
  // These 18 rows and the 2 parts already allocated make 20. With 25 trips on offer, it is the
  // limit of 20 that disables the button, not a lack of trips.
  const lines = Array.from({ length: 18 }, () => ({ tripId: "", amountPesos: "" }));
  const entries = createEntries({ lines, note: "" });
  showForm((choose) => <FuelForm {...{ entries, trips, choose, review }} allocated={2} />);
  await enter("Fuel amount 18 in pesos", "123456789012345678");
  // Of the 18 digits typed, 17 are kept. The receipt form below keeps 18.
  expect(entries.getSnapshot().lines.at(-1)?.amountPesos).toBe("12345678901234567");
  expect(isEnabled("Add another trip")).toBe(false);
});

test("a reimbursement needs its method and the user's word, which later edits leave to the screen", async () => {
  const entries = createEntries(emptyReimbursementDraft());
  showForm((choose) => <ReimbursementForm entries={entries} choose={choose} review={review} />);
  // The tick comes first on purpose: it isn't enough by itself, and the snapshot at the end shows
  // that choosing a method and typing a total leave it in place.
  await tick();
  expect(isEnabled("Review reimbursement")).toBe(false);
  await pick("Reimbursement method: Choose payment method", "Bank transfer");
  await enter("Total reimbursed to date (PHP)", "1500");
  expect(isEnabled("Review reimbursement")).toBe(true);
  expect(entries.getSnapshot()).toMatchObject({ total: "1500", method: "bank_transfer", verified: true });
});

test("a receipt needs the user's word on all that stands there now", async () => {
  // Both renderings below share this store, which is how the second one finds the entries of the
  // first.
  const entries = createEntries(emptyReceiptDraft());
  const form = { entries, review };
  const { unmount } = showForm((choose) => (
    <ReceiptForm {...form} choose={choose} error="Already recorded." />
  ));
  expect(screen.getByRole("alert").textContent).toBe("Already recorded.");
  await enter("Received amount (PHP)", "1234567890123456789");
  // The nineteenth digit is dropped.
  expect(entered("Received amount (PHP)")).toBe("123456789012345678");
  await tick();
  await pick("Payment method: Choose payment method", "Cash received");
  // Choosing a method after the tick takes the tick back, because it vouched for a form without
  // that method.
  expect([isTicked(), isEnabled("Review customer receipt")]).toEqual([false, false]);
  await tick();
  expect(isEnabled("Review customer receipt")).toBe(true);
  // A single letter in the reference is enough to clear the tick again.
  await enter("Company receipt reference", "O");
  expect([isTicked(), isEnabled("Review customer receipt")]).toEqual([false, false]);
  await tick();
  unmount();

  showForm((choose) => <ReceiptForm {...form} choose={choose} disabled />);
  // The tick was kept in the draft while the form was away. `disabled` still holds the review
  // button back, although nothing else is missing.
  expect([isTicked(), isEnabled("Review customer receipt")]).toEqual([true, false]);
  expect(screen.getByLabelText<HTMLInputElement>("Payment verification note").readOnly).toBe(true);
  expect(screen.queryByRole("alert")).toBeNull();
});

test("only the approval of a collection needs the user's word on the payment", async () => {
  // The kind of the draft decides which review is shown, so each case starts from a draft and a
  // store of its own.
  const show = (draft: ReviewDraft) =>
    showForm(() => <ReviewFields entries={createEntries(draft)} review={review} />);
  const { unmount } = show({ kind: "review", decision: null, note: "" });
  screen.getByText("Decision: Choose approve or reject");
  await press("Approve expense");
  screen.getByText("Decision: approved");
  expect(screen.queryByRole("checkbox")).toBeNull();
  unmount();

  show({ kind: "review-collection", decision: null, note: "", verified: false });
  await press("Approve collection");
  await tick();
  expect(isTicked()).toBe(true);
  // Rejecting after the payment was confirmed removes the checkbox, since no word on the payment
  // is needed for a rejection.
  await press("Reject collection");
  expect(screen.getByRole("button", { pressed: true }).textContent).toBe("Reject collection");
  expect(screen.queryByRole("checkbox")).toBeNull();
});

test("a fuel correction names the line that it takes back", async () => {
  // Both lines belong to the same trip, so the trip alone can't tell them apart. The option adds
  // the amount, 120,000 centavos as ₱1,200.00, and the draft must hold the request id "split-2".
  const lines = [
    { requestId: "split-1", tripId: "trip-2", amountCentavos: 50_000 },
    { requestId: "split-2", tripId: "trip-2", amountCentavos: 120_000 },
  ];
  // Only the fuel lines are filled in, hence the cast.
  const detail = { expense: { fuel: { lines } } } as unknown as CostSourceDetail;
  const entries = createEntries({ ...emptyActionDraft("reverse-fuel"), tripId: "trip-2" });
  showForm((choose) => <CostActionFields {...{ detail, entries, choose, review }} />);
  await pick("Allocation to reverse: Choose original allocation", "trip-2 · ₱1,200.00");
  screen.getByRole("button", { name: "Allocation to reverse: trip-2 · ₱1,200.00" });
  expect(entries.getSnapshot()).toMatchObject({ allocationRequestId: "split-2", tripId: "trip-2" });
});

test("what was said of one cost category is not said of the next", async () => {
  const entries = createEntries(emptyActionDraft("set-coverage"));
  const detail = { expense: null } as CostSourceDetail;
  showForm((choose) => <CostActionFields {...{ detail, entries, choose, review }} />);
  await pick("Cost category: Choose category", "Fuel");
  await pick("Checklist status: Missing", "Complete");
  // Changing the category puts the status back to `unknown`, shown as "Missing". Otherwise
  // "Complete", said of fuel, would pass to the hired truck.
  await pick("Cost category: Fuel", "Hired truck");
  screen.getByRole("button", { name: "Checklist status: Missing" });
  expect(entries.getSnapshot()).toMatchObject({ category: "hired_truck", state: "unknown" });
});
