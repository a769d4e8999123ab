/*
 * Checks what passes between a driver's phone and the server: which downloads, reports, uploads
 * and receipts the parsers accept, and in which words they refuse the rest. One download, built
 * from an assigned trip, is the base of the cases, which alter it or a report about it in some
 * place. In the tables, null marks a message that must come back with nothing changed; a text must
 * occur in the refusal. Later tests set the clocks of phone and server against each other, and the
 * last one runs altered copies from `broken` through each parser.
 */
import { expect, test } from "vitest";
import { broken } from "../../test-support/broken";
import {
  collectionClaim,
  deliveryClaim,
  digest,
  expenseClaim,
  photo,
  sealed,
  sha256,
} from "../../test-support/records/field";
import { actor, at, driver, office } from "../../test-support/records/money";
import { assignedTrip } from "../../test-support/records/trips";
import { manilaDate } from "../basics/dates";
import {
  parseArrivedClaim,
  parseClaim,
  parseNewClaim,
  parseWire,
  type CollectionPayload,
  type DeliveryPayload,
  type ExpensePayload,
  type FieldClaim,
} from "./claim";
import { downloadFromTrip, GRANT_LIFETIME_MS, parseDownload } from "./download";
import { parseReceipt } from "./receipt";

/** 10 m3 of sand and 5 pieces of pipe. */
const download = downloadFromTrip(assignedTrip(), driver, "receipt-1", at(1), 3, "2027-03-02");
/**
 * Protocol 1 knows no `workDate`, so its downloads must lack the member altogether. In the present
 * protocol the member must be there, though it may be null.
 */
const { workDate: _workDate, ...undated } = download;
/**
 * Sand is the pattern for `lines`, which gives each copy an id of its own, because a repeated line
 * is refused whatever the count. Pipe comes in whole pieces, so 1500 thousandths, one and a half
 * pieces, are refused for it.
 */
const [sand, pipe] = download.lines;
const lines = (count: number) => Array.from({ length: count }, (_, n) => ({ ...sand, id: `line-${n}` }));

/** Every refusal that these messages know. Anything else, such as a TypeError, is a fault of the check. */
const REFUSAL =
  /^(invalid|unavailable|Invalid ID|invalid_request|Invalid photo \w+|Photo must be under 8 MB\.|Use a (JPEG or PNG photo\.|plain quantity with up to three decimals))$/;

// The time with "+08:00" names a real moment, but isn't written in the canonical form. The pairs
// of 50 and 51 lines stand on either side of the limit.
test.each<[string, object, string | null]>([
  ["as the server builds it", download, null],
  ["of a trip without a day", { ...download, workDate: null }, null],
  ["of the first protocol", { ...undated, protocol: 1 }, null],
  ["of the first protocol with a day", { ...download, protocol: 1 }, "invalid"],
  ["without its day", undated, "invalid"],
  ["of a later protocol", { ...download, protocol: 3 }, "unsupported"],
  ["of another driver", { ...download, userId: "driver-2" }, "invalid"],
  ["at no time of ours", { ...download, downloadedAt: "2027-03-01T09:00:00+08:00" }, "invalid"],
  ["with half a pipe", { ...download, lines: [{ ...pipe, quantityMilli: 1500 }] }, "invalid"],
  ["with a line twice", { ...download, lines: [sand, sand] }, "invalid"],
  ["with 50 lines", { ...download, lines: lines(50) }, null],
  ["with 51 lines", { ...download, lines: lines(51) }, "invalid"],
  ["with an id of 101 characters", { ...download, tripId: "x".repeat(101) }, "Invalid ID"],
  ["with a blank name", { ...download, truckName: " " }, "invalid"],
])("a download %s", (_name, message, refusal) => {
  const parse = () => parseDownload(message, driver);
  if (refusal === null) expect(parse()).toEqual(message);
  else expect(parse).toThrow(refusal);
});

test("a trip is handed to the driver whom it is assigned to, and to nobody else", () => {
  const handTo = (member: typeof driver) =>
    downloadFromTrip(assignedTrip(), member, "receipt-1", at(1), 1, null);
  // Each of the three fails for one reason alone: the wrong role, another driver's id, or a
  // membership that isn't active.
  for (const member of [office, actor("driver", { userId: "driver-2" }), { ...driver, active: false }]) {
    expect(() => handTo(member)).toThrow("forbidden");
  }
  // This driver isn't the one of the trip either. That the refusal is "Invalid ID" and not
  // "forbidden" shows that the id's length is checked before the assignment.
  expect(() => handTo(actor("driver", { userId: "x".repeat(101) }))).toThrow("Invalid ID");
});

const photos = (count: number) => Array.from({ length: count }, (_, n) => photo(n));
/**
 * The changes replace whole members of the payload, so a new `actual` stands for all lines, not
 * for some of them.
 */
const delivery = (changes: Partial<DeliveryPayload>): FieldClaim => {
  const claim = deliveryClaim(download);
  return { ...claim, payload: { ...claim.payload, ...changes } } as FieldClaim;
};
/**
 * The quantities belong to line-1, line-2 and so on, in their order. `delivered("10")` therefore
 * leaves out the pipe, and `delivered("0", "5")` reports no sand and all five pieces.
 */
const delivered = (...quantities: string[]) =>
  delivery({ actual: quantities.map((quantity, n) => ({ lineId: `line-${n + 1}`, quantity })) });

// A line given twice has the right count, two for two planned lines. It is refused because
// `requireDelivery` strikes each line off its map once it is seen, and finds no unit for the
// second. A blank reason passes the check of length, and fails only because a failed delivery
// needs a reason that isn't blank.
test.each<[string, FieldClaim, string | null]>([
  ["a delivery", deliveryClaim(download), null],
  ["a delivery with 8 photos", { ...deliveryClaim(download), evidence: photos(8) }, null],
  ["a delivery with 9 photos", { ...deliveryClaim(download), evidence: photos(9) }, "invalid"],
  ["an expense with 3 photos", { ...expenseClaim(download, 1), evidence: photos(3) }, null],
  ["an expense with 4 photos", { ...expenseClaim(download, 1), evidence: photos(4) }, "invalid"],
  ["a collection", collectionClaim(download, 1), null],
  ["a collection with a photo", { ...collectionClaim(download, 1), evidence: photos(1) }, "invalid"],
  ["a photo twice", { ...deliveryClaim(download), evidence: [photo(1), photo(1)] }, "invalid"],
  ["a delivery to nobody", delivery({ receiver: "" }), null],
  ["all that fits", delivery({ receiver: "x".repeat(160), reason: "x".repeat(500) }), null],
  ["a receiver of 161 characters", delivery({ receiver: "x".repeat(161) }), "invalid"],
  ["a reason of 501 characters", delivery({ reason: "x".repeat(501) }), "invalid"],
  ["a failed delivery", delivery({ outcome: "failed", reason: "Gate closed" }), null],
  ["a failed delivery for no reason", delivery({ outcome: "failed", reason: " " }), "invalid"],
  ["nothing delivered of one line", delivered("0", "5"), null],
  ["a line that is missing", delivered("10"), "invalid"],
  ["a line twice", delivery({ actual: [1, 2].map(() => ({ lineId: "line-1", quantity: "1" })) }), "invalid"],
  ["four decimals", delivered("1.2345", "5"), "Use a plain quantity with up to three decimals"],
  ["half a pipe", delivered("10", "2.5"), "Invalid quantity for unit"],
  ["an expense of nothing", expenseClaim(download, 0), "invalid_request"],
  ["another download's report", { ...deliveryClaim(download), downloadId: "receipt-2" }, "invalid"],
  ["a report of a later protocol", { ...deliveryClaim(download), protocol: 2 as 1 }, "unsupported"],
])("a driver reports %s", (_name, claim, refusal) => {
  const parse = () => parseClaim(claim, download);
  if (refusal === null) expect(parse()).toEqual(claim);
  else expect(parse).toThrow(refusal);
});

const collected = (changes: Partial<CollectionPayload>): FieldClaim => {
  const claim = collectionClaim(download, 1);
  return { ...claim, payload: { ...claim.payload, ...changes } } as FieldClaim;
};
const spent = (changes: Partial<ExpensePayload>): FieldClaim => {
  const claim = expenseClaim(download, 1);
  return { ...claim, payload: { ...claim.payload, ...changes } } as FieldClaim;
};

// The endless expense is 100,000,000,001 centavos, one more than a report may have. The endless
// money is 9,007,199,254,740,991 centavos, the largest whole number up to which a number counts
// exactly; the book's own check lets it through, so the limit on reports must stop it.
test.each<[string, FieldClaim, string]>([
  [
    "a reference with a sign",
    collected({ reference: "OR #1234" }),
    "Use a receipt reference of 1–60 letters, numbers, spaces, /, _ or -.",
  ],
  ["a collection of nothing", collected({ amountPesos: "0" }), "Receipt amount must be greater than zero."],
  ["money to come", collected({ receivedDate: "2027-03-02" }), "Received date cannot be in the future."],
  ["an expense to come", spent({ incurredDate: "2027-03-02" }), "Incurred date cannot be in the future."],
  [
    "an endless expense",
    spent({ amountPesos: "1000000000.01" }),
    "One report can be of up to ₱1,000,000,000.00.",
  ],
  ["endless money", collected({ amountPesos: "90071992547409.91" }), "One report can be of up to"],
])(
  "%s is refused in the book's words while it is new, and read where it was kept",
  (_name, claim, refusal) => {
    expect(() => parseNewClaim(claim, download, Date.parse(at(60)))).toThrow(refusal);
    // `parseClaim` is given no clock and doesn't apply the limit on reports. If it refused these,
    // a report that is already kept could no longer be read.
    expect(parseClaim(claim, download)).toEqual(claim);
  },
);

test("a report may tell of the day on which it is saved, and of the day that its phone takes for today", () => {
  const claim = spent({ incurredDate: "2027-03-02" });
  // Midnight in Manila, eight hours ahead of UTC: the first moment of 2 March there.
  const midnight = "2027-03-01T16:00:00.000Z";
  expect(parseNewClaim(claim, download, Date.parse(midnight))).toEqual(claim);
  // Here the clock at saving still shows the day before, and only `capturedAt` has reached 2
  // March. The later of the two counts.
  const ahead = { ...claim, capturedAt: midnight };
  expect(parseNewClaim(ahead, download, Date.parse(at(60)))).toEqual(ahead);
  // A capture far ahead counts for no more than a day after the time of saving, so a phone set to
  // 2028 can't enter a date of 2028.
  const nextYear = { ...spent({ incurredDate: "2028-01-01" }), capturedAt: "2028-01-01T00:00:00.000Z" };
  expect(() => parseNewClaim(nextYear, download, Date.parse(at(60)))).toThrow("cannot be in the future");
});

test("what a phone saves after midnight, a server whose clock is still before it takes in", () => {
  // Only the second time, the saving at 00:05, falls on 2 March. The report was begun at 23:50 and
  // arrives at 23:55 by the server's clock, both on 1 March.
  const [begun, saved, arrived] = ["23:50", "00:05", "23:55"].map((time, n) =>
    Date.parse(`2027-03-0${n === 1 ? 2 : 1}T${time}:00+08:00`),
  ) as [number, number, number];
  const onDay = (incurredDate: string) => ({
    ...spent({ incurredDate }),
    capturedAt: new Date(begun).toISOString(),
  });
  const claim = parseNewClaim(onDay("2027-03-02"), download, saved);
  expect(parseArrivedClaim(claim, download, arrived)).toEqual(claim);
  // The server adds one day to its own clock: 23:55 on 1 March becomes 23:55 on 2 March. 2 March
  // is thus the last day that it takes, and 3 March is refused.
  expect(() => parseArrivedClaim(onDay("2027-03-03"), download, arrived)).toThrow("cannot be in the future");
});

test("on a phone whose clock is behind, the next day may begin until its time offline is over", () => {
  const { downloadedAt } = download;
  // A capture in 2020 lies before the download, which proves the phone's clock wrong. The limit is
  // then counted from the download's time, not from that clock.
  const lateAt = manilaDate(Date.parse(downloadedAt) + GRANT_LIFETIME_MS);
  // A date without a time is read as midnight UTC, which is 08:00 in Manila. A day later is thus
  // surely the next date there.
  const after = manilaDate(Date.parse(lateAt) + 86_400_000);
  const onDay = (incurredDate: string) => ({
    ...spent({ incurredDate }),
    capturedAt: "2020-01-01T00:00:00.000Z",
  });
  const clock = Date.parse("2020-01-01T00:00:00.000Z");
  expect(parseNewClaim(onDay(lateAt), download, clock)).toEqual(onDay(lateAt));
  expect(() => parseNewClaim(onDay(after), download, clock)).toThrow("cannot be in the future");
});

test("an upload holds the very report that was sealed, about the very download that the server gave", async () => {
  const wire = sealed(deliveryClaim(download));
  const open = (upload: unknown, about = download) => parseWire(upload, about, digest);
  await expect(open(wire)).resolves.toEqual({ wire, claim: deliveryClaim(download) });
  // The bytes change while the hash stays, so the two no longer agree.
  await expect(open({ ...wire, bytes: wire.bytes.replace("Santos", "Cruz") })).rejects.toThrow("conflict");
  // The upload itself is intact here, and the ids of the download still match. Only the hash of
  // the whole download, which the report carries, tells that the truck is another.
  await expect(open(wire, { ...download, truckName: "Truck 8" })).rejects.toThrow("conflict");

  const padded = (length: number) => {
    // Spaces after the JSON don't change what it says. With the hash made anew, nothing but the
    // length can decide.
    const bytes = wire.bytes.padEnd(length);
    return { ...wire, bytes, sha256: sha256(bytes) };
  };
  await expect(open(padded(64_000))).resolves.toMatchObject({ claim: { sourceId: "report-1" } });
  await expect(open(padded(64_001))).rejects.toThrow("invalid");
});

test("every place in a download, a report and its receipt is checked", async () => {
  // The altered copy is given as the message of the check, so that a failure shows which one was
  // accepted.
  for (const wrong of broken(download)) {
    expect(() => parseDownload(wrong, driver), JSON.stringify(wrong)).toThrow(REFUSAL);
  }
  for (const claim of [deliveryClaim(download), expenseClaim(download, 1), collectionClaim(download, 1)]) {
    for (const wrong of broken(claim)) {
      expect(() => parseClaim(wrong, download), JSON.stringify(wrong)).toThrow(REFUSAL);
    }
  }

  const claim = deliveryClaim(download);
  const wire = sealed(claim);
  // `REFUSAL` doesn't contain "conflict", so each altered upload must be refused for its form,
  // before its hash is compared.
  for (const wrong of broken(wire)) await expect(parseWire(wrong, download, digest)).rejects.toThrow(REFUSAL);
  const { companyId, userId } = driver;
  const { requestId, sourceId, kind } = claim;
  const receipt = {
    protocol: 1,
    companyId,
    userId,
    requestId,
    sourceId,
    kind,
    sha256: wire.sha256,
    receivedAt: at(2),
    review: "approved",
    reviewVersion: 2,
  };
  const parse = (reply: unknown) => parseReceipt(reply, claim, wire, driver);
  expect(parse(receipt)).toEqual(receipt);
  // The two copies added by hand keep the type of the member, and are refused for its value.
  for (const wrong of [
    ...broken(receipt),
    { ...receipt, review: "rejected" },
    { ...receipt, reviewVersion: 0 },
  ]) {
    expect(() => parse(wrong), JSON.stringify(wrong)).toThrow(REFUSAL);
  }
});
