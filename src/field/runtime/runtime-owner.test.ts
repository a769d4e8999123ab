import { expect, test, vi } from "vitest";
import { createMemoryPhone } from "../../../test-support/phone/phone";
import { createPreviewWorkspace } from "../../../test-support/workspaces/preview-workspace";
import { companyLabel } from "./company-label";
import { createRuntimeOwner } from "./runtime-owner";

/** The owner of a build, over a runtime that another one has made. */
function createOwner(isPreview: boolean) {
  const phone = createMemoryPhone();
  const { runtime } = createPreviewWorkspace();
  const open = vi.fn(() => runtime);
  const owners = createRuntimeOwner({ open, appEvents: phone.appEvents, isPreview });
  return { phone, runtime, open, ...owners };
}

test("the runtime is opened once, by whoever may, and all hear of it and of its end", async () => {
  const { open, fieldRuntimeOwner, peekFieldRuntimeOwner, ...owners } = createOwner(false);
  const heard = vi.fn();
  owners.subscribeFieldRuntimeOwner(heard);
  expect([fieldRuntimeOwner(), peekFieldRuntimeOwner()]).toEqual([null, null]);

  open.mockImplementationOnce(() => {
    throw new Error("no settings");
  });
  expect(() => fieldRuntimeOwner(true)).toThrow("no settings");
  const owner = fieldRuntimeOwner(true);
  expect(fieldRuntimeOwner(true)).toBe(owner);
  expect([fieldRuntimeOwner(), peekFieldRuntimeOwner()]).toEqual([null, owner]);
  expect([open.mock.calls.length, heard.mock.calls.length]).toEqual([2, 0]);
  await Promise.resolve();
  expect(heard).toHaveBeenCalledTimes(1);

  const dispose = vi.spyOn(owner!.runtime, "dispose");
  owners.resetFieldRuntimeOwner();
  expect([dispose.mock.calls.length, heard.mock.calls.length]).toEqual([1, 2]);
  expect(peekFieldRuntimeOwner()).toBeNull();
});

test.each([
  ["a preview keeps its own switch for being offline", true, false],
  ["a connected build is online while it is looked at", false, true],
])("%s", (_, isPreview, isOnlineAgain) => {
  const { phone, runtime, fieldRuntimeOwner } = createOwner(isPreview);
  const { availability } = runtime;
  fieldRuntimeOwner(true);
  expect(availability.getSnapshot()).toEqual({ foreground: true, online: true });
  availability.set({ foreground: true, online: false });

  const order: string[] = [];
  vi.spyOn(runtime, "lock").mockImplementation(() => void order.push("locked"));
  availability.subscribe(() => void order.push("changed"));
  phone.moveTo("background");
  expect(order).toEqual(["locked", "changed"]);
  expect(availability.getSnapshot()).toEqual({ foreground: false, online: false });
  phone.moveTo("foreground");
  expect(availability.getSnapshot()).toEqual({ foreground: true, online: isOnlineAgain });
});

test("the phone's own lock prompt locks nothing", async () => {
  const { phone, runtime, fieldRuntimeOwner } = createOwner(true);
  phone.enrolLock("credential");
  fieldRuntimeOwner();
  const lock = vi.spyOn(runtime, "lock");
  phone.answerPrompt = () => {
    phone.moveTo("background");
    phone.moveTo("foreground");
    return true;
  };
  await phone.deviceLock.prompt({ message: "Unlock", cancel: "Cancel" });
  expect(lock).not.toHaveBeenCalled();
});

test("a company is named by its sample, else by the user's own choice", () => {
  const { runtime } = createPreviewWorkspace();
  const company = { companyId: "north", companyName: "Dela Cruz Hauling", role: "driver" } as const;
  vi.spyOn(runtime.account.access, "getSnapshot").mockReturnValue({ kind: "ready", company });
  expect(companyLabel(runtime, "cccccccc-cccc-4ccc-8ccc-ccccccccccc1")).toBe("Zedur Ozadezu · Sample");
  expect(companyLabel(runtime, "north", "Driver", "")).toBe("Dela Cruz Hauling · Driver");
  expect(companyLabel(runtime, "south", "Driver")).toBe("Driver");
  expect(companyLabel(runtime, "south")).toBeUndefined();
});
