import { cleanup, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { Stack, useGlobalSearchParams, useLocalSearchParams, usePathname } from "expo-router";
import { Text } from "react-native";
import { afterEach, expect, test } from "vitest";
import { press } from "../../../../test-support/screens/hands";
import { renderRoutes } from "../../../../test-support/screens/router";
import { createLab, plan } from "../../../../test-support/workspaces/lab-trips";
import { ReportsProvider } from "../../../ui/lab-reports";
import { resetFieldRuntimeOwner } from "../../../workspaces/app-field-runtime";
import { TripDetail } from "./trip-detail";
import { Trips } from "./trips";

afterEach(() => {
  cleanup();
  resetFieldRuntimeOwner();
});

/** Opens a path over the lab's trips. Every other screen only tells its address. */
function open(path: string, lab = createLab()) {
  const Layout = () => (
    <ReportsProvider lab={lab.lab}>
      <Stack />
    </ReportsProvider>
  );
  const TripsRoute = () => <Trips {...useLocalSearchParams()} openTrips={() => lab} />;
  const DetailRoute = () => <TripDetail {...useLocalSearchParams()} openTrips={() => lab} />;
  const Elsewhere = () => <Text>{`${usePathname()} ${JSON.stringify(useGlobalSearchParams())}`}</Text>;
  const others = ["report", "reports", "trip-editor", "trip-dispatch"];
  const routes = Object.fromEntries(others.map((name) => [name, Elsewhere]));
  renderRoutes({ _layout: Layout, trips: TripsRoute, "trip-detail": DetailRoute, ...routes }, path);
}

const cards = () =>
  screen
    .queryAllByRole("button", { name: /^[^,]+, [^,]+, [^,]+$/ })
    .map((card) => card.getAttribute("aria-label"));

test("the lab's trips are found by their status and by words", async () => {
  const lab = createLab();
  const { tripId } = await lab.store.save(plan(1));
  open("/trips?filter=draft", lab);
  await screen.findByText("Local trips · 1");
  screen.getByRole("button", { name: "Draft 1", pressed: true });
  expect(screen.queryByRole("button", { name: /^Cancelled/ })).toBeNull();
  await press("All 4");
  await userEvent.type(screen.getByLabelText("Search trips"), "north");
  expect(cards()).toEqual(["Sample Builders, Assigned, LAB-001", `Sample North Builder, Draft, ${tripId}`]);
  await press("Clear search");
  expect(cards()).toHaveLength(4);
  await userEvent.type(screen.getByLabelText("Search trips"), "nowhere");
  await press("Clear filters");
  await press(`Sample North Builder, Draft, ${tripId}`);
  await press("Choose driver");
  await screen.findByText(`/trip-editor {"tripId":"${tripId}"}`);
});

test("a status that nobody knows filters nothing, and one without trips says so", async () => {
  open("/trips?filter=lost");
  await screen.findByRole("button", { name: "All 3", pressed: true });
  cleanup();
  open("/trips?filter=draft");
  await screen.findByRole("button", { name: "Draft 0", pressed: true });
  screen.getByText("No matching trips");
});

test("a trip offers what comes next for it", async () => {
  const lab = createLab();
  open("/trip-detail?id=LAB-001&source=dispatch", lab);
  await screen.findByText("This trip is not in the local sample list.");
  cleanup();
  open("/trip-detail?id=LAB-001&source=field", lab);
  await press("Report delivery");
  await screen.findByText('/report {"tripId":"LAB-001"}');
  cleanup();

  const { tripId } = await lab.store.save(plan(1));
  const command = { requestId: lab.newId(), tripId, expectedVersion: 1, reason: "Rain" };
  await lab.store.save({ action: "cancel", command });
  open(`/trip-detail?id=${tripId}&source=dispatch`, lab);
  await screen.findByRole("button", { name: "Open dispatch & recovery" });
  expect(screen.queryByRole("button", { name: "Choose driver" })).toBeNull();
});
