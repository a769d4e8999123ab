import type { Browser, BrowserContext, Page } from "playwright-core";
import { afterAll, afterEach } from "vitest";
import type { Backend } from "../../backend/backend";
import session from "../../backend/session.json";
import { PATIENCE_MS } from "../patience";
import { AS_A_PHONE, launchBrowser, serveBuild } from "./browser-build";

/** Where the browser build is. WEB_BUILD names another one, for a build that is exported while others use the first. */
const BUILD = process.env["WEB_BUILD"] ?? "dist/web";

export interface OpenedApp {
  page: Page;
  context: BrowserContext;
  /** Every warning, error and uncaught exception of the page so far. A journey ends with none. */
  consoleMessages: string[];
}

let browser: Promise<Browser> | undefined;
const sites = new Map<string, ReturnType<typeof serveBuild>>();
const contexts: BrowserContext[] = [];

/** A phone-sized browser with storage of its own, which closes after the test. */
export async function newContext(): Promise<BrowserContext> {
  browser ??= launchBrowser();
  const context = await (await browser).newContext(AS_A_PHONE);
  context.setDefaultTimeout(PATIENCE_MS);
  contexts.push(context);
  return context;
}

/** Opens a route of an exported browser build. */
export async function openApp(path: string, context?: BrowserContext, build = BUILD): Promise<OpenedApp> {
  const inContext = context ?? (await newContext());
  const site = sites.get(build) ?? serveBuild(build);
  sites.set(build, site);
  const page = await inContext.newPage();

  const consoleMessages: string[] = [];
  page.on("console", (message) => {
    if (message.type() === "warning" || message.type() === "error") consoleMessages.push(message.text());
  });
  page.on("pageerror", (error) => consoleMessages.push(String(error)));
  await page.goto((await site).address + path);
  return { page, context: inContext, consoleMessages };
}

/** The connected build as it is released. The browser leads the hosted service's name to this machine. */
export async function openConnected({ address }: Pick<Backend, "address">, path = "/"): Promise<OpenedApp> {
  const context = await newContext();
  await context.route(`${session.apiOrigin}/**`, async (route) => {
    const url = route.request().url().replace(session.apiOrigin, address);
    await route.fetch({ url }).then(
      (response) => route.fulfill({ response }),
      () => route.abort(),
    );
  });
  return openApp(path, context, "dist/connected");
}

/** The same, with its requests on the browser's own line, which can be made slow. */
export async function openOverLine({ address }: Pick<Backend, "address">): Promise<OpenedApp> {
  const context = await newContext();
  await context.addInitScript(`{
    const ask = window.fetch;
    window.fetch = (url, init) => ask(String(url).replace("${session.apiOrigin}", "${address}"), init);
  }`);
  return openApp("/", context, "dist/connected");
}

/** Opens the sample driver's work in a preview build, by the way that its user goes. */
export async function openMyTrips(): Promise<OpenedApp> {
  const opened = await openApp("/field-workspace-preview");
  const { page } = opened;
  await press(page, "Open local field workspace");
  await openWorkOf(page, "Sample Driver");
  await press(page, "Skip");
  await page.getByRole("heading", { name: "My trips" }).waitFor();
  return opened;
}

/** Leaves the driver's work for that of the company's owner. */
export async function changeToOwner(page: Page): Promise<void> {
  await press(page, "Account and connection");
  await press(page, "Sign out");
  await openWorkOf(page, "Sample Owner");
  await press(page, "Skip");
}

/** Opens the owner's work once they have approved the first delivery, which the driver entered with these presses. */
export async function openDelivered(...presses: readonly string[]): Promise<OpenedApp> {
  const opened = await openMyTrips();
  const { page } = opened;
  await press(page, "Report delivery · FIELD-001");
  await page.getByLabel("Receiver name").fill("J. Santos");
  for (const name of [...presses, "Send report", "Save and send"]) await press(page, name);
  await page.getByText("All reports uploaded").waitFor();
  await changeToOwner(page);
  await press(page, "1 delivery to review. Open");
  await press(page, "Review delivery · FIELD-001");
  await page.getByLabel("Owner proof exception reason").fill("The site manager called");
  await press(page, "Approve delivery");
  await press(page, "Confirm approval");
  await page.getByLabel("Status: Approved").waitFor();
  return opened;
}

/** Takes a sample account from the sign-in to its work. */
export async function openWorkOf(page: Page, account: "Sample Driver" | "Sample Owner"): Promise<void> {
  const road = [account, "Use sample code", "Open Zedur Ozadezu · Sample", "Open field work"];
  for (const name of road) await press(page, name);
}

export interface FormEntries {
  /** What is chosen, by the field that opens its list. */
  pick?: Readonly<Record<string, string>>;
  /** What is typed, by its label. */
  fill: Readonly<Record<string, string>>;
}

export async function fillIn(page: Page, { pick = {}, fill: texts }: FormEntries): Promise<void> {
  for (const [field, option] of Object.entries(pick)) {
    await press(page, field);
    await press(page, option);
  }
  for (const [label, text] of Object.entries(texts)) await fill(page, label, text);
}

export interface Billing extends FormEntries {
  /** The button that opens the form. */
  start: string;
  review: string;
}

/** Enters one billing request, confirms it, and goes back to the page of the customer's billing. */
export async function bill(page: Page, { start, review, ...entries }: Billing) {
  await press(page, start);
  await fillIn(page, entries);
  await page.getByRole("checkbox").click();
  await press(page, review);
  await press(page, "Confirm billing action");
  await page.getByText(/^Confirmed original: /).waitFor();
  await press(page, "Back to customer billing");
}

export const fill = (page: Page, label: string, text: string) =>
  page.getByLabel(label, { exact: true }).fill(text);

export const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();

/**
 * Goes from the office's first page to a report. That page opens nothing while it reads its records anew,
 * which can begin between the look for a button and its press: so a press is repeated, as people do.
 */
export async function openReport(page: Page, task: string, report: string | RegExp) {
  const way = page.getByRole("button", { name: `${task}. Open`, exact: true });
  const target = page.getByRole("button", { name: report, exact: true });
  await way.waitFor();
  while (!(await target.isVisible())) {
    await way.click({ timeout: 1000 }).catch(() => {});
    await target.waitFor({ timeout: 1000 }).catch(() => {});
  }
  await target.click();
}

/** Whether a driver finds the first trip's next step on a small phone without scrolling. */
export async function showsNextStep(page: Page): Promise<boolean> {
  await page.setViewportSize({ width: 360, height: 740 });
  const step = await page
    .getByRole("button", { name: /^Report delivery/ })
    .first()
    .boundingBox();
  const tabs = await page.getByRole("tablist").boundingBox();
  return step!.y + step!.height <= tabs!.y;
}

/** Hides this page, as another one in front of it would, or shows it again. Playwright never hides a page by itself. */
export async function show(page: Page, state: DocumentVisibilityState) {
  await page.evaluate((visibilityState) => {
    Object.defineProperty(document, "visibilityState", { value: visibilityState, configurable: true });
    document.dispatchEvent(new Event("visibilitychange"));
  }, state);
}

/**
 * Draws all text that is there now as large as a phone's settings can make it. Icons don't grow, and the words of a
 * tab bar grow less: a small phone has no room for more.
 */
export const enlargeLetters = (page: Page) =>
  page.evaluate(() => {
    const sizes = Array.from(document.body.querySelectorAll<HTMLElement>("*"), (element) => {
      const { fontSize, lineHeight } = getComputedStyle(element);
      const isIcon = /^\p{Private_Use}$/u.test(element.textContent);
      const factor = isIcon ? 1 : element.closest('[role="tab"]') ? 1.4 : 2;
      return { element, font: parseFloat(fontSize) * factor, line: parseFloat(lineHeight) * factor };
    });
    for (const { element, font, line } of sizes) {
      element.style.fontSize = `${font}px`;
      if (line > 0) element.style.lineHeight = `${line}px`;
    }
  });

/** The texts that stand beyond the sides of the screen, or are cut off by their own box. */
export const wordsCutOff = (page: Page) =>
  page.evaluate(() => {
    const movesSideways = (element: Element): boolean =>
      /auto|scroll/.test(getComputedStyle(element).overflowX) && element.scrollWidth > element.clientWidth;
    const isReachable = (element: Element | null): boolean =>
      element !== null && (movesSideways(element) || isReachable(element.parentElement));

    return Array.from(document.body.querySelectorAll("*"))
      .filter((element) =>
        Array.from(element.childNodes).some((node) => node instanceof Text && node.data.trim()),
      )
      .filter((element) => element.checkVisibility({ visibilityProperty: true }) && !isReachable(element))
      .filter((element) => {
        const { left, right } = element.getBoundingClientRect();
        const isCut =
          element.scrollWidth > element.clientWidth + 1 && getComputedStyle(element).overflowX !== "visible";
        return left < -1 || right > innerWidth + 1 || isCut;
      })
      .map((element) => element.textContent);
  });

/** Buttons, links and fields that a thumb can miss: they are less than 48 pixels wide or high. */
export const smallTargets = (page: Page) =>
  page.evaluate(() =>
    Array.from(document.body.querySelectorAll("a, button, input, textarea, [role=button], [role=tab]"))
      .filter((element) => element.checkVisibility({ visibilityProperty: true }))
      .filter((element) => element.closest("[aria-hidden=true]") === null)
      .filter((element) => {
        const { width, height } = element.getBoundingClientRect();
        return Math.round(Math.min(width, height)) < 48;
      })
      .map((element) => element.ariaLabel ?? element.textContent),
  );

afterEach(async () => {
  await Promise.all(
    contexts.splice(0).map(async (context) => {
      // What a page asked for last may still be on its way.
      await context.unrouteAll({ behavior: "ignoreErrors" });
      await context.close();
    }),
  );
});

afterAll(async () => {
  await (await browser)?.close();
  for (const site of sites.values()) (await site).close();
  browser = undefined;
  sites.clear();
});
