/*
 * Walks through the company workspace as its user would, by pressing buttons and reading what the
 * screen says. Most state comes from a sample desk, whose runtime the screen opens; a fresh desk
 * for each test keeps saved records and armed faults apart. The helpers build on one another:
 * showing the screen, signing in, then entering the records. Leaving the app is played by changing
 * the page's visibility, which makes the screen lock the account.
 */
import { act, cleanup, fireEvent, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import { deferred } from "../../../test-support/deferred";
import { heading, isEnabled, press } from "../../../test-support/screens/hands";
import { showInHome } from "../../../test-support/screens/home-screen";
import { createCompanyDesk } from "../../../test-support/workspaces/company-desk";
import { openCompanyWorkspace } from "../../workspaces/company-workspace/open-company-workspace";
import { CompanyWorkspacePreview } from "./company-workspace-preview";

// The spies include the visibility of the page, which would otherwise still be mocked in the next
// test.
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

const COMPANY = "Zedur Ozadezu · Sample";
const hasButton = (name: string) => screen.queryByRole("button", { name }) !== null;

/**
 * Gives the desk back, so that a test can reach the storage behind the screen.
 */
function showWorkspace(desk = createCompanyDesk()) {
  showInHome(() => <CompanyWorkspacePreview open={desk.open} />);
  return desk;
}
/**
 * The value is replaced before the event is sent, because the screen asks for the state when it
 * hears of a change.
 */
function moveTo(state: DocumentVisibilityState) {
  vi.spyOn(document, "visibilityState", "get").mockReturnValue(state);
  act(() => void document.dispatchEvent(new Event("visibilitychange")));
}
async function signIn(account: string) {
  await press(account);
  await press("Use sample code");
}
/**
 * Takes the owner all the way to the records. Company and workspace are two separate presses: the
 * first selects the company, the second opens its records for that lease.
 */
async function enterRecords() {
  showWorkspace();
  await press("Open local workspace");
  await signIn("Sample Owner");
  await press(`Open ${COMPANY}`);
  await press("Open company workspace");
  await heading("Company workspace");
}

// The fault is armed before the expense is rejected, so the decision is committed but its reply
// goes missing. The request then has to be settled by a check, not by a second save.
test("a save whose reply is lost is settled, and the practice ends with it", async () => {
  await enterRecords();
  await heading(COMPANY);
  await press("Simulate missing reply for next save");
  await screen.findByText("Next save: commit locally, then simulate a missing reply.");
  await press("Expense reports");
  await press("Open Toll claim awaiting review source record");
  // Both ways out are there before the recovery, which gives their absence further down its
  // meaning.
  expect([hasButton("Account and company"), hasButton("Back to current records")]).toEqual([true, true]);
  await press("Open expense review");
  await press("Reject expense");
  await userEvent.type(screen.getByLabelText("Expense review note"), "Not ours");
  await press("Review expense decision");
  await press("Confirm financial action");
  await screen.findByText(/^Save outcome needs checking/);

  await press("Back to source records");
  await press("Open original request recovery");
  // While the request is being settled, neither the account nor the list can be reached past it.
  expect([hasButton("Account and company"), hasButton("Back to current records")]).toEqual([false, false]);
  await press("Check local result");
  await screen.findByText("Original request confirmed");
  await press("Back to source record");
  await press("Back to current records");
  await press("Back to company workspace");
  // Nobody switched the fault off: it held for one save. The button that would do so is shown only
  // while a fault is armed.
  await screen.findByText("Next save: normal local response.");
  expect(hasButton("Use normal local response")).toBe(false);
});

test("each line leads on: to its trip, its payment, and the cash of its driver", async () => {
  await enterRecords();
  await press("Expense reports");
  await press("Review reimbursement");
  await screen.findByText("Remaining payable:");
  // Escape may close only the topmost page. The report beneath it must still be open, or the next
  // button would not be found.
  fireEvent.keyUp(document.body, { key: "Escape" });
  await press("Back to company workspace");
  await press("Collection reports");
  await press("Open driver cash statement");
  await heading("Driver cash statement");
  // Matches by the end of the name, as the start is the label of whichever row the statement
  // shows.
  await press(/source record$/);
  await screen.findByText("Balance after this record:");
});

// Two ways of leaving with different results: the account button keeps the lease, so one press
// leads back, while hiding the app locks the account and asks for the session and the company
// again.
test("the account is left and found again; whoever leaves the app opens the records anew", async () => {
  await enterRecords();
  await press("Account and company");
  await heading("Company access");
  await press("Open company workspace");
  await heading("Company workspace");

  moveTo("hidden");
  await heading("Company access");
  moveTo("visible");
  await press("Check session");
  await press(`Open ${COMPANY}`);
  await press("Open company workspace");
  await heading("Company workspace");
});

// The driver does get a company but no button to open its records; the revoked account gets no
// company at all.
test("drivers and revoked accounts find no office here", async () => {
  showWorkspace();
  await press("Open local workspace");
  await signIn("Second Sample Driver");
  await press(`Open ${COMPANY}`);
  await screen.findByText("Office financial actions are unavailable for this driver account.");
  expect(hasButton("Open company workspace")).toBe(false);
  await press("Sign out");
  await signIn("Revoked Sample Account");
  await screen.findByText(/^No company access/);
});

test("an opening that its user left says nothing, and is asked for again", async () => {
  const desk = createCompanyDesk();
  const storage = deferred();
  const runtime = desk.open();
  // Only the first call waits for the deferred promise; the second runs the real method. The spy
  // has to be in place before the screen is shown, because the opening takes the method from the
  // runtime once.
  const initialize = vi.spyOn(runtime, "initialize").mockReturnValueOnce(storage.promise);
  showWorkspace({ ...desk, open: () => runtime });
  await press("Open local workspace");
  screen.getByLabelText("Opening company storage");
  expect(isEnabled("Open local workspace")).toBe(false);
  moveTo("hidden");
  // The failure comes after the user has left, so it must free the button without raising an
  // alert.
  storage.reject(new Error("too late to matter"));
  await expect.poll(() => isEnabled("Open local workspace")).toBe(true);
  moveTo("visible");
  expect(screen.queryByRole("alert")).toBeNull();
  await press("Open local workspace");
  await heading("Company access");
  expect(initialize).toHaveBeenCalledTimes(2);
});

test("storage that can't be opened is left alone by this screen", async () => {
  const desk = createCompanyDesk();
  // The table is dropped before the screen opens the storage, which makes the opening fail while
  // its user is still there.
  await (await desk.database.open()).exec("DROP TABLE company_workspace_books");
  showWorkspace(desk);
  await press("Open local workspace");
  const alert = await screen.findByRole("alert");
  expect(alert.textContent).toBe(
    "Company storage could not be safely opened. Preserve this installation and its original requests.",
  );
  // Unlike an opening that was left, a failed one can't be asked for again here.
  expect(isEnabled("Open local workspace")).toBe(false);
});

test("a connected build has no such workspace", () => {
  expect(() => openCompanyWorkspace(false)).toThrow(
    "Local company workspace is unavailable in connected builds.",
  );
});
