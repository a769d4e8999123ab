/*
 * Leaves several people's unfinished requests and reports on one phone, writes that phone's
 * database out as SQL text, and loads such text into another workspace. The work is left first,
 * since the text holds just what the database contains when it is read. Loading goes the opposite
 * way: the text fills a fresh in-memory database, whose rows then tell which photo files and which
 * server records have to exist beside it. The steps share the workspace, whose `database` is read
 * by the writing and replaced by the loading.
 */
import type { FieldClaim } from "../../src/field-protocol/claim";
import type { FieldDownload } from "../../src/field-protocol/download";
import type { FieldQueueRecord } from "../../src/field-protocol/queue";
import { CONNECTED_FIELD_DATABASE } from "../../src/field/connected-store/schema";
import type { DraftCheckpoint } from "../../src/field/draft";
import type { FieldRuntime } from "../../src/field/runtime/field-runtime";
import { createEncryptedDatabase } from "../../src/storage/encrypted-database";
import { deferred } from "../deferred";
import { openFieldPhone } from "../phone/field-phone";
import { createMemoryStorage } from "../phone/storage";
import { uuid } from "../records/field";
import { until } from "../until";
import { USER_2, type ConnectedWorkspace } from "./connected-workspace";
import { saveReport, takeSampleInto } from "./preview-workspace";

/** The office members who share the phone with its driver. Each has a request under way. */
export const REVIEWER = uuid(0xb1);
export const PLANNER = uuid(0xb2);
export const CASHIER = uuid(0xb3);
export const BILLER = uuid(0xb4);

const PAYMENT = { date: "2026-03-02", note: "Counted" };

/** Has everybody leave work on the phone that an update of the app must not lose. */
export async function leaveWork(workspace: ConnectedWorkspace): Promise<void> {
  const { runtime } = await workspace.enter();
  const { field, account, review, dispatch } = runtime;
  /** Waits until nothing is under way, and the transfers of the reports are these. */
  const reach = (...wanted: readonly string[]) =>
    until(field, () => {
      // The states are compared in queue order and by number: "uploaded,uncertain" matches just
      // two records, the first of them uploaded. An extra or missing record keeps the wait going.
      const { busy, queue } = field.getSnapshot();
      return !busy && queue.map(({ transfer }) => transfer).join() === wanted.join();
    });

  // `saveReport` picks its trip from the downloads in the snapshot and needs the grant there, so
  // the download has to come first.
  await field.download();
  await saveReport(runtime, 0, { kind: "collection", amount: "900", reference: "CR 7", photos: 0 });
  await reach("uploaded");
  // Set before the save, so that the delivery's own reply is the one lost. The collection has
  // already reached "uploaded" and stays so, while the delivery ends as "uncertain".
  workspace.loseReply("intake");
  await saveReport(runtime, 0);
  await reach("uploaded", "uncertain");
  // Signing out would end the driver's leave to work offline.
  workspace.service.endSessions();
  await account.restore();

  let lease = await workspace.signIn(runtime, "office", REVIEWER);
  await review.refresh();
  // The driver also sent a collection, saved without photos. The delivery is picked because it
  // carries the photo that has to be viewed and confirmed.
  const row = review.getSnapshot().rows.find(({ claim }) => claim.kind === "delivery")!;
  const photoIds = row.claim.evidence.map(({ id }) => id);
  await viewPhotos(runtime, row.claim);
  workspace.loseReply("delivery-review");
  await review.confirm(row, lease, photoIds, "");
  await account.signout();

  lease = await workspace.signIn(runtime, "office", PLANNER);
  await dispatch.refresh(lease);
  const { id: tripId, version } = dispatch
    .getSnapshot()
    .directory!.trips.find(({ driverId }) => driverId === USER_2)!;
  // A null driver takes the trip away from USER_2. The version comes from the directory just
  // refreshed, and the preview must finish before `confirm` can take it from the snapshot.
  await dispatch.preview({ kind: "assign-trip", tripId, expectedVersion: version, driverId: null }, lease);
  workspace.loseReply("dispatch-send");
  await dispatch.confirm(dispatch.getSnapshot().preview!);
  await account.signout();

  lease = await workspace.signIn(runtime, "owner", CASHIER);
  const cash = runtime.financialAction(lease, {
    view: "driver-cash",
    sourceId: USER_2,
    action: "record-driver-cash",
  });
  await cash.open();
  cash.change({ ...PAYMENT, action: "advance", amount: "100", reference: "CA 1" });
  // The entries go in first and are then marked as verified. `review` has to follow, because
  // `confirm` takes the confirmation that it leaves in the snapshot.
  cash.change({ verified: true });
  await cash.review();
  workspace.loseReply("financial-send");
  await cash.confirm(cash.getSnapshot().confirmation!);
  await account.signout();

  lease = await workspace.signIn(runtime, "owner", BILLER);
  const billing = runtime.billingAction(lease, { kind: "record-customer-receipt", sourceId: "customer-1" });
  await billing.open();
  billing.change({ ...PAYMENT, amount: "900", method: "cash", reference: "OR 1" });
  billing.change({ verified: true });
  await billing.review();
  workspace.loseReply("billing-send");
  await billing.confirm(billing.getSnapshot().confirmation!);
  await account.signout();

  const driver = await workspace.signIn(runtime);
  // The signal goes after the sign-in and before the save, so the expense stays at "saved" and the
  // earlier delivery stays "uncertain".
  workspace.hasSignal = false;
  await field.unlock(driver);
  await saveReport(runtime, 1, { kind: "expense", amount: "250", category: "fuel" });
  await reach("uploaded", "uncertain", "saved");
  field.begin(field.getSnapshot().downloads[1]!, "delivery", field.getSnapshot().grant!);
  // This draft is never saved, so it remains a draft beside the three queued reports. The double
  // quotes in the reason put escaped characters into its stored JSON, which the written text must
  // carry unchanged.
  field.edit(field.getSnapshot().draft!, { receiver: "J. Santos", reason: 'Gate 2, "north"' });
  await field.photo(field.getSnapshot().draft!, takeSampleInto(runtime.evidence));
  // The app is ended while the camera is open for a second photo.
  const camera = deferred();
  // This call isn't awaited, as its photo never arrives and the wait would not end. The callback
  // resolves `camera` instead, which shows that the draft has got as far as asking for the
  // picture.
  void field.photo(field.getSnapshot().draft!, () => {
    camera.resolve();
    return new Promise(() => {});
  });
  await camera.promise;
}

/** Looks at each photo of a report, as the office has to before it approves it. */
export async function viewPhotos({ service, session }: FieldRuntime, { sourceId, evidence }: FieldClaim) {
  const { companyId, token } = session.getSnapshot()!;
  for (const { id } of evidence) {
    const photo = await service.openProof(companyId, token, sourceId, id);
    await photo.loaded();
  }
}

/** The phone's field database as the statements that make it anew: its rows, in the tables of its own build. */
export async function writtenDown({ database }: Pick<ConnectedWorkspace, "database">): Promise<string> {
  const connection = await database.open();
  const version = await connection.queryFirst<{ user_version: number }>("PRAGMA user_version");
  const lines = [
    "-- A phone as its build has left it: ../older-phones.test.ts says how. This file stays as it is.",
    `PRAGMA user_version=${version!.user_version};`,
  ];
  // Row order is the order of creation, so a table comes before its indexes when the text is run.
  // Indexes that SQLite makes by itself have no SQL and are left out, since creating the table
  // makes them again.
  const schema = await connection.queryAll<{ type: string; name: string; sql: string }>(
    "SELECT type, name, sql FROM sqlite_master WHERE sql IS NOT NULL ORDER BY rowid",
  );
  for (const { type, name, sql } of schema) {
    lines.push("", `${sql};`);
    if (type !== "table") continue;
    for (const row of await connection.queryAll(`SELECT * FROM ${name} ORDER BY rowid`)) {
      // Quotes inside text are doubled, and numbers and nulls are written bare: the values `a'b`,
      // 3 and null become `'a''b', 3, null`. The INSERT names no columns, so the values must keep
      // the order of the table's columns.
      const values = Object.values(row).map((value) =>
        typeof value === "string" ? `'${value.replaceAll("'", "''")}'` : String(value),
      );
      lines.push(`INSERT INTO ${name} VALUES (${values.join(", ")});`);
    }
  }
  return `${lines.join("\n")}\n`;
}

/**
 * Puts into the workspace what an older build has left: its database, the photos in its reports, and what the
 * company's server knows of them. It is read as it was written, without this build's checks.
 */
export async function takeOver(workspace: ConnectedWorkspace, written: string) {
  const storage = createMemoryStorage();
  const initialize = (connection: { exec(batch: string): Promise<void> }) => connection.exec(written);
  // The written text takes the place of this build's own `initialize`, so the tables and the
  // version number are those of the older build.
  const older = createEncryptedDatabase({ ...CONNECTED_FIELD_DATABASE, initialize }, storage);
  const connection = await older.open();
  const payloads = async <Payload>(table: string) => {
    const rows = await connection.queryAll<{ payload: string }>(
      `SELECT payload FROM ${table} ORDER BY rowid`,
    );
    return rows.map(({ payload }) => JSON.parse(payload) as Payload);
  };
  const downloads = await payloads<FieldDownload>("field_downloads");
  const queue = await payloads<FieldQueueRecord>("field_queue");
  const drafts = await payloads<DraftCheckpoint>("field_capture_drafts");
  workspace.database = openFieldPhone(await storage.afterKill());

  // `claims` keeps the order and length of `queue`. The pairing by `place` further down depends on
  // it, so nothing may be filtered out here.
  const claims = queue.map(({ wire }) => JSON.parse(wire.bytes) as FieldClaim);
  // A draft lists its photos under `photos` and a claim under `evidence`. Giving both the same
  // name lets one loop make the files for sent and unsent reports.
  const reports = [...claims, ...drafts.map(({ draft }) => ({ ...draft, evidence: draft.photos }))];
  const { files } = workspace.phone;
  // The first download names the company and user for every folder and record below, so the text
  // must hold at least one download and the work of a single driver.
  const [{ companyId, userId }] = downloads as [FieldDownload];
  for (const { sourceId, evidence } of reports) {
    const folder = `${files.documentsDirectory}field-workspace-evidence/${companyId}/${userId}/${sourceId}/`;
    await files.createFolder(folder);
    for (const { id } of evidence) {
      await files.createFile(`${folder}${id}.jpg`, Uint8Array.of(0xff, 0xd8, 0xff, 0xe0));
    }
  }

  // The server is told just of reports with a receipt. If the first of three records alone has
  // one, the result is a single entry with `claims[0]`, and the other two remain unknown to the
  // server.
  const arrived = queue.flatMap(({ wire, receipt }, place) =>
    receipt ? [{ wire, receipt, claim: claims[place]!, authorId: userId }] : [],
  );
  await workspace.company.remember(companyId, { downloads, claims: arrived });
  return { downloads, queue, drafts };
}
