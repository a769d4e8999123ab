/*
 * Tests both ends of a draft: the values it begins with, and the claim that it becomes. Drafts are
 * made from one planned trip with fixed ids and a fixed time, so the expected values can be
 * written out. Finished claims also pass through the claim parser together with that download.
 */
import { expect, test } from "vitest";
import { digest, grant, photo, sha256, uuid } from "../../test-support/records/field";
import { at, driver } from "../../test-support/records/money";
import { assignedTrip } from "../../test-support/records/trips";
import { json } from "../field-protocol/checks";
import { parseClaim } from "../field-protocol/claim";
import { downloadFromTrip } from "../field-protocol/download";
import { draftClaim, newFieldDraft, type FieldDraft } from "./draft";

const planned = downloadFromTrip(assignedTrip(), driver, "receipt-1", at(1), 1, null);
const [sand, pipe] = planned.lines;

/**
 * The time is half past midnight on 2 March in Manila, eight hours ahead of UTC, though still 1
 * March in UTC. A date taken from the UTC text would therefore be one day early.
 */
function begin(kind: FieldDraft["kind"], now = "2027-03-01T16:30:00.000Z", download = planned) {
  let ids = 0;
  return newFieldDraft(grant, download, kind, () => uuid((ids += 1)), Date.parse(now), grant.leaseId);
}

test("a report begins as the plan, on the day that it is in Manila", () => {
  // Quantities are counted in thousandths: 1 becomes "0.001" and 999,999,999 becomes "999999.999",
  // so neither leading zeros nor the last digit may get lost.
  const small = { ...sand!, quantityMilli: 1 };
  const large = { ...pipe!, quantityMilli: 999_999_999 };
  const draft = begin("delivery", undefined, { ...planned, lines: [small, large] });
  expect(draft).toMatchObject({
    sourceId: uuid(1),
    requestId: uuid(2),
    capturedAt: "2027-03-01T16:30:00.000Z",
    date: "2027-03-02",
    actual: ["0.001", "999999.999"],
  });
});

test("a draft becomes the claim of its kind, with the texts as they were typed", async () => {
  // The spaces around the description are there on purpose: they must still be in the claim.
  const entries = { amount: "250.00", date: "2027-03-01", description: " Skyway ", reference: "CR 7" };
  // The quantities follow the order of the plan's lines, so "9.5" goes to the first line and "0"
  // to the second.
  const delivery = { ...begin("delivery"), actual: ["9.5", "0"], reason: "Short", photos: [photo(1)] };
  const expense = { ...begin("expense"), ...entries, photos: [photo(1)] };
  const collection = { ...begin("collection"), ...entries };
  const claims = [];
  for (const draft of [delivery, expense, collection]) {
    claims.push(parseClaim(await draftClaim(draft, digest), planned));
  }
  // One description ends up under two names: as the description of the expense and as the note of
  // the collection. Members that a draft's defaults fill, such as "toll" and "cash", are expected
  // as well.
  expect(claims).toMatchObject([
    {
      downloadId: "receipt-1",
      snapshotHash: sha256(json(planned)),
      payload: {
        outcome: "delivered",
        reason: "Short",
        actual: [
          { lineId: sand!.id, quantity: "9.5" },
          { lineId: pipe!.id, quantity: "0" },
        ],
      },
      evidence: [photo(1)],
    },
    {
      payload: {
        category: "toll",
        amountPesos: "250.00",
        incurredDate: "2027-03-01",
        description: " Skyway ",
        paymentClaim: "personal_funds",
      },
      evidence: [photo(1)],
    },
    {
      payload: {
        amountPesos: "250.00",
        receivedDate: "2027-03-01",
        method: "cash",
        reference: "CR 7",
        note: " Skyway ",
      },
      evidence: [],
    },
  ]);
});
