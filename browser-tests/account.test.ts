import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openApp } from "../test-support/browser";

const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();

test("every situation of company access can be seen without an account", async () => {
  const { page, consoleMessages } = await openApp("/");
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

test("the chosen look is applied at once, and is there after a reload", async () => {
  const { page, consoleMessages } = await openApp("/access");
  const ground = () =>
    page.getByRole("heading", { name: "Company access preview" }).evaluate((heading) => {
      let element: Element | null = heading;
      while (element && getComputedStyle(element).backgroundColor === "rgba(0, 0, 0, 0)")
        element = element.parentElement;
      return element && getComputedStyle(element).backgroundColor;
    });
  const [dark, light] = ["rgb(21, 23, 28)", "rgb(246, 246, 242)"];
  await expect.poll(ground).toBe(dark);

  await page.getByRole("radio", { name: "Light" }).click();
  await expect.poll(ground).toBe(light);
  await page.reload();
  await page.getByRole("radio", { name: "Light", checked: true }).waitFor();
  await expect.poll(ground).toBe(light);
  expect(consoleMessages).toEqual([]);
});
