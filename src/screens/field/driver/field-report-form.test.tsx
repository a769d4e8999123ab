import { act, cleanup, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import { createClock } from "../../../../test-support/clock";
import { openDriverWorkspace, openTab } from "../../../../test-support/screens/driver-screens";
import { isEnabled, line, press, refused } from "../../../../test-support/screens/hands";
import { driver, office } from "../../../../test-support/workspaces/preview-workspace";
import { steppedQuantity } from "./actual-quantity";
import { reportEntries } from "./report-entries";

afterEach(cleanup);

const field = (label: string) => screen.getByLabelText<HTMLInputElement>(label);
async function fill(texts: Record<string, string>) {
  for (const [label, text] of Object.entries(texts)) {
    await userEvent.clear(field(label));
    if (text !== "") await userEvent.type(field(label), text);
  }
}
const answer = async (button: string) =>
  userEvent.click(
    within(await screen.findByRole("alertdialog", { name: "Discard this entry?" })).getByText(button),
  );

test("a delivery is entered, looked at once more, and sent by itself", async () => {
  const { runtime, tokenOf } = await openDriverWorkspace();
  await press("Report delivery · FIELD-001");
  screen.getByText("Unscheduled");
  await press("Delivery failed");
  screen.getByText(/^If a part arrived, choose Delivered and enter how much\./);
  await press("Send report");
  await screen.findByText("Delivery reason or note is required (up to 500 characters).");
  await fill({ "Delivery reason or note": "Only half fits", "Actual Gravel (m3)": "4,5" });
  await press("Send report");
  await screen.findByText("Use a plain quantity with up to three decimals");
  expect(refused()).toEqual(["Actual Gravel (m3)"]);
  await fill({ "Receiver name": "J. Santos", "Actual Gravel (m3)": "4" });
  await press("More Gravel");
  await press("Attach a made-up proof card");
  await screen.findByRole("button", { name: "Open saved photo 1" });

  await press("Send report");
  await screen.findByText("Confirm your report");
  expect(screen.queryByText(/^Check required fields/)).toBeNull();
  await waitFor(() => expect(isEnabled("Open saved photo 1")).toBe(true));
  expect([field("Receiver name").readOnly, isEnabled("More Gravel")]).toEqual([true, false]);
  expect(screen.queryByRole("button", { name: "Take sample photo" })).toBeNull();
  await press("Save and send");

  await openTab("Report");
  await screen.findByText("Uploaded · Needs review");
  const { companyId } = runtime.session.getSnapshot()!;
  const [row] = await runtime.service.inbox(companyId, await tokenOf(office));
  expect(row!.claim).toMatchObject({
    kind: "delivery",
    payload: {
      outcome: "failed",
      receiver: "J. Santos",
      reason: "Only half fits",
      actual: [{ quantity: "5" }],
    },
    evidence: [{ mime: "image/jpeg" }],
  });
});

test("the second tap on Send report saves nothing, and the driver reads what a missing proof means", async () => {
  const clock = createClock();
  const { runtime } = await openDriverWorkspace({ pressTimers: clock });
  const tap = (name: string) => fireEvent.click(screen.getByRole("button", { name }));
  tap("Report delivery · FIELD-001");
  act(() => clock.advance(500));
  tap("Send report");
  await screen.findByText("Confirm your report");
  screen.getByText("Without a photo and a receiver, only the Owner can approve it.");
  tap("Save and send");
  expect(runtime.field.getSnapshot().draft).not.toBeNull();
  act(() => clock.advance(500));
  tap("Save and send");
  await screen.findByRole("heading", { name: "My trips" });
});

test("what the money book would never take is refused by the entry that it means, which says why", async () => {
  await openDriverWorkspace();
  await press("Report expense · FIELD-001");
  for (const [entries, refusal, marked] of [
    [{ "Amount (PHP)": "1,250" }, /^Use plain .* two decimals$/, "Amount (PHP)"],
    [
      { "Amount (PHP)": "1250.50" },
      /^Description is required \(up to 240 characters\)\.$/,
      "Expense description",
    ],
    [
      { "Expense description": "Toll", "Business date (YYYY-MM-DD)": "2999-01-01" },
      /^Business date cannot be in the future\. By the clock, today is/,
      "Business date (YYYY-MM-DD)",
    ],
  ] as const) {
    await fill(entries);
    await press("Send report");
    await screen.findByText(refusal);
    expect(refused()).toEqual([marked]);
  }
  await press("Back to my trips");
  await answer("Discard");

  await press("Report collection · FIELD-001");
  await fill({ "Amount (PHP)": "500", "Collection note": "Gate" });
  await press("Send report");
  await screen.findByText(/^Collection reference is required \(up to 60 characters\)\.$/);
  await fill({ "Collection reference": "OR#7" });
  await press("Send report");
  await screen.findByText(/Use a receipt reference of 1–60 letters/);
  expect(screen.queryByText(/^Private supporting photos/)).toBeNull();
  await fill({ "Collection reference": "OR 7" });
  await press("Send report");
  await line(/^Received cash · OR 7 · \d{4}-\d\d-\d\d$/);
  // The report has no photo, and there is signal: it is sent at once.
  await press("Save and send");
  await openTab("Report");
  await screen.findByText("Money review: needs review");
  await line("Gate · ₱500.00");
});

test("money that was paid on the day of an earlier trip gets that day by one press", async () => {
  const { runtime } = await openDriverWorkspace();
  await press("Report expense · FIELD-001");
  const draft = runtime.field.getSnapshot().draft!;
  cleanup();
  const download = { ...draft.download, workDate: "2026-01-05" };
  const Entries = reportEntries.expense;
  render(<Entries field={runtime.field} draft={{ ...draft, download }} disabled={false} />);
  expect(field("Business date (YYYY-MM-DD)").value).toBe(draft.date);
  screen.getByRole("button", { name: "Today" });
  await press("Mon, Jan 5");
  expect(field("Business date (YYYY-MM-DD)").value).toBe("2026-01-05");
});

test("the last look tells a slip: another quantity, whose money it was, a reference that is used up", async () => {
  await openDriverWorkspace();
  await press("Report delivery · FIELD-001");
  await fill({ "Actual Gravel (m3)": "40" });
  await press("Send report");
  await screen.findByText("4 m3 planned · 40 m3 reported");
  screen.getByText("Sample Builders");
  await press("Back to report entries");
  await fill({ "Actual Gravel (m3)": "4" });
  await press("Send report");
  await screen.findByText("Confirm your report");
  expect(screen.queryByText(/ planned · /)).toBeNull();
  await press("Save and send");

  await press("Report expense · FIELD-001");
  screen.getByText("Your own money: the company pays you back.");
  await press("Paid with company funds");
  await fill({ "Amount (PHP)": "60", "Expense description": "Skyway" });
  await press("Send report");
  await screen.findByText("Confirm your report");
  screen.getAllByText("The company's money, also cash that you collected.");
  await press("Save and send");

  for (const [reference, isUsed] of [
    ["cash", false],
    ["Cash ", true],
  ] as const) {
    await press("Report collection · FIELD-001");
    screen.getByText(`The receipt's own number, or FIELD-001-${isUsed ? 2 : 1} if there is none.`);
    await fill({ "Amount (PHP)": "500", "Collection note": "Gate", "Collection reference": reference });
    await press("Send report");
    await screen.findByText("Confirm your report");
    expect(screen.queryAllByText(/ stands on an earlier report\./)).toHaveLength(isUsed ? 1 : 0);
    await press("Save and send");
  }
});

test("a keystroke draws its own field alone, and leaves the caret where it was", async () => {
  const { iconsDrawn } = await openDriverWorkspace();
  await press("Report delivery · FIELD-001");
  const receiver = field("Receiver name");
  await userEvent.type(receiver, "J. Sntos");
  const before = iconsDrawn();
  await userEvent.type(receiver, "a", { initialSelectionStart: 4, initialSelectionEnd: 4 });
  expect([receiver.value, receiver.selectionStart, iconsDrawn()]).toEqual(["J. Santos", 5, before]);
});

test.each([
  ["2.5", 1, "3.5"],
  ["0.5", -1, "0"],
  ["", 1, "1"],
  ["0.1", 1, "1.1"],
  ["four", 1, "four"],
])("%s and one step of %d is %s", (text, by, expected) => expect(steppedQuantity(text, by)).toBe(expected));

test("a report takes its kind's number of photos, and goes on without one that was not finished", async () => {
  const { phone } = await openDriverWorkspace();
  await press("Report expense · FIELD-001");
  await fill({ "Amount (PHP)": "90", "Expense description": "Toll" });
  phone.camera.permission = { granted: false, mayAskAgain: true };
  await press("Take sample photo");
  await screen.findByText("Photo was not finished");
  expect([isEnabled("Send report"), isEnabled("Choose sample photo")]).toEqual([false, false]);
  await press("Resume draft without unfinished photo");
  await screen.findByText(/^Draft restored\. The unfinished photo was not attached\./);

  for (const count of [1, 2, 3]) {
    await press("Attach a made-up proof card");
    await screen.findByRole("button", { name: `Open saved photo ${count}` });
  }
  const sources = ["Take sample photo", "Attach a made-up proof card", "Choose sample photo"];
  await waitFor(() => expect(isEnabled("Send report")).toBe(true));
  expect(sources.map(isEnabled)).toEqual([false, false, false]);
  expect(field("Amount (PHP)").value).toBe("90");
});

test("a checkpoint that was not confirmed is checked before anything else", async () => {
  const { files } = await openDriverWorkspace();
  await press("Report delivery · FIELD-001");
  await fill({ "Receiver name": "J. Santos" });
  vi.spyOn(files, "open").mockRejectedValueOnce(new Error("unable to open database file"));
  await press("Attach a made-up proof card");
  await screen.findByText("Draft status needs checking");
  fireEvent.keyUp(document.body, { key: "Escape" });
  expect([isEnabled("Send report"), isEnabled("Back to my trips")]).toEqual([false, false]);
  expect(screen.queryByRole("alertdialog")).toBeNull();

  await press("Check draft checkpoint");
  await waitFor(() => expect(isEnabled("Send report")).toBe(true));
  expect(field("Receiver name").value).toBe("J. Santos");
});

test("an untouched form is left at once, and entries are given up only by who agrees to it", async () => {
  await openDriverWorkspace();
  await press("Report delivery · FIELD-001");
  await press("Back to my trips");
  await press("Report delivery · FIELD-001");
  await fill({ "Receiver name": "J." });
  await userEvent.clear(field("Receiver name"));
  fireEvent.keyUp(document.body, { key: "Escape" });
  await press("Report delivery · FIELD-001");
  await press("Delivery failed");
  fireEvent.keyUp(document.body, { key: "Escape" });
  await answer("Keep editing");
  await press("Back to my trips");
  await answer("Discard");
  await screen.findByRole("button", { name: "Report delivery · FIELD-001" });
});

test("a driver whose time runs out in the middle of a report finds it again", async () => {
  const { phone, runtime, enter, idle } = await openDriverWorkspace();
  // From now on the end of the driver's time lies between two looks at the clock.
  phone.clock.advance(500);
  await press("Download current assignments");
  await idle();
  await press("Report delivery · FIELD-001");
  await fill({ "Receiver name": "J. Santos" });
  phone.camera.permission = { granted: false, mayAskAgain: true };
  await press("Take sample photo");
  await screen.findByText("Photo was not finished");
  phone.clock.advance(8 * 60 * 60 * 1000);
  await press("Resume draft without unfinished photo");
  act(() => phone.clock.advance(500));
  expect(screen.queryByRole("heading", { name: "Report delivery" })).toBeNull();

  await runtime.account.restore();
  await enter(driver);
  await runtime.field.download();
  await screen.findByText("Photo was not finished");
  expect(field("Receiver name").value).toBe("J. Santos");
});
