/*
 * Checks the margin walkthrough as a user reads it, by pressing each sample case and comparing the
 * text of the whole page. The expected strings run labels and amounts together because textContent
 * puts nothing between elements, so they also fix the order of the lines.
 */
import { cleanup, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { press } from "../../../test-support/screens/hands";
import { renderRoutes } from "../../../test-support/screens/router";
import { MarginPreview } from "./margin-preview";

afterEach(cleanup);

// Each row holds a case title, its totals and part of its checklist. In the first, 12,000 − 4,000
// = 8,000: the pending ₱500.00 is listed but not subtracted.
test.for([
  [
    "Incomplete costs",
    "Provisional · Costs incompleteSample recorded charges₱12,000.00Sample approved direct costs₱4,000.00Provisional recorded margin₱8,000.00",
    "FuelIncomplete · Full cost unknownPending review: ₱500.00 · Excluded from approved costsDriverIncomplete",
  ],
  [
    "Complete costs",
    "Sample cost coverage completeSample recorded charges₱12,000.00Sample approved direct costs₱6,500.00Sample recorded margin₱5,500.00",
    "DriverComplete in this sampleApproved sample cost: ₱1,000.00Hired truckNot applicable in this sample",
  ],
  [
    "Failed-trip loss",
    "Sample cost coverage completeSample recorded charges₱0.00Sample approved direct costs₱1,500.00Sample recorded margin-₱1,500.00",
    "MaterialNot applicable in this sampleFuelComplete in this sampleApproved sample cost: ₱1,500.00",
  ],
])("%s", async ([title, amounts, costs]) => {
  renderRoutes({ index: () => <MarginPreview isPreview /> });
  await press(title!);
  expect(document.body.textContent).toContain(amounts);
  expect(document.body.textContent).toContain(costs);
});

test("a connected build has no made-up trips", async () => {
  renderRoutes({ index: () => <MarginPreview isPreview={false} /> });
  // Waiting for this text first makes sure the screen has rendered before buttons are found
  // absent.
  await screen.findByText("Sample financial walkthrough is unavailable in a connected build.");
  expect(screen.queryByRole("button")).toBeNull();
});
