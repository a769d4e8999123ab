import { buildConfiguration } from "../platform/build-configuration";

/** Where a connected build finds its services. Whoever uses a setting checks it. */
export interface SessionSettings {
  enabled: boolean;
  authUrl: string;
  apiOrigin: string;
  publishableKey: string;
  driverSetupUrl: string;
  /** Google sign-in is offered when this is set. */
  googleWebClientId?: string;
  /** The mailbox of the maker's support, which users are told to write to. */
  supportEmail?: string;
  /** The maker's page that tells of the newest version. No build looks for updates without it. */
  latestVersionUrl?: string;
}

/** The settings as the build was given them; undefined when it was given none. */
export const sessionSettings = buildConfiguration.session as SessionSettings | undefined;

/** A preview build works on sample data alone, and asks no server. */
export const isSessionPreview = !sessionSettings?.enabled;

/** What opens the sample accounts. A build may bring others, as the `preview` record of its configuration. */
export interface PreviewSettings {
  /** The password of the sample account. */
  password: string;
  authenticatorCode: string;
  /** The password of every sample account in the workspaces that run on this device alone. */
  workspacePassword: string;
  workspaceAuthenticatorCode: string;
}

export const previewSettings: PreviewSettings = {
  password: "quorbelin",
  authenticatorCode: "482905",
  workspacePassword: "plain-fern",
  workspaceAuthenticatorCode: "482905",
  ...(buildConfiguration.preview as Partial<PreviewSettings> | undefined),
};
