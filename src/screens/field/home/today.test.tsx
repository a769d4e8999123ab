import { act, cleanup, screen } from "@testing-library/react";
import { Stack, useGlobalSearchParams, usePathname } from "expo-router";
import { Text } from "react-native";
import { afterEach, expect, test, vi } from "vitest";
import { createMemoryStorage } from "../../../../test-support/phone/storage";
import { openTab } from "../../../../test-support/screens/driver-screens";
import { isEnabled, press } from "../../../../test-support/screens/hands";
import { renderRoutes } from "../../../../test-support/screens/router";
import { createLab, plan } from "../../../../test-support/workspaces/lab-trips";
import { ReportsProvider } from "../../../ui/lab-reports";
import { resetFieldRuntimeOwner } from "../../../workspaces/app-field-runtime";
import { createDispatchRuntime } from "../../../workspaces/lab/lab-trips";
import { Today } from "./today";

// The screens are unmounted before the owner of the field runtime is reset. That owner is kept
// outside the components, so it would otherwise reach the next test.
afterEach(() => {
  cleanup();
  resetFieldRuntimeOwner();
});

type Lab = ReturnType<typeof createLab>;

/** The home screen over this lab. Every other screen only tells its address. */
function openHome(lab: Lab) {
  const Layout = () => (
    <ReportsProvider lab={lab.lab}>
      <Stack />
    </ReportsProvider>
  );
  // The lab is handed in through the same prop that the screen offers its callers, so the test and
  // the screen work on one store.
  const Home = () => <Today openTrips={() => lab} />;
  // Prints the path and then the parameters as JSON, so a press on the drafts card can be checked
  // as /trips {"filter":"draft"}.
  const Elsewhere = () => <Text>{`${usePathname()} ${JSON.stringify(useGlobalSearchParams())}`}</Text>;
  const others = ["trips", "reports", "trip-editor", "trip-detail", "trip-controls-preview"];
  const routes = Object.fromEntries(others.map((name) => [name, Elsewhere]));
  return renderRoutes({ _layout: Layout, index: Home, ...routes });
}

/**
 * The trip's id doubles as the id of the report, so a test names only the trip.
 */
const saveReport = ({ lab }: Lab, trip_id: string) =>
  lab.insertReport({
    id: trip_id,
    trip_id,
    payload: "{}",
    payload_hash: "",
    photo_uri: "",
    created_at: "2026-03-01",
    status: "local_only",
  });

/**
 * Finds trip cards by their label of customer, status and id. The commas around the status keep
 * out buttons such as "View draft trips".
 */
const cards = () => screen.queryAllByRole("button", { name: /, (Assigned|Draft), / });
/**
 * Reads the number from the element right after the heading, so the two must stay neighbours in
 * the screen.
 */
const attention = () => screen.getByText("Lab items needing attention").nextSibling?.textContent;

test("what waits in the lab is counted, and leads to where it is dealt with", async () => {
  const lab = createLab();
  await saveReport(lab, "LAB-001");
  for (const number of [1, 2]) await lab.store.save(plan(number));
  openHome(lab);
  // Checked before anything is awaited, while the lab is still loading.
  expect(isEnabled("New lab trip")).toBe(false);
  await screen.findByText("1 saved delivery reports");
  // One saved report and two drafts make 3. No request is retained, so the button for a new trip
  // is enabled.
  expect([attention(), isEnabled("New lab trip")]).toEqual(["3", true]);
  expect(cards().map((card) => card.getAttribute("aria-label")?.split(", ")[0])).toEqual([
    "Example Construction",
    "Practice Hardware",
    "Sample North Builder",
  ]);

  await press("View draft trips");
  screen.getByText('/trips {"filter":"draft"}');
});

test("a lab that nobody has used needs nothing, and its tabs take each other's place", async () => {
  openHome(createLab());
  await screen.findByText("No local items need attention");
  // Nothing needs attention, so there are no drafts and the three cards are all assigned trips.
  expect([attention(), cards().length]).toEqual(["0", 3]);
  // Choosing the tab that is already open does nothing; the next choice then replaces the home
  // screen instead of covering it, which is why its text is gone afterwards.
  await openTab("Today");
  await openTab("Trips");
  screen.getByText("/trips {}");
  expect(screen.queryByText("No local items need attention")).toBeNull();
});

test("a save without a result holds up the next trip, and leads to it", async () => {
  const lab = createLab();
  const { controller, loseNextResponse } = createDispatchRuntime(lab);
  await controller.restore();
  // Has to come before the save whose answer is to be lost. The controller is then left without a
  // result, although the draft itself was stored.
  loseNextResponse();
  await controller.save(plan(1));
  openHome(lab);
  await screen.findByText(/^A saved request needs attention/);
  // The stored draft counts 1 and the retained request adds 1, which makes 2.
  expect([attention(), isEnabled("New lab trip")]).toEqual(["2", false]);
  await press("Review saved request");
  screen.getByText("/trip-controls-preview {}");
});

test("trips that can't be read are asked for again, and leave the screen with the app", async () => {
  const lab = createLab();
  // Only the first read fails, so the retry reaches the real list.
  vi.spyOn(lab.store, "list").mockRejectedValueOnce(new Error("disk"));
  openHome(lab);
  await screen.findByText(/^Unable to read local trips/);
  expect(isEnabled("New lab trip")).toBe(false);
  await press("Try reading again");
  await screen.findByText("Assigned & draft trips");

  const visibility = vi.spyOn(document, "visibilityState", "get");
  // Changes what the document reports before sending the event, and wraps both in act so that the
  // screen has been drawn again when the next line looks at it.
  const turn = (state: DocumentVisibilityState) =>
    act(() => {
      visibility.mockReturnValue(state);
      document.dispatchEvent(new Event("visibilitychange"));
    });
  turn("hidden");
  expect(cards()).toEqual([]);
  turn("visible");
  await screen.findByText("Assigned & draft trips");
  visibility.mockRestore();
});

test("a lab that can't be opened says so, and offers nothing", async () => {
  const storage = createMemoryStorage();
  // Makes opening the lab itself fail, unlike the failed read above, and so no retry is offered.
  storage.items.set("pantrova.lab.database-key.v1", "not a key");
  openHome(createLab(storage));
  await screen.findByText(/^Local storage could not be opened/);
  expect([isEnabled("New lab trip"), screen.queryByRole("button", { name: "Try reading again" })]).toEqual([
    false,
    null,
  ]);
});
