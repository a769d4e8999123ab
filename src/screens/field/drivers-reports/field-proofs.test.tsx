import { cleanup, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { deferred } from "../../../../test-support/deferred";
import { isEnabled, press } from "../../../../test-support/screens/hands";
import { showInHome } from "../../../../test-support/screens/home-screen";
import { drawPictures } from "../../../../test-support/screens/office-screens";
import { openOfficeAfterReports } from "../../../../test-support/workspaces/office-after-reports";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import { FieldProofs } from "./field-proofs";

beforeEach(drawPictures);
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const OPENED = "Photo opened · File integrity checked";
const VERIFIED = "Opened and verified for this reviewer";

/** An expense with two photos, over a line that carries an answer only when `answer` does. */
async function openExpenseProofs() {
  const { runtime } = await openOfficeAfterReports([{ kind: "expense", amount: "250", photos: 2 }]);
  const { finance, review } = runtime;
  const line = { answer: async () => {} };
  const openProof: typeof finance.openProof = async (...photo) => {
    const { uri, loaded } = await finance.openProof(...photo);
    return { uri, loaded: () => line.answer().then(loaded) };
  };
  const [row] = review.getSnapshot().rows as [FieldInboxRow];
  const onViewed = vi.fn();
  showInHome(() => (
    <FieldProofs
      runtime={{ ...runtime, finance: { ...finance, openProof } }}
      row={row}
      busy={false}
      onViewed={onViewed}
      financial
    />
  ));
  const [first, second] = row.claim.evidence.map(({ id }) => id);
  return { finance, line, onViewed, first, second };
}

test("a photo counts when the server has answered, also for who has closed it by then", async () => {
  const { line, onViewed, first, second } = await openExpenseProofs();
  const answer = deferred();
  line.answer = () => answer.promise;
  await press("Open expense proof 1");
  await screen.findByRole("img", { name: "Expense supporting photo" });
  await expect.poll(() => isEnabled("Zoom in")).toBe(true);
  screen.getByText("Checking and opening photo…");
  await press("Close photo");
  expect([screen.queryByText(VERIFIED), onViewed.mock.lastCall]).toEqual([null, [[]]]);
  answer.resolve();
  await screen.findByText(VERIFIED);

  for (const proof of [2, 1]) {
    await press(`Open expense proof ${proof}`);
    await screen.findByText(OPENED);
    await press("Close photo");
  }
  expect(onViewed).toHaveBeenLastCalledWith([second, first]);
});

test("a photo whose reading the server refuses is taken away, until it is opened again", async () => {
  const { finance, line, onViewed } = await openExpenseProofs();
  // As when the member's access was checked anew meanwhile.
  line.answer = async () => finance.clearProofReads();
  await press("Open expense proof 1");
  const alert = await screen.findByRole("alert");
  expect(alert.textContent).toBe(
    "Proof access could not be confirmed. Reopen the original photo before reviewing.",
  );
  expect([screen.queryByRole("dialog"), onViewed.mock.lastCall]).toEqual([null, [[]]]);

  line.answer = async () => {};
  await press("Open expense proof 1");
  await screen.findByText(OPENED);
  await press("Close photo");
  expect(screen.queryByRole("alert")).toBeNull();
});
