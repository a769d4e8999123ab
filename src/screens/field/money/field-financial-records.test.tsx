import { cleanup, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { buttons, heading, press, pressBack } from "../../../../test-support/screens/hands";
import { showInHome } from "../../../../test-support/screens/home-screen";
import { drawPictures } from "../../../../test-support/screens/office-screens";
import {
  actOnReport,
  openOfficeAfterReports,
} from "../../../../test-support/workspaces/office-after-reports";
import { driver } from "../../../../test-support/workspaces/preview-workspace";
import { manilaDate } from "../../../basics/dates";
import { FieldFinancialRecords } from "./field-financial-records";
import { ReportedTrips } from "./reported-trips";

beforeEach(drawPictures);
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const TOLL = { kind: "expense", amount: "250", category: "toll", paymentClaim: "personal_funds" } as const;
const COLLECTION = {
  kind: "collection",
  amount: "900",
  method: "cash",
  reference: "CR 1",
  note: "Gate",
} as const;

async function openRecords(...given: Parameters<typeof openOfficeAfterReports>) {
  const office = await openOfficeAfterReports(...given);
  const onBack = vi.fn();
  const { runtime } = office;
  const show = () =>
    showInHome(() => (
      <ReportedTrips runtime={runtime}>
        <FieldFinancialRecords runtime={runtime} onBack={onBack} />
      </ReportedTrips>
    ));
  return { ...office, onBack, show };
}
async function openProof(number: number) {
  await press(`Open expense proof ${number}`);
  await screen.findByText("Photo opened · File integrity checked");
  await press("Close photo");
}

test("the office goes from a line of the history to its expense, and approves it with its photos", async () => {
  const { runtime, onBack, show } = await openRecords([{ ...TOLL, photos: 2 }]);
  await runtime.finance.prepare(runtime.review.getSnapshot().rows[0]!.claim.sourceId);
  // The office's other screens forget the reports, so this one has to be looked for.
  runtime.review.clear();
  show();
  await press("Expense history");
  await screen.findByText("Sample Driver");
  await press("Open source record");
  await press("Open expense review");
  await openProof(1);
  await openProof(2);
  screen.getByText("Reported by Sample Driver");
  await press("Approve expense");
  await press("Review expense decision");
  await screen.findByText(/^Review note is required/);

  const note = screen.getByLabelText("Expense review note");
  await userEvent.type(note, "Receipts match");
  expect(screen.getAllByText("Open this proof before approval")).toHaveLength(2);
  await press("Review expense decision");
  await screen.findByText("Open every supporting photo before approval.");
  await openProof(2);
  await openProof(1);
  await press("Review expense decision");
  await press("Confirm financial action");
  await screen.findByText("Original action confirmed. Return to source records for current totals.");

  await pressBack();
  await heading("Source record");
  await pressBack();
  await press("Review reimbursement");
  await screen.findByText("Approved personal expense:");
  await press("Back to financial history");
  await press("Back to financial history");
  await press("Back to Money");
  expect(onBack).toHaveBeenCalledOnce();
});

test("each line of a history leads to the records behind it", async () => {
  const office = await openRecords([TOLL, { ...TOLL, amount: "80" }, COLLECTION]);
  const date = manilaDate(office.phone.clock.now());
  await actOnReport(office, 0, { decision: "approved", note: "Seen" });
  await actOnReport(office, 2, { decision: "approved", note: "Counted" });
  const paid = { total: "100", method: "cash", date, reference: "RB 1", note: "Paid" } as const;
  await actOnReport(office, 0, paid, { view: "reimbursement", action: "record-reimbursement" });
  await office.runtime.finance.prepare(office.runtime.review.getSnapshot().rows[1]!.claim.sourceId);
  office.show();

  await press("Expense history");
  await screen.findAllByRole("button", { name: "Open source record" });
  expect(buttons().filter((name) => name?.startsWith("Review "))).toEqual([
    "Review trip cost checklist",
    "Review trip cost checklist",
    "Review reimbursement",
  ]);
  await pressBack();

  for (const [history, line] of [
    ["Collection history", "Reported collection:"],
    ["Cash statement · Sample Driver", "Balance after this record:"],
    ["Reimbursements · Sample Driver", "Remaining payable:"],
  ] as const) {
    await press(history);
    // Amounts alone don't say whose they are.
    for (const owner of history.split(" · ").slice(1)) await heading(owner);
    await screen.findByText(/^Sample \w+ · Trip FIELD-\d+$/);
    await press("Open source record");
    await screen.findByText(line);
    await pressBack();
    await screen.findByRole("button", { name: "Open source record" });
    await pressBack();
  }
  await press("Current cash · Sample Driver");
  await screen.findByText("Current tracked cash:");
  screen.getByText("₱900.00");
});

test("a driver reads their own records, with signal alone", async () => {
  const { runtime, show } = await openRecords([TOLL], driver);
  show();
  await heading("Your financial history");
  expect(buttons()).toEqual([
    "Expense history",
    "Collection history",
    "Your cash statement",
    "Your reimbursement history",
    "Back to Money",
  ]);
  await press("Expense history");
  await screen.findByText("Reports that the Office hasn't opened yet aren't counted.");
  await pressBack();
  await press("Your cash statement");
  await heading("Driver cash statement");

  runtime.availability.set({ foreground: true, online: false });
  await heading("Financial history locked");
  runtime.availability.set({ foreground: true, online: true });
  await heading("Your financial history");
});
