import { afterAll, afterEach, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { AccessError } from "../src/app-api/access-error";
import type { Fetcher } from "../src/app-api/http-request";
import { TeamError } from "../src/app-api/team-error";
import { createCatalogueHttpClient, UncertainCatalogueWrite } from "../src/catalogue/catalogue-client";
import type { CatalogueSaveRequest } from "../src/catalogue/catalogue-records";
import { createHttpAccessGateway } from "../src/session/access-gateway";
import { createDriverSetup } from "../src/session/account-setup";
import { createPasswordReset } from "../src/session/password-reset";
import { createTeamHttpClient, UncertainTeamWrite } from "../src/team/team-client";
import { createTripHttpClient, UncertainTripWrite } from "../src/trips/client";
import { deferred } from "../test-support/deferred";
import type { Account } from "./accounts";
import { authenticatorCode } from "./authenticator";
import { startBackend, type Backend } from "./backend";
import { createCompany, openSetup } from "./companies";
import { addSampleCompany, SAMPLE_CONTACTS, SAMPLE_PASSWORD } from "./sample-company";
import session from "./session.json";

let backend: Backend;
let sample: Awaited<ReturnType<typeof addSampleCompany>>;

beforeAll(async () => {
  backend = await startBackend();
  sample = await addSampleCompany(backend);
});
afterEach(() => vi.useRealTimers());
afterAll(() => backend.close());

const newRequestId = () => crypto.randomUUID();
const unavailable = new TeamError("unavailable");

async function clientsOf(
  account: Account,
  aal: "aal1" | "aal2" = "aal2",
  fetcher: Fetcher = backend.fetcher,
) {
  const signIn = backend.accounts.signIn(account);
  signIn.aal = aal;
  const { access_token: token } = await backend.accounts.grant(signIn);
  const options = { origin: session.apiOrigin, fetcher, getToken: async () => token };
  return {
    access: createHttpAccessGateway(options),
    team: createTeamHttpClient(options),
    catalogue: createCatalogueHttpClient(options),
    trips: createTripHttpClient(options),
  };
}
const helpOptions = () => ({
  url: session.driverSetupUrl,
  publishableKey: session.publishableKey,
  fetcher: backend.fetcher,
  newRequestId,
});
const newCustomer = (label: string): CatalogueSaveRequest => ({
  requestId: newRequestId(),
  recordId: null,
  expectedVersion: 0,
  definition: { kind: "customer", label, status: "active" },
});

test("an owner adds a driver, who makes the account with the code and finds the company", async () => {
  const { company, owner } = sample;
  const { team } = await clientsOf(owner);
  const body = { requestId: newRequestId(), phone: "0917 123-4567", name: " Ben  Reyes " };
  const setup = await team.write("create_driver_setup", company.id, body);
  expect(setup).toMatchObject({ phone: "+639171234567", name: "Ben Reyes", created: true, version: 1 });
  const repeated = await team.write("create_driver_setup", company.id, body);
  expect(repeated).toEqual({ ...setup, created: false, code: undefined });
  const reused = team.write("create_driver_setup", company.id, { ...body, phone: "09171234568" });
  await expect(reused).rejects.toStrictEqual(new TeamError("conflict"));

  const setUp = createDriverSetup(helpOptions());
  expect(await setUp("+639171234567", "0000-0000-0000", "long password")).toBe("refused");
  expect(await setUp("+639171234567", setup.code!.toLowerCase(), "long password")).toBe("created");
  expect(await setUp("+639171234567", setup.code!, "other password")).toBe("refused");

  const driver = backend.accounts.byContact("+639171234567")!;
  const { access, team: driversTeam } = await clientsOf(driver, "aal1");
  expect(await access.listCompanies()).toEqual([
    { company_id: company.id, company_name: company.name, role: "driver" },
  ]);
  await expect(driversTeam.read(company.id)).rejects.toStrictEqual(new TeamError("forbidden"));
  expect((await team.driverSetups(company.id)).setups).toMatchObject([{ state: "consumed", id: driver.id }]);
  const member = { userId: driver.id, role: "driver", status: "active", name: "Ben Reyes" };
  expect((await team.read(company.id)).members).toContainEqual(member);
});

test("a company that waits for the same driver does not keep them from another", async () => {
  const phone = "+639171234599";
  const neighbour = createCompany("Neighbour Hauling");
  backend.companies.set(neighbour.id, neighbour);
  openSetup(sample.company, phone, undefined, Date.now());
  const { code } = openSetup(neighbour, phone, undefined, Date.now());
  expect(await createDriverSetup(helpOptions())(phone, code, "long password")).toBe("created");
  expect([...neighbour.members.values()]).toEqual([{ role: "driver", status: "active" }]);
});

test("a company gets no 51st driver, and a refused code leaves its setup as it was", async () => {
  const { owner } = sample;
  const company = createCompany("Full Hauling");
  company.members.set(owner.id, { role: "owner", status: "active" });
  for (let n = 0; n < 48; n += 1) company.members.set(newRequestId(), { role: "driver", status: "active" });
  company.members.set(newRequestId(), { role: "driver", status: "suspended" });
  backend.companies.set(company.id, company);
  const { team } = await clientsOf(owner);
  const add = (phone: string) =>
    team.write("create_driver_setup", company.id, { requestId: newRequestId(), phone });
  const replace = ({ setupId, version }: Awaited<ReturnType<typeof add>>) =>
    team.write("replace_driver_setup", company.id, {
      requestId: newRequestId(),
      setupId,
      expectedVersion: version,
    });

  const first = await add("09171230001");
  company.setups[0]!.state = "locked";
  await add("09171230002");
  const last = await add("09171230003");
  await expect(add("09171230004")).rejects.toStrictEqual(new TeamError("conflict"));
  await expect(replace(first)).rejects.toStrictEqual(new TeamError("conflict"));
  expect(company.setups.map(({ state }) => state)).toEqual(["pending", "pending", "locked"]);
  await replace(last);
  const email = "new@full.example";
  await team.write("create_office_setup", company.id, { requestId: newRequestId(), email });
  backend.companies.delete(company.id);
});

test("a setup whose answer was lost is asked for again, and is no way back for whoever was taken off since", async () => {
  const phone = "+639171234588";
  const setUp = createDriverSetup(helpOptions());
  const { setup, code } = openSetup(sample.company, phone, "Ben Reyes", Date.now());
  for (let guess = 0; guess < 9; guess += 1)
    expect(await setUp(phone, `0000-0000-000${guess}`, "long password")).toBe("refused");
  backend.failNext("lost-reply", "/driver-setup");
  expect(await setUp(phone, code, "long password")).toBe("unavailable");
  const account = backend.accounts.byContact(phone)!;
  const { members } = sample.company;
  expect(members.get(account.id)).toEqual({ role: "driver", status: "active", name: "Ben Reyes" });
  members.get(account.id)!.status = "suspended";
  expect(await setUp(phone, code, "long password")).toBe("created");
  expect(members.get(account.id)!.status).toBe("suspended");
  members.delete(account.id);
  expect(await setUp(phone, code, "long password")).toBe("created");
  expect([setup.state, members.has(account.id)]).toEqual(["consumed", false]);
});

test("whoever has an account joins another company, or comes back to one, with its password", async () => {
  const contact = "lito@hauling.example";
  const account = await backend.accounts.create(contact, "long password");
  const neighbour = createCompany("Neighbour Hauling");
  backend.companies.set(neighbour.id, neighbour);
  const setUp = createDriverSetup(helpOptions());
  const offer = () => openSetup(neighbour, contact, undefined, Date.now());

  expect(await setUp(contact, offer().code, "long password")).toBe("created");
  expect(Array.from(neighbour.members)).toEqual([[account.id, { role: "office", status: "active" }]]);
  neighbour.members.set(account.id, { role: "office", status: "suspended", name: "Lito" });
  expect(await setUp(contact, offer().code, "long password")).toBe("created");
  expect(neighbour.members.get(account.id)).toEqual({ role: "office", status: "active", name: "Lito" });
  expect(await backend.accounts.hasPassword(account, "long password")).toBe(true);
});

test("an owner who tries somebody's password with code after code gets five a day, and bars nobody else's company", async () => {
  let now = Date.now();
  const { accounts, companies, fetcher, close } = await startBackend({ now: () => now });
  onTestFinished(close);
  const contact = "mia@hauling.example";
  await accounts.create(contact, "long password");
  const [curious, neighbour] = ["Curious Hauling", "Neighbour Hauling"].map((name) => createCompany(name));
  for (const company of [curious!, neighbour!]) companies.set(company.id, company);
  const setUp = createDriverSetup({ ...helpOptions(), fetcher });
  const enter = (company: typeof curious, password: string) =>
    setUp(contact, openSetup(company!, contact, undefined, now).code, password);

  for (let guess = 0; guess < 5; guess += 1) expect(await enter(curious, `guess ${guess}`)).toBe("refused");
  expect(await enter(curious, "long password")).toBe("refused");
  expect(await enter(neighbour, "long password")).toBe("created");
  now += 86_400_000;
  expect(await enter(curious, "long password")).toBe("created");
});

test("the team of a company that has handed out many codes can still be read", async () => {
  const { owner } = sample;
  const company = createCompany("Old Hauling");
  company.members.set(owner.id, { role: "owner", status: "active" });
  backend.companies.set(company.id, company);
  for (let number = 0; number <= 100; number += 1)
    openSetup(company, `+63917${1_000_000 + number}`, undefined, Date.now());
  const { setups } = await (await clientsOf(owner)).team.driverSetups(company.id);
  expect([setups.length, setups[0]?.phone]).toEqual([100, "+639171000100"]);
  backend.companies.delete(company.id);
});

test("an owner keeps the company's name, setups, invitations and members", async () => {
  const { company, owner, office } = sample;
  const { team } = await clientsOf(owner);
  const requestId = newRequestId;

  const version = company.version;
  const renaming = { requestId: requestId(), name: "North Hauling", expectedVersion: version };
  expect(await team.write("rename_company", company.id, renaming)).toEqual({
    companyId: company.id,
    version: version + 1,
  });
  const stale = team.write("rename_company", company.id, { ...renaming, requestId: requestId() });
  await expect(stale).rejects.toStrictEqual(new TeamError("conflict"));

  const email = "new@hauling.example";
  const first = await team.write("create_office_setup", company.id, { requestId: requestId(), email });
  const target = { setupId: first.setupId, expectedVersion: first.version };
  const second = await team.write("replace_driver_setup", company.id, { requestId: requestId(), ...target });
  expect(second).toMatchObject({ email, created: true });
  expect((await team.officeSetups(company.id)).setups).toMatchObject([
    { id: second.setupId, state: "pending" },
  ]);
  const revoking = { requestId: requestId(), setupId: second.setupId, expectedVersion: second.version };
  expect(await team.write("revoke_driver_setup", company.id, revoking)).toMatchObject({ state: "revoked" });

  const invite = { role: "office", contact: " Guest@Hauling.example " } as const;
  const { invitationId } = await team.write("create_team_invitation", company.id, {
    requestId: requestId(),
    ...invite,
  });
  const replacing = { requestId: requestId(), ...invite, replaces: invitationId };
  const invitation = await team.write("create_team_invitation", company.id, replacing);
  const guest = await backend.accounts.create("guest@hauling.example", SAMPLE_PASSWORD);
  const { team: guestsTeam } = await clientsOf(guest, "aal1");
  const accepting = { requestId: requestId(), secret: invitation.secret! };
  expect(await guestsTeam.write("accept_team_invitation", null, accepting)).toEqual({
    companyId: company.id,
    role: "office",
  });
  const spent = team.write("revoke_team_invitation", company.id, {
    requestId: requestId(),
    invitationId: invitation.invitationId,
  });
  await expect(spent).rejects.toStrictEqual(new TeamError("conflict"));
  const states = (await team.read(company.id)).invitations.map(({ state }) => state);
  expect(states).toEqual(["revoked", "accepted"]);

  const member = { requestId: requestId(), userId: office.id, name: " Ana  Cruz" };
  expect(await team.write("rename_member", company.id, member)).toEqual({
    userId: office.id,
    name: "Ana Cruz",
  });
  const reset = await team.write("reset_office_mfa", company.id, {
    requestId: requestId(),
    userId: guest.id,
  });
  expect(reset).toEqual({ targetId: guest.id, factorsRemoved: 0, sessionsEnded: 1 });
  await expect(guestsTeam.read(company.id)).rejects.toStrictEqual(new AccessError("signed_out"));
});

test("a lost password is set anew with support's code and the authenticator", async () => {
  const { owner } = sample;
  const reset = createPasswordReset(helpOptions());
  const code = backend.allowReset(SAMPLE_CONTACTS.owner);
  const authenticator = () => authenticatorCode(owner.factors[0]!.secret, Date.now());
  expect(await reset(SAMPLE_CONTACTS.owner, code, "000000", "new password")).toBe("refused");
  backend.failNext("lost-reply");
  expect(await reset(SAMPLE_CONTACTS.owner, code, authenticator(), "new password")).toBe("unavailable");
  expect(await reset(SAMPLE_CONTACTS.owner, code, authenticator(), "new password")).toBe("reset");
  expect(await backend.accounts.hasPassword(owner, "new password")).toBe(true);
  expect(await reset(SAMPLE_CONTACTS.owner, code, authenticator(), "another password")).toBe("refused");
});

test("a catalogue is read page by page, and every save of it can be asked for again", async () => {
  const { company, office } = sample;
  const { catalogue } = await clientsOf(office);
  const request = newCustomer(" North Builder ");
  const saved = await catalogue.save(company.id, request);
  expect(await catalogue.save(company.id, request)).toEqual(saved);
  expect(await catalogue.receipt(company.id, request)).toMatchObject({ userId: office.id, result: saved });
  expect(await catalogue.receipt(company.id, newCustomer("Never sent"))).toBeNull();
  const reused = { ...request, definition: { ...request.definition, label: "South Builder" } };
  await expect(catalogue.save(company.id, reused)).rejects.toStrictEqual(new TeamError("conflict"));
  await expect(catalogue.receipt(company.id, reused)).rejects.toStrictEqual(new TeamError("conflict"));

  await catalogue.save(company.id, newCustomer("South Builder"));
  const first = await catalogue.list(company.id, { kind: "customer", pageSize: 1 });
  const rest = await catalogue.list(company.id, { kind: "customer", afterId: first.nextAfterId! });
  const labels = [...first.records, ...rest.records].map(({ label }) => label);
  expect(labels.toSorted()).toEqual(["North Builder", "South Builder"]);
  expect(rest.nextAfterId).toBeNull();
});

test("the office plans a trip from the catalogue, assigns its driver, and finds an outcome that was lost", async () => {
  const { company, office, driver } = sample;
  const { catalogue, trips } = await clientsOf(office);
  const add = async (definition: Omit<CatalogueSaveRequest["definition"], "status">) => {
    const request = { ...newCustomer(""), definition: { ...definition, status: "active" } as const };
    return (await catalogue.save(company.id, request)).recordId;
  };
  const customerId = await add({ kind: "customer", label: "West Builder" });
  const definition = {
    customerId,
    siteId: await add({ kind: "site", label: "West Site", parentId: customerId }),
    truckId: await add({ kind: "truck", label: "ABC 123", ownership: "hired" }),
    lines: [
      {
        id: newRequestId(),
        materialId: await add({ kind: "material", label: "Sand", unit: "m3" }),
        quantity: "12.5",
      },
    ],
  };
  const creation = { action: "create", command: { requestId: newRequestId(), definition } } as const;
  backend.failNext("lost-reply", "/trips");
  await expect(trips.save(company.id, creation)).rejects.toBeInstanceOf(UncertainTripWrite);
  const { tripId } = (await trips.receipt(company.id, creation))!.result;
  const transition = (expectedVersion: number) => ({ requestId: newRequestId(), tripId, expectedVersion });

  await trips.save(company.id, { action: "assign", command: { ...transition(1), driverId: driver.id } });
  const stale = { action: "cancel", command: { ...transition(1), reason: "Rain" } } as const;
  await expect(trips.save(company.id, stale)).rejects.toBeInstanceOf(UncertainTripWrite);
  expect(await trips.receipt(company.id, stale)).toBeNull();
  await trips.save(company.id, { action: "cancel", command: { ...transition(2), reason: " Rain " } });
  expect(await trips.list(company.id)).toMatchObject({
    records: [
      {
        id: tripId,
        version: 3,
        state: "cancelled",
        cancellationReason: "Rain",
        truck: { ownership: "hired" },
        lines: [{ label: "Sand", unit: "m3", quantityMilli: 12_500 }],
      },
    ],
    nextAfterId: null,
  });
});

test.each(["lost-reply", "unavailable", "endless-body", "redirect"] as const)(
  "%s: a read is unavailable, and a write stays open",
  async (fault) => {
    const { company, owner } = sample;
    const answered = { reply: deferred() };
    const fetcher: Fetcher = async (address, init) => {
      try {
        return await backend.fetcher(address, init);
      } finally {
        answered.reply.resolve();
      }
    };
    const { access, team, catalogue } = await clientsOf(owner, "aal2", fetcher);
    const request = newCustomer(fault);
    const codes = { requestId: newRequestId() };

    const outcomes: [() => Promise<unknown>, Error][] = [
      [() => access.listCompanies(), new AccessError("unavailable")],
      [() => team.read(company.id), unavailable],
      [() => team.write("issue_backup_codes", null, codes), new UncertainTeamWrite(codes.requestId)],
      [() => catalogue.save(company.id, request), new UncertainCatalogueWrite(request.requestId, company.id)],
      [() => catalogue.receipt(company.id, request), unavailable],
      [() => catalogue.list(company.id, { kind: "truck" }), unavailable],
    ];
    for (const [call, outcome] of outcomes) {
      vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
      answered.reply = deferred();
      backend.failNext(fault);
      const failing = expect(call()).rejects.toStrictEqual(outcome);
      await answered.reply.promise;
      // The app gives up on a body that never ends after this time. The other faults have failed by then.
      await vi.advanceTimersByTimeAsync(10_000);
      await failing;
      vi.useRealTimers();
    }
    const isApplied = fault === "lost-reply" || fault === "endless-body";
    const receipt = await catalogue.receipt(company.id, request);
    expect(receipt?.result.version).toBe(isApplied ? 1 : undefined);
  },
);
