/*
 * Checks how the evaluation screens recover from a save with an unknown outcome, once when only
 * its reply was lost and once when it was stopped before posting. Each half sets a fault, makes a
 * decision, confirms it and then opens the recovery of the original request. The first is settled
 * by checking alone, while the second needs a retry.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openApp, press } from "../test-support/browser/browser";

async function failNextSave(page: Page, fault: string) {
  await press(page, "Evaluation controls");
  await press(page, fault);
}
/**
 * Works only with a fault set beforehand, since it waits for the message that the outcome is
 * unknown.
 */
async function confirm(page: Page) {
  await press(page, "Confirm financial action");
  await page.getByText(/^Save outcome needs checking/).waitFor();
}
async function choose(page: Page, field: string, value: string) {
  // The name is matched in part, so the button is found even if its label goes on with the present
  // choice.
  await page.getByRole("button", { name: field }).click();
  await press(page, value);
}

test("a save whose reply was lost is found again, and one that never arrived is sent once more", async () => {
  const { page, consoleMessages } = await openApp("/financial-evaluation-preview");
  await press(page, "Open evaluation records");
  await failNextSave(page, "Lose next save reply");
  await press(page, "Expense claim · Toll");
  await press(page, "Open expense review");
  await press(page, "Reject expense");
  await page.getByLabel("Expense review note").fill("Not ours");
  await press(page, "Review expense decision");
  await confirm(page);

  // The page forgets what it held in memory, so the recovery must find the request in what was
  // stored.
  await page.reload();
  await press(page, "Open evaluation records");
  await press(page, "Trip EVAL-003 · Cost checklist");
  await press(page, "Open original request recovery");
  await press(page, "Check local result");
  await page.getByText("Original request confirmed", { exact: true }).waitFor();
  await press(page, "Back to source record");
  await press(page, "Refresh source record");

  await failNextSave(page, "Stop next save before posting");
  await press(page, "Open cost checklist");
  await choose(page, "Cost category", "Toll");
  await choose(page, "Checklist status", "Not applicable");
  await page.getByLabel("Checklist review reason").fill("No toll road");
  await press(page, "Review cost status");
  await confirm(page);
  await press(page, "Open original request recovery");
  await press(page, "Check local result");
  // The retry is reached through the check, and sends the original request without the form being
  // filled in again.
  await press(page, "Review original retry");
  await press(page, "Retry original request");
  await page.getByText("Original request confirmed", { exact: true }).waitFor();
  expect(consoleMessages).toEqual([]);
});
