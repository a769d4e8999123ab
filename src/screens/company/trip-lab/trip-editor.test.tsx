/*
 * Opens the trip editor by its route, as the app would, over the stores of a lab. The tests plan a
 * trip and then assign its driver from a second address, settle an uncertain save before anything
 * else, and make sure that a connected build opens no workspace. The lab outlives each cleanup, so
 * a later open finds what an earlier one saved.
 */
import { cleanup, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { Stack, useLocalSearchParams } from "expo-router";
import { SafeAreaProvider } from "react-native-safe-area-context";
import { afterEach, expect, test } from "vitest";
import { press, pressOn } from "../../../../test-support/screens/hands";
import { renderRoutes } from "../../../../test-support/screens/router";
import { createLab, plan } from "../../../../test-support/workspaces/lab-trips";
import { createSampleTripWorkspace } from "../trips/sample-trip-workspace";
import { TripEditor } from "./trip-editor";

afterEach(cleanup);

type Lab = ReturnType<typeof createLab>;

function open(path: string, lab: Lab) {
  const Layout = () => (
    <SafeAreaProvider>
      <Stack />
    </SafeAreaProvider>
  );
  // Each editor gets a workspace of its own, but all of them work on the lab that was passed in.
  const openWorkspace = () => createSampleTripWorkspace(lab);
  const EditorRoute = () => <TripEditor {...useLocalSearchParams()} openWorkspace={openWorkspace} />;
  renderRoutes({ _layout: Layout, "trip-editor": EditorRoute }, path);
}

/**
 * Each field opens its options on a first press and takes one on a second. The customer comes
 * before the site, as in the form.
 */
async function planTrip() {
  for (const [field, choice] of [
    ["Customer: Choose customer", "Sample North Builder"],
    ["Delivery site: Choose site", "Sample North Site"],
    ["Truck: Choose truck", "Sample Truck 01 (owned)"],
    ["Material 1: Choose material", "Sample sand (m3)"],
  ] as const) {
    await press(field);
    await press(choice);
  }
  await userEvent.type(screen.getByLabelText("Quantity 1"), "2.5");
  await press("Save company trip draft");
}

test("a new trip is planned at once, and its driver chosen by its own address", async () => {
  const lab = createLab();
  open("/trip-editor", lab);
  await screen.findByText("Trip details");
  expect(screen.queryByText("No trips on this page.")).toBeNull();
  await planTrip();
  await press("Finish checking and refresh trips");
  await screen.findByText("Sample North Builder · Sample North Site");
  // Takes the first editor away, so that only the one opened by the trip's address is on the
  // screen.
  cleanup();

  const [trip] = await lab.store.list();
  open(`/trip-editor?tripId=${trip!.id}`, lab);
  await pressOn(await screen.findByRole("radio", { name: "Sample Driver 02" }));
  await press("Confirm driver assignment");
  await press("Finish checking and refresh trips");
  await screen.findByText("assigned · Revision 2");
});

test("a save that is still to be settled comes before the form, also for a trip that isn't there", async () => {
  const lab = createLab();
  const { tripId } = await lab.store.save(plan(1));
  // No trip with this id was saved, so the editor offers a new draft instead of a driver to
  // choose.
  open("/trip-editor?tripId=LAB-001", lab);
  await screen.findByRole("button", { name: "New company trip draft" });
  cleanup();

  // The next save is written, but its reply is lost.
  lab.store.loseNextResponse();
  open("/trip-editor", lab);
  await screen.findByText("Trip details");
  await planTrip();
  await screen.findByText(/^Save result is uncertain/);
  cleanup();
  // The address names a trip that exists, yet the uncertain save has to be checked first.
  open(`/trip-editor?tripId=${tripId}`, lab);
  await press("Check previous trip save");
  await press("Finish checking and refresh trips");
  // The trip saved at the start and the one whose reply was lost, which checking did not save
  // again.
  expect(await lab.store.list()).toHaveLength(2);
});

test("a connected build has no local trips to plan", () => {
  // Throws when called, so the test fails if the editor opens a workspace at all.
  const openNothing = () => {
    throw new Error("Opened all the same");
  };
  renderRoutes({ _layout: Stack, index: () => <TripEditor isPreview={false} openWorkspace={openNothing} /> });
  screen.getByText("The local trip form is unavailable in a connected build.");
});
