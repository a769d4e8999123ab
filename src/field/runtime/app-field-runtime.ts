/*
 * Wires field work to the app's platform modules and gives the runtime owner the function that
 * opens a workspace. `isSessionPreview` decides which kind: a local one on the sample company's
 * authority, or a connected one that talks to the company's server over HTTP. The owner is created
 * above `openFieldWorkspace`, which works because function declarations are hoisted.
 */
import { setErrorSink } from "../../error-reporting/error-reporting";
import { appEvents } from "../../platform/app-events";
import { crypto } from "../../platform/crypto";
import { fetcher } from "../../platform/http";
import { createHttpAccessGateway } from "../../session/access-gateway";
import { sessionController } from "../../session/app-session";
import { secureFieldWorkspaceVault } from "../../session/app-vaults";
import { isSessionPreview, previewSettings, sessionSettings } from "../../session/settings";
import { fieldAudience } from "../../workspaces/sample-company/field-work";
import { createLocalCompanyAuthority } from "../../workspaces/sample-company/local-authority";
import { connectedFieldDigest, connectedFieldStore } from "../connected-store/connected-field-store";
import { acquireFieldPhoto, fieldEvidence, verifyFieldEvidence } from "../field-evidence";
import { fieldDigest, fieldStore } from "../local-store/field-store";
import { connectedFieldConfig } from "./connected-field-config";
import { createConnectedFieldWorkspace } from "./connected-field-workspace";
import type { FieldRuntime } from "./field-runtime";
import { createLocalFieldWorkspace } from "./local-field-workspace";
import { createRuntimeOwner } from "./runtime-owner";

/** Only the entry screens of field work ask for the runtime here. They hand it to all others. */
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
  // Returns before the connected settings are read, so a preview doesn't depend on them. Store and
  // digest are chosen as a pair in both branches.
  if (isSessionPreview)
    return createLocalFieldWorkspace({
      ...shared,
      store: fieldStore,
      digest: fieldDigest,
      authority: createLocalCompanyAuthority({ settings: previewSettings, audience: fieldAudience }),
      vault: secureFieldWorkspaceVault(fieldAudience),
    });

  // `apiOrigin` is taken out because it is used here, for the list of companies; the remaining
  // settings go to the workspace as they are.
  const { apiOrigin, ...service } = connectedFieldConfig(sessionSettings);
  return createConnectedFieldWorkspace({
    ...shared,
    ...service,
    store: connectedFieldStore,
    digest: connectedFieldDigest,
    account: sessionController,
    // Builds a gateway for each call around the token passed in, so the list is requested with
    // exactly that token.
    companies: (token) =>
      createHttpAccessGateway({ origin: apiOrigin, getToken: async () => token, fetcher }).listCompanies(),
    fetcher,
    setErrorSink,
  });
}
