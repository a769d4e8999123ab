/*
 * Plays the owner's work on the team screen against a backend that runs inside the test. Each test
 * gets a new world, opens the screen through openTeam and then acts by labels and button names as
 * a user would. Two levers bring about the awkward cases: failNext on the backend makes a request
 * go wrong, and doMeanwhile changes the stored data just ahead of a write. openTeam must come
 * before press, which it assigns.
 */
import { act, cleanup, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Account } from "../../../../backend/accounts";
import { openCompanyScreen } from "../../../../test-support/screens/company-screens";
import { enter } from "../../../../test-support/screens/hands";
import { createConnectedWorld, type ConnectedWorld } from "../../../../test-support/server/connected-world";
import { CompanyTeamScreen } from "./company-team-screen";

let world: ConnectedWorld;
let press: (name: string | RegExp) => Promise<void>;
/** What somebody else does just before the screen's next write arrives. */
let doMeanwhile: (() => void) | undefined;
beforeEach(async () => {
  world = await createConnectedWorld();
  doMeanwhile = undefined;
});
// The screen is unmounted before the backend closes, so that nothing on it is left to talk to a
// closed backend.
afterEach(async () => {
  cleanup();
  vi.restoreAllMocks();
  await world.backend.close();
});

/**
 * The user key is left out altogether when no user is given, which leaves the choice to
 * openCompanyScreen. The tests that do so act as the Owner.
 */
async function openTeam(user?: Account) {
  const opened = await openCompanyScreen({
    world,
    ...(user && { user }),
    show: (props) => <CompanyTeamScreen {...props} />,
    // Looks doMeanwhile up at the time of the write, so a test can set it long after the screen
    // was opened.
    onWrite: () => doMeanwhile?.(),
  });
  press = opened.press;
  return opened.account;
}

const field = (label: string) => screen.getByLabelText<HTMLInputElement>(label);
/**
 * Gives the code as drawn, with spaces between its groups. The label it is found by has the
 * spelled-out form.
 */
const shownCode = async () => (await screen.findByLabelText(/^Setup code/)).textContent;
/** The card with this title. */
const card = async (title: string) => within((await screen.findByText(title)).parentElement!);

/**
 * The number typed in addDriver as the backend keeps it: the leading 0 has become +63, and the
 * space and dash are gone.
 */
const PHONE = "+639171234567";
async function addDriver() {
  await enter("Driver name", " Ben   Reyes ");
  await enter("Driver mobile number", "0917 123-4567");
  await press("Add Driver");
}

test("the code of a new driver is on screen once, and gone with it when the app is left", async () => {
  const visibility = vi.spyOn(document, "visibilityState", "get");
  const account = await openTeam();
  await addDriver();
  await screen.findByText(`Setup code ready for ${PHONE}.`);
  const first = await shownCode();
  // Rebuilds the label from the drawn text: "AB12 CD34" would become "A B 1 2 - C D 3 4". The
  // dashes have to be put back because the card replaces them in the drawing only.
  const spoken = `Setup code ${Array.from(first.replaceAll(" ", "-")).join(" ")}`;
  expect(screen.getByLabelText(spoken).textContent).toMatch(/^\w{4} \w{4} \w{4}$/);
  // An emptied field is the sign that the add was confirmed.
  expect(field("Driver name").value).toBe("");
  (await card("Ben Reyes")).getByText(/^Pending · expires \w+ \d+, \d{4}, \d+:\d\d\s[AP]M$/);

  await press(`Replace setup for ${PHONE}`);
  await waitFor(async () => expect(await shownCode()).not.toBe(first));
  // Something typed but not sent, to see that the lock removes a half-filled form as well as the
  // code.
  await enter("Office member name", "Ana");
  visibility.mockReturnValue("hidden");
  // Changing the mocked getter fires nothing by itself, so the event is sent by hand, and within
  // act because the screen updates in response.
  act(() => void document.dispatchEvent(new Event("visibilitychange")));
  expect(account.getSnapshot().kind).toBe("locked");
  expect(screen.queryByLabelText(/^Setup code|^Office member/)).toBeNull();
  screen.getByText("Open your account and choose a company where you are the Owner.");
  await press("Back to your account");
  await screen.findByText("Signed in");
});

test("an answer that was lost leaves the entries, and the list tells what became of them", async () => {
  await openTeam();
  await screen.findByText("No Driver or Office setups yet.");
  // The write itself takes effect and just the answer goes missing, which is why Ben Reyes has a
  // card below although the form reports no success.
  world.backend.failNext("lost-reply", "/driver-setups");
  await addDriver();
  await screen.findByText("The result could not be confirmed. Check the list below before trying again.");
  await card("Ben Reyes");
  expect(field("Driver mobile number").value).toBe("0917 123-4567");
  // The entries are still there, so one press sends them again, and this time they meet the
  // pending setup that the first try left behind.
  await press("Add Driver");
  await screen.findByText(/already has a pending setup/);

  await press(`Replace setup for ${PHONE}`);
  await shownCode();
  // Raises the stored version just before the second replacement arrives. The screen then sends a
  // version that is one behind, and the backend refuses it.
  doMeanwhile = () => void (world.sample.company.setups[0]!.version += 1);
  await press(`Replace setup for ${PHONE}`);
  await screen.findByText(/^This changed meanwhile/);
  expect(screen.queryByLabelText(/^Setup code/)).toBeNull();
});

test("the owner of a company with 50 drivers reads why there can't be another", async () => {
  const { members } = world.sample.company;
  // Runs for n from 1 to 49 and so adds 49 drivers; the limit of 50 is reached together with what
  // the sample company already holds.
  for (let n = 1; n < 50; n += 1) members.set(crypto.randomUUID(), { role: "driver", status: "active" });
  await openTeam();
  await screen.findByText("No Driver or Office setups yet.");
  await addDriver();
  await screen.findByText(/^This company has 50 drivers/);
});

test("an office member is added by e-mail, and a revoked setup offers nothing more", async () => {
  await openTeam();
  await enter("Office member name", "Ana Cruz");
  // Typed with a capital A, but found in lower case from here on, because the address is
  // normalized on the way.
  await enter("Office member email", "Ana@hauling.example");
  await press("Add Office member");
  await screen.findByText("Setup code for ana@hauling.example");
  screen.getByText(/anyone with that mailbox could reset the password/);
  await press("Done, hide the code");
  expect(screen.queryByLabelText(/^Setup code/)).toBeNull();

  await press("Revoke setup for ana@hauling.example");
  await screen.findByText("Setup for ana@hauling.example revoked. Its code no longer works.");
  const setup = await card("Ana Cruz");
  await setup.findByText("Revoked");
  // Used and revoked setups add up over the years, so they stand below the team.
  const headings = screen.getAllByRole("heading").map(({ textContent }) => textContent);
  // Just the last three headings are compared, so those of the forms above them don't matter here.
  expect(headings.slice(-3)).toEqual(["Setups", "Team", "Earlier setups"]);
  expect(setup.queryByRole("button")).toBeNull();
});

test("members get names and new authenticators, or the reason why not beside them", async () => {
  const { company, office } = world.sample;
  await openTeam();
  await press(/^Rename Office account/);
  // The office account has no name yet, so its label is made of the role and the first eight
  // characters of its id.
  const newName = `New name for Office account ${office.id.slice(0, 8)}`;
  // Ends in a zero-width space. It looks like plain Lea on screen, yet the name is refused and the
  // field stays open.
  await enter(newName, "Lea\u200b");
  await press("Save name");
  await screen.findByText(/^Enter the person’s name/);
  // Backspace takes the zero-width space away, the rest is typed after Lea, and Enter sends the
  // form.
  await enter(newName, "{Backspace} Santos{Enter}");
  await screen.findByText("Name saved: Lea Santos.");

  // Takes two presses, since the first one just opens the question.
  const reset = async () => {
    await press("Reset authenticator for Lea Santos");
    await press("Reset authenticator now");
  };
  await reset();
  // Bound to the element itself. It stays valid through the later reloads because the cards are
  // keyed by user id.
  const lea = await card("Lea Santos");
  await lea.findByText(/^Authenticator reset for Lea Santos\./);
  expect(office.factors).toEqual([]);

  // The screen still believes the member is active and offers the reset; the suspension gets in
  // just ahead of the request.
  doMeanwhile = () => void (company.members.get(office.id)!.status = "suspended");
  await reset();
  await lea.findByText(/^Reset was refused\./);
  await lea.findByText("Office · Suspended");
  // Once the list shows the suspension, the reset button is gone and renaming is all that is left.
  expect(lea.getAllByRole("button").map(({ textContent }) => textContent)).toEqual(["Rename"]);
  await press(/^Rename Owner/);
  await userEvent.keyboard("Joy{Enter}");
  await screen.findByText("Name saved: Joy.");
  expect(lea.queryByText(/^Reset was refused\./)).toBeNull();
});

test("nobody but the owner sees the team, nor is it asked for", async () => {
  await openTeam(world.sample.office);
  screen.getByText("Owner access required");
  screen.getByText("Open your account and choose a company where you are the Owner.");
  expect(screen.queryByLabelText("Driver name")).toBeNull();
});
