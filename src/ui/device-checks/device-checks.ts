import type { Crypto, DeviceLock, Files, SqlConnection, SqlFiles } from "../../platform/ports";
import type { LabDatabase, LabReportRow } from "../../storage/create-lab-database";
import { keyPragma } from "../../storage/keyed-connection";

export interface DeviceCheckPorts {
  /** The lab database, as it is used by the app. */
  lab: Pick<LabDatabase, "database" | "wrongKeyIsRejected" | "listReports"> & {
    migrate(connection: SqlConnection): Promise<void>;
  };
  sqlFiles: SqlFiles;
  files: Pick<Files, "exists">;
  crypto: Pick<Crypto, "sha256" | "randomUuid">;
  deviceLock: Pick<DeviceLock, "enrolledLevel">;
}

/** Asks this phone's storage itself whether it keeps what it promises. */
export function createDeviceChecks({ lab, sqlFiles, files, crypto, deviceLock }: DeviceCheckPorts) {
  /** The lines to show. Fails when a check could not be made. */
  async function run(): Promise<string> {
    const { cipher } = await lab.database();
    const rejectsWrongKey = await lab.wrongKeyIsRejected();
    const migrationKeepsBytes = await verifyNativeMigration();
    const hasScreenLock = (await deviceLock.enrolledLevel()) !== "none";
    const reports = await lab.listReports();
    const intact = await countIntact(reports);
    return [
      `SQLCipher: ${cipher}`,
      `Wrong key rejected: ${verdict(rejectsWrongKey)}`,
      `Device lock: ${hasScreenLock ? "configured" : "not configured"}`,
      `Migration preserves queued bytes: ${verdict(migrationKeepsBytes)}`,
      `Payload hash + photo presence: ${intact}/${reports.length}${reports.length === 0 ? " — no saved reports to check" : ""}`,
      "Authenticator MFA: UNRUN (no provider connected)",
    ].join("\n");
  }

  /** Migrates a report in a throw-away database, and tells whether it came through unchanged. */
  async function verifyNativeMigration(): Promise<boolean> {
    const name = `migration-probe-${crypto.randomUuid()}.db`;
    const payloadHash = await crypto.sha256(PROBE_PAYLOAD);
    const probe = await sqlFiles.open(name);
    try {
      await probe.exec(`${keyPragma("5a".repeat(32))} ${FIRST_SCHEMA}`);
      await probe.execute(
        "INSERT INTO reports (id, trip_id, payload, payload_hash, photo_uri, created_at) VALUES (?, ?, ?, ?, ?, ?)",
        ["original-id", "probe", PROBE_PAYLOAD, payloadHash, "no-photo", "original-date"],
      );
      await lab.migrate(probe);
      const row = await probe.queryFirst<LabReportRow>("SELECT * FROM reports");
      return (
        row?.id === "original-id" &&
        row.payload === PROBE_PAYLOAD &&
        row.payload_hash === payloadHash &&
        row.status === "local_only"
      );
    } finally {
      await probe.close().finally(() => sqlFiles.remove(name));
    }
  }

  async function countIntact(reports: readonly LabReportRow[]) {
    let intact = 0;
    for (const report of reports) {
      const isUnchanged = (await crypto.sha256(report.payload)) === report.payload_hash;
      if (isUnchanged && (await files.exists(report.photo_uri))) intact += 1;
    }
    return intact;
  }

  return { run, verifyNativeMigration };
}

const verdict = (passed: boolean) => (passed ? "PASS" : "FAIL");

/** The app writes no blanks into a payload. These would be lost if a migration wrote the payload anew. */
const PROBE_PAYLOAD = '{ "protocolVersion": 0, "quantity": "6.250" }';

/** The lab database as its first version made it, before reports had a status. */
const FIRST_SCHEMA = `
  CREATE TABLE reports (
    id TEXT PRIMARY KEY NOT NULL,
    trip_id TEXT UNIQUE NOT NULL,
    payload TEXT NOT NULL,
    payload_hash TEXT NOT NULL,
    photo_uri TEXT NOT NULL,
    created_at TEXT NOT NULL
  );
  PRAGMA user_version = 1;
`;
