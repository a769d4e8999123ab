import { readFileSync } from "node:fs";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { authenticatorCode } from "../backend/authenticator";
import { postgresPrograms } from "../backend/postgres-server";
import { downloadTrips, type HostedCompany } from "../postgres-tests/hosted-company";
import { manilaDate } from "../src/basics/dates";
import type { FieldClaim } from "../src/field-protocol/claim";
import { fill, fillIn, openConnected, openReport, press } from "../test-support/browser/browser";
import { deferred } from "../test-support/deferred";
import { createTrip, dispatch } from "../test-support/records/dispatch";
import { deliveryClaim, expenseClaim, sealed, sha256, uuid } from "../test-support/records/field";
import { CUSTOMER, firstPlans, SAND, SITE, TRIP, TRUCK } from "../test-support/records/first-plans";
import { enterOffice, openBilling, openCompany } from "./hosted-office";

const SECOND_TRIP = uuid(25);
const SECOND_NUMBER = "000019";

/** Has the driver report the delivery of their first trip with its photo, and one expense of each of their trips. */
async function report(company: HostedCompany) {
  const { companyId } = company;
  const office = await company.phoneOf(company.office);
  const plan = createTrip(25, {
    customer: { id: CUSTOMER, version: 1 },
    site: { id: SITE, version: 1 },
    truck: { id: TRUCK, version: 1 },
    lines: [{ id: uuid(16), material: { id: SAND, version: 1 }, quantity: "10" }],
  });
  const assignment = { tripId: SECOND_TRIP, expectedVersion: 1, driverId: company.driver.id };
  const plans = [
    ...firstPlans(company),
    dispatch(plan, { companyId, requestId: uuid(950) }),
    dispatch({ kind: "assign-trip", ...assignment }, { companyId, requestId: uuid(951) }),
  ];
  for (const request of plans) await office.dispatch.send(request, "post");

  const driver = await company.phoneOf(company.driver);
  const downloads = await downloadTrips(driver);
  const [first, second] = [TRIP, SECOND_TRIP].map((wanted) =>
    downloads.find(({ tripId }) => tripId === wanted),
  );
  const bytes = Uint8Array.from(readFileSync("assets/samples/delivery-receipt.jpg"));
  const photo = { id: uuid(1), sha256: sha256(bytes), bytes: bytes.length, mime: "image/jpeg" } as const;
  await driver.evidence.upload(driver, driver.userId, "report-1", photo, bytes);
  const capturedAt = new Date().toISOString();
  const today = manilaDate(Date.now());
  const claims = [
    deliveryClaim(first!, 1, { capturedAt, evidence: [photo] }),
    { ...expenseClaim(first!, 2, today), capturedAt, evidence: [] } as FieldClaim,
    { ...expenseClaim(second!, 3, today), capturedAt, evidence: [] } as FieldClaim,
  ];
  for (const claim of claims) await driver.intake.intake(companyId, driver.token, sealed(claim), "post");
}

/** The owner sends first, but their post is on its way until the office member's own was taken. */
async function overtake(owner: Page, office: Page, operation: string, button: string, taken: RegExp) {
  const arrival = deferred();
  const held = deferred();
  await owner.context().route(
    `**/field/${operation}`,
    async (route) => {
      held.resolve();
      await arrival.promise;
      await route.fallback();
    },
    { times: 1 },
  );
  await press(owner, button);
  await held.promise;
  await press(office, button);
  await office.getByText(taken).waitFor();
  arrival.resolve();
  await owner.getByText("Nothing was saved: the records have changed").waitFor();
}

test.skipIf(!postgresPrograms())(
  "of two members at one record, the second is told so at once, and free with one decision",
  async () => {
    const company = await openCompany();
    await report(company);
    const { page: owner } = await openConnected(company.backend);
    await enterOffice(owner, company, "owner");
    const { page: office } = await openConnected(company.backend);
    await enterOffice(office, company, "office");
    await office.getByRole("tab", { name: "Money" }).click();
    await press(office, "Verify authenticator to see money");
    const code = authenticatorCode(company.office.factors[0]!.secret, Date.now());
    await fill(office, "Six-digit authenticator code", code);
    await press(office, "Verify code");
    await office.getByRole("button", { name: "Customer billing" }).waitFor();
    const both = [owner, office];

    // A delivery.
    await office.getByRole("tab", { name: "Review" }).click();
    await openReport(owner, "1 delivery to review", /^Review delivery/);
    await office.getByRole("button", { name: /^Review delivery/ }).click();
    for (const page of both) {
      await press(page, "Open delivery proof 1");
      await page.getByText("Photo opened · File integrity checked").waitFor();
      await press(page, "Close photo");
      await press(page, "Approve delivery");
    }
    await overtake(owner, office, "delivery-review", "Confirm approval", /^Office delivery review confirmed/);
    await press(owner, "Discard refused request");
    await owner.getByRole("alertdialog").getByText("Discard refused request").click();
    await owner.getByLabel("Status: Approved").waitFor();

    // An expense.
    for (const page of both) {
      await press(page, `Review expense · ${TRIP.slice(-6).toUpperCase()}`);
      await press(page, "Approve expense");
      await page.getByLabel(/review note$/).fill("Checked with the driver");
      await press(page, "Review expense decision");
      await page.getByRole("button", { name: "Confirm financial action" }).waitFor();
    }
    await overtake(owner, office, "financial-send", "Confirm financial action", /^Original action confirmed/);
    await press(owner, "Discard refused request");
    await press(owner, "Discard refused request");
    await owner.getByText(/^Refused request discarded/).waitFor();

    // A customer's payment.
    for (const page of both) {
      await openBilling(page);
      await page.getByRole("button", { name: /^Customer account · / }).click();
      await press(page, "Record verified office receipt");
      await fillIn(page, {
        pick: { "Payment method: Choose payment method": "Cash received" },
        fill: {
          "Received amount (PHP)": "5000",
          "Received date (YYYY-MM-DD)": manilaDate(Date.now()),
          "Company receipt reference": "OR 1024",
          "Payment verification note": "Counted",
        },
      });
      await page.getByRole("checkbox").click();
      await press(page, "Review customer receipt");
      await page.getByRole("button", { name: "Confirm billing action" }).waitFor();
    }
    await overtake(owner, office, "billing-send", "Confirm billing action", /^Confirmed original: /);
    await press(owner, "Discard refused request");
    await press(owner, "Discard refused request");
    await owner.getByText(/^Refused request discarded/).waitFor();

    // A trip, of which the driver has reported an expense.
    await owner.getByRole("tab", { name: "Trips" }).click();
    await office.getByRole("tab", { name: "Dispatch" }).click();
    for (const page of both) await press(page, `Open trip · ${SECOND_NUMBER}`);
    await press(owner, "Review unassignment");
    await office.getByLabel("Cancellation reason").fill("The site is flooded");
    await press(office, "Review trip cancellation");
    await overtake(
      owner,
      office,
      "dispatch-send",
      "Confirm setup or dispatch save",
      /^Saved to the company records/,
    );
    await press(owner, "Discard refused request");
    await owner.getByRole("alertdialog").getByText("Discard refused request").click();
    await owner.getByText("The site is flooded").waitFor();

    await press(owner, "Back to setup and dispatch");
    await owner.getByRole("tab", { name: "Today" }).click();
    await press(owner, "1 report from an earlier assignment. Open");
    await owner.getByText(/^The trip changed after this report\. Now it is cancelled\./).waitFor();
    // The page before may still be sliding away.
    await expect.poll(() => owner.getByRole("button", { name: /^Review expense/ }).count()).toBe(0);
  },
);
