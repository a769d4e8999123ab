import { FieldError } from "../../field-protocol/field-error";
import { appEvents } from "../../platform/app-events";
import { crypto } from "../../platform/crypto";
import { secureFieldWorkspaceVault } from "../../session/secure-vaults";
import { isSessionPreview, previewSettings } from "../../session/settings";
import { fieldAudience } from "../../workspaces/sample-company/field-work";
import { createLocalCompanyAuthority } from "../../workspaces/sample-company/local-authority";
import { acquireFieldPhoto, fieldEvidence, verifyFieldEvidence } from "../field-evidence";
import { fieldDigest, fieldStore } from "../local-store/field-store";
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
  // No company's server is reached from here yet, whatever the settings say.
  if (!isSessionPreview) throw new FieldError("forbidden");
  return createLocalFieldWorkspace({
    store: fieldStore,
    authority: createLocalCompanyAuthority({ settings: previewSettings, audience: fieldAudience }),
    vault: secureFieldWorkspaceVault(fieldAudience),
    digest: fieldDigest,
    newId: crypto.randomUuid,
    evidence: { fieldEvidence, verifyFieldEvidence, acquireFieldPhoto },
  });
}
