/*
 * Walks the report form from the delivery list to the saved report, and through the ways in which
 * entries, camera and storage can fail. `openLabReports` opens a route and gives back a phone
 * whose camera and files can be told to fail, and the lab database, which the tests read to
 * compare the screen with what was really stored. The save tests differ in one point: what the
 * reload after a failed save finds.
 */
import { act, cleanup, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { router } from "expo-router";
import { afterEach, expect, test, vi } from "vitest";
import { isEnabled, press } from "../../../../test-support/screens/hands";
import { openLabReports } from "../../../../test-support/screens/lab-reports";

// Spies on the database and stubbed globals must not reach the next test.
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/**
 * The same words are expected whether or not another try is allowed; only the state of the save
 * button tells the two cases apart.
 */
const NOT_CONFIRMED =
  "Save could not be confirmed. Keep this installation and check Saved reports before trying again. Your entries are still here.";

const quantity = () => screen.findByLabelText("Delivered quantity (m³)");
const receiver = () => screen.findByLabelText("Sample receiver’s name");
/**
 * Going back changes state outside `userEvent`, hence the `act`.
 */
const goBack = () => act(() => router.back());

/**
 * Fills in a complete report. It ends only when the preview is drawn, so the photo is part of the
 * entry before a test presses save.
 */
async function enterReport() {
  await userEvent.type(await quantity(), "2.5");
  await userEvent.type(await receiver(), " Juan Santos ");
  await press("Take sample photo");
  await screen.findByLabelText("Sample delivery photo preview");
}

test("a delivery is reported once, and found among the saved reports", async () => {
  await openLabReports("/field-deliveries");
  await screen.findByText("3 to report · 0 saved locally");
  await press("Report delivery LAB-002");
  await enterReport();
  await press("Save on this phone");
  await press("View saved report");
  await screen.findByText("1 report saved locally");
  screen.getByText("Example Construction");
  screen.getByText("2.5 m³");
  screen.getByText("Juan Santos");
  await screen.findByLabelText("Saved sample photo for LAB-002");
  await press("View trip LAB-002");
  await screen.findByText('Trip {"id":"LAB-002","source":"field"}');
});

test("a report that is not complete says what is missing, and asks before it is lost", async () => {
  await openLabReports("/field-deliveries");
  await press("Report delivery LAB-001");
  await press("Save on this phone");
  // With everything empty the refusal speaks of the quantity, and that field must have the focus.
  expect((await screen.findByRole("alert")).textContent).toMatch(/^Enter a quantity above 0/);
  expect(document.activeElement).toBe(await quantity());
  await userEvent.type(await quantity(), "4");
  goBack();
  await screen.findByText("Leave this unsaved report?");
  await press("Keep editing");
  // The first attempt was declined, so the guard must ask again. Once the driver does leave,
  // nothing was stored and three deliveries are still to be reported.
  goBack();
  await press("Leave report");
  await screen.findByText("3 to report · 0 saved locally");
});

test("without the camera the entries stay, and the way to its permission shows", async () => {
  const { phone } = await openLabReports("/report?tripId=LAB-001");
  await userEvent.type(await quantity(), "4");
  // Refused for good: only when the phone won't ask again does the button to the app's permissions
  // appear.
  phone.camera.permission = { granted: false, mayAskAgain: false };
  await press("Take sample photo");
  await screen.findByText("Camera permission is needed for a sample photo. Your entries are still here.");
  expect(isEnabled("Open app permissions")).toBe(true);

  phone.camera.permission = { granted: true, mayAskAgain: true };
  phone.failNext("pictures.takePhoto");
  await press("Take sample photo");
  await screen.findByText("Camera could not open. Try again; your entries are still here.");
  // Here the camera opens but gives back no picture, which is not an error. The message of the
  // failed attempt before it must go, and the quantity must stay.
  phone.camera.pictures = null;
  await press("Take sample photo");
  // Waits until the form is no longer busy; the checks below would otherwise run in the middle of
  // the attempt.
  await expect.poll(() => isEnabled("Take sample photo")).toBe(true);
  expect(screen.queryByRole("alert")).toBeNull();
  screen.getByText("No photo yet");
  expect(await quantity()).toHaveProperty("value", "4");
});

test("a save that failed can be tried again; one that went through after all shows as saved", async () => {
  const { phone, lab } = await openLabReports("/report?tripId=LAB-001");
  await enterReport();
  // The save fails before a row is written, and the reload works: the list is known to lack the
  // report, so the button may be pressed again.
  phone.failNext("files.copy");
  await press("Save on this phone");
  await screen.findByText(NOT_CONFIRMED);
  expect(await lab.listReports()).toEqual([]);

  const { db } = await lab.database();
  const { execute } = db;
  // The statement takes effect and only then throws, once. The save is rejected although the row
  // exists; the reload finds it, and the screen turns to saved without a second row.
  vi.spyOn(db, "execute").mockImplementationOnce(async (...statement) => {
    await execute(...statement);
    throw new Error("The answer is lost");
  });
  await press("Save on this phone");
  await screen.findByRole("heading", { name: "Saved on this phone" });
  expect(await lab.listReports()).toHaveLength(1);
});

test("when nobody can tell whether a report was saved, it is not saved again", async () => {
  const { phone, lab } = await openLabReports("/report?tripId=LAB-001");
  await enterReport();
  phone.failNext("files.copy");
  const { db } = await lab.database();
  // Now the reload after the failed save fails as well, so the form can't learn whether a row
  // exists and must block another save.
  vi.spyOn(db, "queryAll").mockRejectedValueOnce(new Error("The database is locked"));
  await press("Save on this phone");
  await screen.findByText(NOT_CONFIRMED);
  expect(isEnabled("Save on this phone")).toBe(false);
});

test("only a sample assignment can be reported", async () => {
  await openLabReports("/report?tripId=LAB-004");
  await screen.findByRole("heading", { name: "Assignment unavailable" });
  expect(screen.queryByRole("button", { name: "Save on this phone" })).toBeNull();
});
