/*
 * Checks the list of saved costs and the ways that lead from it to other screens. Those other
 * routes show a plain text with the id they were opened with, which is how the tests see what was
 * passed on. The tests also cover paging, hiding the records while the app is in the background,
 * and the buttons that stay locked until a retained request is finished.
 */
import { act, cleanup, screen } from "@testing-library/react";
import { useLocalSearchParams } from "expo-router";
import { Text } from "react-native";
import { afterEach, expect, test, vi } from "vitest";
import CostRecordsPreview from "../../../routes/cost-records-preview";
import { allocateFuel, event, reverseFuel } from "../../../test-support/records/money";
import { approvedFuel, claimed } from "../../../test-support/records/sample-events";
import { isEnabled, press } from "../../../test-support/screens/hands";
import { goBack, openSample } from "../../../test-support/screens/sample-screens";
import { createSampleBook, type SampleBook } from "../../../test-support/workspaces/sample-book";
import { expenseTrip, sampleExpenseOffice, sampleExpenseOwner } from "../../workspaces/sample-money/fixtures";

afterEach(cleanup);
// One test replaces the document's visibility. Left in place, it would carry over into whatever
// test runs next.
afterEach(() => vi.restoreAllMocks());

/**
 * Without a parameter this reads "Opened for undefined", which the last test uses to show that no
 * id was passed.
 */
const There = () => <Text>{`Opened for ${String(useLocalSearchParams()["sourceId"])}`}</Text>;
const open = (book: SampleBook) =>
  openSample(book, "/cost-records-preview", CostRecordsPreview, {
    others: { "fuel-preview": There, "fuel-corrections-preview": There, "cost-checklist-preview": There },
  });

/** The approved fuel expense split to these trips, all of it or a part. */
const split = (lines: Readonly<Record<string, string>>) =>
  event(
    allocateFuel({
      expenseId: "fuel-1",
      lines: Object.entries(lines).map(([tripId, amountPesos]) => ({ tripId, amountPesos })),
    }),
    1,
    { actor: sampleExpenseOffice, allocationTrips: Object.keys(lines).map(expenseTrip) },
  );

test("each record leads to where it is worked on, and its list is read again afterwards", async () => {
  const book = await createSampleBook(
    ...approvedFuel("fuel-1", "1000"),
    split({ "LAB-001": "600", "LAB-002": "400" }),
    claimed("toll-1", { category: "toll", description: "Skyway", tripId: "LAB-003" }),
  );
  await open(book);
  await press("LAB-001 · Diesel");
  // The trips take 600 and 400 of the 1000, so nothing remains to allocate. There are lines to
  // correct, however, and the correction button works.
  expect(isEnabled("Allocate this fuel expense")).toBe(false);
  await press("Correct allocation (sample owner)");
  screen.getByText("Opened for fuel-1");

  // Posted while the other screen is in front. The new record can appear only if the list is read
  // again on the way back.
  await book.post(claimed("toll-2", { category: "toll", description: "Harbour road" }));
  goBack();
  // Pressing a record straight after going back also shows that the list is there, not the fuel
  // expense that was open before.
  await press("LAB-001 · Harbour road");
  await press("Back to record list");
  await press("LAB-003 · Skyway");
  // A toll has no fuel part, so the button is absent here, not merely disabled.
  expect(screen.queryByRole("button", { name: "Allocate this fuel expense" })).toBeNull();
  await press("Review this trip checklist");
  screen.getByText("Opened for LAB-003");
  goBack();
  await press("Check LAB-002 · Example Construction");
  screen.getByRole("heading", { name: "LAB-002 · Cost checklist" });
  await press("Review this trip checklist");
  screen.getByText("Opened for LAB-002");
});

test("a long list has pages, and an empty one says so", async () => {
  await open(await createSampleBook());
  screen.getByText("No saved expenses yet. Add a sample expense in Sample expenses.");
  expect(screen.queryByText(/^Page/)).toBeNull();
  // Takes the empty screen away before the second one is opened, so that the queries find one list
  // and not two.
  cleanup();

  // With 20 records to a page, 45 claims fill two pages and leave 5 for the third.
  const claims = Array.from({ length: 45 }, (_, n) => claimed(`claim-${n}`, { description: `Claim ${n}` }));
  await open(await createSampleBook(...claims));
  await press("Next records");
  await press("Next records");
  screen.getByText("Page 3 of 3");
  expect(isEnabled("Next records")).toBe(false);
  expect(screen.getAllByRole("button", { name: /Claim/ })).toHaveLength(5);

  // When the app is left, the records are hidden. Afterwards the list is at the same page.
  await press("LAB-001 · Claim 44");
  // The visibility can't be assigned on a document, so its getter is replaced. The browser's event
  // is then sent by hand, inside act, so React has drawn the change before the next check.
  const visibility = vi.spyOn(document, "visibilityState", "get");
  const turnTo = (state: DocumentVisibilityState) => {
    visibility.mockReturnValue(state);
    act(() => void document.dispatchEvent(new Event("visibilitychange")));
  };
  turnTo("hidden");
  screen.getByText("Records hidden while the app is in the background.");
  expect(screen.queryByText(/Claim 44/)).toBeNull();
  turnTo("visible");
  screen.getByText("Page 3 of 3");
  // Hiding keeps the page, but refreshing goes back to the first one.
  await press("Refresh saved records");
  await screen.findByText("Page 1 of 3");
});

test("a request under way is finished first", async () => {
  // Only 400 of the 1000 is allocated, so there is both money to allocate and a line to correct.
  // The buttons would be enabled if no request were retained, which leaves the request as the
  // reason that they aren't.
  const book = await createSampleBook(...approvedFuel("fuel-1", "1000"), split({ "LAB-002": "400" }));
  // A second reader of the same book sends the reversal. Its loss at "commit" leaves a retained
  // request, which the screen finds when it opens.
  const owner = book.open();
  await owner.read();
  book.loseNext("commit");
  await owner.submit(
    event(reverseFuel({ expenseId: "fuel-1", tripId: "LAB-002" }), 2, {
      actor: sampleExpenseOwner,
      trip: expenseTrip("LAB-002"),
    }),
  );
  await open(book);
  await press("LAB-001 · Diesel");
  expect(
    ["Allocate this fuel expense", "Correct allocation (sample owner)", "Review this trip checklist"].filter(
      isEnabled,
    ),
  ).toEqual([]);
  await press("Open original request workspace");
  // The original workspace is opened by its path alone. It finds the request in the book's data,
  // not through an id.
  screen.getByText("Opened for undefined");
});
