/*
 * Presses through the company catalogue screen as a user would, against a backend that is built
 * anew for each test. Records are put straight into the sample company's catalogue and read back
 * from it, so a test can compare what the screen says with what the company holds. Failures are
 * set on the backend just before the press that should meet them, and another person's change can
 * be slipped in when the screen writes.
 */
import { act, cleanup, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { authenticatorCode } from "../../../../backend/authenticator";
import { SAMPLE_PASSWORD } from "../../../../backend/sample-company";
import { openCompanyScreen } from "../../../../test-support/screens/company-screens";
import { pressOn } from "../../../../test-support/screens/hands";
import { createConnectedWorld, type ConnectedWorld } from "../../../../test-support/server/connected-world";
import { createLab } from "../../../../test-support/workspaces/lab-trips";
import type { CatalogueRecord } from "../../../catalogue/catalogue-records";
import { CompanyCatalogueScreen } from "./company-catalogue-screen";

let world: ConnectedWorld;
/** What somebody else does just before the screen's next write arrives. */
let doMeanwhile: (() => void) | undefined;
beforeEach(async () => {
  world = await createConnectedWorld();
  doMeanwhile = undefined;
  // Sign-ins end by the phone's clock.
  vi.spyOn(Date, "now").mockImplementation(world.phone.clock.now);
});
// The screen is unmounted before the backend that it talks to is closed.
afterEach(async () => {
  cleanup();
  vi.restoreAllMocks();
  await world.backend.close();
});

/**
 * The default is worked out at each call, so it takes the way in from the current test's world. A
 * test that needs a different sign-in passes its own.
 */
function openRecords(enter = world.enter) {
  const { lab } = createLab();
  const journals = async () => (await lab.database()).db;
  return openCompanyScreen({
    world: { ...world, enter },
    user: world.sample.office,
    show: (props) => <CompanyCatalogueScreen {...props} journals={journals} />,
    // Looks the variable up at the moment of the write, so a test can set or clear it long after
    // the screen was rendered.
    onWrite: () => doMeanwhile?.(),
  });
}
/**
 * The number decides the id: 1 ends in 000000000001 and 51 in 000000000051, so the padded ids sort
 * as text in the order of their numbers. Storing the same number again replaces the record, which
 * is how a test plays another person's change.
 */
function store(number: number, changes: Partial<CatalogueRecord> = {}): CatalogueRecord {
  const record: CatalogueRecord = {
    id: `70000000-0000-4000-8000-${String(number).padStart(12, "0")}`,
    kind: "customer",
    label: `Customer ${number}`,
    status: "active",
    unit: null,
    parentId: null,
    ownership: null,
    version: 1,
    ...changes,
  };
  world.sample.company.catalogue.set(record.id, record);
  return record;
}
/**
 * Gives texts such as "Gravel 1" for version 1 of Gravel. With the version included, a record at a
 * later version can't pass for one that was written once.
 */
const stored = () =>
  Array.from(world.sample.company.catalogue.values(), ({ label, version }) => `${label} ${version}`);
const name = () => screen.findByLabelText<HTMLInputElement>("Name (required)");
/**
 * Narrows the search to the element around the heading, so a fact such as "active" is looked for
 * on this card and not on its neighbours. It relies on the heading and the facts sharing a parent.
 */
const card = async (label: string) =>
  within((await screen.findByRole("heading", { name: label })).parentElement!);

test("a site is added from its customer's card, and says whose it is when it comes back", async () => {
  store(1, { label: "North Builders" });
  const { press, account } = await openRecords();
  await press("Delivery sites");
  await screen.findByText("No sites on this page.");
  await press("Choose a customer to add a delivery site");
  await press("Add delivery site for North Builders");
  // Pressed with the name still empty, to see that the form asks for it. The customer was already
  // set by the card.
  await press("Save site");
  await screen.findByText("Enter a name and select a customer for a site.");
  await userEvent.type(await name(), "Gate 2");
  await press("Save site");
  await screen.findByText("Saved to company records.");
  screen.getByRole("button", { name: "North Builders" });

  // After locking, unlocking and choosing the company again, the confirmed save is back but the
  // customer's name is not. The form knows only the parent's id, so it shows the neutral label.
  act(account.lock);
  await act(account.unlock);
  await act(() => account.access.select(world.sample.company.id));
  await screen.findByRole("button", { name: "Linked customer (unchanged)" });
  await press("Back to company records");
  (await card("Gate 2")).getByText("active");
});

test("a save whose answer was lost is settled without a second one", async () => {
  const { press } = await openRecords();
  await press("Materials");
  await press("New material");
  await userEvent.type(await name(), "Gravel");
  await press("tonne");
  // Set only once the form is filled in, so that it is the save that loses its reply and not an
  // earlier request for the list.
  world.backend.failNext("lost-reply", "/catalogue");
  await press("Save material");
  await screen.findByText("Save result is uncertain. Check the saved result before another save.");
  const back = screen.getByRole<HTMLButtonElement>("button", { name: /return to records/ });
  // While the result is uncertain, the user can neither leave the form nor change what was
  // submitted.
  expect([back.disabled, (await name()).readOnly]).toEqual([true, true]);
  await press("Check previous save");
  await press("Back to company records");
  (await card("Gravel")).getByText("active · tonne");
  // One entry at version 1 shows that the check found the first save and did not write another.
  expect(stored()).toEqual(["Gravel 1"]);
});

test("a record that was saved without signal is there again with it, and is saved once", async () => {
  const { press } = await openRecords();
  await press("New customer");
  await userEvent.type(await name(), "North Builders");
  // The save and the later check both fail at the request for the user's companies, so both end in
  // the message about access.
  for (const button of ["Save customer", "Check access and open catalogue"]) {
    world.backend.failNext("unavailable", "/companies");
    await press(button);
    await screen.findByText(
      /^Access needs checking\. Your entries remain saved privately\. If you have no signal/,
    );
  }
  const member = world.sample.company.members.get(world.sample.office.id)!;
  // Now the server can be reached but refuses the user, and the message changes from the advice
  // about signal to the one about the owner.
  member.status = "suspended";
  await press("Check access and open catalogue");
  await screen.findByText(/ask its owner\.$/);
  member.status = "active";
  // Nothing has reached the catalogue so far. Regaining access brings the entries back into the
  // form, but they are stored only after another press on save.
  expect(stored()).toEqual([]);
  await press("Check access and open catalogue");
  expect((await name()).value).toBe("North Builders");
  await press("Save customer");
  await screen.findByText("Saved to company records.");
  expect(stored()).toEqual(["North Builders 1"]);
});

test("office staff who signed in without the authenticator are led through it to the records", async () => {
  const { contact, factors } = world.sample.office;
  // Signs in with the password alone and then chooses the company, so the screen has to ask for
  // the authenticator itself.
  const { press } = await openRecords(async (account) => {
    await account.signin("email", contact, SAMPLE_PASSWORD);
    await account.access.select(world.sample.company.id);
  });
  const verify = "Verify authenticator to open company records";
  await press(verify);
  // Putting the code off must not be a dead end: the same button has to be there for the next
  // press.
  await press("Not now");
  await press(verify);
  // Worked out from the phone's clock, to which Date.now is also tied in these tests, so the code
  // fits the time that the app sees.
  const code = authenticatorCode(factors[0]!.secret, world.phone.clock.now());
  await userEvent.type(screen.getByLabelText("Six-digit authenticator code"), code);
  await press("Verify code");
  await screen.findByText("No customers on this page.");
  expect(screen.queryByRole("button", { name: verify })).toBeNull();
});

test("a record that somebody else changed meanwhile is not written over, and the entries stay", async () => {
  const truck = store(1, { kind: "truck", label: "Truck 7", ownership: "owned" });
  const { press } = await openRecords();
  await press("Trucks");
  await press("Edit Truck 7");
  await userEvent.type(await name(), "B");
  await press("Hired truck");
  // Set after the form was opened from version 1. When the save arrives, the company already holds
  // version 2 under the same id, so the save is out of date.
  doMeanwhile = () => void store(1, { ...truck, label: "Truck 8", version: 2 });
  await press("Save truck");
  await screen.findByText("Record changed. Check the latest record before editing again.");
  // The typed B was added to the old name, and it stays in the form although the save was turned
  // down.
  expect((await name()).value).toBe("Truck 7B");
  expect(stored()).toEqual(["Truck 8 2"]);

  // From here on nobody else interferes, so the edit that starts from the listed Truck 8 can be
  // saved.
  doMeanwhile = undefined;
  await press("Discard draft and return to records");
  await press("Edit Truck 8");
  await pressOn(screen.getByRole("checkbox", { name: "Archived · keep its history" }));
  await press("Save truck");
  await press("Back to company records");
  (await card("Truck 8")).getByText("archived · owned");
});

test("a long list comes in pages, and what was typed in another kind's form is not kept", async () => {
  // One more than fits on a page of 50: the first page ends with Customer 50, and the second holds
  // Customer 51 alone and offers no further page.
  for (let number = 1; number <= 51; number += 1) store(number);
  const { press } = await openRecords();
  await screen.findByText("Customer 50");
  await press("Next 50 records");
  await card("Customer 51");
  expect(screen.queryByText("Customer 50")).toBeNull();
  expect(screen.queryByRole("button", { name: "Next 50 records" })).toBeNull();
  await press("Reload from first page");
  await screen.findByText("Customer 50");

  await press("New customer");
  await userEvent.type(await name(), "Never saved");
  await press("Discard draft and return to records");
  await press("New customer");
  expect((await name()).value).toBe("");
});
