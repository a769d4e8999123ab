/*
 * Runs the trip workspace as a whole, from its forms through the save workflow to the list. The
 * helpers build on each other: open a workspace, begin a draft, save a trip, so that a test can
 * start at the point it is about. Tests of drivers put the company workspace together by hand,
 * because they decide what the directory answers. Two workspaces over the same lab stand for a
 * phone that was left and taken up again.
 */
import { expect, test } from "vitest";
import { createLab } from "../../../../test-support/workspaces/lab-trips";
import { createTripWorkflow } from "../../../trips/workflow";
import { dispatchSamples, sampleTripScope } from "../../../workspaces/lab/dispatch-samples";
import type { DriverEntry } from "./driver-directory";
import { createSampleTripWorkspace } from "./sample-trip-workspace";
import { createCompanyTripWorkspace, type TripWorkspaceOptions } from "./trip-workspace";

const [customer, otherCustomer] = dispatchSamples.customers;
/**
 * Has to belong to the first customer: otherwise the picker would filter it out and no draft made
 * here could be saved.
 */
const [site] = dispatchSamples.sites;
const [truck] = dispatchSamples.trucks;
/**
 * The two differ in their unit: sand takes 2.5, while blocks go by whole pieces and refuse it.
 */
const [sand, blocks] = dispatchSamples.materials;

type Workspace = ReturnType<typeof createSampleTripWorkspace>;

/**
 * A test passes its own lab when a second workspace must find the same trips and requests, or when
 * `newId` is replaced.
 */
async function openSamples(trips = createLab()) {
  const workspace = createSampleTripWorkspace(trips);
  await workspace.open();
  return workspace;
}

async function pick(
  { editor }: Pick<Workspace, "editor">,
  kind: "customer" | "site" | "truck" | "material",
  id: string,
  lineKey?: number,
) {
  // The page has to be there first, since `choose` takes only a record that the picker holds and
  // ignores any other id.
  await editor.choices(kind, lineKey);
  editor.choose(id);
}
/**
 * Keys count on from draft to draft, so a line is found by its place. This throws when no draft is
 * open.
 */
const lineKey = ({ editor }: Pick<Workspace, "editor">, place = 0) =>
  editor.getSnapshot().draft!.lines[place]!.key;

/** A draft that lacks nothing but its quantity. */
async function beginTrip(workspace: Workspace, material = sand!) {
  workspace.beginDraft();
  // The customer comes before the site: without one no sites are offered, and choosing one empties
  // the site.
  await pick(workspace, "customer", customer!.id);
  await pick(workspace, "site", site!.id);
  await pick(workspace, "truck", truck!.id);
  await pick(workspace, "material", material.id, lineKey(workspace));
}
async function planTrip(workspace: Workspace) {
  await beginTrip(workspace);
  workspace.editor.setQuantity(lineKey(workspace), "2.5");
  await workspace.editor.save();
  // Makes the workflow ready for another save and reads the list again, so that the new trip is
  // found in `records`.
  await workspace.finish();
}

test("a draft says what it lacks, one thing at a time", async () => {
  const workspace = await openSamples();
  const { editor } = workspace;
  // The saves in this test are refused before they reach the controller, so the same draft can be
  // worked on afterwards.
  const error = async () => {
    await editor.save();
    return editor.getSnapshot().error;
  };
  workspace.beginDraft();
  expect(await error()).toBe("Choose a customer, matching delivery site and truck.");
  await editor.choices("site");
  expect(editor.getSnapshot().picker).toBeNull();
  // `beginTrip` wants a draft of its own, and none is begun while this one is open.
  editor.close();
  await beginTrip(workspace);
  editor.addLine();
  editor.setQuantity(lineKey(workspace), "2.5");
  expect(await error()).toBe("Choose material for line 2.");
  await pick(workspace, "material", blocks!.id, lineKey(workspace, 1));
  editor.setQuantity(lineKey(workspace, 1), "2.5");
  expect(await error()).toBe("Check quantity on line 2. Use whole pieces.");
  // Another customer empties the site, which belonged to the one before.
  await pick(workspace, "customer", customer!.id);
  // The site goes even when the same customer is chosen again, as a choice isn't compared with the
  // one before.
  expect(editor.getSnapshot().draft!.site).toBeNull();
  await pick(workspace, "customer", otherCustomer!.id);
  await editor.choices("site");
  expect(editor.getSnapshot().picker!.records.map(({ label }) => label)).toEqual(["Sample South Site"]);
});

// The form of the text counts, not only its worth: "1.0000" is refused for its fourth decimal and
// "01" for its leading zero. The accepted sample has ten characters, the longest text that the
// editor takes.
test.each([
  ["123456.789", true],
  ["1,5", false],
  ["01", false],
  [".5", false],
  ["5.", false],
  [" 5", false],
  ["0", false],
  ["0.000", false],
  ["1.0000", false],
])("a quantity typed as %j is taken: %s", async (typed, isTaken) => {
  const workspace = await openSamples();
  await beginTrip(workspace);
  workspace.editor.setQuantity(lineKey(workspace), typed);
  await workspace.editor.save();
  const refusal = "Check quantity on line 1. Use positive numbers with up to three decimals.";
  expect(workspace.editor.getSnapshot().error).toBe(isTaken ? "" : refusal);
  // A quantity that is taken goes all the way to a confirmed save. A refused one leaves the
  // workflow ready, because nothing was submitted.
  expect(workspace.getSnapshot().flow.kind).toBe(isTaken ? "confirmed" : "ready");
});

test("a draft that can't be made a request stays, and says so", async () => {
  const lab = createLab();
  let fails = false;
  // Works while the draft is put together and fails on demand, so that the error falls within
  // `save`.
  const newId = () => {
    if (fails) throw new Error("No random numbers");
    return lab.newId();
  };
  const workspace = await openSamples({ ...lab, newId });
  await beginTrip(workspace);
  workspace.editor.setQuantity(lineKey(workspace), "2");
  fails = true;
  await workspace.editor.save();
  expect(workspace.editor.getSnapshot()).toMatchObject({
    draft: { lines: [{ quantity: "2" }] },
    error: "Unable to prepare this request. Keep your draft and try again.",
  });
  fails = false;
  // The draft saves as it stands, with nothing to enter again.
  await workspace.editor.save();
  expect(workspace.getSnapshot().flow.kind).toBe("confirmed");
});

test("a draft holds one to fifty lines, each with a short quantity", async () => {
  const workspace = await openSamples();
  const { editor } = workspace;
  await beginTrip(workspace);
  // Eleven characters are one too many, so the quantity stays empty.
  editor.setQuantity(lineKey(workspace), "12345678901");
  expect(editor.getSnapshot().draft!.lines[0]!.quantity).toBe("");
  // The only line can't be removed. The sixty calls therefore start from one line: 49 of them add
  // one, and the last 11 change nothing.
  editor.removeLine(lineKey(workspace));
  for (let line = 0; line < 60; line += 1) editor.addLine();
  expect(editor.getSnapshot().draft!.lines).toHaveLength(50);
});

test("one form is open at a time: reading the list again closes one about a listed trip, and keeps a draft", async () => {
  const workspace = await openSamples();
  const { editor, cancellation, assignment } = workspace;
  const open = () => [
    editor.getSnapshot().draft !== null,
    cancellation.getSnapshot().trip !== null,
    assignment.getSnapshot().trip !== null,
  ];
  await planTrip(workspace);
  const { id } = workspace.getSnapshot().records[0]!;
  // Tries all three forms in a row. The first that may begin keeps the others from opening.
  const beginAll = async () => {
    workspace.beginCancellation(id);
    await workspace.beginAssignment(id);
    workspace.beginDraft();
  };
  await beginAll();
  expect(open()).toEqual([false, true, false]);
  // A form about a listed trip ends as soon as its page is read again.
  await workspace.reload();
  expect(open()).toEqual([false, false, false]);
  // This draft is there before `beginAll`, so now the other two are refused. It doesn't hang on
  // the page shown and outlasts the reload.
  workspace.beginDraft();
  await beginAll();
  await workspace.reload();
  expect(open()).toEqual([true, false, false]);
  workspace.lock();
  expect([open(), workspace.getSnapshot().records]).toEqual([[false, false, false], []]);
});

test("a trip's form stays until its lost answer is settled, and the change is there once", async () => {
  const lab = createLab();
  const workspace = await openSamples(lab);
  const { cancellation } = workspace;
  await planTrip(workspace);
  const { id } = workspace.getSnapshot().records[0]!;
  workspace.beginCancellation(id);
  // A blank reason is refused before there is a request, so the form can still be changed.
  cancellation.setReason("  ");
  await cancellation.save();
  expect(cancellation.getSnapshot().error).toBe("Enter a cancellation reason using 1–500 characters.");
  cancellation.setReason("x".repeat(500));
  // One character over the limit: the call is ignored and the 500 before it stay, as the check
  // after the reload shows.
  cancellation.setReason("x".repeat(501));
  // The next save is sent but its answer is lost. The request stays pending, and until it is
  // settled the form takes no changes.
  workspace.loseNextResponse();
  await cancellation.save();
  cancellation.setReason("Changed");
  expect(workspace.getSnapshot().flow.kind).toBe("pending");
  // Would end the form at another time, but a request that is kept holds it open.
  await workspace.reload();
  expect(cancellation.getSnapshot()).toMatchObject({ trip: { id }, reason: "x".repeat(500) });

  // The phone is left before the answer comes: the next workspace finds the request.
  workspace.dispose();
  // A disposed workspace doesn't open again, so the flow stays locked.
  await workspace.open();
  expect(workspace.getSnapshot().flow.kind).toBe("locked");
  const next = await openSamples(lab);
  expect(next.getSnapshot().flow.kind).toBe("pending");
  // `reconcile` has to come first: `finish` does nothing until the flow is confirmed.
  await next.reconcile();
  await next.finish();
  expect(next.getSnapshot()).toMatchObject({
    flow: { kind: "ready" },
    records: [{ id, state: "cancelled" }],
  });
  // A cancelled trip is no longer open to changes, so no form begins for it.
  next.beginCancellation(id);
  expect(next.cancellation.getSnapshot().trip).toBeNull();
});

test("with fifty sample trips no other is begun, and those can still be cancelled", async () => {
  const workspace = await openSamples();
  for (let planned = 0; planned < 50; planned += 1) {
    expect(workspace.canCreate()).toBe(true);
    await planTrip(workspace);
  }
  workspace.beginDraft();
  expect([workspace.canCreate(), workspace.editor.getSnapshot().draft]).toEqual([false, null]);
  // Place 49 is there only if all fifty trips are listed together. The limit holds back new drafts
  // and nothing else.
  workspace.beginCancellation(workspace.getSnapshot().records[49]!.id);
  expect(workspace.cancellation.getSnapshot().trip).not.toBeNull();
});

/** A workspace whose directory lists whatever the test says. */
async function openWithDrivers(list: () => unknown) {
  const lab = createLab();
  // Saves one trip through the sample workspace first, since an assignment needs a listed trip to
  // begin with.
  await planTrip(await openSamples(lab));
  const { store, journal } = lab;
  // A second workflow over the same journal and store, so the trip saved above is in its list.
  const controller = createTripWorkflow(sampleTripScope, journal, store);
  const scope = sampleTripScope;
  const workspace = createCompanyTripWorkspace({
    trips: {
      scope,
      controller,
      list: async () => ({ records: await store.list(), nextAfterId: null }),
      dispose: controller.lock,
    },
    catalogue: { scope, list: async () => ({ records: [], nextAfterId: null }), dispose() {} },
    directory: { scope, list: async () => list() as DriverEntry[] },
    newId: lab.newId,
  });
  await workspace.open();
  const { assignment } = workspace;
  // Reads the drivers as well, so `shown` has the outcome of the first reading when a test starts.
  await workspace.beginAssignment(workspace.getSnapshot().records[0]!.id);
  return { workspace, assignment, shown: assignment.getSnapshot };
}
/**
 * The number is padded to fill the id's last group: 1 becomes 000000000001. `changes` come last
 * and can spoil any field.
 */
const driver = (number: number, changes: object = {}) => ({
  id: `60000000-0000-4000-8000-${String(number).padStart(12, "0")}`,
  label: `Driver ${number}`,
  companyId: sampleTripScope.companyId,
  active: true,
  role: "driver",
  ...changes,
});

test("a driver who left between the choice and its confirmation gets no trip", async () => {
  // The directory reads this variable at each call, so assigning to it changes what the next
  // reading finds.
  let drivers: object[] | null = [
    driver(1),
    driver(2),
    driver(3, { role: "office" }),
    driver(4, { active: false }),
  ];
  const { workspace, assignment, shown } = await openWithDrivers(() => drivers);
  expect(shown().drivers.map(({ label }) => label)).toEqual(["Driver 1", "Driver 2"]);
  await assignment.save();
  expect(shown().error).toBe("Choose an active driver before confirming.");
  assignment.choose(driver(1).id);
  // Saving reads the directory again. Driver 1 is gone by then, so the choice is cleared and the
  // new list is offered.
  drivers = [driver(2)];
  await assignment.save();
  expect(shown()).toMatchObject({
    error: "This driver is no longer available. Choose an active driver.",
    selected: null,
    drivers: [{ label: "Driver 2" }],
  });
  assignment.choose(driver(2).id);
  // Null is no list at all, so the check itself fails. The choice is kept for another try, unlike
  // that of a driver who has left.
  drivers = null;
  await assignment.save();
  expect(shown()).toMatchObject({
    error: "Unable to verify this driver. No assignment was submitted. Try again.",
    selected: driver(2).id,
    checking: false,
  });
  // None of these saves got as far as a request.
  expect(workspace.getSnapshot().flow.entry).toBeNull();
});

// Each list has one fault and is refused as a whole. An office member or an inactive driver, as in
// the test above, is merely left out.
test.each<[string, object[]]>([
  ["51 entries", Array.from({ length: 51 }, (_, number) => driver(number))],
  ["the same driver twice", [driver(1), driver(1)]],
  ["a blank name", [driver(1, { label: " " })]],
  ["a long name", [driver(1, { label: "x".repeat(161) })]],
  ["an unclear state", [driver(1, { active: "yes" })]],
  ["somebody of another company", [driver(1, { companyId: driver(1).id })]],
])("a driver list with %s is not offered", async (_, drivers) => {
  const { shown } = await openWithDrivers(() => drivers);
  expect(shown()).toMatchObject({
    drivers: [],
    loading: false,
    error: "Unable to load active drivers. Try reading the list again.",
  });
});

test("parts of two companies make no workspace, and are ended", () => {
  const disposed: string[] = [];
  const scope = sampleTripScope;
  // The scopes are compared before any form is built, so a scope and a `dispose` are enough here,
  // hence the cast below.
  const options = {
    trips: { scope, dispose: () => void disposed.push("trips") },
    catalogue: {
      scope: { ...scope, companyId: scope.userId },
      dispose: () => void disposed.push("catalogue"),
    },
  };
  expect(() => createCompanyTripWorkspace(options as unknown as TripWorkspaceOptions)).toThrow(
    "Trip/catalogue scope mismatch",
  );
  // Both are ended once, the catalogue before the trips.
  expect(disposed).toEqual(["catalogue", "trips"]);
});
