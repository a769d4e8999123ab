/*
 * Drives the dispatch screen as a user would, by its labels and buttons, over a lab store and a
 * phone held in memory. The tests follow a trip from plan to cancellation, then the refusals of
 * the form, a lost reply, leaving the app, a full list and stored trips that can't be read. After
 * a save, a test has to press on to the next action before the form and the cards can be used
 * again.
 */
import { cleanup, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test } from "vitest";
import { createMemoryPhone } from "../../../../test-support/phone/phone";
import { enter, isEnabled, press, tick } from "../../../../test-support/screens/hands";
import { createLab, plan } from "../../../../test-support/workspaces/lab-trips";
import { createDispatchRuntime, type LabTrips } from "../../../workspaces/lab/lab-trips";
import { MOST_SAMPLE_TRIPS } from "../../../workspaces/lab/sample-dispatch";
import { TripDispatchScreen } from "./trip-dispatch-screen";

afterEach(cleanup);

/**
 * Hands back the lab's parts beside the phone, so that a test can look into the store behind the
 * screen.
 */
async function open(trips: LabTrips = createLab()) {
  const phone = createMemoryPhone();
  render(<TripDispatchScreen runtime={createDispatchRuntime(trips)} app={phone.appEvents} />);
  // The first reading of the trips ends some time after the render, and until then the controls
  // are disabled.
  await ready();
  return { phone, ...trips };
}

/** Waits until the last step has ended, and the cards and the form can be pressed. */
const ready = () => waitFor(() => expect(isEnabled("Save sample trip")).toBe(true));
const choose = (name: string) => userEvent.click(screen.getByRole("radio", { name }));
async function goOn() {
  await press("Continue to next action");
  await ready();
}

/** Enters 2.5 m³ of sand for the south site. */
async function enterTrip() {
  // Starts with the customer because no sites are offered before one is chosen, and a later change
  // of customer would empty the site.
  await press("Customer: Sample South Builder");
  await press("Delivery site: Sample South Site");
  await press("Truck: Sample Truck 02");
  await press("Material 1: Sample sand (m3)");
  await enter("Quantity 1", "2.5");
}

test("a trip is planned, given to a driver and cancelled", async () => {
  await open();
  screen.getByText("No sample trips yet. Create one above.");
  screen.getByText("Choose the customer first.");
  await press("Customer: Sample North Builder");
  await press("Delivery site: Sample North Site");
  await enterTrip();
  // enterTrip changed the customer from north to south, so the north site chosen earlier must be
  // gone from the options.
  expect(screen.queryByRole("button", { name: "Delivery site: Sample North Site" })).toBeNull();
  await press("Save sample trip");
  await screen.findByText("Local sample save confirmed · draft");
  await screen.findByText("Saved sample trips (1)");
  // The card is already listed, but the workflow stands at the confirmed step, and cards stay
  // locked until the user goes on.
  expect(isEnabled("Save assignment")).toBe(false);

  await goOn();
  screen.getByText("Sample sand: 2.5 m3");
  await choose("Sample Driver 02");
  await press("Save assignment");
  await screen.findByText("Local sample save confirmed · assigned");
  await goOn();
  screen.getByText("Sample Truck 02 · assigned · Revision 2");
  // The card was made anew for revision 2, so this choice comes from the stored trip and not from
  // the earlier press.
  expect(screen.getByRole("radio", { checked: true }).getAttribute("aria-label")).toBe("Sample Driver 02");

  await press("Cancel this trip…");
  expect(isEnabled("Save assignment")).toBe(false);
  // A reason of blanks alone counts as none, and nothing is saved.
  await enter("Reason for cancellation", "  ");
  await press("Confirm cancellation");
  screen.getByText("Enter a reason before cancelling this trip.");
  // The space at the end is typed on purpose: the stored reason is shown as "Rain".
  await enter("Reason for cancellation", "Rain ");
  await press("Confirm cancellation");
  await screen.findByText("Cancellation: Rain");
  await goOn();
  expect(screen.queryByText("Cancel this trip…")).toBeNull();
});

test("what is missing in a new trip is told, and what was entered stays", async () => {
  await open();
  // Expects exactly one alert on the screen, since getByRole fails on none and on several.
  const refusal = async (words: string) => {
    await press("Save sample trip");
    expect(screen.getByRole("alert").textContent).toBe(words);
  };
  await refusal("Choose a customer, matching site and truck.");
  await enterTrip();
  await press("Add material line");
  await refusal("Choose material for line 2.");
  await press("Material 2: Sample hollow blocks (piece)");
  // Good for sand in m3 but not for blocks, which are counted in pieces.
  await enter("Quantity 2", "2.5");
  await refusal("Check quantity on line 2. Use positive whole pieces.");
  await press("Remove line 2");
  // With one line left, its remove button goes too.
  expect(screen.queryByText("Remove line 1")).toBeNull();
  await enter("Quantity 1", "555");
  await refusal("Check quantity on line 1. Use positive numbers with up to 3 decimals.");
});

test("a save whose reply was lost is found by its stored result, and not made twice", async () => {
  const { store } = await open();
  await enterTrip();
  // Ticks the box that makes the next save lose its reply.
  await tick();
  await press("Save sample trip");
  await screen.findByText("Save result is uncertain. Check the saved result before another action.");
  // The trip was written although its reply was lost, so the list has it while the save is still
  // uncertain.
  await screen.findByText("Saved sample trips (1)");
  await press("Reopen saved request");
  await screen.findByText("A trip save needs checking. The original request is retained.");
  await press("Check saved result");
  await screen.findByText("Saved result confirmed without repeating the save.");
  await goOn();
  // One trip, not two: checking the result found the stored save and didn't repeat it.
  expect(await store.list()).toHaveLength(1);
  // The box is unticked again, so the next save gets its reply. The form is new as well, with no
  // truck pressed.
  expect(screen.getByRole("checkbox", { checked: false })).toBeDefined();
  expect(isEnabled("Truck: Sample Truck 02")).toBe(true);
  expect(screen.queryByRole("button", { name: "Truck: Sample Truck 02", pressed: true })).toBeNull();
});

test("leaving the app closes the trips, and forgets what was only entered", async () => {
  const { phone } = await open();
  await press("Customer: Sample South Builder");
  phone.moveTo("background");
  // Coming back doesn't open the trips by itself. The user has to press for it, and then meets an
  // empty form.
  phone.moveTo("foreground");
  await screen.findByText("Open trips to check access again.");
  await press("Open saved sample trips");
  await ready();
  screen.getByText("Choose the customer first.");
});

test("fifty trips can still be changed, but not added to", async () => {
  const trips = createLab();
  for (let number = 1; number <= MOST_SAMPLE_TRIPS; number += 1) await trips.store.save(plan(number));
  // Rendered without open(), which waits for a save button that can be pressed. Here it stays
  // disabled.
  render(<TripDispatchScreen runtime={createDispatchRuntime(trips)} app={createMemoryPhone().appEvents} />);
  await screen.findByText(
    "The 50 sample trips limit is reached. Existing trips can still be assigned or cancelled.",
  );
  expect(isEnabled("Save sample trip")).toBe(false);
  // Every card has a button of this name, so the first one is taken.
  await userEvent.click(screen.getAllByRole("button", { name: "Save assignment" })[0]!);
  await screen.findByText("Local sample save confirmed · assigned");
});

test("trips that can't be read are not taken for none", async () => {
  const trips = createLab();
  const { db } = await trips.lab.database();
  await trips.store.save(plan(1));
  // A lone brace is not valid JSON, so reading the stored trip fails.
  await db.execute("UPDATE trip_samples SET payload = '{'");
  render(<TripDispatchScreen runtime={createDispatchRuntime(trips)} app={createMemoryPhone().appEvents} />);
  await screen.findByText("Unable to read saved sample trips. Keep this installation and reopen.");
  // After a failed reading the screen can't tell how many trips there are, so it must not let one
  // be added.
  expect(isEnabled("Save sample trip")).toBe(false);

  // Takes the unreadable row away, so that the reload has something it can read: an empty list.
  await db.execute("DELETE FROM trip_samples");
  await press("Reload sample trips");
  await screen.findByText("No sample trips yet. Create one above.");
});
