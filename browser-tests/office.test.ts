import { expect, test } from "vitest";
import { changeToOwner, openMyTrips, openReport, press } from "../test-support/browser/browser";

test("the owner approves a delivery photo by photo, and one without its proof by an exception", async () => {
  const { page, consoleMessages } = await openMyTrips();
  const proof = (number: number) => page.getByRole("button", { name: `Open delivery proof ${number}` });
  const reports = { "FIELD-001": 2, "FIELD-002": 0 };
  for (const [trip, photos] of Object.entries(reports)) {
    await press(page, `Report delivery · ${trip}`);
    await page.getByLabel("Receiver name").fill("J. Santos");
    for (let taken = 0; taken < photos; taken += 1) {
      await press(page, "Attach a made-up proof card");
      await press(page, `Open saved photo ${taken + 1}`);
      await press(page, "Close photo");
    }
    await press(page, "Send report");
    await press(page, "Save and send");
  }
  await page.getByText("All reports uploaded").waitFor();
  await changeToOwner(page);
  await openReport(page, "2 deliveries to review", "Review delivery · FIELD-001");
  const approve = page.getByRole("button", { name: "Approve delivery" });
  for (const number of [1, 2]) {
    expect(await approve.isDisabled()).toBe(true);
    await proof(number).click();
    await page.getByText("Photo opened · File integrity checked").waitFor();
    await press(page, "Close photo");
  }
  await approve.click();
  await press(page, "Confirm approval");
  await page.getByText(/^Office delivery review confirmed/).waitFor();

  await press(page, "Review delivery · FIELD-002");
  await page.getByText(/^Receiver or supporting photo is missing/).waitFor();
  expect([await proof(1).count(), await approve.isDisabled()]).toEqual([0, true]);
  await page.getByLabel("Owner proof exception reason").fill("The site manager called: all of it arrived");
  await approve.click();
  await press(page, "Confirm approval");
  await expect.poll(() => page.getByLabel("Status: Approved").count()).toBe(2);
  await press(page, "Back to Today");
  await page.getByText("2 delivered trips not billed").waitFor();
  expect(consoleMessages).toEqual([]);
});
