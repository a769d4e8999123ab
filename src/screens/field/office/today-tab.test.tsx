import { act, cleanup, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { deferred } from "../../../../test-support/deferred";
import { press } from "../../../../test-support/screens/hands";
import { openOfficeWorkspace } from "../../../../test-support/screens/office-screens";
import {
  owner,
  secondOwner,
  type PreviewWorkspace,
} from "../../../../test-support/workspaces/preview-workspace";
import type { FinancialDecision } from "../../../field-server/money/financial-service";
import { NOT_CONFIRMED } from "../../../field/office/review-controller";
import { FinancialError } from "../../../money-book/financial-error";
import { uiManilaToday } from "../../../ui/kit/work-dates";
import { moneyPosition, type CompanyMoney } from "../money/company-money";

afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

const DAY_MS = 86_400_000;
const unpriced = { total: 1, archived: 0 };
const followUp = {
  rows: [
    { kind: "customer", label: "Santos Builders", outstanding: 100_000, unapplied: 0 },
    { kind: "customer", label: "Reyes Cement", outstanding: 0, unapplied: 20_000 },
    { kind: "driver", label: "Ben", cash: -5000 },
    { kind: "driver", label: "Ana", cash: 0 },
  ],
} as unknown as CompanyMoney["followUp"];

test("what customers owe and what drivers hold are sums of the whole company", () => {
  expect(moneyPosition({ followUp, unpriced })).toEqual({
    owed: 100_000,
    unapplied: 20_000,
    customers: 1,
    cash: -5000,
    unbilled: 1,
  });
});

/** Plans each of the sample trips so many days from today. */
async function schedule({ runtime }: PreviewWorkspace, ...days: readonly number[]) {
  const { today } = runtime;
  const directory = await today.directory();
  const schedules = directory.trips.map(({ id: tripId }, place) => {
    const workDate = uiManilaToday(Date.now() + days[place]! * DAY_MS);
    return { tripId, workDate, version: 1 };
  });
  vi.spyOn(today, "directory").mockResolvedValue({ ...directory, schedules });
}

test("the owner reads at one glance where the company stands, without all of its reports", async () => {
  const { runtime } = await openOfficeWorkspace(owner, {
    async before(workspace) {
      const { today } = workspace.runtime;
      const { companyId } = workspace.runtime.session.getSnapshot()!;
      vi.spyOn(today, "money").mockResolvedValue({
        pending: false,
        companyId,
        followUp,
        unpriced,
        chargedNothing: ["trip-1", "trip-2"],
      });
      vi.spyOn(today, "inbox");
      const { id: tripId, version: expectedVersion } = (await today.directory()).trips[1]!;
      const takeBack = { kind: "assign-trip", tripId, expectedVersion, driverId: null } as const;
      await workspace.dispatchAs(secondOwner, takeBack);
      await schedule(workspace, -2, 0, 3);
    },
  });
  await screen.findByText("Owed by customers · 1 customer");
  for (const text of ["₱1,000.00", "₱200.00", "-₱50.00", "2 trips", "1 delivered trip not billed"])
    screen.getByText(text);
  await screen.findByText("1 trip today");
  screen.getByText("1 without a Driver · 1 overdue · 1 coming up");
  expect(runtime.today.inbox).not.toHaveBeenCalled();
});

test("balances of another company, or that can't be read, are never shown", async () => {
  for (const money of [
    async () => ({ pending: false, companyId: "another", followUp, unpriced }) as const,
    () => Promise.reject(new FinancialError("mfa_required")),
  ]) {
    await openOfficeWorkspace(owner, {
      before: async ({ runtime }) => vi.spyOn(runtime.today, "money").mockImplementation(money),
    });
    await screen.findByText("Balances could not be read. Nothing old or partial is shown.");
    await screen.findByText("Nothing needs you right now.");
    cleanup();
  }
});

test("reports that could not be read are no sign that nothing waits for the owner", async () => {
  const { runtime } = await openOfficeWorkspace(owner, {
    reports: [{}],
    async before({ runtime: { review } }) {
      const unread = { ...review.getSnapshot(), message: NOT_CONFIRMED };
      vi.spyOn(review, "getSnapshot").mockReturnValue(unread);
    },
  });
  await press("Driver reports could not be checked. Open");
  await screen.findByText("Driver reports could not be read. Refresh to try again.");
  vi.mocked(runtime.review.getSnapshot).mockRestore();
  await press("Refresh reviews");
  await press("Review delivery · FIELD-003");
});

test("reported money waits for the owner once it is known what was decided, and not before", async () => {
  const read = deferred<readonly FinancialDecision[]>();
  const { runtime } = await openOfficeWorkspace(owner, {
    reports: [{ kind: "expense", amount: "90" }, {}],
    before: async ({ runtime: { finance } }) => vi.spyOn(finance, "decisions").mockReturnValue(read.promise),
  });
  await screen.findByText("1 delivery to review");
  screen.getByText("Checking what needs you…");
  expect(screen.queryByText(/to decide$/)).toBeNull();

  const { sourceId } = runtime.review.getSnapshot().rows[0]!.claim;
  await act(async () => read.resolve([{ sourceId, status: "approved", version: 2 }]));
  expect(screen.queryByText("Checking what needs you…")).toBeNull();
  expect(screen.queryByText(/to decide$/)).toBeNull();
});

test("money of a trip that was cancelled or assigned anew is no decision, and is led to with its reason", async () => {
  await openOfficeWorkspace(owner, {
    reports: [
      {},
      { kind: "expense", amount: "90" },
      { kind: "expense", amount: "80" },
      { kind: "expense", amount: "70" },
    ],
    async before({ runtime, dispatchAs }) {
      await runtime.review.refresh();
      const [, cancelled, renewed] = runtime.review.getSnapshot().rows.map(({ download }) => download.tripId);
      await dispatchAs(secondOwner, {
        kind: "cancel-trip",
        tripId: cancelled!,
        expectedVersion: 2,
        reason: "Flooded",
      });
      const { driverId } = (await runtime.today.directory()).trips.find(({ id }) => id === renewed)!;
      for (const [expectedVersion, next] of [
        [2, null],
        [3, driverId],
      ] as const) {
        await dispatchAs(secondOwner, {
          kind: "assign-trip",
          tripId: renewed!,
          expectedVersion,
          driverId: next,
        });
      }
    },
  });
  await screen.findByText("1 expense or collection to decide");
  await press("2 reports from an earlier assignment. Open");
  await screen.findByText("The trip changed after this report. Now it is cancelled.");
  screen.getByText("The trip changed after this report. Now the same Driver has it again.");
  const stamps = screen.getAllByLabelText(/^Status: /).map((stamp) => stamp.getAttribute("aria-label"));
  expect(stamps).toEqual([
    "Status: Trip changed",
    "Status: Trip changed",
    "Status: For review",
    "Status: For review",
  ]);
  expect(screen.getAllByRole("button", { name: /^Review expense/ })).toHaveLength(1);

  await press(/^Mark as seen to · FIELD-002$/);
  await press("Not yet");
  await press(/^Mark as seen to · FIELD-002$/);
  await press("Yes, seen to");
  await screen.findByText(/^Seen to · /);
  await press("Back to Today");
  await screen.findByText("1 report from an earlier assignment");
});
