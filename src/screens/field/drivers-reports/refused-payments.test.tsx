/*
 * Runs the office's screens on sample collections in which the second repeats the first one's
 * reference, and follows what becomes of the refused one. Both tests start from openAfter, which
 * prepares the first report's money. In one the user then marks the refused payment as seen to, in
 * the other a later report settles it.
 */
import { cleanup, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { cardOf, heading, press } from "../../../../test-support/screens/hands";
import { openOfficeWorkspace } from "../../../../test-support/screens/office-screens";
import { owner, type SampleReport } from "../../../../test-support/workspaces/preview-workspace";

afterEach(cleanup);

const payment = (amount: string, reference: string): SampleReport => ({
  kind: "collection",
  amount,
  reference,
  photos: 0,
});

/** The office has opened the first report, so that its reference is in the book. */
const openAfter = (...reports: readonly SampleReport[]) =>
  openOfficeWorkspace(owner, {
    reports,
    async before({ runtime: { review, finance } }) {
      // The refresh has to come first: the id to prepare is taken from the rows that it leaves in
      // the snapshot.
      await review.refresh();
      await finance.prepare(review.getSnapshot().rows[0]!.claim.sourceId);
    },
  });

test("a payment that the book refuses says how it gets there, and waits until it is seen to", async () => {
  // The references differ only in case, and still count as the same.
  await openAfter(payment("500", "cash"), payment("900", "Cash"));
  await press("2 expenses and collections to decide. Open");
  await screen.findByLabelText("Status: Report again");
  screen.getByText(/ report it again, with another reference\.$/);
  expect(screen.getAllByRole("button", { name: /^Review collection/ })).toHaveLength(1);
  await press(/^Mark as seen to/);
  await press("Yes, seen to");
  await screen.findByLabelText("Status: Seen to");
  await press("Back to Today");
  await heading("Today");
  await screen.findByText("1 expense or collection to decide");
});

test("a payment that the book refuses is seen to once it was reported again", async () => {
  // The third report brings the refused 900 under a new reference, so the two left to decide are
  // the first and the third.
  await openAfter(payment("500", "cash"), payment("900", "cash"), payment("900", "OR 7"));
  await press("2 expenses and collections to decide. Open");
  expect(screen.queryByText(/^Sent twice/)).toBeNull();
  await screen.findByLabelText("Status: Seen to");
  expect(cardOf("Cash collected · Trip FIELD-001")).toContain("₱900.00");
});
