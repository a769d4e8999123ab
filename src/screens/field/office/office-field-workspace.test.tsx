import { cleanup, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { isEnabled, press } from "../../../../test-support/driver-screens";
import { office } from "../../../../test-support/field-workspace";
import { drawPictures, openOfficeWorkspace } from "../../../../test-support/office-screens";

beforeEach(drawPictures);
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

async function openProof(number: number) {
  await press(`Open delivery proof ${number}`);
  await screen.findByText("Photo opened · File integrity checked");
  await press("Close photo");
}

test("the office approves a delivery once each of its photos was opened", async () => {
  const { runtime } = await openOfficeWorkspace(office, { reports: [{ photos: 2 }] });
  await press("Skip");
  await press("Review delivery · FIELD-003");
  screen.getByRole("heading", { name: "Trip FIELD-003" });
  await openProof(1);
  expect(isEnabled("Approve delivery")).toBe(false);
  await openProof(2);
  await press("Approve delivery");
  await press("Confirm approval");
  await screen.findByText("Office delivery review confirmed. Driver can sync to refresh its result.");
  screen.getByLabelText("Status: Approved");
  expect(runtime.review.getSnapshot().original).toBeNull();
});
