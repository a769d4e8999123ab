import { expect, test } from "vitest";
import { openMyTrips, press, show } from "../test-support/browser/browser";

test("a driver leaves their trips for the account, loses the signal and the screen, and finds them again", async () => {
  const { page, consoleMessages } = await openMyTrips();
  const trips = page.getByRole("heading", { name: "My trips" });
  await press(page, "Account and connection");
  await press(page, "Open field work");
  await trips.waitFor();

  await press(page, "Account and connection");
  await press(page, "Simulate offline");
  await press(page, "Open field work");
  await page.getByText(/^Could not confirm this step/).waitFor();
  await press(page, "Sample offline unlock · Zedur Ozadezu · Sample");
  await page.getByText("Saved on this phone. Sends by itself when signal returns.").waitFor();

  await show(page, "hidden");
  await page.getByText("Check your session to continue.").waitFor();
  expect(await trips.count()).toBe(0);
  await show(page, "visible");
  await press(page, "Restore sample connection");
  await press(page, "Check session");
  await press(page, "Open Zedur Ozadezu · Sample");
  await press(page, "Open field work");
  await trips.waitFor();

  // The next run of the app finds the sign-in, and opens nothing by itself.
  await page.reload();
  await press(page, "Open local field workspace");
  await press(page, "Open Zedur Ozadezu · Sample");
  await press(page, "Open field work");
  await trips.waitFor();
  expect(consoleMessages).toEqual([]);
});
