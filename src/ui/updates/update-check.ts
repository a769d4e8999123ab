import { sendRequest, type Fetcher } from "../../app-api/http-request";
import { isRecord } from "../../basics/records";
import { isTextUpTo } from "../../basics/texts";
import { isWhole } from "../../basics/whole-numbers";

/** A build that can be downloaded, as the maker's web site tells of it. */
export interface LatestRelease {
  versionCode: number;
  versionName: string;
  /** Where it is downloaded: always on the web site itself. */
  url: string;
  /** May be empty. */
  notes: string;
}

export interface UpdateCheckPorts {
  /** The address that tells the newest version; undefined in a build that never asks for one. */
  latestUrl: string | undefined;
  /** The version code of the installed build; 0 when it has none to compare. */
  versionCode: number;
  fetcher: Fetcher;
  timeoutMs?: number;
}

/** Asks once in an app run. Every later call gives the same answer. */
export function createUpdateCheck(ports: UpdateCheckPorts): () => Promise<LatestRelease | undefined> {
  let answer: Promise<LatestRelease | undefined> | undefined;
  return () => (answer ??= checkForUpdate(ports));
}

/** The release that is newer than the installed build. Without an answer there is none: nobody's work waits for one. */
export async function checkForUpdate(ports: UpdateCheckPorts): Promise<LatestRelease | undefined> {
  const { latestUrl, versionCode, fetcher, timeoutMs = 5000 } = ports;
  if (latestUrl === undefined || versionCode < 1) return undefined;
  try {
    const request = { headers: { accept: "application/json" }, timeoutMs };
    const latest = await sendRequest(fetcher, latestUrl, request, async (reply) =>
      reply.ok ? parseLatest(await reply.json(), latestUrl) : undefined,
    );
    return latest && latest.versionCode > versionCode ? latest : undefined;
  } catch {
    return undefined;
  }
}

export function parseLatest(manifest: unknown, latestUrl: string): LatestRelease | undefined {
  if (!isRecord(manifest)) return undefined;
  const { versionCode, versionName, notes } = manifest;
  const url = downloadAddress(manifest["url"], new URL(latestUrl).hostname);
  const isValid =
    isWhole(versionCode, 1) &&
    isTextUpTo(versionName, 32) &&
    versionName !== "" &&
    typeof notes === "string" &&
    url !== undefined;
  return isValid ? { versionCode, versionName, url, notes } : undefined;
}

/** Returns the address as it was parsed here: the app must open exactly what was checked. */
function downloadAddress(url: unknown, host: string): string | undefined {
  if (typeof url !== "string" || !URL.canParse(url)) return undefined;
  const address = new URL(url);
  const isOurs =
    address.protocol === "https:" && address.host === host && !address.username && !address.password;
  return isOurs ? address.href : undefined;
}
