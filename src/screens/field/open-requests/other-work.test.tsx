import { cleanup, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { openTab } from "../../../../test-support/screens/driver-screens";
import { button, heading, press } from "../../../../test-support/screens/hands";
import { openOfficeWorkspace } from "../../../../test-support/screens/office-screens";
import { loseReceipt } from "../../../../test-support/workspaces/office-after-reports";
import { office, owner, type PreviewWorkspace } from "../../../../test-support/workspaces/preview-workspace";

afterEach(cleanup);

/** The member assigns a trip anew, the answer is lost, and they go on to other work. */
async function loseTripSave({ runtime }: PreviewWorkspace) {
  const { dispatch, dispatchService, session } = runtime;
  const lease = session.getSnapshot()!;
  await dispatch.refresh(lease);
  const { id: tripId, version } = dispatch.getSnapshot().directory!.trips[0]!;
  await dispatch.preview({ kind: "assign-trip", tripId, expectedVersion: version, driverId: null }, lease);
  dispatchService.arm!("lost-reply");
  await dispatch.confirm(dispatch.getSnapshot().preview!);
  expect(dispatch.getSnapshot().original).not.toBeNull();
}

const NAMED = /^A trip or setup save is not confirmed yet\. Open (Trips|Dispatch) and check it /;

test("an open trip save is told of before any money is entered, and settled from there", async () => {
  await openOfficeWorkspace(owner, { before: loseTripSave });
  await button("A trip or setup save is not confirmed. Open");

  await openTab("Money");
  await screen.findByText(NAMED);
  await press("Customer billing");
  await screen.findByText(NAMED);
  await press(/^Customer account/);
  await press("Record verified office receipt");
  await screen.findByText(NAMED);
  expect(screen.queryByRole("textbox")).toBeNull();

  const openCash = async () => {
    await openTab("Money");
    await press("Money records");
    await press(/^Current cash · Sample Driver/);
    await press("Open driver cash workspace");
  };
  await openCash();
  await screen.findByText(NAMED);
  expect(screen.queryByRole("textbox")).toBeNull();
  expect(screen.queryByRole("button", { name: "Open original request recovery" })).toBeNull();

  await press("Open Trips");
  await press("Check original dispatch result");
  await screen.findByText(/^Saved/);
  await openCash();
  await screen.findByText("Enter the action details, then review.");
});

test("office staff are led to the page on which they plan trips", async () => {
  await openOfficeWorkspace(office, { before: loseTripSave });
  await openTab("Review");
  await screen.findByText(NAMED);
  await press("Open Dispatch");
  await heading("Recover original setup or dispatch save");
});

test("reported money can't be decided beside an open money save, and that is what the user is told", async () => {
  await openOfficeWorkspace(owner, {
    reports: [{ kind: "expense", amount: "250", photos: 0 }],
    before: loseReceipt,
  });
  await press(/^1 expense or collection to decide/);
  await press(/^Review expense/);
  await screen.findByText("This report could not be prepared.");
  screen.getByText(/^A customer billing save is not confirmed yet\. Open Money/);
});
