import type { FieldClaimKind } from "../../src/field-protocol/claim";
import type { DispatchCommand } from "../../src/field-protocol/dispatch/commands";
import type { FieldState } from "../../src/field-protocol/state";
import { createFieldDispatchService } from "../../src/field-server/dispatch-service";
import type { AcquirePhoto, DraftEntries } from "../../src/field/controller/capture-steps";
import { createFieldEvidence, type FieldEvidence } from "../../src/field/create-field-evidence";
import type { FieldRuntime } from "../../src/field/runtime/field-runtime";
import { createRuntimeOwner } from "../../src/field/runtime/runtime-owner";
import { createSessionVault } from "../../src/session/session-vault";
import { createEncryptedDatabase } from "../../src/storage/encrypted-database";
import {
  workspaceAccounts,
  workspaceCompanies,
  type WorkspaceAccount,
} from "../../src/workspaces/sample-company/accounts";
import { fieldAudience } from "../../src/workspaces/sample-company/field-work";
import { createLocalCompanyAuthority } from "../../src/workspaces/sample-company/local-authority";
import { createLocalFieldWorkspace } from "../../src/workspaces/sample-field/local-field-workspace";
import { createFieldStorage } from "../../src/workspaces/sample-field/store/create-field-storage";
import { FIELD_DATABASE } from "../../src/workspaces/sample-field/store/schema";
import { createMemoryPhone, type MemoryPhone } from "../phone/phone";
import { createMemorySqlFiles } from "../phone/sql-engine";
import { leaseOf } from "../server/field-server";
import { until } from "../until";

export const WORKSPACE_SIGN_IN = { workspacePassword: "plain-fern", workspaceAuthenticatorCode: "482905" };

/** The sample accounts by what they are. */
export const [owner, office, secondOwner, driver, revoked, secondDriver] =
  workspaceAccounts as unknown as readonly [
    WorkspaceAccount,
    WorkspaceAccount,
    WorkspaceAccount,
    WorkspaceAccount,
    WorkspaceAccount,
    WorkspaceAccount,
  ];

/** What the driver enters, with the words of the form's own draft. */
export interface SampleReport extends Partial<DraftEntries> {
  kind?: FieldClaimKind;
  photos?: number;
}

/** Takes the packaged sample picture instead of a photo. */
export const takeSampleInto =
  ({ acquireFieldPhoto }: Pick<FieldEvidence, "acquireFieldPhoto">): AcquirePhoto =>
  (author, reportId) =>
    acquireFieldPhoto(author, reportId, "sample");

/** Has the driver enter a report, and save it: a delivery with one photo, unless it is told otherwise. */
export async function saveReport(
  { field, evidence }: Pick<FieldRuntime, "field" | "evidence">,
  tripPlace = 0,
  { kind = "delivery", photos = 1, ...entries }: SampleReport = {},
) {
  await until(field, () => !field.getSnapshot().busy);
  const { grant, downloads } = field.getSnapshot();
  field.begin(downloads[tripPlace]!, kind, grant!);
  field.edit(field.getSnapshot().draft!, { receiver: "J. Santos", description: "Skyway", ...entries });
  const takePhoto = takeSampleInto(evidence);
  for (let taken = 0; taken < photos; taken += 1) {
    await field.photo(field.getSnapshot().draft!, takePhoto);
  }
  if (!(await field.save(field.getSnapshot().draft!))) throw new Error(field.getSnapshot().message);
}

export interface PreviewOptions {
  phone?: MemoryPhone;
  files?: ReturnType<typeof createMemorySqlFiles>;
  /** What each company begins with, in place of the sample trips. */
  firstState?: ((companyId: string) => FieldState) | undefined;
}

export type PreviewWorkspace = ReturnType<typeof createPreviewWorkspace>;

/**
 * Field work of a preview build as one run of the app has it: the real runtime, its server and its
 * database, on a phone in memory.
 */
export function createPreviewWorkspace({
  phone = createMemoryPhone(),
  files = createMemorySqlFiles(),
  firstState,
}: PreviewOptions = {}) {
  const { secureStore, crypto, clock } = phone;
  const evidence = createFieldEvidence(phone);
  const settings = WORKSPACE_SIGN_IN;
  const authority = createLocalCompanyAuthority({ settings, now: clock.now, audience: fieldAudience });
  const database = createEncryptedDatabase(FIELD_DATABASE, { files, secureStore, crypto });

  const store = createFieldStorage(database.open, database.transaction, crypto.sha256);

  const owners = createRuntimeOwner({
    appEvents: phone.appEvents,
    isPreview: true,
    open: () =>
      createLocalFieldWorkspace({
        store,
        authority,
        vault: createSessionVault(secureStore, "field-session", fieldAudience),
        digest: crypto.sha256,
        newId: crypto.randomUuid,
        evidence,
        clock,
      }),
  });
  const { runtime } = owners.fieldRuntimeOwner()!;
  const { account, session, field } = runtime;

  const workspace = {
    phone,
    files,
    database,
    evidence,
    takeSample: takeSampleInto(evidence),
    authority,
    owners,
    runtime,
    /** Opens the stores and the account, as the app's entry screen does. */
    async open() {
      if (firstState) await store.initialize(workspaceCompanies.map(({ id }) => firstState(id)));
      await runtime.initialize();
      await account.restore();
      return workspace;
    },
    /** Signs in and chooses a company, as the user does. Returns the lease. */
    async enter({ email }: WorkspaceAccount, companyPlace = 0) {
      await account.signin("email", email, settings.workspacePassword);
      await account.verify(settings.workspaceAuthenticatorCode);
      return workspace.choose(companyPlace);
    },
    async choose(companyPlace = 0) {
      await account.access.select(workspaceCompanies[companyPlace]!.id);
      return until(session, session.getSnapshot);
    },
    /** Waits until the phone neither works nor sends. */
    idle: () => until(field, () => !field.getSnapshot().busy && field.getSnapshot().sending === ""),
    /** A token of another phone, on which this account is signed in too. */
    async tokenOf({ email }: WorkspaceAccount) {
      const { port } = authority;
      const { workspacePassword: password, workspaceAuthenticatorCode: code } = settings;
      const signedIn = await port.signin({ kind: "email", value: email, password });
      const [factor] = await port.inspect(signedIn);
      return (await port.verify(signedIn, factor!.id, factor!.id, code)).token;
    },
    /** Has a colleague, at a phone of their own, change the company's setup or trips. */
    async dispatchAs({ id: userId, role }: WorkspaceAccount, command: DispatchCommand) {
      const { companyId } = session.getSnapshot()!;
      const lease = leaseOf({ companyId, userId, role, active: true, aal: "aal2" });
      const colleague = createFieldDispatchService({
        store,
        digest: crypto.sha256,
        session: { getSnapshot: () => lease, subscribe: () => () => {} },
        guard: { capture: () => lease, check: () => lease },
        now: clock.now,
        driver: authority.driver,
        drivers: authority.drivers,
      });
      const requestId = crypto.randomUuid();
      await colleague.send({ protocol: 2, companyId, requestId, command }, "post");
    },
    report: (tripPlace = 0, report: SampleReport = {}) => saveReport(runtime, tripPlace, report),
    /** Has the driver send these reports, the first of each trip before the second of any, and sign out. */
    async sendReports(...reports: readonly SampleReport[]) {
      await workspace.enter(driver);
      await field.download();
      for (const [place, report] of reports.entries()) await workspace.report(place % 3, report);
      await until(field, () => field.getSnapshot().queue.every(({ transfer }) => transfer === "uploaded"));
      await account.signout();
    },
    /** The next run of the app, after this one was ended at this very moment. */
    async afterKill() {
      const left = await files.afterKill();
      owners.resetFieldRuntimeOwner();
      return createPreviewWorkspace({ phone, files: left });
    },
  };
  return workspace;
}
