/*
 * Checks the two lists and the saved report card against what the phone's storage holds. Most
 * tests fill a memory database with `phoneWith`, open a route on it and compare the trip ids on
 * screen, in their order, with the expected ones. The last one renders a card directly, with a row
 * that can't be made sense of.
 */
import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import { createMemoryStorage } from "../../../../test-support/phone/storage";
import { press } from "../../../../test-support/screens/hands";
import { openLabReports } from "../../../../test-support/screens/lab-reports";
import { createLabDatabase, type LabReportRow } from "../../../storage/create-lab-database";
import { SavedReportCard } from "./saved-report-card";

afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/**
 * A higher number gives a later day, so `row(2)` is LAB-002 and newer than `row(1)`. Only 1 to 9
 * fit: 10 would yield the day "010".
 */
const row = (number: number, changes: Partial<LabReportRow> = {}): LabReportRow => ({
  id: `report-${number}`,
  trip_id: `LAB-00${number}`,
  payload: "{}",
  payload_hash: "",
  photo_uri: "file:///documents/1.jpg",
  created_at: `2026-03-0${number}T01:00:00.000Z`,
  status: "local_only",
  ...changes,
});

/** A phone on which these assignments were reported. */
async function phoneWith(...numbers: number[]) {
  const storage = createMemoryStorage();
  const lab = createLabDatabase(storage);
  // Inserted one after the other, oldest first in these tests, so a list that is newest first
  // can't just be echoing the order of insertion.
  for (const number of numbers) await lab.insertReport(row(number));
  return storage;
}

/**
 * The trip ids in the order of the screen. An empty list gives `[]` and doesn't throw.
 */
const found = () => screen.queryAllByText(/^LAB-/).map((id) => id.textContent);

test("saved reports stand newest first, and are found by where they belong", async () => {
  await openLabReports("/reports", await phoneWith(1, 2));
  await screen.findByText("2 reports saved locally");
  expect(found()).toEqual(["LAB-002", "LAB-001"]);
  const search = screen.getByLabelText("Search saved reports");
  // The leading blank and the capitals are deliberate: neither may keep the search from matching.
  await userEvent.type(search, " NORTH gate");
  screen.getByText("1 of 2 reports shown");
  expect(found()).toEqual(["LAB-001"]);
  // Typing appends, so the field now holds " NORTH gates", which fits no report.
  await userEvent.type(search, "s");
  screen.getByText("No matching reports");
  await press("Clear search");
  expect(found()).toHaveLength(2);
});

test("deliveries leave the list to report once their report is saved", async () => {
  await openLabReports("/field-deliveries", await phoneWith(1));
  await screen.findByText("2 to report · 1 saved locally");
  expect([found(), screen.queryByRole("button", { name: "Reset view" })]).toEqual([
    ["LAB-002", "LAB-003"],
    null,
  ]);
  await userEvent.type(screen.getByLabelText("Search deliveries"), "Yard");
  expect(found()).toEqual(["LAB-003"]);
  // The chip still counts 1, while the search for "Yard" stays on and hides LAB-001. The empty
  // list must then blame the search, not the filter.
  await press("Saved locally 1");
  screen.getByText("No matching deliveries");
  await press("Reset view");
  await press("Saved locally 1");
  expect(found()).toEqual(["LAB-001"]);
  screen.getByText("Saved on this phone · Not sent to the office");
  expect(screen.queryByRole("button", { name: /^Report delivery/ })).toBeNull();
});

test("with nothing saved, and with nothing left to report, the next step is told", async () => {
  await openLabReports("/reports");
  await press("Your deliveries");
  await screen.findByText("3 of 3 deliveries shown");
  // Takes the first screen away, so that the queries below see only the one opened on the full
  // phone.
  cleanup();
  await openLabReports("/field-deliveries", await phoneWith(1, 2, 3));
  await screen.findByText("No deliveries left to report");
});

test("a report that can't be borne out keeps its place, without what it claims", () => {
  const onOpenTrip = vi.fn<(tripId: string) => void>();
  // None of these values can be used, and the payload stays the "{}" of `row`.
  const strange = { trip_id: "LAB-009", photo_uri: "file://photo.jpg", created_at: "yesterday" };
  render(<SavedReportCard row={row(1, strange)} onOpenTrip={onOpenTrip} />);
  for (const words of [
    "Saved delivery report",
    "Assignment details unavailable",
    "Saved time unavailable",
    /^Report details unavailable/,
    /^Photo unavailable on this phone/,
  ])
    screen.getByText(words);
  // A handler is passed, yet no button may lead to a trip that isn't known.
  expect(screen.queryByRole("button")).toBeNull();
});
