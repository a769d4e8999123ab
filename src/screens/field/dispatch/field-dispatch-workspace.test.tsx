import { cleanup, fireEvent, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { Text } from "react-native";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { definition } from "../../../../test-support/records/dispatch";
import { deliveryClaim, sealed, uuid } from "../../../../test-support/records/field";
import { openTab } from "../../../../test-support/screens/driver-screens";
import { isEnabled, line, press, pressBack } from "../../../../test-support/screens/hands";
import { openOfficeWorkspace, type OfficeDay } from "../../../../test-support/screens/office-screens";
import {
  office,
  owner,
  secondDriver,
  secondOwner,
  type PreviewWorkspace,
} from "../../../../test-support/workspaces/preview-workspace";
import type { SetupDefinition, SetupKind } from "../../../field-protocol/dispatch/setup-records";
import { emptyFieldState } from "../../../field-protocol/state";
import { tripNo } from "../../../ui/kit/trip-words";
import { officeScreens } from "../office/office-screens";

const TODAY = "2026-03-02";
const SAVED = "Saved in this local company workspace.";

// The day of the phone in memory, which the company's server goes by.
beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"], now: new Date(`${TODAY}T08:00:00+08:00`) }));
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const field = (label: string) => screen.getByLabelText<HTMLInputElement>(label);
async function fill(label: string, text: string) {
  await userEvent.clear(field(label));
  if (text !== "") await userEvent.type(field(label), text);
}
async function confirm() {
  await press("Confirm setup or dispatch save");
  await screen.findByText(SAVED);
}

/** The owner's trips, as they are after the driver's reports and the changes of another phone. */
async function openTrips(day: OfficeDay = {}) {
  const workspace = await openOfficeWorkspace(owner, day);
  await openTab("Trips");
  await screen.findByText(/^Today in Manila/);
  const directory = () => workspace.runtime.today.directory();
  return {
    ...workspace,
    directory,
    tripOf: async (id: string) => (await directory()).trips.find((trip) => trip.id === id)!,
  };
}

test("a company with nothing yet is set up, and plans its first trip", async () => {
  const { directory } = await openTrips({ firstState: emptyFieldState });
  screen.getByText("Local company work");
  await press("Plan your first trip");
  for (const hint of ["customer", "truck"])
    screen.getByText(`Create an active ${hint} in company setup first.`);
  screen.getByText("Choose a customer with an active site.");
  screen.getByText("Create an active material first.");
  await press("Discard unsaved form");

  await press("Manage company setup");
  await press("Add site");
  await fill("site name", "Taguig tower");
  screen.getByText("Create an active customer first.");
  expect(isEnabled("Review setup save")).toBe(false);
  await press("Discard unsaved form");
  for (const [kind, name, choice] of [
    ["customer", "  Santos Builders "],
    ["site", "Taguig tower", "Site customer · Santos Builders"],
    ["truck", "Truck 7", "Truck ownership · hired"],
    ["material", "Sand", "Material unit · tonne"],
  ]) {
    await press("Manage company setup");
    await press(`Add ${kind}`);
    await fill(`${kind} name`, "  ");
    expect(isEnabled("Review setup save")).toBe(false);
    await fill(`${kind} name`, name!);
    if (choice) await press(choice);
    await press("Review setup save");
    await confirm();
  }

  await press("Plan your first trip");
  expect(screen.queryByText(SAVED)).toBeNull();
  expect(field("Work date (YYYY-MM-DD)").value).toBe(TODAY);
  await press("Trip customer · Santos Builders");
  await press("Trip site · Taguig tower");
  await press("Trip truck · Truck 7");
  await press("Line 1 material · Sand (tonne)");
  await fill("Line 1 planned quantity", "12.5");
  await press("Review draft trip");
  await confirm();
  screen.getByText("Today · 1");
  const { records, trips } = await directory();
  expect(records.map(({ label, status, unit, ownership }) => [label, status, unit, ownership])).toEqual([
    ["Santos Builders", "active", null, null],
    ["Taguig tower", "active", null, null],
    ["Truck 7", "active", null, "hired"],
    ["Sand", "active", "tonne", null],
  ]);
  expect(trips).toMatchObject([
    { state: "draft", site: { label: "Taguig tower" }, lines: [{ quantity: 12_500 }] },
  ]);

  screen.getByText("Driver: Unassigned");
  await press(/^Choose a Driver for trip/);
  await press("Assign · Sample Driver");
  await confirm();
  expect(screen.queryByText("Driver: Unassigned")).toBeNull();
  screen.getByText("The driver sees this once their phone is in use and has signal.");
  screen.getByText("Driver: Sample Driver");
  await press(/^Back to trip/);
  await press("Back to setup and dispatch");
  expect(screen.queryByRole("button", { name: /^Back to trip/ })).toBeNull();
});

const setupRecord = (n: number, kind: SetupKind, details: Partial<SetupDefinition> = {}) => ({
  ...definition({ kind, label: `New ${kind}`, ...details }),
  id: uuid(n),
});
const NEW_SETUP = [
  setupRecord(1, "customer"),
  setupRecord(2, "site", { parentId: uuid(1) }),
  setupRecord(3, "truck", { ownership: "owned" }),
  setupRecord(4, "material", { unit: "m3" }),
];
/** Has a colleague add one record of each kind. */
async function addSetup({ dispatchAs }: PreviewWorkspace) {
  for (const { id: recordId, ...details } of NEW_SETUP) {
    await dispatchAs(secondOwner, { kind: "save-setup", recordId, expectedVersion: 0, definition: details });
  }
}

async function planWithSetup(
  { dispatchAs }: PreviewWorkspace,
  n: number,
  workDate: string,
  truckId = uuid(3),
) {
  const [customer, site, , material] = NEW_SETUP.map(({ id }) => ({ id, version: 1 }));
  const lines = [{ id: uuid(n + 1), material: material!, quantity: "8" }];
  const plan = { customer: customer!, site: site!, truck: { id: truckId, version: 1 }, lines, workDate };
  await dispatchAs(secondOwner, { kind: "create-trip", tripId: uuid(n), ...plan });
}

const asked = () => screen.findByRole("alertdialog", { name: "Discard this entry?" });

test("entries outlast their preview, a colleague's change and the refresh after it", async () => {
  const workspace = await openTrips({ before: addSetup });
  await press("Create draft trip");
  await press("Trip customer · New customer");
  await press("Trip site · New site");
  await press("Trip truck · New truck");
  await press("Line 1 material · New material (m3)");
  await fill("Line 1 planned quantity", "8");
  await press("Add material line");
  await press("Line 2 material · New material (m3)");
  expect(isEnabled("Review draft trip")).toBe(false);
  await press("Remove material line 2");

  await press("Review draft trip");
  await screen.findByText("Review setup or dispatch save");
  expect(screen.queryByRole("textbox")).toBeNull();
  await pressBack();
  expect(field("Line 1 planned quantity").value).toBe("8");
  expect(screen.queryByRole("alertdialog")).toBeNull();

  await press("Review draft trip");
  await screen.findByText("Review setup or dispatch save");
  const { id: recordId, label, ...truck } = NEW_SETUP[2]!;
  await workspace.dispatchAs(secondOwner, {
    kind: "save-setup",
    recordId,
    expectedVersion: 1,
    definition: { ...truck, label: `Old ${label}` },
  });
  await press("Confirm setup or dispatch save");
  await screen.findByText(/^Not saved. Company setup or trips changed/);
  await press("Refresh setup and dispatch");
  await screen.findByRole("button", { name: "Trip truck · Old New truck" });
  expect(field("Line 1 planned quantity").value).toBe("8");
  await press("Review draft trip");
  await confirm();
  expect((await workspace.directory()).trips).toHaveLength(4);
});

test("a trip that was driven after it was cancelled is planned again from its report, as it was", async () => {
  const YESTERDAY = "2026-03-01";
  const tripId = uuid(50);
  await openOfficeWorkspace(owner, {
    async before(workspace) {
      const { dispatchAs, runtime, tokenOf } = workspace;
      await addSetup(workspace);
      await planWithSetup(workspace, 50, YESTERDAY);
      await dispatchAs(secondOwner, {
        kind: "assign-trip",
        tripId,
        expectedVersion: 1,
        driverId: secondDriver.id,
      });
      const { companyId } = runtime.session.getSnapshot()!;
      const token = await tokenOf(secondDriver);
      const [download] = await runtime.service.download(companyId, token);
      await dispatchAs(secondOwner, { kind: "cancel-trip", tripId, expectedVersion: 2, reason: "Flooded" });
      const report = sealed(deliveryClaim(download!, 1, { evidence: [] }));
      await runtime.service.intake(companyId, token, report, "post");
    },
  });
  await press("1 report from an earlier assignment. Open");
  await press(`Plan again · ${tripNo(tripId)}`);
  await screen.findByText("New draft trip");
  expect([field("Line 1 planned quantity").value, field("Work date (YYYY-MM-DD)").value]).toEqual([
    "8",
    YESTERDAY,
  ]);
  // Nothing was entered yet: nobody is asked.
  await press("Discard unsaved form");
  await screen.findByText(/^Today in Manila/);
  await openTab("Today");
  await press("1 report from an earlier assignment. Open");
  await press(`Plan again · ${tripNo(tripId)}`);
  await press("Review draft trip");
  await confirm();
});

test("trips are planned for the day in sight, and one that a colleague has just planned is told", async () => {
  const workspace = await openTrips({ before: addSetup });
  const TOMORROW = "2026-03-03";
  const LATER = "2026-03-06";
  async function planTrip() {
    await press("Create draft trip");
    for (const choice of ["customer", "site", "truck"]) await press(`Trip ${choice} · New ${choice}`);
    await press("Line 1 material · New material (m3)");
    await fill("Line 1 planned quantity", "8");
    return field("Work date (YYYY-MM-DD)").value;
  }

  await fill("Show one work date (YYYY-MM-DD)", TOMORROW);
  screen.getByText("No trips for this work date.");
  expect(await planTrip()).toBe(TOMORROW);
  await press("Review draft trip");
  await screen.findByText("Review setup or dispatch save");
  expect(screen.queryByText(/^Also planned/)).toBeNull();

  await planWithSetup(workspace, 50, TOMORROW);
  await press("Confirm setup or dispatch save");
  await screen.findByText(/^Not saved. Company setup or trips changed/);
  await press("Review draft trip");
  await screen.findByText(`Also planned for this site and day: trip ${tripNo(uuid(50))} with New truck.`);
  await pressBack();
  // The same load with another truck may be the same order, too, but is less likely to.
  const { id: _id, ...truck } = setupRecord(5, "truck", { ownership: "owned", label: "Truck 9" });
  await workspace.dispatchAs(secondOwner, {
    kind: "save-setup",
    recordId: uuid(5),
    expectedVersion: 0,
    definition: truck,
  });
  await planWithSetup(workspace, 60, TOMORROW, uuid(5));
  await press("Review draft trip");
  await screen.findByText(
    `Also planned for this site and day: trip ${tripNo(uuid(50))} with New truck and 1 more.`,
  );
  await pressBack();
  await fill("Work date (YYYY-MM-DD)", LATER);
  await press("Review draft trip");
  await screen.findByText("Review setup or dispatch save");
  expect(screen.queryByText(/^Also planned|is past/)).toBeNull();
  await confirm();

  // The list still shows the other day.
  screen.getByText("Upcoming · 2");
  screen.getByText(`${LATER} · New truck`);
  await press("Show all work dates");
  expect(await planTrip()).toBe(TODAY);
  await press("Discard unsaved form");
  await fill("Show one work date (YYYY-MM-DD)", "2026-02-27");
  expect(await planTrip()).toBe(TODAY);
  await fill("Work date (YYYY-MM-DD)", "2025-03-03");
  await press("Review draft trip");
  await screen.findByText("This work date is past.");
});

test("a record is changed or archived, but not what others rely on", async () => {
  await openTrips();
  await press("Manage company setup");
  expect(screen.getAllByText(/^Original sample snapshot · Read only/)).toHaveLength(4);
  expect(screen.queryByRole("button", { name: /^Edit/ })).toBeNull();
  cleanup();

  const { directory } = await openTrips({ firstState: emptyFieldState, before: addSetup });
  await press("Manage company setup");
  await press("Edit material · New material");
  screen.getByText("m3 · Unit stays fixed for this material.");
  await press("Discard unsaved form");
  await press("Manage company setup");
  await press("Add customer");
  await fill("customer name", "new  Customer");
  await press("Review setup save");
  await screen.findByText("There is another customer with this name.");
  await pressBack();
  await press("Discard unsaved form");
  await press("Manage company setup");
  await press("Edit site · New site");
  screen.getByText("New customer");
  expect(screen.queryByRole("button", { name: /^Site customer/ })).toBeNull();
  await press("Setup status · archived");
  await press("Review setup save");
  await confirm();
  const { records } = await directory();
  expect(records.find(({ id }) => id === uuid(2))).toMatchObject({
    version: 2,
    status: "archived",
    parentId: uuid(1),
  });
});

test("a change whose answer was lost is settled before anything else", async () => {
  const { tripOf } = await openTrips();
  await press("Open trip · FIELD-001");
  await press("Simulate missing dispatch reply");
  await press("Assign · Second Sample Driver");
  await press("Confirm setup or dispatch save");
  await screen.findByText("Recover original setup or dispatch save");
  screen.getByText("Action: assign-trip");
  expect(screen.queryByRole("button", { name: /^Assign|^Simulate|^Retry/ })).toBeNull();
  await press("Check original dispatch result");
  await screen.findByText(SAVED);
  screen.getByRole("button", { name: "Create draft trip" });
  expect((await tripOf("FIELD-001")).driverId).toBe(secondDriver.id);
});

test("a change that never arrived is sent again, or given up once a colleague was faster", async () => {
  const workspace = await openTrips();
  const { dispatchService } = workspace.runtime;
  const cancel = async () => {
    await press("Open trip · FIELD-001");
    await fill("Cancellation reason", " Flooded ");
    await press("Review trip cancellation");
    dispatchService.arm!("before-post");
    await press("Confirm setup or dispatch save");
    await press("Check original dispatch result");
    await screen.findByText("Original not found. You may explicitly retry this same original.");
  };
  await cancel();
  const { version: expectedVersion } = await workspace.tripOf("FIELD-001");
  await workspace.dispatchAs(secondOwner, {
    kind: "assign-trip",
    tripId: "FIELD-001",
    expectedVersion,
    driverId: null,
  });
  await press("Retry same dispatch original");
  await press("Discard refused request");
  await userEvent.click(within(await screen.findByRole("alertdialog")).getByText("Discard refused request"));
  await screen.findByText(/^Refused request discarded/);
  // The trip has changed, and its form begins anew with it.
  screen.getByText("Unassigned");
  expect(field("Cancellation reason").value).toBe("");
  await press("Back to setup and dispatch");
  screen.getByText("Driver: Unassigned");
  expect(screen.getAllByLabelText(/^Status: /)[0]!.getAttribute("aria-label")).toBe("Status: Planned");

  await cancel();
  // All that was entered is kept with the request: nobody is asked whether to discard it.
  await openTab("Today");
  await openTab("Trips");
  await press("Check original dispatch result");
  await press("Retry same dispatch original");
  await screen.findByText(SAVED);
  expect(await workspace.tripOf("FIELD-001")).toMatchObject({
    state: "cancelled",
    cancellationReason: "Flooded",
  });
});

const headings = () => screen.getAllByRole("heading").map(({ textContent }) => textContent);

test("trips that are over stand below all others, and what a trip is planned with stands by its name", async () => {
  const { dispatchAs } = await openTrips({
    before: async (workspace) => {
      await addSetup(workspace);
      const trucks = ["Truck 10", "Truck 9", "ABC 123"].map((label, n) => ({ ...NEW_SETUP[2]!, label, n }));
      for (const { id: _, n, ...truck } of trucks) {
        const save = { recordId: uuid(20 + n), expectedVersion: 0, definition: truck };
        await workspace.dispatchAs(secondOwner, { kind: "save-setup", ...save });
      }
    },
  });
  const first = { tripId: "FIELD-001", expectedScheduleVersion: 0, workDate: "2026-03-01" };
  await dispatchAs(secondOwner, { kind: "schedule-trip", ...first });
  await dispatchAs(secondOwner, {
    kind: "cancel-trip",
    tripId: first.tripId,
    expectedVersion: 2,
    reason: "Flooded",
  });
  await press("Refresh setup and dispatch");
  await screen.findByText("Earlier · 1");
  const order = ["Unscheduled · 2", "Trip FIELD-002", "Trip FIELD-003", "Earlier · 1", "Trip FIELD-001"];
  expect(headings().slice(-5)).toEqual(order);
  await press("Create draft trip");
  const trucks = screen.getAllByRole("button", { name: /^Trip truck/ });
  expect(trucks.map(({ textContent }) => textContent)).toEqual(
    ["ABC 123", "New truck", "Truck 9", "Truck 10"].map((label) => `Trip truck · ${label}`),
  );
});

test("trips stand by their work date, and one date can be looked at alone", async () => {
  const workspace = await openTrips({
    before: async ({ dispatchAs }) => {
      for (const [place, workDate] of ["2026-03-01", TODAY, "2026-03-20"].entries()) {
        const plan = { tripId: `FIELD-00${place + 1}`, expectedScheduleVersion: 0, workDate };
        await dispatchAs(secondOwner, { kind: "schedule-trip", ...plan });
      }
    },
  });
  const shown = () => headings().slice(2);
  expect(shown()).toEqual([
    "Overdue · 1",
    "Trip FIELD-001",
    "Today · 1",
    "Trip FIELD-002",
    "Upcoming · 1",
    "Trip FIELD-003",
  ]);
  await fill("Show one work date (YYYY-MM-DD)", "2026-03-20");
  expect(shown()).toEqual(["Upcoming · 1", "Trip FIELD-003"]);
  await fill("Show one work date (YYYY-MM-DD)", "2026-03-21");
  screen.getByText("No trips for this work date.");
  await fill("Show one work date (YYYY-MM-DD)", "03/20/2026");
  screen.getByText(`Use YYYY-MM-DD, such as ${TODAY}. Until then, all work dates are shown.`);
  expect(shown()).toHaveLength(6);
  await press("Show all work dates");

  await press("Open trip · FIELD-001");
  await fill("New work date (YYYY-MM-DD)", "2026-3-4");
  screen.getByText("Use YYYY-MM-DD, within a year of today (Manila).");
  expect(isEnabled("Review work date change")).toBe(false);
  await fill("New work date (YYYY-MM-DD)", "2026-02-30");
  await press("Review work date change");
  await screen.findByText(/^Not saved. The company service did not accept this entry/);
  await press("Review clearing work date");
  await confirm();
  screen.getByText("Unscheduled · 1");
  for (let version = 2; version < 20; version += 1) {
    const workDate = version % 2 === 0 ? TODAY : null;
    await workspace.dispatchAs(secondOwner, {
      kind: "schedule-trip",
      tripId: "FIELD-001",
      expectedScheduleVersion: version,
      workDate,
    });
  }
  await press("Refresh setup and dispatch");
  await press("Open trip · FIELD-001");
  await fill("New work date (YYYY-MM-DD)", "2026-03-04");
  screen.getByText("This trip reached the 20-change work date limit.");
  expect([isEnabled("Review work date change")]).toEqual([false]);
});

test("what a delivery left over becomes a trip of its own, once", async () => {
  const { tripOf } = await openTrips({
    reports: [{ actual: ["1.5"], photos: 0 }],
    before: async ({ runtime: { review, session } }) => {
      await review.refresh();
      await review.confirm(
        review.getSnapshot().rows[0]!,
        session.getSnapshot()!,
        [],
        "No signal at the gate",
      );
    },
  });
  const { id } = await tripOf("FIELD-003");
  await press(`Open trip · ${id}`);
  screen.getByText(/^Assignment and cancellation are closed after reporting/);
  expect(screen.queryByRole("textbox")).toBeNull();
  screen.getByText("Gravel: 2.5 remaining · 0 over delivered");
  await press("Review linked remainder trip");
  await screen.findByText("Linked remainder to create");
  await confirm();
  const { remainderId } = await tripOf(id);
  expect(await tripOf(remainderId!)).toMatchObject({
    state: "draft",
    parentId: id,
    lines: [{ quantity: 2500 }],
  });
  await press(`Open trip · ${id}`);
  await line(remainderId!);
  expect(screen.queryByRole("button", { name: "Review linked remainder trip" })).toBeNull();
});

test("what was only looked at is left at once, and entries only by who agrees to lose them", async () => {
  const { tripOf } = await openTrips();
  const { id } = await tripOf("FIELD-001");
  const home = () => screen.findByRole("button", { name: "Create draft trip" });
  await press(`Open trip · ${id}`);
  await fill("Cancellation reason", "Rain");
  await userEvent.clear(field("Cancellation reason"));
  await pressBack();
  await home();
  // A change that waits for its confirmation would be lost, too.
  await press(`Open trip · ${id}`);
  await press("Review unassignment");
  await screen.findByText("Review setup or dispatch save");
  await openTab("Today");
  await userEvent.click(within(await asked()).getByText("Keep editing"));
  await pressBack();
  await pressBack();
  await home();

  await press("Create draft trip");
  await fill("Line 1 planned quantity", "12");
  await openTab("Today");
  await userEvent.click(within(await asked()).getByText("Keep editing"));
  await pressBack();
  await userEvent.click(within(await asked()).getByText("Discard"));
  await home();
});

/** Leaves an approval without its answer. */
async function loseReview({ runtime: { arm, review, session } }: PreviewWorkspace) {
  await review.refresh();
  arm!("lost-reply");
  await review.confirm(review.getSnapshot().rows[0]!, session.getSnapshot()!, [], "No signal at the gate");
}

/** Leaves a customer's payment without its answer. */
async function loseReceipt({ runtime }: PreviewWorkspace) {
  const { customers } = await runtime.billingDirectory();
  const receipt = { kind: "record-customer-receipt", sourceId: customers[0]!.id } as const;
  const action = runtime.billingAction(runtime.session.getSnapshot()!, receipt);
  await action.open();
  action.change({ date: TODAY, method: "cash", note: "Counted", amount: "900", reference: "OR 1" });
  action.change({ verified: true });
  await action.review();
  runtime.billing.arm!("lost-reply");
  await action.confirm(action.getSnapshot().confirmation!);
}

test.each([
  ["delivery-review", "Review", loseReview],
  ["financial", "Money", loseReceipt],
])(
  "work of another kind that is kept, such as a %s, goes first: the way there leads to %s",
  async (kind, page, before) => {
    const Nothing = () => null;
    const Settled = () => <Text role="heading">Money</Text>;
    const money = {
      Tab: Nothing,
      Review: Nothing,
      Billing: Nothing,
      Records: Nothing,
      Recovery: Settled,
    };
    await openOfficeWorkspace(owner, {
      reports: [{ photos: 0 }],
      before,
      screens: { ...officeScreens, money },
    });
    await openTab("Trips");
    await screen.findByText(
      `Another original ${kind} save needs reconciliation. Open ${page} and check that save before creating or changing work.`,
    );
    expect(screen.queryByRole("button", { name: "Create draft trip" })).toBeNull();
    await press(`Open ${page}`);
    await screen.findByRole("heading", { name: page });
  },
);

test("a new lease in the middle of a reading has the trips read anew", async () => {
  const { runtime, lease } = await openOfficeWorkspace(office);
  const { availability, session } = runtime;
  const refresh = await screen.findByRole("button", { name: "Refresh setup and dispatch" });
  fireEvent.click(refresh);
  queueMicrotask(() => {
    for (const online of [false, true]) availability.set({ foreground: true, online });
  });
  await waitFor(() => expect(session.getSnapshot() ?? lease).not.toBe(lease));
  await screen.findByRole("button", { name: "Create draft trip" });
});

test("a trip isn't taken from its driver, or cancelled, unwarned that their money can't be settled any more", async () => {
  await openTrips({
    reports: [{ kind: "expense", amount: "900", paymentClaim: "personal_funds", photos: 0 }],
  });
  const warning = /money for this trip isn’t settled/;
  for (const [trip, isWarned] of [
    ["FIELD-003", true],
    ["FIELD-002", false],
  ] as const) {
    await press(`Open trip · ${trip}`);
    await fill("Cancellation reason", "Site closed");
    await press("Review trip cancellation");
    await screen.findByText("Review setup or dispatch save");
    expect(screen.queryAllByText(warning)).toHaveLength(isWarned ? 1 : 0);
    await press("Back to unsaved form");
    await press("Back to setup and dispatch");
  }
});
