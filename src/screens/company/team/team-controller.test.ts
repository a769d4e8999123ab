/*
 * Checks the team controller against a sample port, in which a test replaces just the operations
 * it needs to fail, count or hold back. Refused entries, late lists, overlapping actions and
 * failed readings are seen through what the controller returns and its snapshot. Promises that a
 * test settles by hand fix the order of answers, so those tests don't depend on timing.
 */
import { expect, test, vi } from "vitest";
import { deferred } from "../../../../test-support/deferred";
import { AccessError } from "../../../app-api/access-error";
import { previewTeamPort } from "./preview-team-port";
import { createTeamController, type TeamController } from "./team-controller";
import type { TeamListing, TeamPort } from "./team-port";
import { EMAIL_HINT, MOBILE_HINT, NAME_HINT } from "./team-words";

/** The sample team, some of whose operations a test does in its own way. */
function openTeam(operations: Partial<TeamPort> = {}) {
  // Operations are looked up on this object at each call, so a test can still swap one after the
  // controller was made.
  const port = { ...previewTeamPort(), ...operations };
  const team = createTeamController(port);
  return { port, team, told: () => team.getSnapshot().told.text };
}

test.for<[hint: string, add: (team: TeamController) => Promise<boolean>]>([
  [NAME_HINT, (team) => team.addDriver("x".repeat(61), "")],
  [NAME_HINT, (team) => team.rename("", "Ana\u2066")],
  [MOBILE_HINT, (team) => team.addDriver("Ana", "0817 123 4567")],
  [EMAIL_HINT, (team) => team.addOffice("Ana", "ana@hauling")],
])("%s: nothing is sent", async ([hint, add]) => {
  // An action reads the list again whether it worked or failed, so zero loads also shows that no
  // action was started.
  const load = vi.fn(previewTeamPort().load);
  const { team, told } = openTeam({ load });
  expect(await add(team)).toBe(false);
  expect([told(), load.mock.calls.length]).toEqual([hint, 0]);
});

test("a list that comes late never takes the place of a newer one", async () => {
  const lists = [deferred<TeamListing>(), deferred<TeamListing>()];
  // A copy for shift to empty, while lists keeps both for settling by index.
  const answers = Array.from(lists);
  const { team } = openTeam({ load: () => answers.shift()!.promise });
  const first = team.load();
  const second = team.load();
  const [older, newer] = [await previewTeamPort().load(), await previewTeamPort().load()];
  // The second request is answered first, so the older list arrives last and has to be dropped.
  lists[1]!.resolve(newer);
  lists[0]!.resolve(older);
  await Promise.all([first, second]);
  expect(team.getSnapshot().listing).toBe(newer);
});

test("a request that was saved before gives no code, and leaves the one on screen", async () => {
  const { port, team, told } = openTeam();
  await team.addDriver("Ben", "0917 555 1234");
  const { code } = team.getSnapshot();
  expect(code).toMatchObject({ contact: "+639175551234", isOffice: false });
  // Without a code in the record, the new state carries only a message, and the earlier code stays
  // as it was.
  port.addDriver = async (phone) => ({ phone, setupId: "", version: 1, expiresAt: "", created: false });
  await team.addDriver("Ana", "0917 555 1235");
  expect(told()).toBe("This request was already saved. Use Replace below to get a new code.");
  expect(team.getSnapshot().code).toBe(code);
});

test("one action runs at a time, and what comes of it after the screen has gone is nobody's", async () => {
  const sent = deferred();
  const revoke = vi.fn(() => sent.promise);
  const load = vi.fn(previewTeamPort().load);
  const { port, team, told } = openTeam({ revoke, load });
  // This direct call is the one load counted at the end: the reading after the revoke stops at
  // once, because dispose came first.
  const [setup] = (await port.load()).setups;
  const revoking = team.revoke(setup!);
  expect(await team.revoke(setup!)).toBe(false);
  team.dispose();
  sent.resolve();
  await revoking;
  expect([told(), revoke.mock.calls.length, load.mock.calls.length]).toEqual(["", 1, 1]);
});

test.for<[failure: Error, text: string]>([
  [new AccessError("mfa_required"), "Verify your authenticator again, then retry."],
  [new AccessError("signed_out"), "Sign in again to continue."],
  [new Error("Out of memory"), "Team details are unavailable. Try again."],
])("a list that can't be read says why: %s", async ([failure, text]) => {
  const { team, told } = openTeam({ load: () => Promise.reject(failure) });
  await team.load();
  expect(told()).toBe(text);
});

test("a first reading that failed is made again, and what it said goes with it", async () => {
  const { port, team, told } = openTeam();
  const { load } = port;
  port.load = () => Promise.reject(new Error("No signal"));
  await team.load();
  expect(team.getSnapshot()).toMatchObject({ listing: undefined, isUnread: true });
  port.load = load;
  // The old message goes before the new list is waited for, so it is checked while the reading is
  // still under way.
  const reading = team.loadAgain();
  expect([told(), team.getSnapshot().isUnread]).toEqual(["", false]);
  await reading;
  expect(team.getSnapshot().listing?.members).not.toEqual([]);
});
