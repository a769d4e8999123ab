import { expect, test } from "vitest";
import { downloaded } from "../../../../test-support/phone/field-phone";
import type { FieldDownload } from "../../../field-protocol/download";
import type { TripFate } from "../../../field-protocol/intake";
import { newsLines, tripNews } from "./trip-news";

const [one, two] = [downloaded(1), downloaded(2)];
const again = (download: FieldDownload, changes: Partial<FieldDownload> = {}): FieldDownload => ({
  ...download,
  receiptId: `${download.receiptId}-again`,
  downloadedAt: "2027-03-01T04:00:00.000Z",
  ...changes,
});
const line = one.lines[0]!;

interface Case {
  seen: readonly FieldDownload[];
  now: readonly FieldDownload[];
  gone?: readonly TripFate[];
  /** The trip whose delivery was reported, as its id and assignment version. */
  reported?: string;
}

test.each<[string, Case, readonly string[]]>([
  ["nothing", { seen: [one, two], now: [again(two), again(one)] }, []],
  ["two came", { seen: [], now: [one, two] }, ["2 new trips"]],
  [
    "one was cancelled, and one came",
    { seen: [one], now: [two], gone: [{ tripId: one.tripId, since: "cancelled" }] },
    ["Trip trip-1 (customer-1 label) was cancelled", "1 new trip"],
  ],
  [
    "another driver has it",
    { seen: [one], now: [], gone: [{ tripId: one.tripId, since: "given-to-another" }] },
    ["Trip trip-1 (customer-1 label) went to another driver"],
  ],
  [
    "nobody knows why it went",
    { seen: [one], now: [] },
    ["Trip trip-1 (customer-1 label) is no longer yours"],
  ],
  [
    "it has another day",
    { seen: [one], now: [again(one, { workDate: "2027-03-02" })] },
    ["Trip trip-1 (customer-1 label) is now for Tue, Mar 2"],
  ],
  [
    "it is wanted today",
    { seen: [one], now: [again(one, { workDate: "2027-03-01" })] },
    ["Trip trip-1 (customer-1 label) is now for today"],
  ],
  [
    "it has another load",
    { seen: [one], now: [again(one, { lines: [{ ...line, quantityMilli: 1000 }] })] },
    ["Trip trip-1 (customer-1 label) has changed: look at it again"],
  ],
  ["it was taken back, and given again", { seen: [one], now: [again(one, { assignmentVersion: 3 })] }, []],
  ["its driver reported it", { seen: [one], now: [], reported: "trip-1/1" }, []],
  [
    "its driver reported it from another phone",
    { seen: [one], now: [], gone: [{ tripId: one.tripId, since: null }] },
    [],
  ],
  [
    "it was reported, given again, and then cancelled",
    {
      seen: [one, again(one, { assignmentVersion: 2 })],
      now: [],
      gone: [{ tripId: one.tripId, since: "cancelled" }],
      reported: "trip-1/1",
    },
    ["Trip trip-1 (customer-1 label) was cancelled"],
  ],
  [
    "it was given again, and reported",
    { seen: [one, again(one, { assignmentVersion: 2 })], now: [], reported: "trip-1/2" },
    [],
  ],
  [
    "it was reported, and is to be driven again",
    { seen: [one], now: [again(one, { assignmentVersion: 2 })], reported: "trip-1/1" },
    ["1 new trip"],
  ],
])("when %s, the driver reads so", (_, { seen, now, gone = [], reported }, lines) => {
  const known = { listed: now.map(({ receiptId }) => receiptId), seen, gone };
  const isReported = ({ tripId, assignmentVersion }: FieldDownload) =>
    `${tripId}/${assignmentVersion}` === reported;
  const news = tripNews({ known, downloads: now }, isReported);
  expect([newsLines(news.changes, "2027-03-01"), news.trips]).toEqual([lines, now]);
});
