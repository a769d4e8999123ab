/*
 * Runs the company trip screen against a connected test backend, with a fresh world, lab and
 * catalogue for each test. The first test follows one trip through a lost reply, a locked account,
 * the check of the kept save and a cancellation. The second makes the catalogue fail in the middle
 * of planning. Both press buttons by their accessible names, so the wording on the screen is part
 * of what they check.
 */
import { act, cleanup, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Account } from "../../../../backend/accounts";
import { openCompanyScreen } from "../../../../test-support/screens/company-screens";
import { createConnectedWorld, type ConnectedWorld } from "../../../../test-support/server/connected-world";
import { createLab } from "../../../../test-support/workspaces/lab-trips";
import type { ConnectionSource } from "../../../basics/journal-row";
import type { CatalogueRecord } from "../../../catalogue/catalogue-records";
import { CompanyTripScreen } from "./company-trip-screen";

let world: ConnectedWorld;
let journals: ConnectionSource;
beforeEach(async () => {
  // The world comes first, because the clock, the catalogue and the account are all taken from it.
  world = await createConnectedWorld();
  // Sign-ins end by the phone's clock.
  vi.spyOn(Date, "now").mockImplementation(world.phone.clock.now);
  const { lab } = createLab();
  // The journals belong to the lab and not to the screen, so a save noted before the account is
  // locked can still be found after it is unlocked.
  journals = async () => (await lab.database()).db;
  for (const [id, kind, label, changes] of RECORDS) {
    // Spread before the changes, so a record's own fields win over these nulls. In the same way
    // "archived" replaces the "active" status of Old Builders.
    const nothing = { unit: null, parentId: null, ownership: null };
    world.sample.company.catalogue.set(id, {
      id,
      kind,
      label,
      status: "active",
      version: 1,
      ...nothing,
      ...changes,
    });
  }
});
afterEach(async () => {
  cleanup();
  vi.restoreAllMocks();
  await world.backend.close();
});

/**
 * Takes a single digit, which completes the last group of the UUID; id(10) would make it too long.
 */
const id = (number: number) => `70000000-0000-4000-8000-00000000000${number}`;
const RECORDS: [string, CatalogueRecord["kind"], string, Partial<CatalogueRecord>][] = [
  [id(1), "customer", "North Builders", {}],
  [id(2), "customer", "Old Builders", { status: "archived" }],
  [id(3), "site", "Gate 2", { parentId: id(1) }],
  [id(4), "truck", "ABC 123", { ownership: "hired" }],
  [id(5), "material", "Sand", { unit: "m3" }],
];

const openTrips = (user: Account) =>
  openCompanyScreen({
    world,
    user,
    show: (props) => <CompanyTripScreen {...props} journals={journals} />,
  });
type Press = Awaited<ReturnType<typeof openTrips>>["press"];

/**
 * The order matters: the site field is disabled until a customer is chosen, and the quantity until
 * its line has a material.
 */
async function enterTrip(press: Press) {
  await press("New company trip draft");
  await press("Customer: Choose customer");
  // Checked while the customer choices are open, the one moment when an archived customer could be
  // offered.
  expect(screen.queryByRole("button", { name: "Old Builders" })).toBeNull();
  for (const name of [
    "North Builders",
    "Delivery site: Choose site",
    "Gate 2",
    "Truck: Choose truck",
    "ABC 123 (hired)",
    "Material 1: Choose material",
    "Sand (m3)",
  ])
    await press(name);
  await userEvent.type(screen.getByLabelText("Quantity 1"), "2.5");
}
/** The card of the one trip. */
const card = async () =>
  within((await screen.findByRole("heading", { name: "North Builders · Gate 2" })).parentElement!);

test("a trip whose answer was lost is found after the app was left, planned once, and cancelled with a reason", async () => {
  const { company, office } = world.sample;
  const { press, account } = await openTrips(office);
  await enterTrip(press);
  // The backend stores the trip but its answer is lost, which is why exactly one trip is expected
  // there later.
  world.backend.failNext("lost-reply", "/trips");
  await press("Save company trip draft");
  await screen.findByText("Save result is uncertain. Check the saved result before another action.");
  // The entries remain on the screen but can't be edited while the result is uncertain.
  expect(screen.getByLabelText<HTMLInputElement>("Quantity 1").readOnly).toBe(true);

  act(account.lock);
  screen.getByText("Open your account and choose an Owner or Office company to continue.");
  await act(account.unlock);
  // Unlocking alone isn't enough: the company has to be selected again before its trips open.
  await act(() => account.access.select(company.id));
  await press("Check previous trip save");
  await press("Finish checking and refresh trips");
  const planned = await card();
  // One trip, not two: checking the previous save didn't plan it a second time.
  expect(company.trips.size).toBe(1);
  for (const line of ["ABC 123 · Hired truck", "draft · Revision 1", "No named driver", "Sand: 2.5 m3"])
    planned.getByText(line);
  expect(planned.getAllByRole("button").map(({ textContent }) => textContent)).toEqual(["Cancel this trip…"]);

  await press("Cancel trip for North Builders at Gate 2");
  await press("Confirm trip cancellation");
  // The first confirmation has no reason yet, so it only raises an alert and the trip stays as it
  // was.
  screen.getByRole("alert");
  await userEvent.type(screen.getByLabelText("Reason for cancellation"), "Flooded");
  await press("Confirm trip cancellation");
  await press("Finish checking and refresh trips");
  await screen.findByText("Cancellation: Flooded");
  // A cancelled trip is no longer open, so its card offers no action.
  expect((await card()).queryByRole("button")).toBeNull();
});

test("choices that can't be read close the trips, and the draft with them", async () => {
  const { press } = await openTrips(world.sample.owner);
  await press("New company trip draft");
  // Only the catalogue fails here, yet the whole workspace closes and access must be checked
  // again.
  world.backend.failNext("unavailable", "/catalogue");
  await press("Customer: Choose customer");
  await screen.findByText("Open trips to check access again.");
  await press("Check access and open trips");
  await screen.findByText("No trips on this page.");
  // This button is drawn only when no form is open, so finding it shows that the draft is gone.
  screen.getByRole("button", { name: "New company trip draft" });
});
