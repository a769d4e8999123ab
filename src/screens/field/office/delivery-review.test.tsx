import { cleanup, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openTab } from "../../../../test-support/screens/driver-screens";
import { button, isEnabled, press } from "../../../../test-support/screens/hands";
import { drawPictures, openOfficeWorkspace } from "../../../../test-support/screens/office-screens";
import { renderRoutes } from "../../../../test-support/screens/router";
import { loseReceipt } from "../../../../test-support/workspaces/office-after-reports";
import {
  office,
  owner,
  secondOwner,
  type PreviewWorkspace,
  type SampleReport,
} from "../../../../test-support/workspaces/preview-workspace";
import { FieldError } from "../../../field-protocol/field-error";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import { DeliveryReview } from "./delivery-review";

beforeEach(drawPictures);
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const REVIEW = "Review delivery · FIELD-003";
const CONFIRMED = "Office delivery review confirmed. Driver can sync to refresh its result.";
const CHECK = "Check original delivery review result";
const RETRY = "Retry the confirmed absent original review";

async function openProof(number: number) {
  await press(`Open delivery proof ${number}`);
  await screen.findByText("Photo opened · File integrity checked");
  await press("Close photo");
}
async function approve() {
  await press("Approve delivery");
  await press("Confirm approval");
}

test("the office approves a delivery once each of its photos was opened", async () => {
  await openOfficeWorkspace(office, { reports: [{ photos: 2 }] });
  await openTab("Review");
  await press(REVIEW);
  await openProof(1);
  await openProof(1);
  expect(isEnabled("Approve delivery")).toBe(false);
  await openProof(2);

  const shown = vi.fn();
  new MutationObserver(() => shown(document.body.textContent)).observe(document.body, {
    childList: true,
    subtree: true,
  });
  await approve();
  await screen.findByText(CONFIRMED);
  screen.getByLabelText("Status: Approved");
  // The approval is kept while it is sent, but nobody is told that it is unconfirmed.
  expect(shown).not.toHaveBeenCalledWith(expect.stringContaining("unconfirmed"));
});

test.each<[string, SampleReport]>([
  ["nobody's name", { receiver: "  " }],
  ["no photo", { photos: 0 }],
])("a delivery with %s is approved by the owner alone, who says why", async (_, report) => {
  const reports = [report];
  await openOfficeWorkspace(office, { reports });
  await openTab("Review");
  await press(REVIEW);
  if (report.photos !== 0) await openProof(1);
  screen.getByRole("alert");
  expect([isEnabled("Approve delivery"), screen.queryByRole("textbox")]).toEqual([false, null]);
  cleanup();

  await openOfficeWorkspace(owner, { reports });
  await press("1 delivery to review. Open");
  await press(REVIEW);
  if (report.photos !== 0) await openProof(1);
  const reason = screen.getByRole<HTMLInputElement>("textbox", { name: "Owner proof exception reason" });
  await userEvent.type(reason, " ");
  expect(isEnabled("Approve delivery")).toBe(false);
  await userEvent.type(reason, "The site called");
  await press("Back to Review");
  await press("Keep reviewing");
  await openTab("Today");
  await press("Keep editing");
  expect(reason.value).toBe(" The site called");
  await approve();
  await screen.findByText(CONFIRMED);
});

/** The office has approved a delivery, and its request was lost on the way. */
async function loseApproval() {
  const workspace = await openOfficeWorkspace(office, { reports: [{}] });
  await openTab("Review");
  await press(REVIEW);
  await openProof(1);
  workspace.runtime.arm!("before-post");
  await approve();
  await screen.findByRole("heading", { name: "Check an unconfirmed review" });
  expect(screen.queryByRole("button", { name: RETRY })).toBeNull();
  return workspace;
}

test("an approval that was lost is sent again by who has seen the photos again", async () => {
  await loseApproval();
  await press(CHECK);
  await screen.findByText("Original review was not found. Only the same original may be retried.");
  expect(isEnabled(RETRY)).toBe(false);
  await openProof(1);
  await press(RETRY);
  await screen.findByText(CONFIRMED);
});

test("an approval that a colleague was faster with is discarded", async () => {
  const { runtime, tokenOf, lease } = await loseApproval();
  await approveElsewhere(runtime, lease.companyId, await tokenOf(secondOwner));
  await press(CHECK);
  await press("Discard refused request");
  expect([screen.queryByRole("button", { name: RETRY }), screen.queryByText(/proof/)]).toEqual([null, null]);
  await press("Keep request");
  await press("Discard refused request");
  await userEvent.click((await screen.findAllByRole("button", { name: "Discard refused request" })).at(-1)!);
  await screen.findByText("Refused request discarded. Nothing was saved. New work can continue.");
  screen.getByLabelText("Status: Approved");
});

test("a report that a colleague approves while it is open is shown as approved, and no photo as broken", async () => {
  const { runtime, tokenOf, lease } = await openOfficeWorkspace(office, { reports: [{}] });
  await openTab("Review");
  await press(REVIEW);
  await approveElsewhere(runtime, lease.companyId, await tokenOf(secondOwner));
  // A hosted server answers so once the report was approved elsewhere.
  vi.spyOn(runtime.service, "openProof").mockRejectedValue(new FieldError("conflict"));
  await press("Open delivery proof 1");
  await screen.findByLabelText("Status: Approved");
  expect([screen.queryByRole("alert"), screen.queryByRole("dialog")]).toEqual([null, null]);
});

async function approveElsewhere(
  { service, review }: PreviewWorkspace["runtime"],
  companyId: string,
  token: string,
) {
  const [{ claim, receipt }] = review.getSnapshot().rows as [FieldInboxRow];
  const viewedPhotoIds = claim.evidence.map(({ id }) => id);
  for (const photoId of viewedPhotoIds) {
    await (await service.openProof(companyId, token, claim.sourceId, photoId)).loaded();
  }
  const approval = {
    protocol: 1,
    companyId,
    requestId: "another-review",
    claimId: claim.sourceId,
    expectedVersion: receipt.reviewVersion,
    viewedPhotoIds,
    exceptionReason: "",
  } as const;
  await service.review(token, approval, "post");
}

test("an approval that can't be kept beside another open save was not sent, and says so", async () => {
  const { runtime } = await openOfficeWorkspace(owner, { reports: [{}], before: loseReceipt });
  await press("1 delivery to review. Open");
  await press(REVIEW);
  await openProof(1);
  await approve();
  await screen.findByText(/^This approval was not sent\./);
  expect(runtime.review.getSnapshot().original).toBeNull();
});

test("the ticket tells of a work date that was moved after the driver saw it", async () => {
  const { runtime } = await openOfficeWorkspace(office, {
    reports: [{ outcome: "failed", reason: "No crane" }],
  });
  cleanup();
  const [row] = runtime.review.getSnapshot().rows as [FieldInboxRow];
  const download = { ...row.download, protocol: 2, workDate: "2026-05-01" } as const;
  const moved = { ...row, download, currentWorkDate: "2026-05-03" };
  renderRoutes({ index: () => <DeliveryReview runtime={runtime} row={moved} onBack={() => {}} /> });
  await waitFor(() => screen.getByText("2026-05-03 (Driver saw 2026-05-01)"));
  for (const text of ["Delivery failed", "No crane", "1 photo"]) screen.getAllByText(text);
});

test("who approves a part knows what is charged, and is led to the rest until it is planned", async () => {
  await openOfficeWorkspace(owner, { reports: [{ actual: ["1.5"] }] });
  await press("1 delivery to review. Open");
  await screen.findByText("1.5 of 4 m3 Gravel");
  await press(REVIEW);
  await openProof(1);
  await press("Approve delivery");
  screen.getByText("4 m3 planned · 1.5 m3 reported");
  screen.getByText(/^The customer is charged for what is reported/);
  await press("Confirm approval");
  await press("Plan the rest of trip FIELD-003");
  await screen.findByText("Remaining delivery");
  await openTab("Today");
  await press("1 part delivery: plan the rest. Open");
  await press("Back to setup and dispatch");
  await press("Plan the rest · FIELD-003");
  await press("Review linked remainder trip");
  await press("Confirm setup or dispatch save");
  await button(/^Choose a Driver for trip /);
  expect(screen.queryByText(/^Rest to plan/)).toBeNull();
  await openTab("Today");
  await screen.findByText(/trips? today$/);
  expect(screen.queryByText(/^1 part delivery/)).toBeNull();
});

test("a slip that could still be approved is told before, and again where it is billed", async () => {
  await openOfficeWorkspace(owner, { reports: [{ actual: ["40"] }] });
  await press("1 delivery to review. Open");
  await press(REVIEW);
  await openProof(1);
  await press("Approve delivery");
  screen.getByText("4 m3 planned · 40 m3 reported");
  screen.getByText("If it's a slip, approve it, and bill it at a lower rate.");
  await press("Confirm approval");
  await press("Record charges · Trip FIELD-003");
  await screen.findByText("4 m3 planned · 40 m3 reported");
  await openTab("Today");
  await screen.findByText("1 delivered trip not billed");
  expect(screen.queryByText(/^1 part delivery/)).toBeNull();
});

test.each([
  ["as its form began", "4", null],
  ["in part", "3", "3 of 4 m3"],
])(
  "a failed delivery with a quantity %s is approved by who knows that nothing of it is billed",
  async (_, actual, shown) => {
    const reports = [{ outcome: "failed", reason: "No crane", actual: [actual] }] as const;
    await openOfficeWorkspace(office, { reports });
    await openTab("Review");
    await press(REVIEW);
    await openProof(1);
    expect(screen.queryByText(/ of 4 m3$/)?.textContent ?? null).toBe(shown);
    await press("Approve delivery");
    screen.getByText("A failed delivery can't be billed.");
    await press("Confirm approval");
    await screen.findByText(/^Office delivery review confirmed/);
    screen.getByText("Plan a new trip if Sample Builders still wants the load.");
    expect(screen.queryByRole("heading", { name: "Trip FIELD-003 · Sample Builders" })).toBeNull();
  },
);
