/*
 * Tests which trips can be charged for, and what the charge is made from. A helper takes one trip
 * through download, report, photo and approval on a server in memory, and returns the resulting
 * state. From there the tests check the charge source itself, then trips that are not delivered,
 * and finally states in which one stored record was altered. The first kind of refusal is
 * "conflict", the second "unavailable".
 */
import { expect, test } from "vitest";
import {
  createMemoryFieldServer,
  deliveryClaim,
  digest,
  fieldState,
  memoryIntake,
  photo,
  reviewOf,
  sealed,
} from "../../../test-support/records/field";
import { COMPANY, driver, office } from "../../../test-support/records/money";
import type { DeliveryPayload } from "../../field-protocol/claim";
import type { FieldState } from "../../field-protocol/state";
import { confirmedDelivery } from "./confirmed-delivery";

/** The company's document once its trip was reported and approved: 7.5 m3 of 10, and all 5 pipes. */
async function reviewedState(outcome = "delivered"): Promise<FieldState> {
  const server = createMemoryFieldServer(fieldState(), [driver, office]);
  const intake = memoryIntake(server);
  const [download] = await intake.download(COMPANY, driver.userId);
  const actual = [
    { lineId: "line-2", quantity: "5" },
    { lineId: "line-1", quantity: "7.5" },
  ];
  // The spaces around the receiver and the reversed order of the lines are deliberate: the
  // confirmed delivery has to cope with both.
  const payload = { outcome, receiver: " J. Santos ", reason: "Gate closed", actual } as DeliveryPayload;
  const claim = deliveryClaim(download!, 1, { payload });
  await intake.intake(COMPANY, driver.userId, sealed(claim), "post");
  // The office user who approves the report opens its photo first, as an approval has to list the
  // photos that were seen.
  const proof = await intake.openProof(COMPANY, office.userId, "report-1", photo(1).id);
  await proof.loaded();
  await intake.review(office.userId, reviewOf(), "post");
  return server.state;
}

test("a delivery is charged as its driver reported it, in the order of its trip", async () => {
  const { source } = await confirmedDelivery(await reviewedState(), "trip-1", digest);
  const line = { companyId: COMPANY, tripId: "trip-1" };
  // Lines come back in the trip's order although the driver sent line-2 first. Quantities are in
  // thousandths: "7.5" m3 becomes 7500, and "5" pipes become 5000.
  expect(source).toEqual({
    id: "trip-1",
    companyId: COMPANY,
    version: 4,
    state: "confirmed",
    customer: { id: "customer-1", companyId: COMPANY, label: "customer-1 label" },
    site: { id: "site-1", companyId: COMPANY, customerId: "customer-1", label: "site-1 label" },
    report: { id: "report-1", companyId: COMPANY, tripId: "trip-1", confirmed: true },
    lines: [
      { ...line, id: "line-1", materialId: "sand", label: "sand label", unit: "m3", quantityMilli: 7500 },
      { ...line, id: "line-2", materialId: "pipe", label: "pipe label", unit: "piece", quantityMilli: 5000 },
    ],
  });
});

test("only what was delivered is charged", async () => {
  // Three ways of having nothing to charge: a failed delivery, a trip that is not reported yet,
  // and a trip that does not exist.
  await expect(confirmedDelivery(await reviewedState("failed"), "trip-1", digest)).rejects.toThrow(
    "conflict",
  );
  await expect(confirmedDelivery(fieldState(), "trip-1", digest)).rejects.toThrow("conflict");
  await expect(confirmedDelivery(await reviewedState(), "trip-2", digest)).rejects.toThrow("conflict");
});

// A row names one list of the state and the text to swap in it. The quantity 7.5 is altered in
// three places: as 7500 in the trip, as plain text in the parsed claim, and with escaped quotes in
// the upload, which is itself JSON kept as a string. Changing any one of them must break the
// agreement with the others.
test.each<[string, keyof FieldState, from: string, to: string]>([
  ["a trip with another receiver", "trips", "J. Santos", "J. Cruz"],
  ["a trip with another quantity", "trips", '"quantity":7500', '"quantity":9500'],
  ["a trip with a line too many", "trips", '"actual":[', '"actual":[{"lineId":"line-3","quantity":1000},'],
  ["a trip reported by somebody else", "trips", '"authorId":"driver-1"', '"authorId":"driver-2"'],
  ["a trip with another photo", "trips", photo(1).id, photo(2).id],
  ["another trip's download", "downloads", '"tripId":"trip-1"', '"tripId":"trip-2"'],
  ["no download", "downloads", '"receiptId":"', '"receiptId":"x'],
  ["a report that is not approved", "claims", '"approved"', '"needs_review"'],
  ["a report under another version", "claims", '"reviewVersion":2', '"reviewVersion":3'],
  ["a report that its driver did not send", "claims", '"quantity":"7.5"', '"quantity":"9.5"'],
  ["an altered upload", "claims", String.raw`\"quantity\":\"7.5\"`, String.raw`\"quantity\":\"9.5\"`],
  ["no approval", "reviews", '"claimId":"report-1"', '"claimId":"report-2"'],
  ["an approval by somebody else", "reviews", '"actorId":"office-1"', '"actorId":"office-2"'],
  ["an approval without the photo", "reviews", photo(1).id, photo(2).id],
])("%s is no delivery to charge for", async (_fault, list, from, to) => {
  const state = await reviewedState();
  const text = JSON.stringify(state[list]);
  // Without this a row whose text no longer occurs would leave the state whole, and the failure
  // below would not say why.
  expect(text).toContain(from);
  // Given a string, `replace` changes the first occurrence only, so other copies of the value keep
  // what they had.
  const damaged = { ...state, [list]: JSON.parse(text.replace(from, to)) as unknown };
  await expect(confirmedDelivery(damaged, "trip-1", digest)).rejects.toThrow("unavailable");
});
