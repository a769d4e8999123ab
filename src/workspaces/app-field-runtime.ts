import { setErrorSink } from "../error-reporting/error-reporting";
import { connectedFieldDigest, connectedFieldStore } from "../field/connected-store/connected-field-store";
import { acquireFieldPhoto, fieldEvidence, verifyFieldEvidence } from "../field/field-evidence";
import { connectedFieldConfig } from "../field/runtime/connected-field-config";
import { createConnectedFieldWorkspace } from "../field/runtime/connected-field-workspace";
import type { FieldRuntime } from "../field/runtime/field-runtime";
import { createRuntimeOwner } from "../field/runtime/runtime-owner";
import { appEvents } from "../platform/app-events";
import { crypto } from "../platform/crypto";
import { fetcher } from "../platform/http";
import { network } from "../platform/network";
import { createHttpAccessGateway } from "../session/access-gateway";
import { sessionController } from "../session/app-session";
import { secureFieldWorkspaceVault } from "../session/app-vaults";
import { isSessionPreview, previewSettings, sessionSettings } from "../session/settings";
import { fieldAudience } from "./sample-company/field-work";
import { createLocalCompanyAuthority } from "./sample-company/local-authority";
import { createLocalFieldWorkspace } from "./sample-field/local-field-workspace";
import { fieldDigest, fieldStore } from "./sample-field/store/field-store";

/** The app's one runtime of field work. Only the entry screens take it from here, and hand it to all others. */
export const {
  fieldRuntimeOwner,
  peekFieldRuntimeOwner,
  subscribeFieldRuntimeOwner,
  resetFieldRuntimeOwner,
} = createRuntimeOwner({ open: openFieldWorkspace, appEvents, isPreview: isSessionPreview });

/** Refuses a build that lacks its company's settings. */
export function openFieldWorkspace(): FieldRuntime {
  const shared = {
    newId: crypto.randomUuid,
    evidence: { fieldEvidence, verifyFieldEvidence, acquireFieldPhoto },
  };
  if (isSessionPreview)
    return createLocalFieldWorkspace({
      ...shared,
      store: fieldStore,
      digest: fieldDigest,
      authority: createLocalCompanyAuthority({ settings: previewSettings, audience: fieldAudience }),
      vault: secureFieldWorkspaceVault(fieldAudience),
    });

  const { apiOrigin, ...service } = connectedFieldConfig(sessionSettings);
  return createConnectedFieldWorkspace({
    ...shared,
    ...service,
    store: connectedFieldStore,
    digest: connectedFieldDigest,
    account: sessionController,
    companies: (token) =>
      createHttpAccessGateway({ origin: apiOrigin, getToken: async () => token, fetcher }).listCompanies(),
    fetcher,
    network,
    setErrorSink,
  });
}
