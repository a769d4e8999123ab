/*
 * Signs a driver in on a hosted company's page, changes the plans from the office meanwhile, and
 * measures whether the next step is still in view on a small screen. The first trip is cancelled
 * and two others come, so news stands above the trips when the page is measured. The same page
 * then goes offline until its sign-in has run out.
 */
import { expect, test } from "vitest";
import { postgresPrograms } from "../backend/postgres-server";
import { SAMPLE_CONTACTS, SAMPLE_PASSWORD } from "../backend/sample-company";
import { enlargeLetters, fill, openConnected, press, showsNextStep } from "../test-support/browser/browser";
import { createTrip, dispatch } from "../test-support/records/dispatch";
import { uuid } from "../test-support/records/field";
import { CUSTOMER, SAND, SITE, TRIP, TRUCK } from "../test-support/records/first-plans";
import { openCompany } from "./hosted-office";

test.skipIf(!postgresPrograms())(
  "a small phone with large letters shows its driver the first trip, also below the news of the morning",
  async () => {
    const company = await openCompany();
    const { companyId, driver } = company;
    await company.planFirstTrip();
    const { page, consoleMessages } = await openConnected(company.backend);
    // The clock is replaced before the reload, so that the app starts with timers that the test
    // can move forward later.
    await page.clock.install();
    await page.reload();
    await page.getByRole("radio", { name: "Driver" }).click();
    await fill(page, "Phone number or email", SAMPLE_CONTACTS.driver);
    await fill(page, "Password", SAMPLE_PASSWORD);
    await press(page, "Sign in");
    await press(page, "Skip");

    const office = await company.phoneOf(company.office);
    // Each number gives a trip and its assignment to the driver. The trip must come first, as the
    // assignment expects its version 1.
    const plans = [21, 22].flatMap((n) => [
      createTrip(n, {
        customer: { id: CUSTOMER, version: 1 },
        site: { id: SITE, version: 1 },
        truck: { id: TRUCK, version: 1 },
        lines: [{ id: uuid(n + 10), material: { id: SAND, version: 1 }, quantity: "10" }],
      }),
      { kind: "assign-trip" as const, tripId: uuid(n), expectedVersion: 1, driverId: driver.id },
    ]);
    const cancellation = { kind: "cancel-trip", tripId: TRIP, expectedVersion: 2, reason: "Rain" } as const;
    for (const [n, command] of [...plans, cancellation].entries())
      await office.dispatch.send(dispatch(command, { companyId, requestId: uuid(950 + n) }), "post");

    await press(page, "Sync saved reports and review results");
    await page.getByText(/was cancelled$/).waitFor();
    await page.getByText("2 new trips").waitFor();
    // Leaves the trips and comes back to them before anything is measured.
    for (const name of ["Report", "My trips"]) await page.getByRole("tab", { name }).click();
    const smallPhone = { width: 320, height: 640 };
    // Polled, because the layout may need a moment to settle.
    await expect.poll(() => showsNextStep(page, smallPhone)).toBe(true);
    await enlargeLetters(page, 1.3);
    await expect.poll(() => showsNextStep(page, smallPhone)).toBe(true);
    expect(consoleMessages).toEqual([]);

    // In a dead spot, the sign-in runs out. Only the driver can renew it, so the page shows the top, which says so.
    await page.context().route("**", (route) => route.abort());
    // Aborted requests alone would leave the browser reporting that it is online.
    await page.context().setOffline(true);
    // These milliseconds are almost 67 minutes.
    await page.clock.fastForward(4_000_000);
    const step = page.getByText("Unlock Pantrova to send reports and get trips.");
    await step.waitFor({ timeout: 12_000 });
    // A text scrolled out above the window has a negative y. Without a box the value is undefined,
    // and the poll tries again.
    await expect.poll(async () => (await step.boundingBox())?.y).toBeGreaterThan(0);
  },
);
