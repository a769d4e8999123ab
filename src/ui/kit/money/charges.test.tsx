import { cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import {
  bookOf,
  chargeSource,
  correctCharges,
  driver,
  event,
  inOrder,
  office,
  owner,
  recordCharges,
  reviewExpense,
  submitExpense,
  trip,
} from "../../../../test-support/records/money";
import { pick, showForm } from "../../../../test-support/screens/forms";
import { enter, entered, isEnabled, isTicked, tick } from "../../../../test-support/screens/hands";
import type { MoneyEvent } from "../../../money-book/model/events";
import { COST_CATEGORIES } from "../../../money-book/money";
import { previewTripMargin } from "../../../money-book/views/margin-preview";
import { tripChargeMargin } from "../../../money-book/views/trip-margin";
import { createEntries } from "../entries";
import { ChargeForm, emptyChargeDraft, type ChargeFormProps } from "./charge-form";
import { ChargeMarginPanel } from "./charge-margin-panel";
import { ChargeCommandSummary, SavedChargeSummary } from "./charge-summaries";
import { sampleMargins } from "./sample-margins";

afterEach(cleanup);

function openForm(props: Partial<ChargeFormProps> = {}) {
  const entries = createEntries(emptyChargeDraft());
  const form = { source: chargeSource(), entries, review: () => {}, ...props };
  showForm((choose) => <ChargeForm {...form} choose={choose} />);
  return entries;
}

test("each line has a rate of its own, and the tick holds for what it was set under", async () => {
  const entries = openForm();
  screen.getByText("Sand · 2.5 tonne · Confirmed sample quantity");
  await enter("Material rate 1 in pesos", "100");
  await tick();
  screen.getByText("Choose the hauling treatment, then tick again.");
  await enter("Material rate 2 in pesos", "200");
  expect(screen.queryByRole("alert")).toBeNull();
  expect([isTicked(), entered("Material rate 1 in pesos")]).toEqual([false, "100"]);

  await pick("Hauling treatment: Choose hauling treatment", "Separate hauling fee");
  await enter("Hauling fee in pesos", "750");
  await pick("Hauling treatment: Separate hauling fee", "Included in material rates");
  expect(screen.queryByLabelText("Hauling fee in pesos")).toBeNull();
  screen.getByText(/^Hauling adds zero here/);

  await enter("Charge review note", " ");
  await tick();
  screen.getByText("Fill in the note, then tick again.");
  expect(isEnabled("Review trip charges")).toBe(false);
  await enter("Charge review note", "Agreed");
  await tick();
  expect(isEnabled("Review trip charges")).toBe(true);
  expect(entries.getSnapshot()).toEqual({
    rates: { "line-1": "100", "line-2": "200" },
    mode: "included",
    hauling: "750",
    note: " Agreed",
    reviewed: true,
  });
});

test("a correction has words of its own, and the form tells why it was refused", () => {
  openForm({
    noteLabel: "Correction reason",
    reviewLabel: "Review charge correction",
    disabled: true,
    error: "Nothing was changed.",
  });
  expect(screen.getByLabelText<HTMLInputElement>("Correction reason").readOnly).toBe(true);
  expect(isEnabled("Review charge correction")).toBe(false);
  expect(screen.getByRole("alert").textContent).toBe("Nothing was changed.");
});

const AMOUNTS =
  "Sand · ₱250.002.5 tonne × ₱100.00 per tonneGravel · ₱800.004 load × ₱200.00 per load" +
  "Included in material rates · ₱0.00Total trip charges: ₱1,050.00Review note: Agreed rates";

test("the same amounts are shown before they are saved and after", () => {
  const { container, rerender } = render(
    <ChargeCommandSummary command={recordCharges()} source={chargeSource()} />,
  );
  expect(container.textContent).toContain(`trip-1 · Santos BuildersTaguig tower${AMOUNTS}Save this complete`);
  const { charges } = bookOf([event(recordCharges(), 0, { chargeTrip: chargeSource() })]);
  rerender(<SavedChargeSummary sheet={charges![0]!} />);
  expect(container.textContent).toContain(`Santos Builders · Taguig tower${AMOUNTS}Mar 1, 2027, 9:00`);
});

const charged = event(recordCharges(), 0, { chargeTrip: chargeSource() });
const corrected = event(correctCharges(), 1, { actor: owner, chargeTrip: chargeSource() });
const claimed = (amountPesos: string) =>
  event(submitExpense({ amountPesos }), 2, { actor: driver, trip: trip() });
const approved = event(reviewExpense(), 3, { trip: trip() });

test.each<[string, MoneyEvent[], string[]]>([
  [
    "a loss",
    [charged, claimed("2550"), approved],
    [
      "Provisional recorded margin-₱1,500.00Recorded lossReviewed charges ₱1,050.00 − approved costs ₱2,550.00",
      "0 pending claims excluded. Missing cost reviews: Material, Fuel, Driver, Hired truck, Toll, Loading, Other direct costs.",
    ],
  ],
  [
    "nothing earned, after a correction",
    [charged, corrected, claimed("850"), approved],
    [
      "Provisional recorded margin₱0.00Reviewed charges ₱850.00",
      "1 linked owner correction included. Original review: ₱1,050.00.",
    ],
  ],
  [
    "a claim that waits",
    [charged, claimed("850")],
    ["₱1,050.00 − approved costs ₱0.001 pending claims excluded."],
  ],
  ["no charge", [], ["Trip margin unavailableNo local charge review yet."]],
])("the margin of a trip with %s", (_, events, texts) => {
  const margin = tripChargeMargin(bookOf(inOrder(events)), office, "trip-1");
  const { container } = render(<ChargeMarginPanel margin={margin} />);
  for (const text of [...texts, "This is not financial close."])
    expect(container.textContent).toContain(text);
});

test("a margin whose costs are all there says so, and counts its corrections", () => {
  const margin = tripChargeMargin(bookOf([charged]), office, "trip-1")!;
  const correction = { ...margin.sheet } as never;
  const checked = { ...margin, completeness: "costs_checked", missingCategories: [] } as const;
  const { container } = render(
    <ChargeMarginPanel margin={{ ...checked, corrections: [correction, correction] }} />,
  );
  expect(container.textContent).toContain("Recorded margin · Local costs checked");
  expect(container.textContent).toContain("2 linked owner corrections included.");
  expect(container.textContent).toContain(
    "0 pending claims excluded. All cost categories explicitly checked",
  );
});

test("the made-up trips show an open margin, a checked one and a loss", () => {
  const margins = sampleMargins.map(({ key, fixture }) => {
    const margin = previewTripMargin(fixture);
    expect(fixture.coverage.map(({ category }) => category)).toEqual(COST_CATEGORIES);
    const { chargeCentavos, approvedCostCentavos, recordedMarginCentavos, pendingCostCount } = margin;
    const amounts = [chargeCentavos, approvedCostCentavos, recordedMarginCentavos];
    return [key, ...amounts, pendingCostCount, margin.unknownCategories, margin.completeness];
  });
  expect(margins).toEqual([
    ["incomplete", 1_200_000, 400_000, 800_000, 1, ["fuel", "driver"], "provisional"],
    ["complete", 1_200_000, 650_000, 550_000, 0, [], "costs_complete"],
    ["loss", 0, 150_000, -150_000, 0, [], "costs_complete"],
  ]);
});
