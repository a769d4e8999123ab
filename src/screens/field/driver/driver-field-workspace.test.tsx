import { act, cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { Text } from "react-native";
import { afterEach, expect, test, vi } from "vitest";
import { openDriverWorkspace, openTab } from "../../../../test-support/screens/driver-screens";
import { enter, entered, isEnabled, line, press } from "../../../../test-support/screens/hands";
import { office, saveReport, secondDriver } from "../../../../test-support/workspaces/preview-workspace";
import type { DispatchCommand } from "../../../field-protocol/dispatch/commands";
import { createFieldFinancialStatus } from "../../../field/financial-status";
import { replayTour } from "../../../ui/guide/guide";
import { manilaDay, manilaHour } from "../../../ui/kit/manila-time";
import { currentScheme } from "../../../ui/theme/scheme";
import { CashTab } from "./cash-tab";
import { ReportTab } from "./report-tab";
import { TripsTab } from "./trips-tab";

afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

const REPORT = "Report delivery · FIELD-001";

const untouched = {
  isReported: () => false,
  isChanged: () => false,
  isRefused: () => false,
  news: { changes: [], trips: [] },
};

/** Reports the delivery of the first trip, as it was planned. */
async function reportDelivery() {
  await press(REPORT);
  await press("Send report");
  await press("Save and send");
}

test("a delivery that waits for signal stays reported, also in the next download", async () => {
  const { runtime, idle } = await openDriverWorkspace();
  await press("Simulate offline");
  await screen.findByText("Saved on this phone. Sends by itself when signal returns.");
  expect(
    [
      "Sync saved reports and review results",
      "Download current assignments",
      "Simulate missing reply for next upload or review",
      "Disable offline access and lock",
    ].map(isEnabled),
  ).toEqual([false, false, false, true]);
  await reportDelivery();
  await screen.findByText("Waiting to upload: 1");
  const trips = screen.getAllByRole("heading", { name: /^Trip/ }).map((trip) => trip.textContent);
  expect(trips.indexOf("Trip FIELD-001")).toBe(trips.length - 1);

  // The first try to send the report fails, so the company still lists the trip when trips are read again.
  runtime.arm!("before-post");
  await press("Restore sample connection");
  await screen.findByText(/^Your reports are saved on this phone\. The company has not answered yet/);
  await idle();
  await press("Download current assignments");
  await screen.findByText("All reports uploaded");
  expect([screen.getAllByLabelText("Status: Reported").length, isEnabled(REPORT)]).toEqual([1, false]);
});

test("a report that the company refused is counted, kept and told apart from those that wait", async () => {
  const { runtime } = await openDriverWorkspace();
  const { field } = runtime;
  await press("Simulate offline");
  const [trip] = field.getSnapshot().downloads;
  for (const outcome of ["delivered", "failed"] as const) {
    act(() => void field.begin(trip!, "delivery", field.getSnapshot().grant!));
    field.edit(field.getSnapshot().draft!, { outcome, reason: "The gate was closed" });
    await act(() => field.save(field.getSnapshot().draft!));
  }
  await screen.findByText("Waiting to upload: 2");
  await press("Restore sample connection");
  await screen.findByText("Needs attention: 1");
  screen.getByText("Waiting to upload: 0");
  act(() => replayTour(trip!.userId, trip!.companyId));
  expect(screen.queryByRole("button", { name: "Skip" })).toBeNull();

  await openTab("Report");
  screen.getByText("Saved reports · 2");
  const newestFirst = screen
    .getAllByRole("heading", { name: /^(Trip|Report kept)/ })
    .map((report) => report.textContent);
  expect(newestFirst).toEqual(["Report kept on phone", `Trip ${trip!.tripId}`]);
  screen.getByRole("heading", { name: "Report kept on phone" });
  screen.getByText("Needs attention · already reported · Original kept");
  screen.getByText(/^The Office already has a delivery report of trip FIELD-\d+\./);
  // The driver sees what the report said, and can tell the office what never arrived.
  await line("Delivery failed · No receiver named");
  fireEvent.keyUp(document.body, { key: "Escape" });
  await screen.findByRole("heading", { name: "My trips" });
});

test("an expense that was sent at once has left its trace where its driver comes back to", async () => {
  const { runtime, idle, phone } = await openDriverWorkspace();
  const { field } = runtime;
  vi.spyOn(Date, "now").mockImplementation(phone.clock.now);
  expect(screen.queryByText(/^Last report/)).toBeNull();
  const { downloads, grant } = field.getSnapshot();
  act(() => void field.begin(downloads[0]!, "expense", grant!));
  // The form lies open for half an hour.
  act(() => phone.clock.advance(1_800_000));
  field.edit(field.getSnapshot().draft!, { amount: "60", description: "Skyway" });
  await act(() => field.save(field.getSnapshot().draft!));
  await act(idle);
  screen.getByText("All reports uploaded");
  await line(`Last report: ${manilaHour(phone.clock.now())} · Toll · ₱60.00 · Trip FIELD-003`);
  // It was sent by itself. Only a driver who asks how the reports stand is answered.
  expect(screen.queryByText(/^(Queue checked|Saved on phone)/)).toBeNull();
  await press("Sync saved reports and review results");
  await screen.findByText("Queue checked. Each report shows its upload and Office review status.");
  // On the next day, it would only push the first trip off a small screen.
  vi.spyOn(Date, "now").mockImplementation(() => phone.clock.now() + 86_400_000);
  await press("Sync saved reports and review results");
  await waitFor(() => expect(screen.queryByText(/^Last report/)).toBeNull());
  screen.getByText("All reports uploaded");
});

test("money on a trip that went to somebody else doesn't wait for a decision that nobody can take", async () => {
  const { runtime, dispatchAs, idle } = await openDriverWorkspace();
  const [trip] = runtime.field.getSnapshot().downloads;
  await act(() => saveReport(runtime, 0, { kind: "expense", amount: "250", photos: 0 }));
  await act(idle);
  await openTab("Report");
  await screen.findByText("Money review: needs review");
  const assign = (driverId: string, expectedVersion: number) =>
    dispatchAs(office, { kind: "assign-trip", tripId: trip!.tripId, expectedVersion, driverId });
  await assign(secondDriver.id, 2);
  await openTab("My trips");
  await press("Download current assignments");
  await press("Sync saved reports and review results");
  // The trip stays on the phone because of its report, and must not look like the next one to drive.
  await screen.findByText("No longer your trip. Ask the Office before you drive it.");
  await openTab("Report");
  await screen.findByText("Money review: assignment changed");
  await screen.findByText(/^Report it again from another trip of this customer, /);

  await assign(trip!.userId, 3);
  await openTab("My trips");
  await press("Download current assignments");
  await openTab("Report");
  await screen.findByText("The trip is yours again. Report this money again from it, if you haven't yet.");
});

test("a delivery reported on a trip that had gone to somebody else isn't taken for done, nor driven twice", async () => {
  const { runtime, dispatchAs, idle, tokenOf } = await openDriverWorkspace();
  const [trip] = runtime.field.getSnapshot().downloads;
  const assign = (driverId: string, expectedVersion: number) =>
    dispatchAs(office, { kind: "assign-trip", tripId: trip!.tripId, expectedVersion, driverId });
  await assign(secondDriver.id, 2);
  await act(() => saveReport(runtime, 0));
  await act(idle);
  await screen.findByText("Your report can't be approved. Call the Office.");
  screen.getByLabelText("Status: Trip changed");
  expect(screen.queryByLabelText("Status: Reported")).toBeNull();
  await openTab("Report");
  await screen.findByText("This report can't be approved. Call the Office.");

  await assign(trip!.userId, 3);
  await openTab("My trips");
  await press("Download current assignments");
  await screen.findByText("You have reported this trip before. If you drove it then, only report it again.");
  await openTab("Report");
  await screen.findByText("The trip is yours again. Report it again.");

  const { sourceId } = runtime.field.getSnapshot().queue[0]!.receipt!;
  await runtime.service.seeTo(trip!.companyId, await tokenOf(office), sourceId);
  await press("Refresh saved reports");
  await screen.findByText("The Office has seen to it.");
  expect(screen.queryByText(/Report it again/)).toBeNull();
});

test("what the office changes reaches the page by itself, and stands there until the driver has read it", async () => {
  const { runtime, dispatchAs } = await openDriverWorkspace();
  const { field } = runtime;
  const [cancelled, moved] = field.getSnapshot().downloads;
  const plan = (command: DispatchCommand) => act(() => dispatchAs(office, command));
  await press(`Report delivery · ${cancelled!.tripId}`);
  await enter("Receiver name", "Mang Tony");
  await plan({ kind: "cancel-trip", tripId: cancelled!.tripId, expectedVersion: 2, reason: "Rain" });
  await plan({
    kind: "schedule-trip",
    tripId: moved!.tripId,
    expectedScheduleVersion: 0,
    workDate: "2027-03-02",
  });
  await act(() => field.read());
  await screen.findByText(/was cancelled\. Call the Office before you send this\.$/);
  expect(entered("Receiver name")).toBe("Mang Tony");
  await press("Back to my trips");
  await press("Discard");

  const isTold = async () => {
    await line(/ was cancelled$/);
    await line(/ is now for Tue, Mar 2$/);
  };
  await isTold();
  expect(screen.getAllByLabelText("Status: Changed")).toHaveLength(1);
  expect(screen.queryByText(`Trip ${cancelled!.tripId}`)).toBeNull();
  act(() => field.lock());
  await act(() => field.unlock(cancelled!));
  await isTold();
  await press("Got it");
  await waitFor(() => expect(screen.queryByRole("button", { name: "Got it" })).toBeNull());
  expect(screen.queryByLabelText("Status: Changed")).toBeNull();
});

test("the phone's owner hides the work, or ends it for good on this phone", async () => {
  const { runtime } = await openDriverWorkspace();
  const { grant } = runtime.field.getSnapshot();
  expect(currentScheme()).toBe("light");
  await press("Account and connection");
  expect(screen.queryByRole("heading", { name: "My trips" })).toBeNull();
  await act(() => runtime.field.unlock(grant!));
  await press("Disable offline access and lock");
  await press("Lock");
  await waitFor(() => expect(runtime.account.getSnapshot().kind).toBe("locked"));
  expect(await runtime.field.unlock(grant!)).toBe(false);
});

test("the driver's cash is read when its tab opens, and what is short has its minus before the peso sign", async () => {
  const { runtime } = await openDriverWorkspace();
  const { companyId, userId } = runtime.session.getSnapshot()!;
  const totals = { custodyCentavos: -123456, personalPayableCentavos: 45000, reimbursedCentavos: 0 };
  const financialStatus = createFieldFinancialStatus(runtime.field, runtime.session, async () => ({
    protocol: 1,
    companyId,
    userId,
    rows: [],
    totals,
  }));
  const work = runtime.field.getSnapshot();
  const tab = { title: "My cash", work, grant: work.grant!, isOnline: true, ...untouched };
  render(<CashTab {...tab} runtime={{ ...runtime, financialStatus }} openHistory={undefined} />);
  screen.getByText("Reading your cash…");
  await screen.findByText("-₱1,234.56");
  await line("Personal expenses still payable: ₱450.00");
});

test("trips are offered for a report in the order of their days, like the trips themselves", async () => {
  const { runtime } = await openDriverWorkspace();
  const work = runtime.field.getSnapshot();
  const days = ["2999-01-01", "2001-01-01", "2998-01-01"];
  const downloads = work.downloads.map((download, n) => ({
    ...download,
    siteName: `Gate ${n}`,
    workDate: days[n]!,
    // The phone's clock is behind, so the day is taken from the download.
    downloadedAt: "2998-01-01T00:00:00.000Z",
  }));
  const dayOf = (n: number) => (n === 2 ? "Today" : manilaDay(days[n]!));
  const tab = { title: "Report", grant: work.grant!, isOnline: true, ...untouched };
  cleanup();
  render(<ReportTab {...tab} work={{ ...work, downloads }} runtime={runtime} openHistory={undefined} />);
  const offered = screen.getAllByRole("button", { name: /^Report delivery/ }).map((each) => each.textContent);
  expect(offered).toEqual(
    [1, 2, 0].map(
      (n) => `Report delivery · ${downloads[n]!.tripId}\n${dayOf(n)} · Sample Builders · Gate ${n}`,
    ),
  );
});

test("while reports are on their way, the phone says so, and the driver works on", async () => {
  const { runtime } = await openDriverWorkspace();
  await act(() => saveReport(runtime));
  await screen.findByText("All reports uploaded");
  const now = runtime.field.getSnapshot();
  const queue = now.queue.map((record) => ({ ...record, transfer: "uncertain" as const, receipt: null }));
  const work = { ...now, queue, sending: "Sending report 1 of 1" };
  const tab = { title: "", work, grant: work.grant!, isOnline: true, ...untouched };
  cleanup();
  const { unmount } = render(<TripsTab {...tab} runtime={runtime} openHistory={undefined} />);
  screen.getByText("Sending report 1 of 1");
  expect(["Sync saved reports and review results", REPORT].map(isEnabled)).toEqual([false, true]);
  unmount();
  render(<ReportTab {...tab} runtime={runtime} openHistory={undefined} />);
  screen.getByText("Saved on phone · On its way");
  cleanup();

  // Photos take many minutes over a thin line. Meanwhile the driver can have the other reports looked at.
  const withPhotos = { ...work, sending: "", photosOnWay: queue[0]!.wire.sha256 };
  const next = render(<TripsTab {...tab} work={withPhotos} runtime={runtime} openHistory={undefined} />);
  screen.getByText("A photo is on its way. Over a weak signal it takes some minutes.");
  expect(["Sync saved reports and review results", REPORT].map(isEnabled)).toEqual([true, true]);
  next.unmount();
  render(<ReportTab {...tab} work={withPhotos} runtime={runtime} openHistory={undefined} />);
  screen.getByText("Saved on phone · On its way");
  cleanup();

  // Between two tries the report needs a check, and says that the phone does it by itself.
  render(<ReportTab {...tab} work={{ ...work, sending: "" }} runtime={runtime} openHistory={undefined} />);
  screen.getByText("Upload uncertain · Original result check required");
  screen.getByText("This phone checks it by itself.");
});

test("the driver's money records open from My cash, with signal, and Back leads there again", async () => {
  await openDriverWorkspace({ history: () => <Text>records</Text> });
  await openTab("My cash");
  await press("Your financial history");
  screen.getByText("records");
  expect(screen.queryByRole("tab")).toBeNull();
  fireEvent.keyUp(document.body, { key: "Escape" });
  await screen.findByRole("heading", { name: "My cash" });
  await openTab("My trips");
  await press("Simulate offline");
  await openTab("My cash");
  screen.getByText("Your cash shows after the next sync with signal.");
  expect(isEnabled("Your financial history")).toBe(false);
});
