/*
 * Gathers the device's storage, network, random ids and Google sign-in into one set of ports, and
 * builds the session from them as soon as the module loads. Settings that are absent or not
 * enabled give the preview session, over the same ports.
 */
import { crypto } from "../platform/crypto";
import { googleSignIn } from "../platform/google-sign-in";
import { fetcher } from "../platform/http";
import { network } from "../platform/network";
import { secureDeviceKeep, secureSessionVault } from "./app-vaults";
import { createConnectedSession, createPreviewSession, type AppSessionPorts } from "./create-app-session";
import { previewSettings, sessionSettings } from "./settings";

const ports: AppSessionPorts = {
  vault: secureSessionVault,
  keep: secureDeviceKeep,
  fetcher,
  network,
  newRequestId: crypto.randomUuid,
  google: googleSignIn,
};

/** The one sign-in of the app run, and the calls that help people to it. */
export const { sessionController, driverSetup, passwordReset, googleIdToken } = sessionSettings?.enabled
  ? createConnectedSession(sessionSettings, ports)
  : createPreviewSession(previewSettings, ports);
