/*
 * Runs the app's storage and photo code in a real browser, without its screens. A bundle is built
 * once before the tests and added to an opened tab, where it leaves the object that the tests call
 * through evaluate. The tests then look at what the browser has kept: after two tabs wrote at
 * once, after the space ran out, and after photos were added.
 */
import { spawnSync } from "node:child_process";
import { readFileSync } from "node:fs";
import type { BrowserContext } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { newContext, openApp } from "../test-support/browser/browser";
import { photographed, pngFile } from "../test-support/phone/pictures";
import type { StoragePage } from "./storage-page";

/**
 * Only a type for this side: the functions given to evaluate run in the page, where the bundle has
 * set the object.
 */
declare const storagePage: StoragePage;
const BUNDLE = "dist/storage-page.js";

beforeAll(() => {
  // The app's own bundler, so that the page runs what the app runs.
  const options = ["--platform", "web", "--dev", "false", "--bundle-output", BUNDLE];
  const entry = ["--entry-file", "browser-tests/storage-page.ts"];
  const { status, stderr } = spawnSync("npx", ["expo", "export:embed", ...entry, ...options], {
    encoding: "utf8",
    env: { ...process.env, CI: "1" },
  });
  if (status !== 0) throw new Error(stderr);
});

/** A tab of the app, with its storage in reach. */
async function openTab(inContext?: BrowserContext) {
  const tab = await openApp("/", inContext);
  await tab.page.addScriptTag({ path: BUNDLE });
  return tab;
}

test("two tabs write at once and lose nothing, a reload keeps it, and nothing lies open", async () => {
  const first = await openTab();
  // Tabs of one context share their storage, so both write to the same databases.
  const second = await openTab(first.context);
  await Promise.all([
    first.page.evaluate(() => storagePage.addJobs("first", 10)),
    second.page.evaluate(() => storagePage.addJobs("second", 10)),
  ]);

  await first.page.reload();
  // A reload drops the added script, so it is added again.
  await first.page.addScriptTag({ path: BUNDLE });
  // Ten jobs from each of two tabs make 20 in each database. Had one tab overwritten the other's
  // total, counted would be lower than held.
  const whole = { held: 20, counted: 20, sound: "ok" };
  expect(await first.page.evaluate(() => storagePage.report())).toEqual([whole, whole]);

  const { keys, kept } = await first.page.evaluate(() => storagePage.secrets());
  // Proves that there is something to search. The notes alone come to 16 × 20 × 45 = 14,400
  // characters for each tab and database, 57,600 in all.
  expect(kept.length).toBeGreaterThan(50_000);
  for (const key of keys) {
    expect(key).toMatch(/^[0-9a-f]{64}$/);
    expect(kept).not.toContain(key);
    expect(kept).not.toContain(Buffer.from(key ?? "", "hex").toString("latin1"));
  }
  // An unencrypted SQLite file begins with the first of these words and holds its notes and table
  // definitions as plain text.
  expect(kept).not.toMatch(/SQLite format|Gravel|CREATE TABLE/);
  expect([...first.consoleMessages, ...second.consoleMessages]).toEqual([]);
});

test("a save that finds the disk full fails in words, and all before it stays", async () => {
  // Opened only to learn the app's origin, so that the limit is set before the tested tab writes
  // anything.
  const { page: elsewhere } = await openApp("/");
  const context = await newContext();
  const devTools = await context.newCDPSession(await context.newPage());
  const { origin } = new URL(elsewhere.url());
  await devTools.send("Storage.overrideQuotaForOrigin", { origin, quotaSize: 500_000 });

  const { page, consoleMessages } = await openTab(context);
  await page.evaluate(() => storagePage.addJobs("early", 5));
  // The notes grow by 320 characters from job to job: a hundred jobs come to 1,584,000 in each
  // database, far beyond the quota.
  await expect(page.evaluate(() => storagePage.addJobs("late", 100))).rejects.toThrow("disk is full");
  for (const report of await page.evaluate(() => storagePage.report())) {
    // The job and the total change in one transaction, so the save that failed may leave neither
    // behind.
    expect(report).toMatchObject({ held: report?.["counted"], sound: "ok" });
    expect(report?.["held"]).toBeGreaterThan(5);
  }
  expect(consoleMessages).toEqual([]);
});

test("a chosen photo is kept upright, without the place, and no larger than a report may hold", async () => {
  const { page, consoleMessages } = await openTab();
  const sample = readFileSync("assets/samples/delivery-receipt.jpg");
  await page.route("**/delivery-receipt*", (route) => route.fulfill({ body: sample }));
  async function choose(name: string, buffer: Buffer) {
    const chooser = page.waitForEvent("filechooser");
    // Not awaited yet: addPhoto ends only after a file is chosen, and that happens on the next
    // line.
    const added = page.evaluate(() => storagePage.addPhoto("library"));
    await (await chooser).setFiles({ name, mimeType: "", buffer });
    return added;
  }

  // Held sideways: the picture's own 900 by 1200 pixels are shown lying.
  const photo = await choose("photo.jpg", photographed(sample, 6));
  // The file chooser takes the user away from the app and back.
  expect(photo.moves).toEqual(["background", "foreground"]);
  expect(photo.size).toEqual({ width: 1200, height: 900 });
  expect(photo.text).not.toContain("GPS");
  const isDrawn = (address: string) => {
    const image = new Image();
    image.src = address;
    return image.decode().then(() => image.naturalWidth);
  };
  expect(await page.evaluate(isDrawn, photo.address!)).toBe(1200);

  // 25,600,000 pixels come in and 23,990,912 are kept, with the sides still at about 8 to 5.
  const large = await choose("large.png", pngFile(6400, 4000));
  expect(large.photo?.mime).toBe("image/jpeg");
  expect(large.size).toEqual({ width: 6196, height: 3872 });
  // The name says JPEG, but the content is no picture.
  await expect(choose("papers.jpg", Buffer.from("%PDF"))).rejects.toThrow("unavailable");

  // The sample needs no chooser, so the app sees no move, and it keeps its size in bytes.
  const packed = await page.evaluate(() => storagePage.addPhoto("sample"));
  expect([packed.moves, packed.photo?.bytes]).toEqual([[], sample.length]);
  expect(consoleMessages).toEqual([]);
});
