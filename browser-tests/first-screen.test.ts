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

/** Opens a page of an old build, whose later code is no longer on the host. `replaceBuild` puts a new build there. */
async function openOldBuild(build: string) {
  const context = await newContext();
  let isNew = false;
  await context.route("**/later-code-*.js", (route) =>
    isNew ? route.continue() : route.fulfill({ status: 404 }),
  );
  const { page } = await openApp("/", context, build);
  return {
    page,
    async replaceBuild() {
      // The new build is the old one under another name of its first script, which only new pages name.
      const [name] = /entry-\w+\.js/.exec(await page.content())!;
      await context.route("**/entry-new.js", (route) => {
        isNew = true;
        return route.continue({ url: route.request().url().replace("entry-new.js", name) });
      });
      await context.route(/\/\w*$/, async (route) => {
        const response = await route.fetch();
        await route.fulfill({ response, body: (await response.text()).replace(name, "entry-new.js") });
      });
    },
    /** Whether the page has been loaded anew, from the new build. */
    isNew: () => isNew,
  };
}

test("a page whose code the host has replaced comes anew", async () => {
  const { page, replaceBuild, isNew } = await openOldBuild("dist/web");
  await page.getByRole("tab", { name: "Trips" }).click();
  await replaceBuild();
  await page.getByRole("heading", { name: "Trips", exact: true }).waitFor();
  expect(isNew()).toBe(true);
});

test("no page comes anew under somebody who is typing", async () => {
  const { page, replaceBuild, isNew } = await openOldBuild("dist/connected");
  const email = page.getByLabel("Email address", { exact: true });
  await email.fill("ana@hauling.example");
  await replaceBuild();
  for (let times = 0; times < 3; times += 1) await page.waitForResponse("**/later-code-*.js");
  expect([isNew(), await email.inputValue()]).toEqual([false, "ana@hauling.example"]);
  await email.fill("");
  await expect.poll(isNew).toBe(true);
});

test.each([
  ["code", "**/sql-browser-engine-*.js"],
  ["program", "**/*.wasm"],
])("records open by themselves once the %s of their storage has got through", async (_part, file) => {
  const context = await newContext();
  let hasSignal = false;
  await context.route(file, (route) => (hasSignal ? route.continue() : route.abort()));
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
