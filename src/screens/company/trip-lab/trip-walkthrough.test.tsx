/*
 * Plays the sample trip through its buttons and fields, as a user would, and reads the outcome
 * from the texts on the screen. The tests cover a short delivery, one above the plan, one without
 * proof, and a failed one. Each starts from a freshly rendered walkthrough, since a trip's steps
 * build on one another.
 */
import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test } from "vitest";
import { press, pressOn } from "../../../../test-support/screens/hands";
import { TripWalkthrough } from "./trip-walkthrough";

// Without this, the walkthrough of an earlier test would still be mounted and getByText would fail
// on finding two matches.
afterEach(cleanup);

const tick = (name: string) => pressOn(screen.getByRole("checkbox", { name }));
/**
 * Clears first, because the form starts with sample values and typing would add to them.
 */
async function fill(label: string, words: string) {
  await userEvent.clear(screen.getByLabelText(label));
  if (words !== "") await userEvent.type(screen.getByLabelText(label), words);
}
async function openReport() {
  render(<TripWalkthrough />);
  await press("Assign sample driver");
}

test("what a delivery lacked becomes a trip of its own", async () => {
  await openReport();
  await press("Submit sample report");
  await press("Confirm sample delivery");
  screen.getByText("DEMO-001 · Office confirmed");
  // The report went out untouched. With 6 m³ planned, 2 remaining means that the form starts at 4.
  screen.getByText("2 m³ remaining");
  await press("Create remainder trip");
  screen.getByText("DEMO-002 · Draft · Not assigned");
  screen.getByText("2 m³ · Washed sand");
  screen.getByText("Remainder of DEMO-001 · Review before assigning");
  expect(screen.queryByRole("button", { name: "Create remainder trip" })).toBeNull();

  await press("Start sample again");
  screen.getByText("DEMO-001 · Draft · Not assigned");
  expect(screen.queryByText(/DEMO-002/)).toBeNull();
  await press("Cancel sample trip");
  screen.getByText("Reason: Sample customer cancellation");
});

// Planned are 6 m³ and reported 8, so nothing remains and 2 are over. With nothing remaining,
// there is no trip to split off.
test("more than was planned leaves nothing to deliver", async () => {
  await openReport();
  await fill("Actual delivered (m³)", "8");
  await press("Submit sample report");
  await press("Confirm sample delivery");
  screen.getByText("0 m³ remaining · 2 m³ over planned quantity");
  expect(screen.queryByRole("button", { name: "Create remainder trip" })).toBeNull();
});

test("without its proof, a report needs the owner's word", async () => {
  await openReport();
  // A receiver of blanks counts as missing, just like an empty one.
  await fill("Receiver name", " ");
  // The box starts ticked, so this press takes the photo out.
  await tick("Include sample photo proof");
  await press("Submit sample report");
  screen.getByText("Receiver: Missing");
  screen.getByText("No photo proof");
  // The button can be pressed before the exception is approved. The rules refuse the step, and the
  // refusal is shown as an alert that the next accepted step clears.
  await press("Confirm sample delivery");
  screen.getByText("Missing proof requires owner exception");
  await press("Owner: approve exception");
  screen.getByText("Owner exception: Sample owner reviewed missing proof");
  expect(screen.queryByRole("alert")).toBeNull();
  await press("Confirm sample delivery");
  screen.getByText("DEMO-001 · Office confirmed");
});

test("a refused report keeps its entries, and a failed delivery says why", async () => {
  await openReport();
  await fill("Actual delivered (m³)", "4,5");
  await press("Submit sample report");
  screen.getByText("Use a plain quantity with up to three decimals");
  // From here a failed delivery is entered. It is refused until it has a reason, and the 0 and the
  // tick are not entered again after that refusal.
  await fill("Actual delivered (m³)", "0");
  await tick("Delivery failed");
  await press("Submit sample report");
  screen.getByText("Invalid text");
  await fill("What happened?", "Gate closed");
  await press("Submit sample report");
  screen.getByText("Failure: Gate closed");
  await press("Confirm sample delivery");
  screen.getByText("DEMO-001 · Failed delivery · Office reviewed");
});
