/*
 * Drives the cost checklist screen through its real route, over a sample book that each test fills
 * with its own events. The tests look at the screen as a user does, by the names of headings,
 * buttons and fields, and one also reads the book to count what was saved. They cover a review
 * from entry to saved result, costs that change under an open review, and a save that is cut off
 * at three moments. The remaining tests cover leaving with entries, costs too large to add up, and
 * an unknown trip.
 */
import { cleanup, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import CostChecklistPreview from "../../../routes/cost-checklist-preview";
import { at } from "../../../test-support/records/money";
import { approvedFuel } from "../../../test-support/records/sample-events";
import { pick } from "../../../test-support/screens/forms";
import { enter, entered, isEnabled, press } from "../../../test-support/screens/hands";
import { goBack, isLeft, openSample } from "../../../test-support/screens/sample-screens";
import { createSampleBook, type SampleBook } from "../../../test-support/workspaces/sample-book";

// Faking Date alone keeps the time the same in each run, while real timers go on working. The
// waiting queries such as findByText rely on those timers.
beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"], now: new Date(at(1000)) }));
afterEach(cleanup);
afterEach(() => void vi.useRealTimers());

const open = (book: SampleBook, query = "") =>
  openSample(book, `/cost-checklist-preview${query}`, CostChecklistPreview);

/**
 * The picker names include the current value, so this works only while no category is chosen and
 * the status is still at its start. After a saved review the draft is empty again, which lets the
 * same test call it a second time.
 */
async function review(category: string, status: string) {
  await pick("Cost category: Choose category", category);
  await pick("Checklist status: Missing", status);
  await enter("Checklist review reason", "All receipts are in");
  await press("Review cost status");
}

test("a category is checked off, until its costs change", async () => {
  const book = await createSampleBook(...approvedFuel("fuel-1", "1500"));
  await open(book);
  await review("Fuel", "Not applicable");
  // Fuel has approved costs of 1500, so Not applicable is refused when it is reviewed, before any
  // confirmation appears. Picking another status takes the message away.
  expect(screen.getByRole("alert").textContent).toBe("Approved costs conflict with Not applicable.");
  await pick("Checklist status: Not applicable", "Complete");
  expect(screen.queryByRole("alert")).toBeNull();
  await press("Review cost status");
  // A getBy query throws when it finds nothing, so it serves as a check without expect.
  screen.getByRole("heading", { name: "LAB-001 · Sample Builders · Fuel · Complete" });
  await press("Confirm cost review");

  await screen.findByText("Cost checklist saved locally. No financial close or cash movement.");
  screen.getByRole("heading", { name: "1 of 7 categories checked" });
  screen.getByText("Showing latest 1 of 1 saved reviews. Earlier history is retained.");
  // The button to clear goes away with the entries, so its absence shows that the saved draft was
  // emptied.
  expect(screen.queryByRole("button", { name: "Clear unsaved review" })).toBeNull();

  // Another tab has saved a cost since this one read the book.
  await review("Toll", "Not applicable");
  // This is posted after the Toll review was made, so that review rests on an older book. It isn't
  // saved: reading the records marks Fuel for another review and disables the confirmation. Going
  // back keeps the reason, so the user can review again without typing it anew.
  await book.post(...approvedFuel("fuel-2", "200", 1000));
  await press("Confirm cost review");
  await press("Read local records");
  await screen.findByRole("heading", { name: "Fuel · Review again" });
  expect(isEnabled("Confirm cost review")).toBe(false);
  await press("Back to checklist");
  expect(entered("Checklist review reason")).toBe("All receipts are in");
  await press("Review cost status");
  await press("Confirm cost review");
  await screen.findByRole("heading", { name: "Toll · Not applicable" });
});

// Each row gives the moment of the loss, the message after reading the records, and the button
// that finishes the work. After "retain" the review is still there to confirm, after "commit" the
// retained request is continued, and after "answer" the save is already found, so nothing is left
// to press.
test.for([
  ["retain", "Local expense records checked.", "Confirm cost review"],
  ["commit", "Original request retained. Review it before continuing.", "Continue original checklist"],
  ["answer", "Original request confirmed in local records.", null],
] as const)("a review that was lost at %s is saved once", async ([moment, message, next]) => {
  const book = await createSampleBook(...approvedFuel("fuel-1", "1500"));
  await open(book, "?sourceId=LAB-002");
  await review("Toll", "Not applicable");
  book.loseNext(moment);
  await press("Confirm cost review");
  await press("Read local records");
  await screen.findByText(message);
  // The costs stay in sight while a request is retained, and nothing is entered.
  screen.getByRole("heading", { name: /of 7 categories checked/ });
  // The trip can be changed only once the request is settled. In the other two rows a review or a
  // retained request still belongs to LAB-002.
  expect(isEnabled("Checklist trip: LAB-002 · Example Construction")).toBe(moment === "answer");
  if (next) await press(next);
  await screen.findByRole("heading", { name: "Toll · Not applicable" });
  // One entry in the book shows that neither confirming again nor continuing has saved the review
  // twice.
  expect((await book.read()).book.coverage).toHaveLength(1);
  expect(screen.queryByLabelText("Checklist review reason")).toBeNull();
});

// A chosen category alone counts as an unsaved entry. Going back then asks first, and after
// clearing it leaves at once.
test("only entries that would be lost hold the screen", async () => {
  await open(await createSampleBook());
  await pick("Cost category: Choose category", "Fuel");
  goBack();
  await press("Keep editing");
  expect(isLeft()).toBe(false);
  await press("Clear unsaved review");
  goBack();
  expect(isLeft()).toBe(true);
});

test("a trip whose costs can't be added up leaves the way to the others", async () => {
  // As pesos this is 9,000,000,000,000,000 centavos, just under JavaScript's largest safe integer,
  // 9,007,199,254,740,991. Each claim fits by itself, but the two together don't.
  const most = "90000000000000";
  await open(await createSampleBook(...approvedFuel("fuel-1", most), ...approvedFuel("fuel-2", most)));
  expect(screen.getByRole("alert").textContent).toBe(
    "Expense summary unavailable. Keep the saved claims; no partial total is shown.",
  );
  await pick("Checklist trip: LAB-001 · Sample Builders", "LAB-002 · Example Construction");
  expect(screen.queryByRole("alert")).toBeNull();
  screen.getByRole("heading", { name: "0 of 7 categories checked" });
});

test("a trip that the sample doesn't know shows nothing, and takes nothing", async () => {
  await open(await createSampleBook(), "?sourceId=LAB-009");
  expect(screen.getByRole("alert").textContent).toBe(
    "The selected trip is unavailable. Return to current cost records.",
  );
  // The unknown trip closes the form, so no review can be started for it.
  expect(isEnabled("Cost category: Choose category")).toBe(false);
  expect(screen.queryByRole("heading", { name: /categories checked/ })).toBeNull();
});
