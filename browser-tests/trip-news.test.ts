import { expect, test } from "vitest";
import { postgresPrograms } from "../backend/postgres-server";
import { SAMPLE_CONTACTS, SAMPLE_PASSWORD } from "../backend/sample-company";
import { fill, openConnected, press, show } from "../test-support/browser/browser";
import { createTrip, dispatch } from "../test-support/records/dispatch";
import { uuid } from "../test-support/records/field";
import { CUSTOMER, SAND, SITE, TRIP, TRUCK } from "../test-support/records/first-plans";
import { openCompany } from "./hosted-office";

test.skipIf(!postgresPrograms())(
  "a driver who comes back reads which trips the office has planned and cancelled meanwhile",
  async () => {
    const company = await openCompany();
    const { companyId, driver } = company;
    await company.planFirstTrip();
    const { page, consoleMessages } = await openConnected(company.backend);
    await page.clock.install();
    await page.reload();
    await page.getByRole("radio", { name: "Driver" }).click();
    await fill(page, "Phone number or email", SAMPLE_CONTACTS.driver);
    await fill(page, "Password", SAMPLE_PASSWORD);
    await press(page, "Sign in");
    await press(page, "Skip");

    const office = await company.phoneOf(company.office);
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

    await show(page, "hidden");
    await page.clock.fastForward(10_000);
    await show(page, "visible");
    await page
      .getByRole("alertdialog", { name: "Unlock Pantrova" })
      .getByRole("button", { name: "Unlock" })
      .click();
    await page.getByText(/was cancelled$/).waitFor();
    await page.getByText("2 new trips").waitFor();
    expect(consoleMessages).toEqual([]);
  },
);
