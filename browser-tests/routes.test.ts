import { readdirSync } from "node:fs";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { frameOfRoute } from "../src/ui/shell/route-frames";
import {
  enlargeLetters,
  newContext,
  openApp,
  smallTargets,
  wordsCutOff,
} from "../test-support/browser/browser";

/** Every screen of the app: a new one joins by its file. */
const ROUTES = readdirSync("routes")
  .filter((file) => /^[a-z]/.test(file))
  .map((file) => file.replace(".tsx", ""));
const SIDE_BY_SIDE = 6;

const addressOf = (route: string) => (route === "index" ? "/" : `/${route}`);

/** Waits for the screen, and for what it reads from its storage: that can fail, too. */
async function opened(page: Page, route: string) {
  const { title } = frameOfRoute(route);
  const name = title === null ? {} : { name: title, exact: true };
  await page.getByRole("heading", name).first().waitFor();
  await page.waitForLoadState("networkidle");
}

async function faultsOf(route: string, page: Page): Promise<string[]> {
  const { title } = frameOfRoute(route);
  const faults: string[] = [];
  if (title === route) faults.push("no row in route-frames.ts");
  if (title !== null && (await page.getByRole("link", { name: /back/ }).count()) === 0)
    faults.push("no way back");
  for (const name of await smallTargets(page)) faults.push(`too small for a thumb: ${name}`);
  for (const words of await wordsCutOff(page)) faults.push(`cut off: ${words}`);
  await enlargeLetters(page);
  for (const words of await wordsCutOff(page)) {
    // A long title may be cut off in the phone's header, which has one line: the page itself shows it once more.
    if (words !== title) faults.push(`cut off in large letters: ${words}`);
  }
  return faults;
}

test("every screen opens by its address, with a way back, and serves thumbs and large letters", async () => {
  const context = await newContext();
  const faults: Record<string, string[]> = {};
  const titles = new Set<string>();
  const waiting = Array.from(ROUTES);
  /** In the same page: one of its own for each route would take three times as long. */
  async function openInTurn() {
    const { page, consoleMessages } = await openApp("/", context);
    await page.setViewportSize({ width: 390, height: 844 });
    for (let route = waiting.shift(); route !== undefined; route = waiting.shift()) {
      await page.goto(new URL(addressOf(route), page.url()).href);
      await opened(page, route);
      const found = [...(await faultsOf(route, page)), ...consoleMessages.splice(0)];
      if (found.length > 0) faults[route] = found;
      titles.add(await page.title());
    }
  }
  await Promise.all(Array.from({ length: SIDE_BY_SIDE }, openInTurn));
  expect(faults).toEqual({});
  // Every screen has a title of its own, by which people tell tabs and the browser's history apart.
  expect(titles.size).toBe(ROUTES.length);
});

/** Goes to every route without loading the page anew, as the browser's Forward does: the chosen colours stay. */
async function walkThroughAll(page: Page) {
  for (const route of ROUTES) {
    await page.evaluate((address) => {
      history.pushState(null, "", address);
      dispatchEvent(new PopStateEvent("popstate"));
    }, addressOf(route));
    await opened(page, route);
  }
}

test("every screen can be drawn in light colours", async () => {
  const { page, consoleMessages } = await openApp("/account");
  await page.getByRole("radio", { name: "Light" }).click();
  await walkThroughAll(page);
  expect(consoleMessages).toEqual([]);
});

test("a connected build has every screen, too, before anybody has signed in", async () => {
  const { page, consoleMessages } = await openApp("/account", undefined, "dist/connected");
  await opened(page, "account");
  await walkThroughAll(page);
  expect(consoleMessages).toEqual([]);
});
