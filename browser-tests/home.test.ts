import { expect, test } from "vitest";
import { frameOfPath } from "../src/ui/shell/route-frames";
import { openApp, press } from "../test-support/browser/browser";

test("from the home each tab is a press away, and all that its menu offers leads to a screen and back", async () => {
  const { page, consoleMessages } = await openApp("/");
  const heading = (name: string) => page.getByRole("heading", { name, exact: true }).first().waitFor();
  const openTab = async (name: string) => {
    await page.getByRole("tab", { name }).click();
    await heading(name);
  };
  const path = () => new URL(page.url()).pathname;
  const goBack = () => page.getByRole("link", { name: /back/ }).click();

  await press(page, "Sample Builders, Assigned, LAB-001");
  await heading("Trip details");
  await goBack();
  await openTab("Trips");

  for (const tab of ["Money", "More"]) {
    await openTab(tab);
    const tabPath = path();
    const buttons = await page
      .getByRole("button")
      .evaluateAll((all) => all.map(({ ariaLabel }) => ariaLabel!));
    expect(buttons.length).toBeGreaterThan(5);
    for (const button of buttons) {
      await press(page, button);
      await expect.poll(path).not.toBe(tabPath);
      await heading(frameOfPath(path()).title!);
      await goBack();
      await heading(tab);
      expect(path()).toBe(tabPath);
    }
  }
  await openTab("Today");
  expect([path(), consoleMessages]).toEqual(["/", []]);
});
