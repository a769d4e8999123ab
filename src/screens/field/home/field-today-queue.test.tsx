import { act, cleanup, screen } from "@testing-library/react";
import { Text } from "react-native";
import { afterEach, expect, test } from "vitest";
import { press } from "../../../../test-support/screens/hands";
import { renderRoutes } from "../../../../test-support/screens/router";
import {
  createPreviewWorkspace,
  driver,
  office,
} from "../../../../test-support/workspaces/preview-workspace";
import { initialFieldState } from "../../../workspaces/sample-company/field-work";
import { TodayQueue } from "./field-today-queue";
import { SignedInCompany } from "./shell-company";

afterEach(cleanup);

/** Seven trips of days that are gone, and three of today, the first of which is cancelled. */
function busyState(companyId: string) {
  const state = initialFieldState(companyId);
  const [trip] = state.trips;
  const today = new Intl.DateTimeFormat("en-CA", { timeZone: "Asia/Manila" }).format(new Date());
  const days = [1, 2, 3, 4, 5, 6, 7].map((day) => `2026-01-0${day}`).concat(today, today, today);
  const cancelled = { state: "cancelled", driverId: null, cancellationReason: "Rain" } as const;
  const id = (place: number) => `FIELD-10${place}`;
  return {
    ...state,
    trips: days.map((_, place) => ({ ...trip!, id: id(place), ...(place === 7 && cancelled) })),
    assignments: days.map((_, place) => ({ tripId: id(place), version: trip!.version })),
    schedules: days.map((workDate, place) => ({ tripId: id(place), workDate, version: 1 })),
  };
}

function open(runtime: ReturnType<typeof createPreviewWorkspace>["runtime"]) {
  renderRoutes({
    index: () => (
      <>
        <SignedInCompany session={runtime.session} />
        <TodayQueue runtime={runtime} />
      </>
    ),
    "field-workspace-preview": () => <Text>field work</Text>,
  });
}

test("the office sees whose day it is, the oldest trips first, and the way to all others", async () => {
  const workspace = await createPreviewWorkspace({ firstState: busyState }).open();
  const { runtime } = workspace;
  await workspace.sendReports({});
  await workspace.enter(office);
  open(runtime);
  await screen.findByText("Deliveries awaiting Office review · 1");
  screen.getByText("Zedur Ozadezu · Sample");
  screen.getByText("Overdue · 7");
  expect(screen.getAllByText(/^Overdue · 2026/).map(({ textContent }) => textContent.slice(10, 20))).toEqual([
    "2026-01-01",
    "2026-01-02",
    "2026-01-03",
    "2026-01-04",
    "2026-01-05",
  ]);
  screen.getByText("2 more overdue · open dispatch for the full queue");
  // What is done stands below what is still to be driven.
  expect(screen.getAllByText(/^Today · .+ · Sample Truck/).map(({ textContent }) => textContent)).toEqual([
    "Today · assigned · Sample Truck · Sample Driver",
    "Today · cancelled · Sample Truck · Unassigned",
    "Today · reported · Sample Truck · Sample Driver",
  ]);

  act(() => runtime.availability.set({ foreground: true, online: false }));
  screen.getByText(/^Offline simulation/);
  screen.getByText("Lab samples · No company signed in");
  act(() => runtime.availability.set({ foreground: true, online: true }));
  await press("Open dispatch");
  screen.getByText("field work");
});

test("a driver is sent to field work, where theirs is", async () => {
  const workspace = await createPreviewWorkspace().open();
  await workspace.enter(driver);
  open(workspace.runtime);
  screen.getByText("Lab samples · No company signed in");
  screen.getByText("Driver work and downloads are in Field work.");
  await press("Open your field work");
  screen.getByText("field work");
});
