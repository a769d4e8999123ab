import { createSessionVault } from "../../src/session/session-vault";
import { createEncryptedDatabase } from "../../src/storage/encrypted-database";
import { COMPANY_WORKSPACE_DATABASE } from "../../src/workspaces/company-workspace/company-database";
import { createCompanyWorkspace } from "../../src/workspaces/company-workspace/company-workspace";
import { workspaceCompanies, type WorkspaceAccount } from "../../src/workspaces/sample-company/accounts";
import {
  companyWorkspaceAudience,
  createLocalCompanyAuthority,
} from "../../src/workspaces/sample-company/local-authority";
import { createClock } from "../clock";
import { createMemoryPhone } from "../phone/phone";
import { createMemoryStorage, type MemoryStorage } from "../phone/storage";
import { until } from "../until";
import { owner, WORKSPACE_SIGN_IN } from "./preview-workspace";

/** A time after all events that the sample companies' books begin with. */
export const AFTER_SAMPLES = Date.parse("2027-01-04T09:00:00+08:00");

export type CompanyDesk = ReturnType<typeof createCompanyDesk>;

/** The local company workspace as one run of the app has it, on a phone in memory. */
export function createCompanyDesk(storage: MemoryStorage = createMemoryStorage()) {
  const { crypto } = createMemoryPhone();
  const clock = createClock(AFTER_SAMPLES);
  const database = createEncryptedDatabase(COMPANY_WORKSPACE_DATABASE, storage);
  const authority = createLocalCompanyAuthority({ settings: WORKSPACE_SIGN_IN, now: clock.now });
  const vault = createSessionVault(storage.secureStore, "company-session", companyWorkspaceAudience);

  /** Opens the workspace, as each visit of its screen does. */
  const open = () =>
    createCompanyWorkspace({
      database,
      vault,
      authority,
      digest: crypto.sha256,
      newRequestId: crypto.randomUuid,
      clock,
    });
  const runtime = open();
  const { account, availability, session } = runtime;

  return {
    storage,
    clock,
    database,
    open,
    runtime,
    /** Signs in and chooses a company, as the user of a new start does. Returns the lease. */
    async enter({ email }: WorkspaceAccount = owner, companyPlace = 0) {
      await runtime.initialize();
      await account.restore();
      availability.set({ foreground: true, online: true });
      if (account.getSnapshot().kind !== "signed_out") await account.signout();
      await account.signin("email", email, WORKSPACE_SIGN_IN.workspacePassword);
      await account.verify(WORKSPACE_SIGN_IN.workspaceAuthenticatorCode);
      await account.access.select(workspaceCompanies[companyPlace]!.id);
      return until(session, session.getSnapshot);
    },
  };
}
