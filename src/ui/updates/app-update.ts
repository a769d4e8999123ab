import { buildConfiguration } from "../../platform/build-configuration";
import { fetcher } from "../../platform/http";
import { links } from "../../platform/links";
import { isSessionPreview, sessionSettings } from "../../session/settings";
import { createUpdateCheck } from "./update-check";
import { createUpdateOffer } from "./update-offer";

/** The address that tells the newest version. A build without this setting never asks for one. */
export const LATEST_URL = sessionSettings?.latestVersionUrl;

const { versionName = "unknown", versionCode } = buildConfiguration;

/** The version code is 0 in a build that was given none. */
export const installedVersion = {
  versionName,
  versionCode: versionCode !== undefined && Number.isInteger(versionCode) ? versionCode : 0,
};

/** The release that is newer than this build, if there is one. It is asked for once in an app run. */
export const updateOncePerSession = createUpdateCheck({
  latestUrl: LATEST_URL,
  versionCode: installedVersion.versionCode,
  fetcher,
});

/** One offer for the whole app run: after "Not now" on one screen, the next doesn't ask again. */
export const updateOffer = createUpdateOffer({
  isPreview: isSessionPreview,
  check: updateOncePerSession,
  open: links.open,
});
