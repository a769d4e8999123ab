/*
 * Walks through the preview screens in a real browser: the samples of company access, a sample
 * sign-in with its second step, and the choice of a light or dark look. Each test opens its own
 * page and acts through visible names, waiting for the next heading or text before going on. At
 * the end the console must have stayed empty.
 */
import { expect, test } from "vitest";
import { openApp, press, show } from "../test-support/browser/browser";

test("every situation of company access can be seen without an account", async () => {
  const { page, consoleMessages } = await openApp("/access");
  // Each pair is the sample's button and the heading it must lead to. Several samples share a
  // heading, so the heading alone doesn't tell them apart.
  const situations = [
    ["Owner sample", "Choose your company"],
    ["Office sample", "Choose your company"],
    ["Driver sample", "Choose your company"],
    ["Needs authenticator", "Authenticator needed"],
    ["No invitation yet", "No company access"],
    ["Access removed", "No company access"],
    ["Connection unavailable", "Unable to check access"],
  ] as const;
  for (const [situation, title] of situations) {
    // Going back to the chooser first makes sure that a heading left by the previous sample, such
    // as "Choose your company", can't pass for the next one's.
    await press(page, "Clear preview");
    await page.getByRole("heading", { name: "Choose a sample" }).waitFor();
    await press(page, situation);
    await page.getByRole("heading", { name: title }).waitFor();
  }
  await press(page, "Driver sample");
  await press(page, "Open North Hauling · Sample as Driver");
  await page.getByText("Driver access · Preview").waitFor();
  expect(consoleMessages).toEqual([]);
});

test("a preview user signs in, steps up, and finds the company locked after being away", async () => {
  const { page, consoleMessages } = await openApp("/account");
  await press(page, "Sign in with sample account");
  await page.getByRole("heading", { name: "Authenticator check" }).waitFor();
  await press(page, "Use sample code");
  await press(page, "Open Sample Hauling Company");
  await page.getByText("Owner access · Sample").waitFor();

  await show(page, "hidden");
  await page.getByText("Check your session to continue.").waitFor();
  // The wait above has shown that the lock screen is up, so an immediate count is enough. The
  // company's name must be gone from the page, not just covered.
  expect(await page.getByText("Sample Hauling Company").count()).toBe(0);
  await show(page, "visible");
  await press(page, "Check session");
  // After the check the company has to be opened again, but neither the password step nor the
  // authenticator is repeated.
  await press(page, "Open Sample Hauling Company");
  await page.getByText("Owner access · Sample").waitFor();

  // The sign-in outlasts the page, and ends when its user says so.
  await page.reload();
  await page.getByRole("heading", { name: "Choose your company" }).waitFor();
  await press(page, "Sign out");
  await page.getByRole("button", { name: "Sign in with sample account" }).waitFor();
  expect(consoleMessages).toEqual([]);
});

test("the chosen look is applied at once, and is there after a reload", async () => {
  const { page, consoleMessages } = await openApp("/account");
  // Reads the colour actually seen behind the heading.
  const ground = () =>
    page.getByRole("heading", { name: "Your account" }).evaluate((heading) => {
      let element: Element | null = heading;
      // Browsers report a transparent background as rgba(0, 0, 0, 0). The loop climbs past such
      // elements to the first ancestor with a colour of its own, and ends with null if there is
      // none.
      while (element && getComputedStyle(element).backgroundColor === "rgba(0, 0, 0, 0)")
        element = element.parentElement;
      return element && getComputedStyle(element).backgroundColor;
    });
  const [dark, light] = ["rgb(21, 23, 28)", "rgb(246, 246, 242)"];
  // Dark is what a new page starts with here, so the later change to light proves that the choice
  // did something. Polling allows for the moment until the style is in place.
  await expect.poll(ground).toBe(dark);

  await page.getByRole("radio", { name: "Light" }).click();
  await expect.poll(ground).toBe(light);
  await page.reload();
  // After the reload both the marked choice and the colour are checked, since one could be
  // restored without the other.
  await page.getByRole("radio", { name: "Light", checked: true }).waitFor();
  await expect.poll(ground).toBe(light);
  expect(consoleMessages).toEqual([]);
});
