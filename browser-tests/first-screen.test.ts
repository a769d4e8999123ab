import { expect, test } from "vitest";
import { newContext, openApp } from "../test-support/browser/browser";
import { firstCodeBytes, letterBytes } from "../test-support/browser/browser-build";

test("the first screen needs no code of the others, which wait for a signal where there is none", async () => {
  expect(firstCodeBytes("dist/web")).toBeLessThan(600_000);
  expect(letterBytes("dist/web")).toBeLessThan(150_000);

  const context = await newContext();
  let hasSignal = false;
  await context.route("**/later-code-*.js", (route) => (hasSignal ? route.continue() : route.abort()));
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

test("a new user finds the sign-in form before the database engine has got through", async () => {
  const context = await newContext();
  await context.route("**/sql-browser-engine-*.js", (route) => route.abort());
  const { page } = await openApp("/", context, "dist/connected");
  await page.getByLabel("Password", { exact: true }).waitFor();
});
