import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { startBackend } from "../backend/backend";
import { openPostgres } from "../backend/postgres";
import { startPostgres } from "../backend/postgres-server";
import { addSampleCompany } from "../backend/sample-company";
import session from "../backend/session.json";
import { createCatalogueHttpClient } from "../src/catalogue/catalogue-client";
import { createTeamHttpClient } from "../src/team/team-client";
import { copyTemplate } from "./databases";

test("a database that is started while the last one is still stopping keeps its data", async () => {
  const folder = await mkdtemp(join(tmpdir(), "pantrova-restart-"));
  const last = await startPostgres(folder);
  const before = openPostgres(last.folder, "postgres");
  await before.run("CREATE TABLE kept AS SELECT 1");
  await before.end();
  const stopping = last.stop();
  const next = await startPostgres(folder);
  await stopping;
  const after = openPostgres(next.folder, "postgres");
  await after.run("SELECT FROM kept");
  await after.end();
  await next.stop();
  await rm(next.data, { recursive: true });
});

test("people stay signed in, and find what they saved, when the backend starts again", async () => {
  const database = await copyTemplate();
  let backend = await startBackend({ database });
  const sample = await addSampleCompany(backend);
  const companyId = sample.company.id;
  const signIn = Object.assign(backend.accounts.signIn(sample.owner), { aal: "aal2" });
  const { access_token: token } = await backend.accounts.grant(signIn);
  const options = {
    origin: session.apiOrigin,
    fetcher: (address: string, init: RequestInit) => backend.fetcher(address, init),
    getToken: async () => token,
  };
  const team = createTeamHttpClient(options);
  const catalogue = createCatalogueHttpClient(options);
  const newDriver = { requestId: crypto.randomUUID(), phone: "0917 123-4567", name: "Ben Reyes" };
  const newCustomer = {
    requestId: crypto.randomUUID(),
    recordId: null,
    expectedVersion: 0,
    definition: { kind: "customer" as const, label: "Santos \0 Builders", status: "active" as const },
  };

  const setup = await team.write("create_driver_setup", companyId, newDriver);
  const saved = await catalogue.save(companyId, newCustomer);
  const before = await team.read(companyId);
  await backend.close();

  backend = await startBackend({ database });
  onTestFinished(async () => {
    await backend.close();
    await database.end();
  });
  expect(await team.read(companyId)).toEqual(before);
  const repeated = await team.write("create_driver_setup", companyId, newDriver);
  expect(repeated).toEqual({ ...setup, created: false, code: undefined });
  expect(await catalogue.save(companyId, newCustomer)).toEqual(saved);
});
