import { crypto } from "../../platform/crypto";
import { secureCompanyWorkspaceVault } from "../../session/app-vaults";
import { isSessionPreview, previewSettings } from "../../session/settings";
import { deviceStorage } from "../../storage/device-storage";
import { createEncryptedDatabase } from "../../storage/encrypted-database";
import { companyWorkspaceAudience, createLocalCompanyAuthority } from "../sample-company/local-authority";
import { COMPANY_WORKSPACE_DATABASE } from "./company-database";
import { createCompanyWorkspace, type CompanyWorkspaceRuntime } from "./company-workspace";

/** The database on this device. It is opened when it is first used. */
const companyWorkspaceDatabase = createEncryptedDatabase(COMPANY_WORKSPACE_DATABASE, deviceStorage);

/** Each visit of its screen has a runtime of its own. They share the database and the sign-in. */
export function openCompanyWorkspace(isPreview = isSessionPreview): CompanyWorkspaceRuntime {
  if (!isPreview) throw new Error("Local company workspace is unavailable in connected builds.");
  return createCompanyWorkspace({
    database: companyWorkspaceDatabase,
    vault: secureCompanyWorkspaceVault(companyWorkspaceAudience),
    authority: createLocalCompanyAuthority({ settings: previewSettings }),
    digest: (text) => crypto.sha256(text),
    newRequestId: crypto.randomUuid,
  });
}
