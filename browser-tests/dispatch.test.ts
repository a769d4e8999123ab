/*
 * Sets up a company's records and takes trips through planning, dating, assigning, cancelling and
 * continuing, all on the owner's screens. Every change is first shown for confirmation, and `save`
 * confirms it and waits for the list. Later steps build on earlier ones: the trip picks the
 * records made in the loop, and the counts in the list include the trips made before.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openDelivered, press } from "../test-support/browser/browser";

/** Confirms the change that is shown, which leads back to the list. */
async function save(page: Page) {
  await press(page, "Confirm setup or dispatch save");
  await page.getByText("Saved in this local company workspace.").waitFor();
}

test("the owner sets the company up, and plans, changes, cancels and continues its trips", async () => {
  const { page, consoleMessages } = await openDelivered("Less Gravel");
  await page.getByRole("tab", { name: "Trips" }).click();
  // The customer comes first because the site has to choose it. The customer itself has no choice
  // to make, so `choice` is undefined in that round.
  for (const [kind, name, choice] of [
    ["customer", "Santos Builders"],
    ["site", "Taguig tower", "Site customer · Santos Builders"],
    ["truck", "Truck 7", "Truck ownership · hired"],
    ["material", "Sand", "Material unit · m3"],
  ] as const) {
    await press(page, "Manage company setup");
    await press(page, `Add ${kind}`);
    await page.getByLabel(`${kind} name`).fill(name);
    if (choice) await press(page, choice);
    await press(page, "Review setup save");
    await save(page);
  }

  await press(page, "Create draft trip");
  for (const choice of [
    "Trip customer · Santos Builders",
    "Trip site · Taguig tower",
    "Trip truck · Truck 7",
    "Line 1 material · Sand (m3)",
  ])
    await press(page, choice);
  await page.getByLabel("Line 1 planned quantity").fill("12.5");
  // Without a work date the trip stays unscheduled, which leaves the date to be set as a change of
  // its own below.
  await page.getByLabel("Work date (YYYY-MM-DD)").fill("");
  await press(page, "Review draft trip");
  await save(page);

  // Six hexadecimal digits fit the label of the new trip but not "FIELD-001", so the pattern
  // cannot open the delivered one.
  const openTrip = () => page.getByRole("button", { name: /^Open trip · [0-9A-F]{6}$/ }).click();
  await openTrip();
  // The date that the form offers is kept, to be compared once the trip has been saved and opened
  // again.
  const today = await page.getByLabel("New work date (YYYY-MM-DD)").inputValue();
  await press(page, "Review work date change");
  await save(page);
  await page.getByText("Today · 1").waitFor();
  await openTrip();
  await press(page, "Assign · Sample Driver");
  await save(page);
  await openTrip();
  await page.getByText(`Work date: ${today}`).waitFor();
  await page.getByLabel("Cancellation reason").fill("The site is flooded");
  await press(page, "Review trip cancellation");
  await save(page);
  await page.getByLabel("Status: Cancelled").waitFor();

  await press(page, "Open trip · FIELD-001");
  await page.getByText("Gravel: 1 remaining · 0 over delivered").waitFor();
  await press(page, "Review linked remainder trip");
  // The new trip takes over just what was not delivered: 1 remaining becomes a line of 1 m3.
  await page.getByText("Line 1: Gravel · 1 m3").waitFor();
  await save(page);
  await page.getByText("Unscheduled · 4").waitFor();
  expect(consoleMessages).toEqual([]);
});
