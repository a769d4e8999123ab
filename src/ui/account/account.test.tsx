/*
 * Renders `Account` on controllers brought to a chosen state, and checks what leaving the page
 * does: an open session is locked, while unsaved backup codes survive.
 */
import { act, cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { press } from "../../../test-support/screens/hands";
import { BACKUP_CODE, createSignInWorld, ROADS } from "../../../test-support/sign-in/sign-in";
import { Account } from "./account";

// Unmounting also runs the cleanup of the effects; restoring the mocks gives `visibilityState` its
// real value back for the next test.
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

test("the session is open only while its user looks at it", async () => {
  const controller = await ROADS.locked(createSignInWorld({ keeps: false }));
  const { unmount } = render(<Account controller={controller} />);
  await screen.findByText("Dela Cruz Hauling");

  // The getter must say hidden before the event is sent, since the event itself carries no state.
  vi.spyOn(document, "visibilityState", "get").mockReturnValue("hidden");
  act(() => void document.dispatchEvent(new Event("visibilitychange")));
  screen.getByText("Check your session to continue.");
  expect(screen.queryByText("Dela Cruz Hauling")).toBeNull();

  await press("Check session");
  await screen.findByText("Dela Cruz Hauling");
  unmount();
  expect(controller.getSnapshot().kind).toBe("locked");
});

test("backup codes that were left before they were saved are still there", async () => {
  const controller = await ROADS.backup_codes(createSignInWorld());
  // Mounts and leaves at once, so `lock` has run before the second visit.
  render(<Account controller={controller} />).unmount();
  render(<Account controller={controller} />);
  await act(() => controller.getToken());
  screen.getByText(BACKUP_CODE);
});
