import { act, cleanup, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { Text } from "react-native";
import { afterEach, expect, test } from "vitest";
import { openTab } from "../../../../test-support/screens/driver-screens";
import { press } from "../../../../test-support/screens/hands";
import { openOfficeWorkspace } from "../../../../test-support/screens/office-screens";
import { renderRoutes } from "../../../../test-support/screens/router";
import {
  createPreviewWorkspace,
  office,
  secondOwner,
} from "../../../../test-support/workspaces/preview-workspace";
import type { DispatchCommand } from "../../../field-protocol/dispatch/commands";
import { emptyFieldState } from "../../../field-protocol/state";
import { resetFieldRuntimeOwner } from "../../../workspaces/app-field-runtime";
import { FieldCompanyTrips } from "./field-company-trips";

afterEach(cleanup);

test("a trip is found by whom it is for, who drives it, its number, its state and its day, open ones first", async () => {
  const workspace = await createPreviewWorkspace().open();
  const { availability } = workspace.runtime;
  await workspace.enter(office);
  const as = (command: DispatchCommand) => workspace.dispatchAs(secondOwner, command);
  const [first, second] = [
    { tripId: "FIELD-001", expectedVersion: 2 },
    { tripId: "FIELD-002", expectedVersion: 2 },
  ];
  await as({ kind: "assign-trip", ...first, driverId: null });
  const day = { expectedScheduleVersion: 0, workDate: "2026-03-01" };
  await as({ kind: "schedule-trip", tripId: second.tripId, ...day });
  await as({ kind: "cancel-trip", ...second, reason: "Flooded" });
  renderRoutes({ index: () => <FieldCompanyTrips runtime={workspace.runtime} /> });

  const search = await screen.findByLabelText("Search company trips");
  const found = () => screen.queryAllByText(/^Trip FIELD/).map(({ textContent }) => textContent.slice(-3));
  for (const [query, numbers] of [
    ["  ", ["001", "003", "002"]],
    [" BUILD", ["001", "003", "002"]],
    ["field-003", ["003"]],
    ["unassigned", ["001"]],
    ["nobody", []],
  ] as const) {
    await userEvent.clear(search);
    await userEvent.type(search, query);
    await expect.poll(found).toEqual(numbers);
  }
  await press("Clear company filters");
  await expect.poll(found).toEqual(["001", "003", "002"]);
  await press("Company Cancelled 1");
  expect(found()).toEqual(["002"]);
  screen.getByText("Company trips · 1");
  screen.getByText("4 m3 Gravel");
  // Trip 001 is planned, not assigned: its driver was taken off it.
  await press("Company Planned 1");
  expect(found()).toEqual(["001"]);
  expect(screen.queryByLabelText("Status: Assigned")).toBeNull();
  await press("Company Cancelled 1");
  await press("Company Unscheduled 2");
  expect(found()).toEqual([]);
  await press("Company All trips 3");
  expect(found()).toEqual(["001", "003"]);

  // No trip is unscheduled any more. The filter that is set still shows, so that the user can leave it.
  for (const tripId of ["FIELD-001", "FIELD-003"]) await as({ kind: "schedule-trip", tripId, ...day });
  act(() => {
    for (const online of [false, true]) availability.set({ foreground: true, online });
  });
  await screen.findByRole("button", { name: "Company Unscheduled 0" });
  screen.getByText("No matching company trips");
});

test("the office of a company without trips is led to its first", async () => {
  await openOfficeWorkspace(office, { firstState: emptyFieldState });
  await openTab("Trips");
  await screen.findByText("No trips yet");
  expect(screen.queryByRole("textbox")).toBeNull();
  await press("Plan a trip");
  await screen.findByText("New draft trip");
});

test("by themselves, the trips lead whoever isn't signed in to field work", async () => {
  renderRoutes({
    index: () => <FieldCompanyTrips />,
    "field-workspace-preview": () => <Text>field work</Text>,
  });
  screen.getByText("Sign in as Office or Owner in field work to see this company's trips.");
  await press("Sign in to company field work");
  screen.getByText("field work");
  resetFieldRuntimeOwner();
});
