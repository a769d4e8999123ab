import { deviceLock } from "../platform/device-lock";
import { secureStore } from "../platform/secure-store";
import { createDeviceKeep } from "./device-keep";
import type { DeviceKeep, SessionVault } from "./session-records";
import { createSessionVault } from "./session-vault";

// Where this phone or browser remembers who is signed in: the app, and the workspaces that try
// things out on this device alone, each with an item of their own.

export function secureSessionVault(audience: string, isPreview: boolean): SessionVault {
  const build = isPreview ? "preview" : "connected";
  return createSessionVault(secureStore, `pantrova.session.${build}.v1`, audience);
}

export function secureCompanyWorkspaceVault(audience: string): SessionVault {
  return createSessionVault(secureStore, "pantrova.session.company-workspace.local.v1", audience);
}

export function secureFieldWorkspaceVault(audience: string): SessionVault {
  return createSessionVault(secureStore, "pantrova.session.field-workspace.local.v1", audience);
}

export function secureDeviceKeep(audience: string): DeviceKeep {
  return createDeviceKeep({ store: secureStore, lock: deviceLock, audience });
}
