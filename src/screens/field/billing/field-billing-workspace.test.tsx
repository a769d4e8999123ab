/*
 * Drives the billing screens as an office user would, by pressing buttons, filling in labelled
 * fields and reading what is then shown. Each test takes its own runtime from `openBilling`,
 * mounts the workspace with `show`, and keeps the spy for leaving billing where it needs it. Tests
 * about lists of existing records first post these through `bill`, so that the screen opens on a
 * book that already has entries.
 */
import { act, cleanup, screen, within } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { pick } from "../../../../test-support/screens/forms";
import {
  buttons,
  enter,
  entered,
  heading,
  press,
  pressBack,
  refused,
  tick,
  line,
} from "../../../../test-support/screens/hands";
import { showInHome } from "../../../../test-support/screens/home-screen";
import { ENTRIES } from "../../../../test-support/server/billed-company";
import { bill, openBilling } from "../../../../test-support/workspaces/office-after-reports";
import { driver, office } from "../../../../test-support/workspaces/preview-workspace";
import { manilaDate } from "../../../basics/dates";
import type { BillingIntent } from "../../../field-protocol/billing-context";
import type { BillingPatch } from "../../../field-protocol/billing-draft";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { FieldBillingWorkspace } from "./field-billing-workspace";

// Two tests also call `cleanup` midway, to mount the workspace again over the same records.
afterEach(cleanup);

/**
 * The returned spy tells a step back within billing from leaving it: only the latter calls
 * `onBack`.
 */
function show(runtime: FieldRuntime) {
  const onBack = vi.fn();
  showInHome(() => <FieldBillingWorkspace runtime={runtime} onBack={onBack} />);
  return onBack;
}

/** ₱1,000 for each of the 4 cubic metres. */
async function enterCharges() {
  // Waits for the form to appear; the steps after it take its fields as present.
  await screen.findByLabelText("Material rate 1 in pesos");
  await enter("Material rate 1 in pesos", "1000");
  await pick("Hauling treatment: Choose hauling treatment", "No hauling charge");
  await enter("Charge review note", "Agreed");
  await tick();
  await press("Review trip charges");
}

// Goes the whole way of one charge: enter, review, edit, confirm, read again, correct.
test("the owner charges a delivered trip, and sees on the way what it changes", async () => {
  const { runtime } = await openBilling(1);
  show(runtime);
  await press("Record charges · Trip FIELD-003");
  await enterCharges();
  // The search is kept to the section around this heading. `textContent` joins the label and both
  // amounts without spaces, and 4 m3 at ₱1,000 with no hauling charge make the ₱4,000.00.
  const changes = (await heading("Balance changes · Sample Builders")).parentElement!;
  expect(within(changes).getByText("Outstanding receivable").parentElement?.textContent).toBe(
    "Outstanding receivableBefore: ₱0.00After: ₱4,000.00",
  );
  // Going back from the review must keep the entries: the second review is asked for without
  // typing them again.
  await press("Edit billing details");
  expect(entered("Charge review note")).toBe("Agreed");
  await press("Review trip charges");
  await press("Confirm billing action");
  await line(/^Confirmed original: /);

  // Reading the source after a save starts an empty form, so the saved note must not be offered
  // for a second charge.
  await press("Read current billing source");
  await screen.findByLabelText("Charge review note");
  expect(entered("Charge review note")).toBe("");
  await press("Back to customer billing");
  await screen.findByText("Charged. Use a correction to change it.");
  // A charged trip offers only a correction. It shows the recorded rate of ₱1,000.00, not the
  // total of ₱4,000.00.
  await press("Correct charges · Trip FIELD-003");
  await screen.findByText("Current recorded charge:");
  expect(screen.getByText("Now:").parentElement?.textContent).toBe("Now: ₱1,000.00");
  screen.getByLabelText("Correction reason");
});

test("an entry that is refused says why, until it is changed", async () => {
  const { runtime } = await openBilling(1);
  show(runtime);
  await press("Customer account · Sample Builders");
  await press("Review original opening balances");
  // The slashes break the expected YYYY-MM-DD form, so the review stops and marks this one field.
  await enter("Cutover date (YYYY-MM-DD)", "01/03/2027");
  await tick();
  await press("Review opening balances");
  await screen.findByText("Use a cutover date in YYYY-MM-DD format.");
  expect(refused()).toEqual(["Cutover date (YYYY-MM-DD)"]);
  // A change to another field is enough to clear the refusal, although the date is still the wrong
  // one: it is judged again at the next review.
  await enter("Opening reference", "L 1");
  expect(refused()).toEqual([]);
  screen.getByText("Review the changed details before saving.");
});

// Two trips are needed: the request of FIELD-003 loses its answer, and FIELD-002 shows that the
// block isn't limited to that trip.
test("a save whose answer was lost blocks all billing until its result was asked for", async () => {
  const { runtime } = await openBilling(2);
  show(runtime);
  // This has to come before the confirmation whose reply is to go missing.
  await press("Simulate missing billing reply");
  await press("Record charges · Trip FIELD-003");
  await enterCharges();
  await press("Confirm billing action");
  await screen.findByRole("alert");
  await press("Back to customer billing");

  await screen.findByText("An original financial request needs recovery before new financial work.");
  await press("Customer account · Sample Builders");
  await screen.findByText(
    "Current account actions are unavailable. Recover retained work or reopen current records.",
  );
  await press("Back to customer billing");
  // The form of FIELD-002 offers the way to the request that FIELD-003 left behind.
  await press("Record charges · Trip FIELD-002");
  await press("Recover retained original");
  await heading("Request recovery");
  await press("Check local result");
  await heading("Original request confirmed");
  await press("Back to source record");
  // The confirmed request was another form's, so this form doesn't say what was saved.
  expect(screen.queryByText("Owes:")).toBeNull();
  // Having settled the other request, the form must read its source again before it takes a rate.
  await press("Read current billing source");
  await screen.findByLabelText("Material rate 1 in pesos");
});

// Leaves a request of the other protocol open without using its screen, then reaches it from both
// places in billing that offer recovery.
test("a request about drivers' money that is open is settled first, and leads back", async () => {
  const { runtime, lease } = await openBilling(1);
  const action = runtime.financialAction(lease, {
    view: "trip",
    sourceId: "FIELD-003",
    action: "set-coverage",
  });
  // The order matters: the confirmation passed on below is taken from the snapshot, where the
  // review has to have put it.
  await action.open();
  action.change({ category: "toll", state: "not_applicable", reason: "No toll road" });
  await action.review();
  // Armed before the confirmation, so that the request is left open for the screens to find.
  runtime.finance.arm!("before-post");
  await action.confirm(action.getSnapshot().confirmation!);
  show(runtime);
  await press("Customer account · Sample Builders");
  await press("Recover pending original");
  // The reason entered above shows that it is this request which is recovered, and not one about
  // billing.
  await screen.findByText("No toll road");
  await press("Back to source record");
  await press("Back to customer billing");
  // The recovery takes the place of the charge form that led to it. With no customer open, going
  // back therefore ends at the list and not at the form.
  await press("Record charges · Trip FIELD-003");
  await press("Recover retained original");
  await screen.findByText("No toll road");
  await press("Back to source record");
  await heading("Customer billing");
});

test("back leads one step at a time, and asks before entries are lost", async () => {
  const { runtime } = await openBilling(1);
  const onBack = show(runtime);
  await press("Customer account · Sample Builders");
  await press("Record verified office receipt");
  await enter("Company receipt reference", "OR 1");
  // One typed field is enough for the question. Both ways back ask it: the button here, and
  // `pressBack` below.
  await press("Back to customer billing");
  await press("Keep editing");
  expect(entered("Company receipt reference")).toBe("OR 1");
  await pressBack();
  await press("Discard");
  await screen.findByText("Outstanding:");

  // Nothing is entered in this form, so it closes without a question.
  await press("Apply existing receipt");
  await screen.findByLabelText("Application note");
  await press("Back to customer billing");
  await screen.findByText("Outstanding:");
  await pressBack();
  await heading("Customer billing");
  // The list is the last step that `pressBack` can leave here: billing passes it on and doesn't
  // call `onBack` itself. Only the button does.
  await pressBack();
  expect(onBack).not.toHaveBeenCalled();
  await press("Back to Money");
  expect(onBack).toHaveBeenCalled();
});

test("billing ends with its session, and starts anew with the next", async () => {
  // `enter` is renamed because the helper that fills in a field has the same name.
  const { runtime, phone, choose, enter: signIn } = await openBilling(1);
  const onBack = show(runtime);
  await press("Customer account · Sample Builders");
  await screen.findByText("Outstanding:");
  // The phone changes outside of any press, so `act` lets React finish drawing before the next
  // check.
  act(() => phone.moveTo("background"));
  await heading("Customer billing locked");
  await act(async () => {
    phone.moveTo("foreground");
    await runtime.account.restore();
    await choose();
  });
  // The customer's account was open before the lock. The new lease starts at the list instead of
  // returning there.
  await heading("Customer billing");

  // A driver's session is refused for its role. The way out has to work on the locked screen, too.
  await act(async () => {
    await runtime.account.signout();
    await signIn(driver);
  });
  await heading("Customer billing locked");
  await press("Back to Money");
  expect(onBack).toHaveBeenCalled();
});

test("a customer who was archived keeps their history, and is billed for nothing more", async () => {
  const { runtime } = await openBilling(1);
  // Takes the real directory and changes only the two flags, so labels, ids and recorded money
  // stay as they were.
  const archive = async () => {
    const { customers, trips, ...directory } = await runtime.billingDirectory();
    return {
      ...directory,
      customers: customers.map((customer) => ({ ...customer, active: false })),
      trips: trips.map((trip) => ({ ...trip, billable: false })),
    };
  };
  show({ ...runtime, billingDirectory: archive });
  await screen.findByText("Archived customer · Recorded margin and history remain available.");
  // Only reading is left: neither a charge nor the customer's account is among the buttons that
  // name the customer or the trip.
  expect(buttons().filter((name) => /Builders|FIELD/.test(name))).toEqual([
    "Customer history · Sample Builders",
    "Margin · Trip FIELD-003",
  ]);
});

// Settles the first trip and leaves the second one open, against the order of the directory, so
// that an unsorted list would fail.
test("what is still to be charged, paid or applied stands above what is settled", async () => {
  const opened = await openBilling(2);
  const { runtime, phone } = opened;
  // Taken from the phone's own clock, so the receipts carry the day on which this runtime believes
  // itself to be.
  const date = manilaDate(phone.clock.now());
  const directory = await runtime.billingDirectory();
  const { id: sourceId } = directory.customers[0]!;
  const [first, second] = directory.trips.map(({ id }) => id) as [string, string];
  // At ₱100 for each of 4 m3 a trip costs ₱400, exactly what one receipt brings in.
  const charge = (tripId: string) =>
    bill(
      opened,
      { kind: "record-charges", sourceId: tripId },
      { rates: { "field-line": "100" }, mode: "none", note: "Agreed" },
    );
  const pay = (reference: string) =>
    bill(
      opened,
      { kind: "record-customer-receipt", sourceId },
      { ...ENTRIES.receipt.entered, date, amount: "400", reference },
    );
  // The application names both records by id, so the charge and the receipt have to be posted
  // first.
  const chargeId = await charge(first);
  const receiptId = await pay("OR 1");
  const application = { receiptId, chargeId, total: "400", note: "Agreed" };
  await bill(opened, { kind: "allocate-receipt", sourceId }, application);
  // Headings come in document order, so the end of this list shows what stands above what.
  const listed = () => screen.getAllByRole("heading").map(({ textContent }) => textContent);

  show(runtime);
  await heading(`${first} · Sample Builders`);
  expect(listed().slice(-2)).toEqual([`${second} · Sample Builders`, `${first} · Sample Builders`]);
  // Without this, the second `show` would add another screen, and headings of both would be found.
  cleanup();

  // Only charged and paid, not applied: ₱400.00 stays due on the second trip while OR 2 still has
  // its ₱400 available.
  await charge(second);
  await pay("OR 2");
  show(runtime);
  await press("Customer account · Sample Builders");
  await heading("OR 2");
  const [due, paid] = [`Trip ${second} · Due ₱400.00`, `Trip ${first} · Due ₱0.00`];
  expect(listed().slice(-4)).toEqual(["OR 2", due, "OR 1", paid]);
  await press("Apply existing receipt");
  // Pairs each picker with its choices in the expected order, the open one first.
  for (const [field, choices] of [
    ["Payment receipt: Choose receipt", [/^OR 2 · Available ₱400/, /^OR 1 · Available ₱0/]],
    ["Trip charge: Choose customer charge", [/Due ₱400/, /Due ₱0/]],
  ] as const) {
    await press(field);
    const offered = (await screen.findAllByRole("button", { name: /₱/ })).map((choice) =>
      choice.getAttribute("aria-label"),
    );
    expect(offered).toEqual(choices.map((choice) => expect.stringMatching(choice)));
    // The next picker can be read by itself only once the choices of this one are gone.
    await press("Close choices");
  }
});

test("each record of an account offers what can be done about it, to the owner alone", async () => {
  const opened = await openBilling(1);
  const { runtime, phone } = opened;
  const date = manilaDate(phone.clock.now());
  const { opening, custody, receipt, writeoff, reversal } = ENTRIES;
  const sourceId = (await runtime.billingDirectory()).customers[0]!.id;
  const post = (intent: BillingIntent, entries: BillingPatch) => bill(opened, intent, entries);
  // Opening balances go first, for customer and driver alike: the end of this test shows both
  // refused once there are other records.
  await post({ kind: "record-opening", target: "customer", sourceId }, { ...opening.entered, date });
  const ofDriver = { kind: "record-opening", target: "driver", sourceId: driver.id } as const;
  await post(ofDriver, { ...custody.entered, date });
  await post({ kind: "record-customer-receipt", sourceId }, { ...receipt.entered, date });
  const rates = { "field-line": "1000" };
  const charge = await post(
    { kind: "record-charges", sourceId: "FIELD-003" },
    { rates, mode: "none", note: "Agreed" },
  );
  // The first write-off is taken back and the second one of ₱40 stands, so the trip's ₱4,000
  // become ₱3,960.00 due.
  const mistake = await post({ kind: "record-writeoff", sourceId: charge }, writeoff.entered);
  await post({ kind: "reverse-writeoff", sourceId: mistake }, reversal.entered);
  const agreed = { ...writeoff.entered, total: "40", reference: "WO 3" };
  await post({ kind: "record-writeoff", sourceId: charge }, agreed);

  show(runtime);
  await press("Customer account · Sample Builders");
  const outstanding = await screen.findByText("Outstanding:");
  // ₱500.00 of this lie outside the trip, whose own part is the ₱3,960.00 checked next.
  expect(outstanding.nextSibling?.textContent).toBe("₱4,460.00");
  await heading("Trip FIELD-003 · Due ₱3,960.00");
  screen.getByText(/^\w{3}, \w{3} \d+ · Sample unloading site · 4 m3 Gravel$/);
  // What both roles may do. The Office's buttons are compared with the same list at the end.
  const shared = [
    "Back to customer billing",
    "Customer statement and history",
    "Apply existing receipt",
    "Record verified office receipt",
  ];
  // Of the two write-offs only WO 3 can be reversed, since WO 1 already was.
  expect(buttons()).toEqual([
    ...shared,
    "Review original opening balances",
    "Record refund · L 12 · deposit",
    "Record refund · OR 1",
    "Review write-off · Opening balance",
    "Review write-off · Trip FIELD-003",
    "Reverse write-off · WO 3 · ₱40.00",
  ]);
  await press("Customer statement and history");
  await screen.findByText(/ · Sample unloading site · 4 m3 Gravel$/);
  // The charge itself, its write-offs, and the one that was taken back all say what was delivered.
  expect(screen.getAllByText(/ · 4 m3 Gravel · Trip FIELD-003( · WO 1)?$/)).toHaveLength(4);
  await press("Back to customer billing");
  // The button stays for the Owner after the first record, but its form then says why it is too
  // late.
  await press("Review original opening balances");
  await screen.findByText("Too late: Sample Builders has money records already.");
  await pressBack();
  await press("Back to customer billing");
  await press(`Opening custody · ${driver.label}`);
  await screen.findByText("Too late: Sample Driver has money records already.");

  // Mounts the same records for the Office, whose session can only begin after the Owner has
  // signed out.
  cleanup();
  await runtime.account.signout();
  await opened.enter(office);
  show(runtime);
  // Waits for the list to be there: on a screen still loading, the empty result below would prove
  // nothing.
  await screen.findByText("Charged. Use a correction to change it.");
  expect(buttons().filter((name) => /^(Correct|Opening)/.test(name ?? ""))).toEqual([]);
  await press("Customer account · Sample Builders");
  await screen.findByText("Outstanding:");
  expect(buttons()).toEqual(shared);
});
