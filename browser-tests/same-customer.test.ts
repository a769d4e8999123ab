import { expect, test } from "vitest";
import { postgresPrograms } from "../backend/postgres-server";
import { photoFile, type HostedCompany } from "../postgres-tests/hosted-company";
import { manilaDate } from "../src/basics/dates";
import { json } from "../src/field-protocol/checks";
import { parseDownload } from "../src/field-protocol/download";
import { fillIn, openConnected, press } from "../test-support/browser/browser";
import { dispatch } from "../test-support/records/dispatch";
import { deliveryClaim, reviewOf, sealed, uuid } from "../test-support/records/field";
import { firstPlans } from "../test-support/records/first-plans";
import { recordCharges, recordReceipt } from "../test-support/records/money";
import { enterOffice, openCompany } from "./hosted-office";

const MORNING = "4c2eb714-1809-4edd-93ec-2b535bf60699";
const NOON = "4c2eb714-1809-4edd-93ec-2b535bbc979d";

/** Two trips of one customer, delivered, approved and charged, and money of theirs that pays for neither yet. */
async function deliverTwice(company: HostedCompany) {
  const { companyId } = company;
  const office = await company.phoneOf(company.office);
  const driver = await company.phoneOf(company.driver);
  const commands = firstPlans(company).map(({ command }) => command);
  const [create, assign] = commands.splice(-2);
  for (const tripId of [MORNING, NOON]) {
    commands.push(
      { ...create!, tripId } as typeof create & object,
      { ...assign!, tripId } as typeof assign & object,
    );
  }
  for (const [n, command] of commands.entries()) {
    await office.dispatch.send(dispatch(command, { companyId, requestId: uuid(900 + n) }), "post");
  }

  const { photo, bytes } = photoFile(1);
  const member = { companyId, userId: driver.userId, role: "driver", active: true, aal: "aal1" } as const;
  const downloads = await driver.intake.download(companyId, driver.token);
  const send = (command: object) =>
    office.billing.send(json({ protocol: 1, companyId, command }), office.userId, office.token, "post");
  for (const [n, given] of downloads.entries()) {
    const download = parseDownload(given, member);
    const claim = deliveryClaim(download, n + 1, { evidence: [photo] });
    await driver.evidence.upload(driver, driver.userId, claim.sourceId, photo, bytes);
    await driver.intake.intake(companyId, driver.token, sealed(claim), "post");
    const { uri } = await office.intake.openProof(companyId, office.token, claim.sourceId, photo.id);
    await company.backend.fetcher(uri, {});
    const review = { requestId: `review-${n}`, claimId: claim.sourceId, viewedPhotoIds: [photo.id] };
    await office.intake.review(office.token, reviewOf({ companyId, ...review }), "post");
    await send(
      recordCharges({
        requestId: uuid(700 + n),
        tripId: download.tripId,
        expectedTripVersion: 4,
        expectedRevision: n,
        rates: [{ sourceLineId: download.lines[0]!.id, ratePesos: "150" }],
      }),
    );
  }
  const [{ customerId }] = downloads as [{ customerId: string }];
  const receivedDate = manilaDate(Date.now());
  await send(recordReceipt({ requestId: uuid(710), customerId, expectedRevision: 2, receivedDate }));
}

test.skipIf(!postgresPrograms())(
  "of two trips of one customer that differ in their last letters, the chosen one is paid",
  async () => {
    const company = await openCompany();
    await deliverTwice(company);
    const { page, consoleMessages } = await openConnected(company.backend);
    await enterOffice(page, company, "office");
    await page.getByRole("tab", { name: "Money" }).click();
    await press(page, "Customer billing");
    await press(page, "Customer account · Santos Builders");
    await press(page, "Apply existing receipt");
    await fillIn(page, {
      pick: {
        "Payment receipt: Choose receipt": "OR 1001 · Available ₱2,000.00",
        "Trip charge: Choose customer charge": `BC979D · Santos Builders · Due ₱1,500.00 · ${NOON}`,
      },
      fill: { "Total applied to this charge (PHP)": "1000", "Application note": "As told" },
    });
    await page.getByRole("button", { name: `Trip charge: BC979D · Santos Builders · ${NOON}` }).waitFor();
    await page.getByRole("checkbox").click();
    await press(page, "Review payment application");
    await page.getByText(/^Charge: Trip BC979D · Santos Builders/).waitFor();
    await press(page, "Confirm billing action");
    await press(page, "Back to customer billing");
    await page.getByRole("heading", { name: "Trip BC979D · Due ₱500.00" }).waitFor();
    await page.getByRole("heading", { name: "Trip F60699 · Due ₱1,500.00" }).waitFor();
    expect(consoleMessages).toEqual([]);
  },
);
