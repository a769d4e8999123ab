/*
 * Holds the sample team and the connected one, which talks to a test backend, to the same rules
 * about setups. Shared cases run once for each port through the TeamPort interface; the others
 * look at how the connected port labels members and what the sample port refuses. Refusals are
 * compared with a whole TeamError, so the reason counts and not just the failure.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { openSetup } from "../../../../backend/companies";
import session from "../../../../backend/session.json";
import { createConnectedWorld, type ConnectedWorld } from "../../../../test-support/server/connected-world";
import { TeamError, type TeamReason } from "../../../app-api/team-error";
import { connectedTeamPort } from "./connected-team-port";
import { previewTeamPort } from "./preview-team-port";
import type { TeamPort } from "./team-port";

let world: ConnectedWorld;
beforeEach(async () => {
  world = await createConnectedWorld();
});
afterEach(() => world.backend.close());

/**
 * Enters as the sample owner first, since the port gets its token from that account.
 */
async function openConnected() {
  const { sessionController: account } = world.start();
  await account.restore();
  await world.enter(account, world.sample.owner);
  return connectedTeamPort({
    origin: session.apiOrigin,
    company: world.sample.company.id,
    getToken: account.getToken,
    fetcher: world.backend.fetcher,
    // Wrapped in a function because randomUUID fails when it is called apart from crypto.
    uuid: () => crypto.randomUUID(),
  });
}

test("members are told by name, by how they were set up, or by their account", async () => {
  const { company, owner, office, driver } = world.sample;
  company.members.get(owner.id)!.name = "Joy Cruz";
  const { setup } = openSetup(company, "+639171234567", undefined, Date.now());
  // The used setup gets the driver's own id, which ties it to the driver, who has no name and so
  // is labelled by its phone number.
  Object.assign(setup, { id: driver.id, state: "consumed" });
  const port = await openConnected();
  const { members } = await port.load();
  expect(members.map(({ label }) => label)).toEqual([
    "Joy Cruz",
    `Office account ${office.id.slice(0, 8)}`,
    "Driver · +639171234567",
  ]);

  // Two members now share a name, so each gets an ending: the first eight characters of the
  // account id for the office member, the last four digits, 4567, for the driver.
  for (const { id } of [office, driver]) company.members.get(id)!.name = "Ben Reyes";
  expect((await port.load()).members.map(({ label }) => label)).toEqual([
    "Joy Cruz",
    `Ben Reyes (account ${office.id.slice(0, 8)})`,
    "Ben Reyes (…4567)",
  ]);
});

/** The sample team and the one at the company's server must follow the same rules. */
test.for<[name: string, open: () => Promise<TeamPort>]>([
  ["company's", openConnected],
  ["sample", async () => previewTeamPort()],
])("the %s team has one open setup for each person", async ([, open]) => {
  const port = await open();
  const before = await port.load();
  // Typed with spaces here and in full below, the number is one and the same, so the second
  // request is a conflict.
  const first = await port.addDriver("0917 555 1234", "Ben Reyes");
  expect(first).toMatchObject({ phone: "+639175551234", name: "Ben Reyes", created: true, version: 1 });
  await expect(port.addDriver("+639175551234", "Ben")).rejects.toStrictEqual(new TeamError("conflict"));

  const [row] = (await port.load()).setups.filter(({ name }) => name === "Ben Reyes");
  const second = await port.replace(row!);
  expect(second).toMatchObject({ phone: first.phone, name: "Ben Reyes", created: true });
  expect([second.setupId, second.code]).not.toEqual([first.setupId, first.code]);
  // The row was read before the replacement, so it stands for a setup that has already been
  // replaced.
  await expect(port.replace(row!)).rejects.toStrictEqual(new TeamError("conflict"));

  const office = await port.addOffice(" Ana@hauling.example", "Ana Cruz");
  expect(office).toMatchObject({ email: "ana@hauling.example" });
  const ana = (await port.load()).setups.find(({ id }) => id === office.setupId)!;
  await port.revoke(ana);
  await expect(port.revoke(ana)).rejects.toStrictEqual(new TeamError("conflict"));
  await port.addOffice("ana@hauling.example", "Ana Cruz");
  const { setups } = await port.load();
  // Four requests made a setup, two for Ben and two for Ana, yet the list is three rows longer.
  expect(setups.length).toBe(before.setups.length + 3);
});

const sampleId = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, "0")}`;

test.for<[reason: TeamReason, action: (port: TeamPort) => Promise<unknown>]>([
  ["forbidden", (port) => port.rename(sampleId(9), "Ana")],
  ["invalid_request", (port) => port.rename(sampleId(1), " ")],
  ["invalid_request", (port) => port.addDriver("555 1234", "Ana")],
  ["forbidden", (port) => port.resetAuthenticator(sampleId(1))],
  ["forbidden", (port) => port.resetAuthenticator(sampleId(3))],
  ["forbidden", (port) => port.resetAuthenticator(sampleId(4))],
])("the sample team refuses as %s: case %#", async ([reason, action]) => {
  await expect(action(previewTeamPort())).rejects.toStrictEqual(new TeamError(reason));
});

test("the sample team shows a setup in each state, and ends those that are open", async () => {
  const port = previewTeamPort();
  const { setups } = await port.load();
  // A row keeps the state it was loaded with, so a revoke that succeeds yields the state from
  // before it. Promise.all keeps the order of the list.
  const outcomes = setups.map((setup) =>
    port.revoke(setup).then(
      () => setup.state,
      () => `${setup.state} stays`,
    ),
  );
  expect(await Promise.all(outcomes)).toEqual([
    "pending",
    "locked",
    "consumed stays",
    "expired",
    "revoked stays",
  ]);
});
