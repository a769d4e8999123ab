/*
 * Drives the record screen inside the home, against a test office where a driver has reported one
 * expense. openExpense prepares the office, the controller and the selection, but leaves rendering
 * to `show`, so that a test can first bring about a state such as a request without a reply. The
 * tests then work through buttons and visible texts.
 */
import { cleanup, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { press } from "../../../test-support/screens/hands";
import { showInHome } from "../../../test-support/screens/home-screen";
import { openOfficeAfterReports } from "../../../test-support/workspaces/office-after-reports";
import type { ActionIntent } from "../../money-book/messages/source-actions";
import { SourceRecordWorkspace } from "./source-record-workspace";

afterEach(cleanup);

/** The owner has opened the record of an expense that a driver reported. */
async function openExpense() {
  const office = await openOfficeAfterReports([{ kind: "expense", amount: "1250", description: "Skyway" }]);
  const { runtime, lease } = office;
  // One report was made, so the first row is the expense.
  const [row] = runtime.review.getSnapshot().rows;
  const { view, sourceId } = await runtime.finance.prepare(row!.claim.sourceId);
  const controller = runtime.financialNavigation(lease);
  const onAction = vi.fn<(intent: ActionIntent) => void>();
  const selection = { view, sourceId };
  const show = () =>
    showInHome(() => (
      <SourceRecordWorkspace controller={controller} selection={selection} onAction={onAction} />
    ));
  return { ...office, selection, onAction, show };
}

test("a record is read, and leads to what it allows", async () => {
  const { selection, onAction, show } = await openExpense();
  show();
  await screen.findByText("₱1,250.00");
  screen.getByRole("heading", { name: "Skyway" });
  screen.getByText("Current source checked. Each action checks it again.");
  await press("Open expense review");
  // The record is read again before onAction is called, so the call may come after the press has
  // finished and is polled for.
  await expect.poll(() => onAction).toHaveBeenCalledWith({ ...selection, action: "review" });
});

test("nothing is done with a record before the request under way is settled", async () => {
  const { runtime, lease, selection, show } = await openExpense();
  const action = runtime.financialAction(lease, { ...selection, action: "review" });
  await action.open();
  action.change({ decision: "rejected", note: "No receipt" });
  await action.review();
  // Armed after the review and right before confirm(), so that the reply that gets lost is the one
  // to the sent decision.
  runtime.finance.arm!("lost-reply");
  await action.confirm(action.getSnapshot().confirmation!);

  show();
  await press("Open original request recovery");
  // Recovery has replaced the record screen here, so no second action can be started beside the
  // open request.
  expect(screen.queryByRole("button", { name: "Open expense review" })).toBeNull();
  await press("Check local result");
  await screen.findByText("Original request confirmed");
  await press("Back to source record");
  await screen.findByText("Refresh to read the source again.");
  await press("Refresh source record");
  // The rejection was recorded although its reply was lost, so the expense, once read again,
  // allows nothing more.
  await screen.findByText("No action is available for this source in its current state.");
});

test("a phone that was left shows nothing of the record until it is read again", async () => {
  const { phone, show } = await openExpense();
  show();
  await screen.findByText("₱1,250.00");
  phone.moveTo("background");
  await screen.findByText("Source view locked. Confirm your current account and verification, then refresh.");
  // Checked only after the lock message has appeared; the amount was visible before the phone went
  // to the background.
  expect(screen.queryByText("₱1,250.00")).toBeNull();
});
