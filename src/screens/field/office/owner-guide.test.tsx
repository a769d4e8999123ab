import { act, cleanup, screen } from "@testing-library/react";
import { Stack } from "expo-router";
import { useState } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openSetup } from "../../../../backend/companies";
import { isEnabled, press } from "../../../../test-support/screens/hands";
import { renderRoutes } from "../../../../test-support/screens/router";
import { companyApiOf } from "../../../../test-support/server/company-api";
import { createConnectedWorld, type ConnectedWorld } from "../../../../test-support/server/connected-world";
import { resetGuide } from "../../../ui/guide/guide";
import type { CompanyApi } from "../../company/company-api";
import type { CompanyProgress } from "./first-steps";
import { OwnerGuide } from "./owner-guide";
import { TeamTab } from "./team-tab";

let world: ConnectedWorld;
beforeEach(async () => {
  world = await createConnectedWorld();
  world.sample.company.members.delete(world.sample.driver.id);
  world.sample.company.members.delete(world.sample.office.id);
});
afterEach(async () => {
  cleanup();
  await world.backend.close();
});

const today: CompanyProgress = { kind: "ready", kinds: ["customer", "site", "truck"], drivers: 0, trips: [] };
const ready: CompanyProgress = { ...today, kinds: [...today.kinds, "material"], trips: [1] };

/** The owner's first visit to the company. */
async function openToday(api?: CompanyApi) {
  const { sessionController: account } = world.start();
  await account.restore();
  await world.enter(account, world.sample.owner);
  const runtime = { account };
  const ids = { userId: world.sample.owner.id, companyId: world.sample.company.id };
  resetGuide(ids.userId, ids.companyId);
  const go = { setup: vi.fn(), team: vi.fn(), trip: vi.fn(), billing: vi.fn() };
  let change: (shown: Partial<{ today: CompanyProgress; urgent: boolean; busy: boolean }>) => void;
  function Today() {
    const [shown, setShown] = useState({ today, urgent: false, busy: false });
    change = (changed) => setShown({ ...shown, ...changed });
    return <OwnerGuide runtime={runtime} {...ids} {...shown} go={go} api={api} />;
  }
  renderRoutes({ _layout: () => <Stack />, index: Today });
  return { go, change: (...changed: Parameters<typeof change>) => act(() => change(...changed)) };
}

test("a new owner is shown around, and then led until the company is ready", async () => {
  openSetup(world.sample.company, "+639171234567", "Ben Reyes", Date.now());
  const { go, change } = await openToday(companyApiOf(world.backend));
  await screen.findByRole("heading", { name: "Welcome to Pantrova" });
  expect(screen.queryByText("Get started")).toBeNull();
  await press("Skip");
  await screen.findByText("1 of 4 done");
  screen.getByLabelText("Step 2: Add your Drivers. Done");
  screen.getByText("Every trip needs one of each. Still needed: material.");
  change({ busy: true });
  expect(isEnabled("Add company setup")).toBe(false);
  change({ busy: false });
  await press("Add company setup");
  expect(go.setup).toHaveBeenCalledTimes(1);
  await press("Skip adding Office staff");
  screen.getByText("2 of 4 done");

  change({ urgent: true });
  expect(screen.queryByText("Get started")).toBeNull();
  change({ urgent: false, today: ready });
  expect(screen.queryByText("Get started")).toBeNull();
  change({ today });
  expect(screen.queryByText("Get started")).toBeNull();
});

test("in a preview build the list stays until the owner hides it", async () => {
  const { change } = await openToday();
  await press("Skip");
  await screen.findByText("0 of 4 done");
  change({ today: { ...ready, drivers: 2 } });
  screen.getByText("All set. Your company is ready for its first deliveries.");
  screen.getByText("3 of 4 done");
  await press("Hide checklist");
  expect(screen.queryByText("Get started")).toBeNull();
});

test("the team tab holds the company's team, or leads to the sample one", async () => {
  const { sessionController: account } = world.start();
  await account.restore();
  await world.enter(account, world.sample.owner);
  const props = { runtime: { account }, companyId: world.sample.company.id };
  const api = companyApiOf(world.backend);
  const { unmount } = renderRoutes({ index: () => <TeamTab {...props} api={api} /> });
  await screen.findByText(/^Owner account/);
  unmount();
  renderRoutes({ _layout: () => <Stack />, index: () => <TeamTab {...props} />, team: () => "Samples" });
  await press("Open sample team");
  await screen.findByText("Samples");
});
