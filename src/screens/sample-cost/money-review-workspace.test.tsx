/*
 * Checks the money review from both ends: the screen over a sample book, and buildMoneyReview
 * called directly for the limits on its trip list. Screen tests seed the book with events, open
 * the route and read chips and cards by their text. They also cover records that can't be summed
 * and a request left unsettled, where no peso amount may appear at all.
 */
import { cleanup, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import MoneyReviewPreview from "../../../routes/money-review-preview";
import { event, setCoverage } from "../../../test-support/records/money";
import { approvedFuel, charged, claimed, corrected } from "../../../test-support/records/sample-events";
import { cardOf, press } from "../../../test-support/screens/hands";
import { openSample } from "../../../test-support/screens/sample-screens";
import { createSampleBook, type SampleBook } from "../../../test-support/workspaces/sample-book";
import { COST_CATEGORIES } from "../../money-book/money";
import { expenseTrip, sampleExpenseOffice } from "../../workspaces/sample-money/fixtures";
import { buildMoneyReview } from "./money-review";

afterEach(cleanup);

/**
 * Opening counts as done on any of three outcomes: the queue, unavailable records or a request
 * that needs recovery. Without the last two, the tests of those states would wait for a queue that
 * never comes.
 */
const open = (book: SampleBook) =>
  openSample(book, "/money-review-preview", MoneyReviewPreview, {
    opened: /^(Review priorities|Review records are unavailable|A saved request)/,
  });
/**
 * Reads the number after the separator on each chip, so "Costs checked · 1" gives 1. The results
 * follow the order of the filters.
 */
const counts = () =>
  screen
    .getAllByRole("button", { name: /^Money filter/ })
    .map((chip) => Number(chip.textContent?.split(" · ")[1]));

/** Every category of the trip checked off as having no cost. */
const checked = (tripId: string) =>
  COST_CATEGORIES.map((category) =>
    event(setCoverage({ requestId: `${tripId}-${category}`, tripId, category, state: "not_applicable" }), 1, {
      actor: sampleExpenseOffice,
      trip: expenseTrip(tripId),
    }),
  );

test("the queue tells which trips still need what", async () => {
  const book = await createSampleBook(
    ...approvedFuel("fuel-1", "700"),
    charged("100"),
    ...checked("LAB-002"),
  );
  await open(book);
  expect(counts()).toEqual([3, 2, 2, 1, 1]);
  // 600 in charges less 700 in approved costs is a loss of 100. It is still provisional, as 0 of 7
  // categories are checked.
  expect(cardOf("LAB-001 · Sample Builders")).toContain(
    "Charge review savedReviewed charges: ₱600.00Approved costs recorded: ₱700.000 of 7 cost categories checked" +
      "Pending claims excluded: 0 · ₱0.00Provisional recorded margin-₱100.00Recorded loss",
  );
  expect(cardOf("LAB-002 · Example Construction")).toContain(
    "Needs charge reviewReviewed charges: UnavailableApproved costs recorded: ₱0.007 of 7 cost categories checked",
  );
  await press("Show money details for LAB-001");
  await press("Show money details for LAB-002");
  // LAB-001 offers "Show" again, because opening LAB-002 closed it. LAB-002 does the same below,
  // once the filter changes.
  screen.getByRole("button", { name: "Show money details for LAB-001" });
  await press("Money filter Costs checked: 1");
  screen.getByText("1 of 3 trips shown · Costs checked");
  screen.getByRole("button", { name: "Show money details for LAB-002" });

  // A claim that comes in late opens its category again.
  await book.post(claimed("toll-1", { category: "toll", tripId: "LAB-002" }, 2));
  await press("Refresh local review");
  await screen.findByText("3 of 3 trips shown · All trips");
  // The late toll claim takes LAB-002 out of "Costs checked", so that count drops from 1 to 0 and
  // the third rises from 2 to 3.
  expect(counts()).toEqual([3, 2, 3, 0, 1]);
  await press("Show money details for LAB-002");
  screen.getByText("Toll · Review again");
  await press("Money filter Costs checked: 0");
  screen.getByRole("heading", { name: "No trips match this filter" });
  await press("Show all review trips");
  screen.getByText("3 of 3 trips shown · All trips");
});

test("no amount is shown that can't be relied on", async () => {
  // In centavos this is 9,000,000,000,000,000, just under the largest integer a number holds
  // exactly (9,007,199,254,740,991). One such expense fits, but the sum of two doesn't.
  const most = "90000000000000";
  await open(await createSampleBook(...approvedFuel("fuel-1", most), ...approvedFuel("fuel-2", most)));
  expect(screen.getByRole("alert").textContent).toMatch(/^Review records are unavailable/);
  expect(screen.queryByText(/₱/)).toBeNull();
  cleanup();

  const book = await createSampleBook(charged("100"));
  // A second user of the same book, whose correction is lost at "commit". It stays behind as a
  // saved request, and the screen opened next must ask for recovery.
  const owner = book.open();
  await owner.read();
  book.loseNext("commit");
  await owner.submit(corrected("90"));
  await open(book);
  screen.getByText(/^A saved request needs recovery/);
  expect(screen.queryByText(/₱/)).toBeNull();
});

test("a review is of up to 50 different trips of the company", async () => {
  const { book } = await (await createSampleBook()).read();
  const review = (...trips: Parameters<typeof buildMoneyReview>[2]) =>
    buildMoneyReview(book, sampleExpenseOffice, trips);
  const trip = expenseTrip("LAB-001");
  // One more than the limit: dropping the first leaves 50, which is accepted, while all 51 are
  // refused below along with an empty list and a repeated trip.
  const many = Array.from({ length: 51 }, (_, n) => ({ ...trip, id: `trip-${n}` }));
  expect(review(...many.slice(1))).toHaveLength(50);
  for (const trips of [[], [trip, trip], many]) {
    expect(() => review(...trips)).toThrow("Invalid review trip list");
  }
  expect(() => review({ ...trip, companyId: "other" })).toThrow("Review trip is outside this company");
});
