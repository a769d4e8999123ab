/*
 * Tests the money records screen: the way from a list through one record to the screen that acts
 * on it, and what is hidden when the app is away or a request is retained. Books are filled with
 * generated driver advances or a single report. The destination routes are replaced by a component
 * that prints the record id it was given, which shows what the screen passed along.
 */
import { act, cleanup, screen } from "@testing-library/react";
import { useLocalSearchParams } from "expo-router";
import { Text } from "react-native";
import { afterEach, expect, test, vi } from "vitest";
import MoneyRecordsPreview from "../../../routes/money-records-preview";
import { event, recordDriverCash, submitCollection } from "../../../test-support/records/money";
import { paid } from "../../../test-support/records/sample-events";
import { isEnabled, press } from "../../../test-support/screens/hands";
import { goBack, openSample } from "../../../test-support/screens/sample-screens";
import { createSampleBook, type SampleBook } from "../../../test-support/workspaces/sample-book";
import {
  cashDrivers,
  collectionContext,
  sampleExpenseDriver,
  sampleExpenseOffice,
} from "../../workspaces/sample-money/fixtures";

afterEach(cleanup);
// Undoes the spy on document visibility, so that a test which hid the app doesn't leave the next
// one hidden.
afterEach(() => void vi.restoreAllMocks());

function Destination() {
  // A screen opened without a sourceId prints "About no record", which tells a plain visit from
  // one about a record.
  const { sourceId = "no record" } = useLocalSearchParams<{ sourceId?: string }>();
  return <Text>{`About ${sourceId}`}</Text>;
}
const open = (book: SampleBook) =>
  openSample(book, "/money-records-preview", MoneyRecordsPreview, {
    others: { "cash-review-preview": Destination, "customer-receipts-preview": Destination },
  });

const [, secondDriver] = cashDrivers;
/**
 * Builds the same numbered advances on each call, counting references from 1 and events from 0:
 * advances(2) gives CA 1 as event 0 and CA 2 as event 1. A test can therefore slice off the ones
 * it has not posted yet.
 */
const advances = (count: number) =>
  Array.from({ length: count }, (_, n) =>
    event(
      recordDriverCash({ requestId: `cash-${n + 1}`, reference: `CA ${n + 1}`, driverId: secondDriver.id }),
      n,
      { actor: sampleExpenseOffice, cashDriver: secondDriver },
    ),
  );

function show(state: DocumentVisibilityState) {
  // The getter must answer with the new state before the event is sent, because listeners read it
  // when the event arrives.
  vi.spyOn(document, "visibilityState", "get").mockReturnValue(state);
  act(() => void document.dispatchEvent(new Event("visibilitychange")));
}

test("each record leads to where it is acted on, and the list is read again after that", async () => {
  const book = await createSampleBook(...advances(21));
  await open(book);
  screen.getByText("No saved records in this group.");
  expect(isEnabled("Collection reports")).toBe(false);
  await press("Driver cash entries");
  screen.getByRole("heading", { name: "Driver cash entries · 21" });
  await press("Next money records");
  screen.getByText("Page 2 of 2");
  await press("Cash advance · CA 21");
  screen.getByRole("heading", { name: "Second Sample Driver" });
  await press("Open cash workspace for this driver");
  screen.getByText("About cash-21");
  // Events 0 to 20 are already in the book, so slice(21) posts just the 22nd. Going back gives the
  // screen focus, which reads anew and returns to the first page.
  await book.post(...advances(22).slice(21));
  goBack();
  await screen.findByRole("heading", { name: "Driver cash entries · 22" });
  screen.getByText("Page 1 of 2");
});

test("nothing is shown while the app is away, and what was saved meanwhile is there after it", async () => {
  const book = await createSampleBook(...advances(1));
  await open(book);
  await press("Driver cash entries");
  await press("Cash advance · CA 1");
  show("hidden");
  screen.getByText("Records hidden while the app is in the background.");
  expect(screen.queryByText("Second Sample Driver")).toBeNull();
  expect(isEnabled("Refresh money records")).toBe(false);
  // Saved while hidden. The chosen group survives the absence, so its heading counts 2 without
  // being picked again, while the selected record is dropped.
  await book.post(...advances(2).slice(1));
  show("visible");
  await screen.findByRole("heading", { name: "Driver cash entries · 2" });
});

test("a retained request hides all records, and leads to where it is settled", async () => {
  const book = await createSampleBook();
  const other = book.open();
  await other.read();
  book.loseNext("commit");
  await other.submit(paid("OR-1", "10"));
  await open(book);
  expect(screen.queryByRole("button", { name: "Driver cash entries" })).toBeNull();
  await press("Open original request workspace");
  screen.getByText("About no record");
});

test("a report whose trip the sample doesn't know is not shown in part", async () => {
  // The facts of a known trip are reused under another trip id. The list prints what the report
  // itself says, so the entry appears, but its detail can't be worked out and the alert takes its
  // place.
  const facts = collectionContext("LAB-001");
  const tripId = "LAB-009";
  const reported = event(submitCollection({ tripId, customerId: facts.receiptCustomer.id }), 0, {
    actor: sampleExpenseDriver,
    ...facts,
    collectionTrip: { ...facts.collectionTrip, id: tripId },
  });
  await open(await createSampleBook(reported));
  await press("LAB-009 · CR 7 · pending");
  expect(screen.getByRole("alert").textContent).toMatch(/^This source is unavailable/);
  await press("Back to money record list");
  screen.getByRole("heading", { name: "Collection reports · 1" });
});
