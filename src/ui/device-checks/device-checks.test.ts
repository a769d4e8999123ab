import { expect, test, vi } from "vitest";
import { createMemoryPhone } from "../../../test-support/phone/phone";
import { createMemoryStorage } from "../../../test-support/phone/storage";
import { createLabDatabase, migrate } from "../../storage/create-lab-database";
import { createDeviceChecks, type DeviceCheckPorts } from "./device-checks";

function phoneWithLab() {
  const phone = createMemoryPhone();
  const storage = createMemoryStorage();
  const lab = createLabDatabase(storage);
  const left: string[] = [];
  const sqlFiles = {
    ...storage.files,
    open(name: string) {
      left.push(name);
      return storage.files.open(name);
    },
    async remove(name: string) {
      await storage.files.remove(name);
      left.splice(left.indexOf(name), 1);
    },
  };
  const ports: DeviceCheckPorts = { ...phone, lab: { ...lab, migrate }, sqlFiles };

  async function saveReport(id: string, { hasPhoto = true, payloadHash = "" } = {}) {
    const payload = `{"quantity":"${id}"}`;
    const photoUri = `${phone.files.documentsDirectory}${id}.jpg`;
    if (hasPhoto) await phone.files.createFile(photoUri, new Uint8Array(1));
    await lab.insertReport({
      id,
      trip_id: id,
      payload,
      payload_hash: payloadHash || (await phone.crypto.sha256(payload)),
      photo_uri: photoUri,
      created_at: id,
      status: "local_only",
    });
  }
  return { phone, ports, saveReport, probesLeft: left };
}

test("a sound phone passes every check, and no probe database stays behind", async () => {
  const { phone, ports, probesLeft } = phoneWithLab();
  phone.enrolLock("credential");
  const { run } = createDeviceChecks(ports);
  await run();
  expect((await run()).split("\n")).toEqual([
    expect.stringMatching(/^SQLCipher: .*\d/),
    "Wrong key rejected: PASS",
    "Device lock: configured",
    "Migration preserves queued bytes: PASS",
    "Payload hash + photo presence: 0/0 — no saved reports to check",
    "Authenticator MFA: UNRUN (no provider connected)",
  ]);
  expect(probesLeft).toEqual([]);
});

test("a lost photo and a changed payload are counted, and end nothing", async () => {
  const { ports, saveReport } = phoneWithLab();
  await saveReport("1");
  await saveReport("2", { hasPhoto: false });
  await saveReport("3", { payloadHash: "0".repeat(64) });
  const lines = (await createDeviceChecks(ports).run()).split("\n");
  expect(lines).toContain("Payload hash + photo presence: 1/3");
  expect(lines).toContain("Device lock: not configured");
});

test("a migration that writes the payload anew, or fails, is found out", async () => {
  const { ports, probesLeft } = phoneWithLab();
  const lab = { ...ports.lab, migrate: vi.fn(migrate) };
  const { verifyNativeMigration } = createDeviceChecks({ ...ports, lab });

  lab.migrate.mockImplementationOnce(async (connection) => {
    await migrate(connection);
    await connection.exec("UPDATE reports SET payload = json(payload)");
  });
  expect(await verifyNativeMigration()).toBe(false);

  lab.migrate.mockRejectedValueOnce(new Error("disk full"));
  await expect(verifyNativeMigration()).rejects.toThrow("disk full");
  expect(probesLeft).toEqual([]);
});
