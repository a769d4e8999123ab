import type { Fetcher } from "../app-api/http-request";
import type { GoogleSignIn, Network } from "../platform/ports";
import type { AccessGateway } from "./access";
import { createHttpAccessGateway } from "./access-gateway";
import { createDriverSetup, previewDriverSetup, type AccountSetup } from "./account-setup";
import { createGoogleIdToken, type GoogleIdToken } from "./google-id-token";
import { createHostedBackupCodes } from "./hosted-backup-codes";
import { createSessionPort } from "./hosted-sign-in";
import { createPasswordReset, type PasswordReset } from "./password-reset";
import { previewSession } from "./sample-sign-in";
import { createSessionController, type SessionController } from "./session-controller";
import type { DeviceKeep, SessionVault } from "./session-records";
import type { PreviewSettings, SessionSettings } from "./settings";

export interface AppSessionPorts {
  /** Where this device remembers who is signed in at these services (`audience`), apart for preview builds. */
  vault(audience: string, isPreview: boolean): SessionVault;
  keep(audience: string): DeviceKeep;
  fetcher: Fetcher;
  network: Network;
  newRequestId(): string;
  /** Undefined where the device has no Google accounts. */
  google: GoogleSignIn | undefined;
  /** In milliseconds. */
  now?: () => number;
}

export interface AppSession {
  sessionController: SessionController;
  driverSetup: AccountSetup;
  /** Only a connected build has this and `googleIdToken`. */
  passwordReset?: PasswordReset;
  googleIdToken?: GoogleIdToken;
}

/** The sign-in of a connected build, over the services in its settings. Each service checks its own settings. */
export function createConnectedSession(settings: SessionSettings, ports: AppSessionPorts): AppSession {
  const { authUrl, apiOrigin, publishableKey, driverSetupUrl, googleWebClientId } = settings;
  const { fetcher, newRequestId, google, now = Date.now } = ports;
  const { isOffline } = ports.network;
  const audience = `${authUrl}|${apiOrigin}`;
  const help = { url: driverSetupUrl, publishableKey, fetcher, newRequestId, isOffline };

  return {
    sessionController: createSessionController({
      audience,
      vault: ports.vault(audience, false),
      keep: ports.keep(audience),
      auth: createSessionPort({ url: authUrl, publishableKey, fetcher, now }),
      backupCodes: createHostedBackupCodes({ origin: apiOrigin, fetcher, newRequestId }),
      access: (getToken, distrust) =>
        createHttpAccessGateway({ origin: apiOrigin, getToken, distrust, fetcher }),
      isOffline,
      now: () => Math.floor(now() / 1000),
    }),
    driverSetup: createDriverSetup(help),
    passwordReset: createPasswordReset(help),
    ...(google && googleWebClientId && { googleIdToken: createGoogleIdToken(googleWebClientId, google) }),
  };
}

/** The sign-in of a preview build: one sample user on this device, the owner of one sample company. */
export function createPreviewSession(
  { authenticatorCode }: Pick<PreviewSettings, "authenticatorCode">,
  { vault }: Pick<AppSessionPorts, "vault">,
): AppSession {
  // No connected build has an audience of this form: theirs holds a "|".
  const audience = "pantrova-sample-session-v1";
  const { port, backupCodes } = previewSession({ authenticatorCode });

  return {
    sessionController: createSessionController({
      audience,
      vault: vault(audience, true),
      auth: port,
      backupCodes,
      access: sampleCompany,
    }),
    driverSetup: previewDriverSetup(),
  };
}

function sampleCompany(getToken: () => Promise<string | null>): AccessGateway {
  const company = {
    company_id: "cccccccc-cccc-cccc-cccc-cccccccccccc",
    company_name: "Sample Hauling Company",
    role: "owner",
  };
  return { listCompanies: async () => ((await getToken()) ? [company] : []) };
}
