/*
 * Runs the real stack and reports provider over a lab database in memory, with bare routes for
 * screens. The database is prepared before the app opens, with a saved row or an unusable key.
 * Each test then compares what the route decides with what the provider has read.
 */
import { act, cleanup, screen } from "@testing-library/react";
import { router } from "expo-router";
import { Text } from "react-native";
import { afterEach, expect, test } from "vitest";
import { createMemoryStorage } from "../../../test-support/phone/storage";
import { renderRoutes } from "../../../test-support/screens/router";
import { errorReport } from "../../error-reporting/error-reporting";
import { createLabDatabase, type LabDatabase } from "../../storage/create-lab-database";
import { ReportsProvider } from "../lab-reports";
import { AppStack } from "./app-stack";

// The queries search the whole document, so a tree left mounted would show up in the next test.
afterEach(cleanup);

function openApp(path: string, lab: LabDatabase) {
  const Layout = () => (
    <ReportsProvider lab={lab}>
      <AppStack />
    </ReportsProvider>
  );
  const Content = () => <Text>content</Text>;
  renderRoutes({ _layout: Layout, index: Content, access: Content, checks: Content }, path);
}

const title = () => screen.queryByRole("heading")?.textContent;
const banner = () => screen.queryByText(/saved locally|Storage unavailable/)?.textContent;
/**
 * The error is a throwaway: only the screen matters, which AppStack's effect sets when the path
 * changes.
 */
const screenInErrorReports = () => errorReport(new Error("lost"))?.screen;

test("the header, the page's title, the lab's line and error reports follow the route", async () => {
  const lab = createLabDatabase(createMemoryStorage());
  const report = { id: "1", trip_id: "1", payload: "{}", payload_hash: "", photo_uri: "", created_at: "" };
  await lab.insertReport({ ...report, status: "local_only" });

  openApp("/checks", lab);
  // The first render comes before the provider has read the list, so the saved row isn't counted
  // yet: 0 now, 1 once the read ends.
  expect(banner()).toBe("0 saved locally · Upload unavailable in this lab");
  await screen.findByText("1 saved locally · Upload unavailable in this lab");
  expect([title(), screenInErrorReports()]).toEqual(["Device checks", "/checks"]);
  expect(document.title).toBe("Device checks · Pantrova");

  act(() => router.replace("/access"));
  expect([title(), screenInErrorReports()]).toEqual(["Company access preview", "/access"]);

  act(() => router.replace("/"));
  // The index row has a null title and no banner, so the header is hidden and the page title falls
  // back to the bare app name.
  expect([title(), banner(), screenInErrorReports()]).toEqual([undefined, undefined, "/"]);
  expect(document.title).toBe("Pantrova");
});

test("a database that can't be opened is told on every screen, and closes none", async () => {
  const storage = createMemoryStorage();
  storage.items.set("pantrova.lab.database-key.v1", "not a key");
  openApp("/access", createLabDatabase(storage));
  await screen.findByText("Storage unavailable · Saving blocked");
  expect(title()).toBe("Company access preview");
  screen.getByText("content");
});
