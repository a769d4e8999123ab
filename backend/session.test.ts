import { afterEach, beforeEach, expect, test } from "vitest";
import { AccessError } from "../src/app-api/access-error";
import type { Fetcher } from "../src/app-api/http-request";
import { TeamError } from "../src/app-api/team-error";
import { createSessionCatalogueBinding } from "../src/catalogue/catalogue-binding";
import type { CatalogueJournal } from "../src/catalogue/catalogue-journal";
import type { CatalogueSaveRequest } from "../src/catalogue/catalogue-records";
import type { SessionController } from "../src/session/session-controller";
import { deferred } from "../test-support/deferred";
import { createConnectedWorld, type ConnectedWorld } from "../test-support/server/connected-world";
import { createMemoryJournal } from "../test-support/sign-in/save-journal";
import type { Account } from "./accounts";
import { authenticatorCode } from "./authenticator";
import { SAMPLE_CONTACTS, SAMPLE_PASSWORD } from "./sample-company";
import session from "./session.json";

let world: ConnectedWorld;
let app: SessionController;

beforeEach(async () => {
  world = await createConnectedWorld();
  app = await startApp();
});
afterEach(() => world.backend.close());

async function startApp() {
  const { sessionController } = world.start();
  await sessionController.restore();
  return sessionController;
}
const codeNow = (secret: string) => authenticatorCode(secret, world.phone.clock.now());
const shown = ({ getSnapshot }: SessionController) => [getSnapshot().kind, getSnapshot().message];

const enter = (account: Account) => world.enter(app, account);

test("an owner signs in with the authenticator, and is there again after the phone's lock", async () => {
  const { company, owner } = world.sample;
  await app.signin("email", owner.contact, "wrong");
  expect(shown(app)).toEqual(["signed_out", "Sign-in was not accepted. Check your details."]);
  await app.signin("email", owner.contact, SAMPLE_PASSWORD);
  expect(shown(app)).toEqual(["challenge", ""]);
  await app.verify("000000");
  expect(app.getSnapshot().kind).toBe("recovery_required");
  await app.restore();
  await app.verify(codeNow(owner.factors[0]!.secret));
  expect(shown(app)).toEqual(["ready", ""]);
  expect(app.access.getSnapshot()).toMatchObject({ companies: [{ companyId: company.id, role: "owner" }] });

  app = await startApp();
  expect(app.getSnapshot()).toMatchObject({ kind: "locked", unlock: true });
  world.phone.clock.advance(4 * 3_600_000);
  await app.unlock();
  expect(shown(app)).toEqual(["ready", ""]);
  await app.signout();
  expect(shown(app)).toEqual(["signed_out", ""]);
  expect(world.backend.accounts.endAll(owner)).toBe(0);
});

test("an office member adds an authenticator, and opens the account with a backup code without it", async () => {
  const { office } = world.sample;
  world.backend.accounts.removeFactors(office);
  await app.signin("email", office.contact, SAMPLE_PASSWORD);
  expect(app.getSnapshot()).toMatchObject({ kind: "ready", stepUp: true });
  app.stepUp();
  await app.enrol();
  await app.confirmEnrolment("000000");
  expect(app.getSnapshot().kind).toBe("enrol");
  await app.confirmEnrolment(codeNow(app.getSnapshot().enrolment!.secret));
  const { backupCodes = [] } = app.getSnapshot();
  expect(backupCodes).toHaveLength(10);
  await app.finishBackupCodes();
  expect(app.getSnapshot().kind).toBe("ready");

  await app.signout();
  await app.signin("email", office.contact, SAMPLE_PASSWORD);
  app.stepUp();
  await app.useBackupCode("AAAAA-AAAAA");
  expect(app.getSnapshot().kind).toBe("challenge");
  await app.useBackupCode(backupCodes[3]!.toLowerCase());
  expect(office.factors).toEqual([]);
});

test("a Google account opens the account of its address, and makes none", async () => {
  const { google } = world.backend;
  await app.signinWithGoogle(await google.idToken("stranger@hauling.example"));
  expect(shown(app)).toEqual([
    "signed_out",
    expect.stringContaining("This Google account has no Pantrova account."),
  ]);
  await app.signinWithGoogle(await google.idToken(SAMPLE_CONTACTS.owner));
  expect(app.getSnapshot().kind).toBe("challenge");
});

test("a sign-in or sign-out whose answer was lost is never reported as done", async () => {
  const { owner, driver } = world.sample;
  await app.signin("phone", driver.contact, SAMPLE_PASSWORD);
  expect(app.getSnapshot().kind).toBe("ready");
  world.backend.failNext("lost-reply", "/logout");
  await app.signout();
  expect(shown(app)).toEqual(["recovery_required", expect.stringContaining("did not confirm sign-out")]);

  await world.phone.secureStore.delete("session");
  app = await startApp();
  world.backend.failNext("lost-reply", "/token");
  await app.signin("email", owner.contact, SAMPLE_PASSWORD);
  expect(app.getSnapshot().kind).toBe("recovery_required");
  expect(shown(await startApp())).toEqual([
    "recovery_required",
    "The previous request is unresolved. Press Check session to go on.",
  ]);
});

test("a renewal whose answer was lost is made again", async () => {
  await enter(world.sample.owner);
  const token = await app.getToken();
  world.phone.clock.advance(3_570_000);
  world.backend.failNext("lost-reply", "/token");
  expect(await app.getToken()).toBe(token);
  const renewed = await app.getToken();
  expect(renewed).not.toBe(token);
  expect(app.getSnapshot().kind).toBe("ready");
});

const request = (label = "North Builder"): CatalogueSaveRequest => ({
  requestId: crypto.randomUUID(),
  recordId: null,
  expectedVersion: 0,
  definition: { kind: "customer", label, status: "active" },
});

function openCatalogue(userId: string, origin = session.apiOrigin, fetcher: Fetcher = world.backend.fetcher) {
  const journal = createMemoryJournal<CatalogueJournal>();
  const open = () =>
    createSessionCatalogueBinding({
      origin,
      userId,
      companyId: world.sample.company.id,
      session: app,
      store: () => journal,
      fetcher,
      now: () => Math.floor(world.phone.clock.now() / 1000),
    });
  return { journal, open, catalogue: open() };
}

test("a catalogue save whose answer was lost is found again after the next sign-in", async () => {
  const { office } = world.sample;
  await enter(office);
  const { open, catalogue } = openCatalogue(office.id);
  await catalogue.controller.restore();
  world.backend.failNext("lost-reply", "/catalogue");
  await catalogue.controller.save(request());
  expect(catalogue.controller.getSnapshot().kind).toBe("pending");

  app.lock();
  expect(catalogue.controller.getSnapshot()).toMatchObject({
    kind: "locked",
    message: "Open catalogue to check access again.",
  });
  catalogue.dispose();
  await app.unlock();
  await app.access.select(world.sample.company.id);
  const later = open();
  await later.controller.restore();
  await later.controller.reconcile();
  expect(later.controller.getSnapshot().kind).toBe("confirmed");
  const { records } = await later.list({ kind: "customer" });
  expect(records).toMatchObject([{ label: "North Builder", version: 1 }]);
});

test("a refused save is a draft again, and a failed list locks the catalogue", async () => {
  const { owner } = world.sample;
  await enter(owner);
  const { catalogue } = openCatalogue(owner.id);
  await catalogue.controller.restore();
  await catalogue.controller.save({ ...request(), recordId: crypto.randomUUID(), expectedVersion: 1 });
  expect(catalogue.controller.getSnapshot()).toMatchObject({
    kind: "ready",
    message: "Record changed. Check the latest record before editing again.",
    entry: { phase: "draft" },
  });
  world.backend.failNext("unavailable", "/catalogue");
  await expect(catalogue.list({ kind: "truck" })).rejects.toStrictEqual(new TeamError("unavailable"));
  expect(catalogue.controller.getSnapshot().kind).toBe("locked");
});

test("a catalogue that cannot be opened leaves the sign-in as it was", async () => {
  const { office, company } = world.sample;
  await enter(office);
  const open = () =>
    createSessionCatalogueBinding({
      origin: session.apiOrigin,
      userId: office.id,
      companyId: company.id,
      session: app,
      store: () => {
        throw new Error("No database");
      },
      fetcher: world.backend.fetcher,
    });
  expect(open).toThrow("No database");
  app.lock();
  expect(app.getSnapshot().kind).toBe("locked");
});

test("a list that fails late does not stop the work that was begun since", async () => {
  const { office, company } = world.sample;
  await enter(office);
  const [asked, answer] = [deferred(), deferred()];
  const { catalogue } = openCatalogue(office.id, session.apiOrigin, async (address, init) => {
    if (!address.includes("/catalogue?")) return world.backend.fetcher(address, init);
    asked.resolve();
    await answer.promise;
    throw new TypeError("Failed to fetch");
  });
  const late = expect(catalogue.list({ kind: "truck" })).rejects.toStrictEqual(new TeamError("unavailable"));
  await asked.promise;
  await app.access.select(company.id);
  await catalogue.controller.restore();
  answer.resolve();
  await late;
  expect(catalogue.controller.getSnapshot().kind).toBe("ready");
});

const forbidden = new TeamError("forbidden");
const members = () => world.sample.company.members;
test.each<[string, () => unknown, Error]>([
  [
    "a member who became a driver meanwhile",
    () => (members().get(world.sample.office.id)!.role = "driver"),
    forbidden,
  ],
  ["another company", () => app.access.reset(), forbidden],
  ["a session that is not ready", () => app.lock(), forbidden],
  [
    "a sign-in that was ended",
    () => world.backend.accounts.endAll(world.sample.office),
    new AccessError("signed_out"),
  ],
])("%s keeps the catalogue closed", async (_, change, refusal) => {
  const { office } = world.sample;
  await enter(office);
  const { catalogue, journal } = openCatalogue(office.id);
  change();
  await expect(catalogue.list({ kind: "truck" })).rejects.toStrictEqual(refusal);
  await catalogue.controller.restore();
  await catalogue.controller.save(request());
  expect(journal.text).toBeNull();
});

test("the catalogue is for the user it was opened for, with the authenticator, until it is closed", async () => {
  const { office, owner } = world.sample;
  await app.signin("email", office.contact, SAMPLE_PASSWORD);
  await app.access.select(world.sample.company.id);
  const list = ({ catalogue }: ReturnType<typeof openCatalogue>) => catalogue.list({ kind: "truck" });
  await expect(list(openCatalogue(office.id))).rejects.toStrictEqual(new AccessError("mfa_required"));
  await expect(list(openCatalogue(owner.id))).rejects.toStrictEqual(new AccessError("signed_out"));
  const closed = openCatalogue(office.id);
  closed.catalogue.dispose();
  await expect(list(closed)).rejects.toStrictEqual(forbidden);
  for (const origin of [`${session.apiOrigin}:8443`, `${session.apiOrigin}/v1`])
    expect(() => openCatalogue(office.id, origin)).toThrow("A canonical HTTPS API origin is required");
});
