import { expect, test, vi } from "vitest";
import { deferred } from "../../../../test-support/deferred";
import { until } from "../../../../test-support/until";
import { createPreviewWorkspace } from "../../../../test-support/workspaces/preview-workspace";
import { PassingFailure } from "../../../basics/passing-failure";
import { createFieldOpening, NOT_OPENED } from "./field-opening";

/** A screen that is being looked at, over a phone's storage that answers when the test says so. */
function openScreen({ home = true, workspace = createPreviewWorkspace() } = {}) {
  const { phone, owners, runtime } = workspace;
  const owner = owners.fieldRuntimeOwner()!;
  const storage = [deferred(), deferred()];
  const initialize = vi.spyOn(runtime, "initialize");
  for (const { promise } of storage) initialize.mockReturnValueOnce(promise);
  const opening = createFieldOpening(owner, home, phone.appEvents);
  const leave = opening.visit();
  return { workspace, owner, phone, storage, initialize, opening, leave };
}
const opened = { isOpened: true, isOpening: false, failure: "" };
const closed = { ...opened, isOpened: false };
const turn = () => new Promise((resolve) => setTimeout(resolve));

test("the home opens field work by itself, once for all screens", async () => {
  const { workspace, owner, storage, initialize, opening } = openScreen();
  expect(opening.getSnapshot()).toEqual({ ...closed, isOpening: true });
  storage[0]!.resolve();
  await until(opening, () => opening.getSnapshot().isOpened);
  expect([owner.initialized, workspace.runtime.account.getSnapshot().kind]).toEqual([true, "signed_out"]);

  const next = createFieldOpening(owner, false, workspace.phone.appEvents);
  expect(next.getSnapshot()).toEqual(opened);
  next.visit();
  await next.start();
  expect(initialize).toHaveBeenCalledTimes(1);
});

test("any other screen waits for the user, and takes what the home has opened meanwhile", async () => {
  const { owner, opening, initialize } = openScreen({ home: false });
  await turn();
  expect([opening.getSnapshot(), initialize.mock.calls.length]).toEqual([closed, 0]);
  owner.initialized = true;
  await opening.start();
  expect([opening.getSnapshot(), initialize.mock.calls.length]).toEqual([opened, 0]);
});

test("an opening that its user left says nothing, and begins anew when they are back", async () => {
  const { phone, owner, storage, opening, leave, workspace } = openScreen();
  const leaveField = vi.spyOn(workspace.runtime, "leaveField");
  phone.moveTo("background");
  phone.moveTo("foreground");
  storage[0]!.reject(new Error("too late to matter"));
  await turn();
  expect(opening.getSnapshot()).toEqual({ ...closed, isOpening: true });

  leave();
  expect(leaveField).toHaveBeenCalledTimes(1);
  storage[1]!.resolve();
  await turn();
  expect([opening.getSnapshot(), owner.initialized]).toEqual([closed, false]);
  opening.visit();
  await until(opening, () => opening.getSnapshot().isOpened);
});

test("storage that can't be opened is left alone by this screen", async () => {
  const { phone, storage, initialize, opening } = openScreen();
  storage[0]!.reject(new Error("damaged"));
  await until(opening, () => opening.getSnapshot().failure);
  phone.moveTo("background");
  phone.moveTo("foreground");
  await opening.start();
  expect(opening.getSnapshot()).toEqual({ ...closed, failure: NOT_OPENED });
  expect(initialize).toHaveBeenCalledTimes(1);
});

test("a phone that gives no access to its keys yet is asked again, and its user told to wait", async () => {
  const { storage, opening } = openScreen();
  storage[0]!.reject(new PassingFailure());
  await until(opening, () => opening.getSnapshot().failure);
  expect(opening.getSnapshot()).toMatchObject({
    isOpening: true,
    failure: expect.stringContaining("it goes on by itself") as string,
  });
  storage[1]!.resolve();
  await until(opening, () => opening.getSnapshot().isOpened);
  expect(opening.getSnapshot()).toEqual(opened);
});
