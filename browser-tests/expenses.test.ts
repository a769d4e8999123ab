/*
 * Follows one fuel expense of ₱1,000 through the cost screens: claim, approval, split among trips,
 * reversal of one share, cost checklist, charges and finally the trip's earnings. The screens are
 * opened by address, one after another, and each builds on what the ones before it saved, so the
 * order of the steps is fixed. The amounts are chosen so that the last screens can be checked by
 * hand.
 */
import { expect, test } from "vitest";
import { openApp, press } from "../test-support/browser/browser";
import { pngFile } from "../test-support/phone/pictures";

/** The journey leads through every screen of the costs: a busy machine needs more than the usual time for it. */
const LONG_MS = 180_000;

test(
  "a driver's fuel is approved with its photo and split among trips, and counts against what its trip earns",
  async () => {
    const { page, consoleMessages } = await openApp("/expenses-preview");
    // Opens a choice by its label and takes one option. The label includes the present value, as
    // in "Category: Choose expense category", so a field that already holds something else is not
    // found.
    const pick = async (field: string, option: string) => {
      await press(page, field);
      await press(page, option);
    };
    const fill = (label: string, text: string) => page.getByLabel(label, { exact: true }).fill(text);
    // Loads the page anew at the same host. Whatever the next screen shows of earlier steps must
    // therefore come from storage and not from memory.
    const openRoute = (path: string) => page.goto(new URL(path, page.url()).href);

    await pick("Sample trip: Choose assigned trip", "LAB-001 · Sample Builders");
    await pick("Category: Choose expense category", "Fuel");
    await pick("Payment source: Choose payment source", "Company funds");
    await fill("Expense amount in pesos", "1000");
    await fill("Expense description", "Diesel");
    // Waiting begins before the press that opens the chooser, so that the event is not missed.
    const chooser = page.waitForEvent("filechooser");
    await press(page, "Choose sample photo");
    // A picture of 4 by 4 pixels made in memory, so the test needs no image file.
    const receipt = { name: "receipt.png", mimeType: "image/png", buffer: pngFile(4, 4) };
    await (await chooser).setFiles(receipt);
    await page.getByRole("heading", { name: "Photo 1" }).waitFor();
    await press(page, "Submit sample expense");
    await page.getByText("Expense saved locally · Pending sample office review.").waitFor();

    await page.getByRole("radio", { name: "Office review" }).click();
    await page.getByRole("button", { name: /^Review expense / }).click();
    // The review opens above the button that was pressed, and the page must scroll up to its beginning.
    const review = page.getByRole("heading", { name: "Office review · Sample" });
    // The position is measured from the top of the visible part: a heading scrolled out above has
    // a negative one. As long as there is no box the value is undefined, which fails too, and the
    // poll goes on.
    await expect.poll(async () => (await review.boundingBox())?.y).toBeGreaterThan(0);
    await press(page, "Open supporting photo 1");
    await page.getByText("Photo opened · File integrity checked").waitFor();
    await press(page, "Close photo");
    await fill("Expense review note", "Receipt checked");
    await press(page, "Approve sample");
    await press(page, "Confirm approval");
    await page.getByText(/^Sample decision saved: approved/).waitFor();

    await openRoute("/fuel-preview");
    await pick(
      "Approved fuel source: Choose saved expense",
      "LAB-001 · Sample Builders · ₱1,000.00 · Diesel",
    );
    await pick("Allocation trip 1: Choose trip", "LAB-001 · Sample Builders");
    // The shares are 600 and 300, together 900 of the 1,000 pesos, so the split need not use up
    // the whole expense.
    await fill("Fuel amount 1 in pesos", "600");
    await press(page, "Add another trip");
    await pick("Allocation trip 2: Choose trip", "LAB-002 · Example Construction");
    await fill("Fuel amount 2 in pesos", "300");
    await fill("Fuel allocation note", "Shared tank");
    await press(page, "Review fuel allocation");
    await press(page, "Confirm fuel allocation");
    await page.getByText(/^Fuel allocation saved locally/).waitFor();

    await openRoute("/fuel-corrections-preview");
    await pick(
      "Correction fuel source: Choose allocated expense",
      "LAB-001 · Sample Builders · ₱1,000.00 · Diesel",
    );
    // Only the second trip's ₱300 are taken back. The ₱600 of LAB-001 stay, and all later totals
    // rest on them.
    await pick("Original allocation: Choose active allocation", "LAB-002 · Example Construction · ₱300.00");
    await fill("Fuel correction reason", "Wrong trip");
    await press(page, "Review fuel correction");
    await press(page, "Confirm fuel reversal");
    await page.getByText("Reversed · Original kept in history").waitFor();

    await openRoute("/expenses-preview");
    await page.getByRole("radio", { name: "Office review" }).click();
    await press(page, "Show trip expense totals");
    // One claim of ₱600: the total counts the share given to the trip, not the ₱1,000 of the
    // receipt.
    await page.getByRole("img", { name: "Approved costs recorded: ₱600.00, 1 claim" }).waitFor();

    await openRoute("/cost-checklist-preview");
    for (const category of [
      "Material",
      "Fuel",
      "Driver",
      "Hired truck",
      "Toll",
      "Loading",
      "Other direct costs",
    ]) {
      await pick("Cost category: Choose category", category);
      // Fuel is the one category with a cost on this trip, so it is complete and the others do not
      // apply. Both labels must be back at their first values in each round, which means that the
      // form starts afresh after a save.
      await pick("Checklist status: Missing", category === "Fuel" ? "Complete" : "Not applicable");
      await fill("Checklist review reason", "All receipts are in");
      await press(page, "Review cost status");
      await press(page, "Confirm cost review");
      await page.getByText(/^Cost checklist saved locally/).waitFor();
    }
    // Matches the seven rounds of the loop; a category added to the app would have to be added
    // there as well.
    await page.getByRole("heading", { name: "7 of 7 categories checked" }).waitFor();

    await openRoute("/trip-charges-preview");
    await fill("Material rate 1 in pesos", "850.50");
    await pick("Hauling treatment: Choose hauling treatment", "Separate hauling fee");
    await fill("Hauling fee in pesos", "1200");
    await fill("Charge review note", "As agreed");
    await page.getByRole("checkbox").click();
    await press(page, "Review trip charges");
    await press(page, "Confirm trip charges");
    await page.getByText(/^Trip charges saved locally/).waitFor();

    await openRoute("/charge-corrections-preview");
    await fill("Material rate 1 in pesos", "800");
    // With hauling included, the separate fee of ₱1,200 falls away and the charge is the material
    // alone. The ₱4,800 expected later are 6 units at the new rate of ₱800.
    await pick("Hauling treatment: Choose hauling treatment", "Included in material rates");
    await fill("Charge correction reason", "Agreed by phone");
    await page.getByRole("checkbox").click();
    await press(page, "Review charge correction");
    await press(page, "Confirm charge correction");
    await page.getByText(/^Charge correction saved locally/).waitFor();

    await openRoute("/money-review-preview");
    await press(page, "Money filter Costs checked: 1");
    await press(page, "Show money details for LAB-001");
    // The corrected charges less the approved fuel: 4,800 − 600 = 4,200, the amount expected next.
    // Had the first charges still counted, or the reversed ₱300, the figures would differ.
    await page.getByText("Reviewed charges ₱4,800.00 − approved costs ₱600.00").waitFor();
    await page.getByText("₱4,200.00").first().waitFor();

    await openRoute("/cost-records-preview");
    await press(page, "LAB-001 · Diesel");
    await press(page, "Back to record list");
    // Leads from the list of records to the trip's own costs and on to its checklist, which must
    // show the same ₱600 and the same seven categories as before.
    await press(page, "Check LAB-001 · Sample Builders");
    await page.getByText("Approved ₱600.00 · 0 pending claims").waitFor();
    await press(page, "Review this trip checklist");
    await page.getByRole("heading", { name: "7 of 7 categories checked" }).waitFor();
    expect(consoleMessages).toEqual([]);
  },
  LONG_MS,
);
