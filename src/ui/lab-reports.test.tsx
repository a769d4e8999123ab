/*
 * Runs `ReportsProvider` over a lab database in memory and reads the result through a small
 * component that prints what `useReports` gives. It covers loading, refreshing, a database that
 * fails to open, and use without a provider.
 */
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { createMemoryStorage } from "../../test-support/phone/storage";
import { createLabDatabase } from "../storage/create-lab-database";
import { ReportsProvider, useReports } from "./lab-reports";

afterEach(cleanup);

function Shown() {
  const { reports, ready, error, refresh } = useReports();
  // An error takes the place of everything else, so a test can wait for its exact words.
  const words = error || `${ready ? "ready" : "opening"}: ${reports.map(({ id }) => id).join(", ")}`;
  return <button onClick={() => void refresh()}>{words}</button>;
}

test("screens see the saved reports, and a new one after a refresh", async () => {
  const lab = createLabDatabase(createMemoryStorage());
  // `day` must be a single digit, because the date already has a 0 before it.
  const save = (id: string, day: number) =>
    lab.insertReport({
      id,
      trip_id: id,
      payload: "{}",
      payload_hash: "",
      photo_uri: "",
      created_at: `2026-03-0${day}`,
      status: "local_only",
    });
  await save("report-1", 1);
  render(<Shown />, { wrapper: ({ children }) => <ReportsProvider lab={lab}>{children}</ReportsProvider> });
  expect(screen.getByText("opening:")).toBeDefined();
  await screen.findByText("ready: report-1");

  await save("report-2", 2);
  fireEvent.click(screen.getByRole("button"));
  // The report with the later `created_at` comes first.
  await screen.findByText("ready: report-2, report-1");
});

test("a database that can't be opened says what to do, and outside a provider there is nothing", async () => {
  const storage = createMemoryStorage();
  // Puts 4096 zero bytes under the name of the database file, so that opening it fails.
  await storage.files.writeBytes("pantrova-lab.db", new Uint8Array(4096));
  render(
    <ReportsProvider lab={createLabDatabase(storage)}>
      <Shown />
    </ReportsProvider>,
  );
  await screen.findByText(
    "Local storage could not be opened. Keep this installation and contact the project team. Do not clear app data or reinstall.",
  );
  // `afterEach` runs only after the whole test. Without this call the first button would still be
  // there, and `getByRole` throws when it finds two.
  cleanup();

  render(<Shown />);
  fireEvent.click(screen.getByRole("button"));
  screen.getByText("opening:");
});
