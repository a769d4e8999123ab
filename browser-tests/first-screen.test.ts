import { readdirSync, readFileSync } from "node:fs";
import { gzipSync } from "node:zlib";
import { expect, test } from "vitest";
import { newContext, openApp } from "../test-support/browser";

test("the first screen needs no code of the others, which wait for a signal where there is none", async () => {
  const folder = "dist/web/_expo/static/js/web";
  const entry = readdirSync(folder).find((file) => file.startsWith("entry-"));
  expect(gzipSync(readFileSync(`${folder}/${entry}`)).length).toBeLessThan(600_000);

  const context = await newContext();
  let hasSignal = false;
  await context.route("**/later-routes-*.js", (route) => (hasSignal ? route.continue() : route.abort()));
  const { page } = await openApp("/", context);
  await page.getByRole("tab", { name: "Trips" }).click();
  await expect.poll(() => page.url()).toContain("/trips");
  hasSignal = true;
  await page.getByRole("heading", { name: "Trips", exact: true }).waitFor();
});

test("records open by themselves once their storage has got through", async () => {
  const context = await newContext();
  let hasSignal = false;
  await context.route("**/sql-browser-engine-*.js", (route) =>
    hasSignal ? route.continue() : route.abort(),
  );
  const lost = context.waitForEvent("requestfailed");
  const { page } = await openApp("/trip-dispatch", context);
  await lost;
  hasSignal = true;
  await page.getByText("Trips ready.").waitFor();
});
