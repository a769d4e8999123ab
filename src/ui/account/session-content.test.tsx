/*
 * Drives the account panel with a real session controller over a simulated sign-in service and
 * phone. A test takes the session to a state by one of the ROADS, renders the panel, then types
 * and presses as a user would and reads the buttons and texts that follow. Where it needs to
 * delay, lose or alter an answer, or to start a second controller, it makes the world itself and
 * keeps hold of it.
 */
import { act, cleanup, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import { deferred } from "../../../test-support/deferred";
import { button, buttons, enter, press } from "../../../test-support/screens/hands";
import {
  BACKUP_CODE,
  CODE,
  COMPANY,
  createSignInWorld,
  membership,
  ROADS,
} from "../../../test-support/sign-in/sign-in";
import type { SessionKind } from "../../session/session-snapshot";
import type { CompanyRole } from "../../team/team-records";
import { GOOGLE_UNAVAILABLE, SessionContent, type SessionContentProps } from "./session-content";

afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

/** The panel of a connected build, over a sign-in that was taken to a state. */
async function show(kind: SessionKind, props: SessionContentProps = {}, world = createSignInWorld()) {
  // The state is reached before anything is drawn. The props are spread last, so a test may
  // replace the preview setting too.
  const controller = await ROADS[kind](world);
  render(<SessionContent controller={controller} preview={false} {...props} />);
  return { controller, world };
}

const WORKSPACE = "Open company workspace";
const STEP_UP = "Verify authenticator for Owner or Office access";

// The order counts as well. A new key or new backup codes would be lost by a check, so "enrol" and
// "backup_codes" don't offer one. An unresolved request has no "Sign out", because
// "recovery_required" isn't among the signed-in states.
test.for<[kind: SessionKind, buttons: string[]]>([
  ["checking", []],
  ["signed_out", ["", "Sign in", "I have a setup code"]],
  ["challenge", ["Verify code", "Use a backup code", "Check session", "Sign out"]],
  ["setup_required", ["Start authenticator setup", "Check session", "Sign out"]],
  ["enrol", ["Open in authenticator app", "Confirm authenticator", "Sign out"]],
  ["backup_codes", ["Continue"]],
  ["ready", [STEP_UP, "Open company", "Check session", "Sign out"]],
  ["recovery_required", ["Check session"]],
  ["unavailable", ["Check session", "Sign out"]],
])("%s offers what can be done there, and nothing else", async ([kind, expected]) => {
  await show(kind);
  // The help button is added here because it stands last in every state.
  expect(buttons()).toEqual([...expected, "Need help signing in?"]);
});

test("a session that is listing its companies takes nothing else, and looks so", async () => {
  const world = createSignInWorld();
  await show("challenge", {}, world);
  const listed = deferred();
  // The buttons are looked up afresh at each call, so the answer belongs to the current drawing.
  const isDisabled = async () =>
    Promise.all(["Check session", "Sign out"].map(async (name) => (await button(name)).disabled));
  // After the authenticator's code the companies are listed last. Without one, they decide which step comes next.
  world.service.onWay = (call) => (call === "companies" ? listed.promise : undefined);
  await enter("Six-digit authenticator code", CODE);
  await press("Verify code");
  await screen.findByText("Checking company access…");
  // Both buttons are disabled while access.kind is "checking", even if the session itself isn't
  // busy.
  expect(await isDisabled()).toEqual([true, true]);
  listed.resolve();
  await button("Open Dela Cruz Hauling");
  expect(await isDisabled()).toEqual([false, false]);
  await press("Sign out");
  await button("Sign in");
});

test("where the companies could not be listed, the check that helps is the loudest", async () => {
  const world = createSignInWorld();
  await show("challenge", {}, world);
  // One listing is lost, so the check at the end of the test can succeed.
  world.service.loseNext("companies", "back");
  await enter("Six-digit authenticator code", CODE);
  await press("Verify code");
  await screen.findByText("Company access could not be confirmed. Check your session again.");
  // Both buttons are quiet ones, but "Check session" becomes primary as well when the companies
  // are unavailable. Comparing the two colours keeps the test free of the theme's values.
  const look = async (name: string) => getComputedStyle(await button(name)).backgroundColor;
  expect(await look("Check session")).not.toBe(await look("Sign out"));
  await press("Check session");
  await button("Open Dela Cruz Hauling");
});

test("a code is sent when it has six digits, by the keyboard too, and is good for one try", async () => {
  const { controller } = await show("challenge");
  const field = "Six-digit authenticator code";
  // The second text has six characters but five digits, so a check of the length alone would let
  // it through.
  for (const code of ["27182", "27182x"]) {
    await enter(field, code);
    expect((await button("Verify code")).disabled).toBe(true);
    await userEvent.clear(screen.getByLabelText(field));
  }
  await enter(field, "000000{Enter}");
  await screen.findByText("That code was not accepted. Check the authenticator and try the new code.");
  expect(screen.getByLabelText("Six-digit authenticator code").getAttribute("aria-invalid")).toBe("true");
  // The refused code is gone from the field: the next try starts empty.
  expect((await screen.findByLabelText<HTMLInputElement>(field)).value).toBe("");

  // People type the code with the space that the authenticator shows in it.
  await enter(field, `${CODE.slice(0, 3)} ${CODE.slice(3)}`);
  await press("Verify code");
  await press("Open Dela Cruz Hauling");
  await screen.findByText("Owner access");
  // The text on screen and the controller's own state must agree that the company is open.
  expect(controller.access.getSnapshot().kind).toBe("ready");
});

test("a lost authenticator is replaced with a backup code, and the new codes are seen before they go", async () => {
  const { world } = await show("challenge");
  const { port } = world.service;
  // The original is kept first. If the replacement called port.enroll, it would call itself
  // without end.
  const enroll = port.enroll;
  port.enroll = async (session) => ({ ...(await enroll(session)), secret: "ABCDEFGHIJ==" });

  await press("Use a backup code");
  await enter("Backup code", "nothing");
  await press("Use backup code");
  await screen.findByText("That backup code was not accepted. Check it and try again.");
  // A refusal closes the backup code field, so the user has to ask for it again before the second
  // try.
  expect(screen.queryByLabelText("Backup code")).toBeNull();

  await press("Use a backup code");
  // Typed in lower case, the code is still accepted.
  await enter("Backup code", `${BACKUP_CODE.toLowerCase()}{Enter}`);
  await press("Start authenticator setup");
  // The two padding signs are dropped from the secret, and the ten letters left are shown in
  // groups of four, four and two.
  expect((await screen.findByLabelText("Setup key")).textContent).toBe("ABCD EFGH IJ");
  await enter("Six-digit code from the authenticator", CODE);
  await press("Confirm authenticator");

  await screen.findByText(BACKUP_CODE);
  expect((await button("Continue")).disabled).toBe(true);
  // Asking for an unchecked box also proves that nothing was ticked beforehand.
  await userEvent.click(screen.getByRole("checkbox", { name: "I saved these codes", checked: false }));
  await press("Continue");
  await button("Open Dela Cruz Hauling");
});

/**
 * Adds the driver to the roles that have a workspace; by default only owner and office do.
 */
const EVERYBODY = {
  workspaceRoles: ["owner", "office", "driver"],
  workspaceLabel: "Open field work",
} as const;
// The two driver rows differ only in workspaceRoles, and that alone brings the workspace button.
// The last row shows that a sample owner gets the workspace but neither the records nor the team.
test.for<[role: CompanyRole, props: SessionContentProps, line: string, offered: string[]]>([
  ["owner", {}, "Owner access", [WORKSPACE, "Open company records", "Manage team and Drivers"]],
  ["office", {}, "Office access", [WORKSPACE, "Open company records"]],
  ["driver", {}, "Driver access", []],
  ["driver", EVERYBODY, "Driver access", ["Open field work"]],
  ["owner", { preview: true }, "Owner access · Sample", [WORKSPACE]],
])("a company's %s, with %j, has %s", async ([role, props, line, offered]) => {
  const world = createSignInWorld();
  // The membership has to be in place before the code is verified, since the companies are listed
  // after that.
  world.service.memberships = [membership(role)];
  const controller = await ROADS.challenge(world);
  await controller.verify(CODE);
  await controller.access.select(COMPANY);
  const openWorkspace = vi.fn();
  render(<SessionContent controller={controller} preview={false} openWorkspace={openWorkspace} {...props} />);

  screen.getByText(line);
  const common = ["Choose another company", "Check session", "Sign out", "Need help signing in?"];
  // The step-up button is left out because it depends on session.stepUp, which this table doesn't
  // describe.
  expect(buttons().filter((name) => name !== STEP_UP)).toEqual([...offered, ...common]);
  // The line about the driver account must be there exactly when the role is offered nothing.
  expect(screen.queryByText(/unavailable for this driver account/) !== null).toBe(offered.length === 0);
  // The workspace button comes first in each list that isn't empty, so this press should call
  // openWorkspace once.
  if (offered[0]) await press(offered[0]);
  expect(openWorkspace).toHaveBeenCalledTimes(offered.length > 0 ? 1 : 0);
});

test("the phone's own lock is asked for once a lock, and only while somebody is there", async () => {
  // The page's visibility can't be set directly, so its getter is replaced, and moveTo sends the
  // event that a browser would send.
  const visibility = vi.spyOn(document, "visibilityState", "get");
  const moveTo = (state: DocumentVisibilityState) => {
    visibility.mockReturnValue(state);
    act(() => void document.dispatchEvent(new Event("visibilitychange")));
  };
  const world = createSignInWorld();
  // This first controller leaves a sign-in behind in the world. The one started below restores it
  // and finds it locked.
  await ROADS.ready(world);
  // The prompt is refused until the test says otherwise.
  const finger = vi.fn(() => false);
  world.phone.answerPrompt = finger;

  // The panel is first drawn while nobody is looking, so the automatic prompt has to wait for the
  // page to be visible.
  moveTo("hidden");
  const controller = world.start();
  await controller.restore();
  render(<SessionContent controller={controller} preview={false} />);
  expect(finger).not.toHaveBeenCalled();
  moveTo("visible");
  await button("Unlock");
  moveTo("hidden");
  moveTo("visible");
  await button("Unlock");
  // Coming back a second time asks nothing: the one automatic prompt for this lock has been used,
  // and the button is left.
  expect(finger).toHaveBeenCalledTimes(1);

  finger.mockReturnValue(true);
  await press("Unlock");
  await button("Open Dela Cruz Hauling");
  act(() => controller.lock());
  await button("Open Dela Cruz Hauling");
  // The first call was automatic and refused, the second came from the button. Unlocking made the
  // next lock count as a new one, so controller.lock() brought the third by itself.
  expect(finger).toHaveBeenCalledTimes(3);
});

test("Google signs in, or the user is told that it can't", async () => {
  const google = vi.fn<() => Promise<string | null>>();
  await show("signed_out", { google });
  // The three answers are tried in turn: a failure shows the message, null takes it away without
  // signing in, and a token leads on to the authenticator's code.
  google.mockRejectedValueOnce(new Error("Google sign-in unavailable"));
  await press("Continue with Google");
  await screen.findByText(GOOGLE_UNAVAILABLE);

  google.mockResolvedValueOnce(null);
  await press("Continue with Google");
  await waitFor(() => expect(screen.queryByText(GOOGLE_UNAVAILABLE)).toBeNull());
  google.mockResolvedValueOnce("google");
  await press("Continue with Google");
  await button("Verify code");
});

test("a sample authenticator shows the code of the session that it belongs to", async () => {
  // The sample code has to be one that this session accepts, as the button sends it for a real
  // check.
  const { controller } = await show("challenge", { preview: true, sampleCode: CODE });
  await press("Use sample code");
  await waitFor(() => expect(controller.getSnapshot().kind).toBe("ready"));
});
