import { cleanup, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { enter, isEnabled, line, press } from "../../../../test-support/screens/hands";
import { showInHome } from "../../../../test-support/screens/home-screen";
import { drawPictures } from "../../../../test-support/screens/office-screens";
import {
  actOnReport,
  loseReceipt,
  openOfficeAfterReports,
} from "../../../../test-support/workspaces/office-after-reports";
import type { ReviewDecision } from "../../../money-book/model/commands";
import { FieldFinancialAction } from "../money/field-financial-action";
import { FieldRecoveryEntry } from "./field-recovery-entry";

beforeEach(drawPictures);
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const RETRY = "Review original retry";

/** A decision on an expense with two photos was lost as it was sent, and the server said that it has none. */
async function loseDecision(decision: ReviewDecision) {
  const office = await openOfficeAfterReports([{ kind: "expense", amount: "250", photos: 2 }]);
  const { runtime } = office;
  runtime.finance.arm!("before-post");
  await actOnReport(office, 0, { decision, note: "Seen" });
  // In its next run, the app has to find out which photos the decision was about.
  runtime.review.clear();
  showInHome(() => <FieldRecoveryEntry runtime={runtime} onBack={() => {}} />);
  await press("Check local result");
  await screen.findByRole("button", { name: RETRY });
  // An id alone doesn't tell which expense it was.
  await line(/^Skyway · ₱250\.00 · Trip FIELD-/);
  return runtime;
}
async function sendAgain() {
  await press(RETRY);
  await press("Retry original request");
  await screen.findByText("Original request confirmed");
}

test("an approval that was lost is sent again by who has seen each photo again", async () => {
  const { finance } = await loseDecision("approved");
  for (const number of [1, 2]) {
    expect(isEnabled(RETRY)).toBe(false);
    await press(`Open expense proof ${number}`);
    await screen.findByText("Photo opened · File integrity checked");
    await press("Close photo");
  }
  await sendAgain();
  expect(await finance.decisions()).toMatchObject([{ status: "approved", version: 2 }]);
});

test("a customer's payment whose answer was lost stands in the way of a decision, and is settled first", async () => {
  const office = await openOfficeAfterReports([{ kind: "expense", amount: "250", photos: 0 }]);
  const { runtime } = office;
  const intent = await runtime.finance.prepare(runtime.review.getSnapshot().rows[0]!.claim.sourceId);
  await loseReceipt(office);
  showInHome(() => <FieldFinancialAction runtime={runtime} intent={intent} onBack={() => {}} />);
  // The open request is named before anything is entered.
  const [told] = await screen.findAllByRole("alert");
  expect(told!.textContent).toBe(
    "A customer billing save is not confirmed yet. Check it before you enter anything new.",
  );
  await press("Open original request recovery");
  await press("Check local result");
  await screen.findByText("Original request confirmed");
  await press("Back to source record");
  await press("Read current action source");
  await screen.findByText("Enter the action details, then review.");
});

test("a decision that was saved is confirmed on its own page, too", async () => {
  const { runtime } = await openOfficeAfterReports([{ kind: "expense", amount: "250", photos: 0 }]);
  const intent = await runtime.finance.prepare(runtime.review.getSnapshot().rows[0]!.claim.sourceId);
  showInHome(() => <FieldFinancialAction runtime={runtime} intent={intent} onBack={() => {}} />);
  await press("Approve expense");
  await enter("Expense review note", "Receipt matches");
  await press("Review expense decision");
  await press("Confirm financial action");
  await press("Open original request recovery");
  await screen.findByText("Original request confirmed");
});

test("a rejection that was lost is sent again at once", async () => {
  const { finance } = await loseDecision("rejected");
  expect(screen.queryByRole("button", { name: /proof/ })).toBeNull();
  await sendAgain();
  expect(await finance.decisions()).toMatchObject([{ status: "rejected" }]);
});
