import { act, cleanup, screen, waitFor } from "@testing-library/react";
import { Text } from "react-native";
import { afterEach, expect, test, vi } from "vitest";
import { deferred } from "../../../../test-support/deferred";
import { openTab } from "../../../../test-support/screens/driver-screens";
import { button, heading, isEnabled, press, pressBack } from "../../../../test-support/screens/hands";
import { openOfficeWorkspace } from "../../../../test-support/screens/office-screens";
import { loseReceipt } from "../../../../test-support/workspaces/office-after-reports";
import { office, owner, type PreviewWorkspace } from "../../../../test-support/workspaces/preview-workspace";
import type { BillingContext } from "../../../field-protocol/billing-context";
import type { ActionIntent } from "../../../money-book/messages/source-actions";
import { DetailScreen } from "../../../ui/frames/detail-screen";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import type { OfficeScreens, OfficeTarget } from "./office-screens";

afterEach(cleanup);

/** Stands for a screen that has tests of its own: it says which one it is, and leads back. */
const standIn = (name: string) =>
  function StandIn({ onBack }: { runtime: unknown; onBack?: () => void }) {
    return (
      <DetailScreen title={name}>
        {onBack && <ReceiptAction onPress={onBack}>Back</ReceiptAction>}
      </DetailScreen>
    );
  };
const screens: OfficeScreens = {
  Dispatch: standIn("Planning"),
  CompanyTrips: standIn("All trips"),
  Team: () => <Text>Members</Text>,
  money: {
    Tab: ({ open }) => <ReceiptAction onPress={open.billing}>Customer billing</ReceiptAction>,
    Review: standIn("Decision"),
    Recovery: standIn("Recovery"),
    Billing: standIn("Billing"),
    Records: standIn("Records"),
  },
};
const tabs = () => screen.getAllByRole("tab").map((tab) => tab.textContent);

test("a user new to the office is shown around, and led only to what is there", async () => {
  await openOfficeWorkspace(office, { isNew: true, screens: { CompanyTrips: screens.CompanyTrips! } });
  await press("Skip");
  await screen.findByText("No uploaded sample reports in this company.");
  expect(tabs()).toEqual(["Review", "Trips"]);
});

test("the owner has a tab for each part of the company, and Back leads to the first of them", async () => {
  await openOfficeWorkspace(owner, { reports: [{}], screens });
  expect(tabs()).toEqual(["Today", "Trips", "Money", "Team"]);
  await press("1 delivery to review. Open");
  await heading("Review");
  expect(screen.queryByRole("tab", { selected: true })).toBeNull();
  await press("Review delivery · FIELD-003");
  await heading("Trip FIELD-003");
  await pressBack();
  await heading("Review");
  await pressBack();
  await heading("Today");
  await openTab("Team");
  await screen.findByText("Members");
});

test.each<[OfficeTarget, string, string]>([
  ["review", "Review", "Planning"],
  ["billing", "Billing", "Planning"],
  ["history", "Records", "Planning"],
  ["recovery", "Recovery", "Planning"],
])("whoever proved more on the way to %s starts there", async (initial, first, afterwards) => {
  await openOfficeWorkspace(office, { initial, screens });
  await heading(first);
  await pressBack();
  await heading(afterwards);
});

test("without their authenticator, office staff are asked for it on the way to the money", async () => {
  const onStepUp = vi.fn();
  await openOfficeWorkspace(office, {
    screens,
    onStepUp,
    async before({ runtime }) {
      const lease = { ...runtime.session.getSnapshot()!, aal: "aal1" } as const;
      runtime.session = { ...runtime.session, getSnapshot: () => lease };
    },
  });
  // Without the authenticator, the list of reports leaves out money.
  await openTab("Review");
  await press("Verify authenticator to see money");
  expect(onStepUp).toHaveBeenLastCalledWith("review");
  await openTab("Money");
  await press("Customer billing");
  expect(onStepUp).toHaveBeenLastCalledWith("billing");
});

/** Loses an approval of the signed-in user's own, as it is sent. */
async function loseApproval({ runtime }: PreviewWorkspace) {
  const { review, session } = runtime;
  await review.refresh();
  const [row] = review.getSnapshot().rows;
  runtime.arm!("before-post");
  await review.confirm(
    row!,
    session.getSnapshot()!,
    row!.claim.evidence.map(({ id }) => id),
    "",
  );
}

test("an approval that has to be checked goes before the office's planning", async () => {
  await openOfficeWorkspace(office, { reports: [{}], screens, before: loseApproval });
  await heading("Check an unconfirmed review");
  await openTab("Dispatch");
  await heading("Planning");
});

test("a money save that is not confirmed is led to from the owner's first page", async () => {
  await openOfficeWorkspace(owner, { screens, before: loseReceipt });
  await screen.findByText("Hidden until the unconfirmed money save is checked.");
  await press("A money save is not confirmed. Open");
  await heading("Recovery");
});

const DECIDE = "Review expense · FIELD-003";

test("reported money is decided on once it is known what was decided before", async () => {
  const { runtime } = await openOfficeWorkspace(office, {
    reports: [{ kind: "expense", amount: "1234.5" }],
    screens,
    async before({ runtime: { finance } }) {
      vi.spyOn(finance, "decisions").mockRejectedValue(new Error("unavailable"));
      vi.spyOn(finance, "prepare").mockRejectedValueOnce(new Error("unavailable"));
    },
  });
  await openTab("Review");
  await screen.findByText("Money decisions could not be read. Refresh before deciding.");
  screen.getByText("Money decision not checked yet");
  expect(isEnabled(DECIDE)).toBe(false);

  vi.mocked(runtime.finance.decisions).mockRestore();
  await press("Refresh reviews");
  await waitFor(() => expect(isEnabled(DECIDE)).toBe(true));
  expect(screen.queryByRole("alert")).toBeNull();
  await press(DECIDE);
  await screen.findByText("This report could not be prepared. Refresh it; no money decision was sent.");
  await press(DECIDE);
  await heading("Decision");
  await press("Back");
  await heading("Review");
  expect(await runtime.finance.decisions()).toMatchObject([{ status: "pending" }]);
});

test("while a report of money is prepared, nothing can be opened that it would take the place of", async () => {
  const { runtime } = await openOfficeWorkspace(owner, {
    reports: [{ photos: 0 }, { kind: "collection", amount: "900", reference: "DR 1", photos: 0 }],
    screens,
  });
  const { review, finance, session } = runtime;
  const pressable = () =>
    screen
      .getAllByRole<HTMLButtonElement>("button")
      .flatMap((each) => (each.disabled ? [] : each.textContent));
  await press(/^1 expense or collection to decide/);
  await act(() => review.confirm(review.getSnapshot().rows[0]!, session.getSnapshot()!, [], "Seen there"));
  await button("Record charges · Trip FIELD-003");

  const account = deferred<BillingContext>();
  const { billingContext } = runtime;
  vi.spyOn(runtime, "billingContext").mockReturnValueOnce(account.promise);
  await press(/^Review collection/);
  expect(pressable()).toEqual([]);
  const { customerId } = review.getSnapshot().rows[1]!.download;
  account.resolve(await billingContext({ kind: "allocate-receipt", sourceId: customerId }));
  await heading("First payment");

  const report = deferred<ActionIntent>();
  const { prepare } = finance;
  vi.spyOn(finance, "prepare").mockReturnValueOnce(report.promise);
  await press("They owed nothing");
  expect(pressable()).toEqual([]);
  report.resolve(await prepare(review.getSnapshot().rows[1]!.claim.sourceId));
  await heading("Decision");
});
