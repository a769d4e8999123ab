import { expect, test } from "vitest";
import { deferred } from "../../../test-support/deferred";
import { downloaded, openFieldPhone } from "../../../test-support/phone/field-phone";
import { createMemoryStorage } from "../../../test-support/phone/storage";
import { deliveryClaim, grant, queued } from "../../../test-support/records/field";
import { COMPANY, driver, office } from "../../../test-support/records/money";

const stored = { ...grant, enabled: true };
const none = () => {};

test("nothing is read or written before the store is initialized", async () => {
  const { store } = openFieldPhone();
  const works = [
    () => store.downloads(driver),
    () => store.queue.list(driver),
    () => store.drafts.read(driver),
    () => store.pending(office),
    () => store.saveDownloads(driver, [], stored, none),
    () => store.disableAll(),
  ];
  for (const work of works) await expect(work()).rejects.toThrow("unavailable");
  await store.initialize();
  await store.initialize();
  for (const work of works) await work();
  expect(await store.downloads(driver)).toEqual([]);
});

test("a damaged record is refused, also one that was read before", async () => {
  const { store, gather, transaction } = openFieldPhone();
  await store.initialize();
  await gather([downloaded(1)], [queued(deliveryClaim(downloaded(1)), downloaded(1))]);
  const reads = { field_downloads: store.downloads, field_queue: store.queue.list };
  for (const [table, read] of Object.entries(reads)) {
    expect(await read(driver)).toEqual(await read(driver));
    const damage = (from: string, to: string) =>
      transaction((connection) =>
        connection.exec(`UPDATE ${table} SET payload = replace(payload, '${from}', '${to}')`),
      );
    await damage("site-1", "site-2");
    await expect(read(driver)).rejects.toThrow("unavailable");
    await damage("site-2", "site-1");
    expect(await read(driver)).toHaveLength(1);
    // A sound row in another user's place is theirs no more than a damaged one.
    await transaction((connection) => connection.exec(`UPDATE ${table} SET user_id = 'driver-2'`));
  }
  await expect(store.downloads({ ...driver, userId: "driver-2" })).rejects.toThrow("invalid");
});

test("a phone that is killed in the middle of a change finds all as it was", async () => {
  const storage = createMemoryStorage();
  const killed = deferred();
  let isDying = false;
  const open = async (name: string) => {
    const connection = await storage.files.open(name);
    const exec = (batch: string) => {
      if (!isDying || batch !== "COMMIT") return connection.exec(batch);
      killed.resolve();
      return new Promise<void>(() => {});
    };
    return { ...connection, exec };
  };
  const { store } = openFieldPhone({ ...storage, files: { ...storage.files, open } });
  await store.initialize();
  await store.saveDownloads(driver, [downloaded(1)], stored, none);
  isDying = true;
  void store.saveDownloads(driver, [downloaded(2)], { ...stored, id: "grant-2" }, none);
  await killed.promise;

  const { store: nextRun } = openFieldPhone(await storage.afterKill());
  expect(await nextRun.downloads(driver)).toEqual([downloaded(1)]);
  expect(await nextRun.grant(driver)).toMatchObject({ id: grant.id, enabled: true });
});

test("signing out ends a user's offline work in every company, and nobody else's", async () => {
  const { store } = openFieldPhone();
  await store.initialize();
  const south = { ...stored, companyId: "south", expiresAt: stored.expiresAt + 1 };
  const other = { ...stored, userId: "driver-2" };
  for (const held of [stored, south, other]) await store.saveDownloads(held, [], held, none);
  const open = async (now: number) =>
    (await store.openGrants(driver.userId, now)).map(({ companyId }) => companyId);
  expect(await open(stored.expiresAt - 1)).toEqual(["south", COMPANY]);
  expect(await open(stored.expiresAt)).toEqual(["south"]);
  await store.disable(driver.userId);
  const enabled = async () => {
    const grants = await Promise.all([stored, south, other].map(store.grant));
    return grants.map((held) => held?.enabled);
  };
  expect(await enabled()).toEqual([false, false, true]);
  expect(await open(0)).toEqual([]);
  await store.disableAll();
  expect(await enabled()).toEqual([false, false, false]);
  expect(await store.grant(office)).toBeNull();
});

test("a server is only seeded beside a phone that holds nothing yet", async () => {
  const { store, open, gather } = openFieldPhone();
  const connection = await open();
  const { seed } = store;
  const checks = [
    () => seed.tables(),
    () => seed.empty(connection),
    () => seed.company(connection, COMPANY),
    () => seed.journals(connection),
  ];
  for (const check of checks) await check();
  await gather([downloaded(1)]);
  await connection.exec(`
    INSERT INTO field_dispatch_originals VALUES ('${COMPANY}', 'office-1', '', '');
    INSERT INTO financial_client_journals VALUES ('key', 1, '');
    ALTER TABLE field_capture_drafts RENAME TO drafts;`);
  await seed.company(connection, "south");
  for (const check of checks) await expect(check()).rejects.toThrow("unavailable");
});
