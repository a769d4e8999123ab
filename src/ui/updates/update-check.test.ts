/*
 * Checks which manifests `parseLatest` accepts, and when `createUpdateCheck` offers a release.
 * Both tables start from the same valid manifest with version code 8. The second varies the
 * installed version and the server's reply, and counts the requests.
 */
import { expect, test, vi } from "vitest";
import { createUpdateCheck, parseLatest } from "./update-check";

const latestUrl = "https://app.pantrova.example/latest.json";
const manifest = {
  versionCode: 8,
  versionName: "1.3",
  url: "https://app.pantrova.example/pantrova-8.apk",
  notes: "",
};

// Each row overrides fields of the valid manifest. The name may have 32 characters but not 33, and
// the download must be on exactly the host of `latestUrl`: a subdomain, a port or a user name is
// enough to refuse it.
test.for<[changed: object, isValid: boolean]>([
  [{}, true],
  [{ notes: "Faster photos" }, true],
  [{ versionName: "x".repeat(32) }, true],
  [{ versionName: "x".repeat(33) }, false],
  [{ versionName: "" }, false],
  [{ versionCode: 7.5 }, false],
  [{ versionCode: "7" }, false],
  [{ versionCode: 0 }, false],
  [{ notes: undefined }, false],
  [{ url: "http://app.pantrova.example/pantrova-8.apk" }, false],
  [{ url: "https://elsewhere.example/pantrova-8.apk" }, false],
  [{ url: "https://cdn.app.pantrova.example/pantrova-8.apk" }, false],
  [{ url: "https://app.pantrova.example:8443/pantrova-8.apk" }, false],
  [{ url: "https://me@app.pantrova.example/pantrova-8.apk" }, false],
  [{ url: "pantrova-8.apk" }, false],
])("a manifest with %j is valid: %s", ([changed, isValid]) => {
  const release = { ...manifest, ...changed };
  // The extra `size` must be gone from the result, as the parser copies just the fields it knows.
  expect(parseLatest({ ...release, size: 1 }, latestUrl)).toEqual(isValid ? release : undefined);
});

/**
 * Never settles, so nothing but the time limit can end this request; its row below shortens that
 * to 20 ms from the default 5000.
 */
const silence = () => new Promise<Response>(() => {});

// Build 7 is offered release 8, while build 8 is not, since the code must be greater. Build 0 has
// nothing to compare and sends no request. Failed replies count as no release, not as errors.
test.for<[versionCode: number, reply: () => Promise<Response>, isOffered: boolean, requests: number]>([
  [7, async () => Response.json(manifest), true, 1],
  [8, async () => Response.json(manifest), false, 1],
  [0, async () => Response.json(manifest), false, 0],
  [7, async () => Response.json(manifest, { status: 404 }), false, 1],
  [7, async () => new Response("<html>"), false, 1],
  [7, () => Promise.reject(new Error("no network")), false, 1],
  [7, silence, false, 1],
])("build %i asks once: case %#", async ([versionCode, reply, isOffered, requests]) => {
  const fetcher = vi.fn(reply);
  const check = createUpdateCheck({
    latestUrl,
    versionCode,
    fetcher,
    ...(reply === silence && { timeoutMs: 20 }),
  });
  expect(await check()).toEqual(isOffered ? manifest : undefined);
  // `toBe` wants the identical object: later calls share the first promise instead of asking
  // again.
  expect(await check()).toBe(await check());
  expect(fetcher).toHaveBeenCalledTimes(requests);
});
