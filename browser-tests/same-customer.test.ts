/*
 * Gives a hosted company two delivered trips of one customer, then works through the owner's
 * billing screens in a browser. The phones plan, deliver and approve both trips and charge one of
 * them; the page charges the other, pays part of it and opens its write-off. The page finds its
 * trip and receipt in what was sent before, so deliverTwice runs to its end first. The amounts
 * still due at the end tell whether the money reached the chosen trip.
 */
import { expect, test } from "vitest";
import { postgresPrograms } from "../backend/postgres-server";
import { downloadTrips, photoFile, type HostedCompany } from "../postgres-tests/hosted-company";
import { manilaDate } from "../src/basics/dates";
import { json } from "../src/field-protocol/checks";
import type { DispatchCommand } from "../src/field-protocol/dispatch/commands";
import { manilaDay } from "../src/ui/kit/manila-time";
import { fillIn, openConnected, press } from "../test-support/browser/browser";
import { dispatch } from "../test-support/records/dispatch";
import { deliveryClaim, reviewOf, sealed, uuid } from "../test-support/records/field";
import { firstPlans } from "../test-support/records/first-plans";
import { at, recordCharges, recordReceipt } from "../test-support/records/money";
import { enterOffice, openBilling, openCompany } from "./hosted-office";

/**
 * The two ids differ only in their last six characters, which the screens show in capitals: F60699
 * and BC979D. A name made from the front of the id would be the same for both.
 */
const MORNING = "4c2eb714-1809-4edd-93ec-2b535bf60699";
const NOON = "4c2eb714-1809-4edd-93ec-2b535bbc979d";

/** Two trips of one customer, delivered and approved. The first is charged, and money has come that pays for neither. */
async function deliverTwice(company: HostedCompany) {
  const { companyId } = company;
  const office = await company.phoneOf(company.office);
  const driver = await company.phoneOf(company.driver);
  const plans = firstPlans(company).map(({ command }) => command);
  // The last two commands are taken out of the plans and repeated for each trip with its own id.
  // The commands before them are sent once.
  const trip = plans.splice(-2);
  for (const tripId of [MORNING, NOON]) {
    plans.push(...trip.map((command) => ({ ...command, tripId }) as DispatchCommand));
  }
  // One at a time, since later commands build on earlier ones. The request ids count up from 900,
  // so no two are alike.
  for (const [n, plan] of plans.entries()) {
    await office.dispatch.send(dispatch(plan, { companyId, requestId: uuid(900 + n) }), "post");
  }

  const { photo, bytes } = photoFile(1);
  const downloads = await downloadTrips(driver);
  for (const [n, download] of downloads.entries()) {
    const claim = deliveryClaim(download, n, { evidence: [photo] });
    const { sourceId } = claim;
    await driver.evidence.upload(driver, driver.userId, sourceId, photo, bytes);
    await driver.intake.intake(companyId, driver.token, sealed(claim), "post");
    // The office opens the proof and fetches the photo first, because its review names that photo
    // as viewed.
    const { uri } = await office.intake.openProof(companyId, office.token, sourceId, photo.id);
    await company.backend.fetcher(uri, {});
    const seen = { requestId: `review-${n}`, claimId: sourceId, viewedPhotoIds: [photo.id] };
    await office.intake.review(office.token, reviewOf({ companyId, ...seen }), "post");
  }

  const { customerId, lines } = downloads.find(({ tripId }) => tripId === MORNING)!;
  // Ten cubic metres at ₱150 make the ₱1,500.00 that this trip still owes at the end.
  const charges = recordCharges({
    tripId: MORNING,
    expectedTripVersion: 4,
    rates: [{ sourceLineId: lines[0]!.id, ratePesos: "150" }],
  });
  const receivedDate = manilaDate(Date.now());
  for (const command of [charges, recordReceipt({ customerId, receivedDate, expectedRevision: 1 })]) {
    const bill = json({ protocol: 1, companyId, command });
    await office.billing.send(bill, office.userId, office.token, "post");
  }
}

// On a machine without the PostgreSQL programs the test is skipped, not failed.
test.skipIf(!postgresPrograms())(
  "of two trips of one customer that differ in their last letters, the chosen one is charged and paid",
  async () => {
    const company = await openCompany();
    await deliverTwice(company);
    const { page, consoleMessages } = await openConnected(company.backend);
    await enterOffice(page, company, "owner");
    await openBilling(page);
    await press(page, "Record charges · Trip BC979D");
    await page.getByRole("heading", { name: "Confirmed delivery · BC979D · Santos Builders" }).waitFor();
    // Ten cubic metres at ₱150 and ₱300 for hauling make the ₱1,800.00 that the payment form
    // offers below.
    await fillIn(page, {
      pick: { "Hauling treatment: Choose hauling treatment": "Separate hauling fee" },
      fill: {
        "Material rate 1 in pesos": "150",
        "Hauling fee in pesos": "300",
        "Charge review note": "As agreed",
      },
    });
    await page.getByRole("checkbox").click();
    await press(page, "Review trip charges");
    await page.getByText(/^Trip: BC979D · Santos Builders/).waitFor();
    await press(page, "Confirm billing action");
    await page.getByText(/^Confirmed original: /).waitFor();
    await press(page, "Back to customer billing");

    const delivered = `BC979D · ${manilaDay(at(1))} · Taguig tower · 10 m3 Sand`;
    await press(page, "Customer account · Santos Builders");
    await press(page, "Apply existing receipt");
    await fillIn(page, {
      pick: {
        "Payment receipt: Choose receipt": "OR 1001 · Available ₱2,000.00",
        "Trip charge: Choose customer charge": `${delivered} · Due ₱1,800.00 · ${NOON}`,
      },
      fill: { "Total applied to this charge (PHP)": "1000", "Application note": "As told" },
    });
    await page.getByRole("button", { name: `Trip charge: ${delivered} · ${NOON}` }).waitFor();
    await page.getByRole("checkbox").click();
    await press(page, "Review payment application");
    await page.getByText(/^Charge: Trip BC979D · /).waitFor();
    await press(page, "Confirm billing action");
    await page.getByText(/^Confirmed original: /).waitFor();
    await press(page, "Back to customer billing");
    // ₱1,800.00 less the ₱1,000 applied. The other trip must still owe its full charge, or the
    // money went astray.
    await page.getByRole("heading", { name: "Trip BC979D · Due ₱800.00" }).waitFor();
    await page.getByRole("heading", { name: "Trip F60699 · Due ₱1,500.00" }).waitFor();

    await press(page, "Review write-off · Trip BC979D");
    await page.getByText(/^Charge: Trip BC979D · /).waitFor();
    expect(consoleMessages).toEqual([]);
  },
);
