/*
 * Calls one wrapped action at different moments and records which calls got through.
 */
import { cleanup, render } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { createMemoryPhone } from "../../test-support/phone/phone";
import { driverLease as lease } from "../../test-support/records/field";
import { createObservable } from "../basics/observable";
import type { CompanySessionLease } from "../session/company-session";
import { useCurrentStep, type CurrentStep } from "./use-current-step";

afterEach(cleanup);

test("a step counts only on a shown screen, in the foreground, and under the same lease", () => {
  const { appEvents, moveTo } = createMemoryPhone();
  const current = createObservable<CompanySessionLease | null>(lease);
  const session = { getSnapshot: current.get };
  let step!: CurrentStep;
  function Billing() {
    step = useCurrentStep({ session, lease }, appEvents);
    return null;
  }
  const { unmount } = render(<Billing />);
  const opened: string[] = [];
  // Wrapped once and reused throughout, which shows that the conditions are tested at each call
  // and not when wrapping.
  const open = step((customer: string) => void opened.push(customer));

  open("at once");
  moveTo("background");
  open("in the background");
  moveTo("foreground");
  open("back again");
  // A copy with equal fields is still another lease, because leases are compared by identity.
  current.set({ ...lease });
  open("under an equal lease");
  // The first lease is put back, so that unmounting alone can stop the last call.
  current.set(lease);
  unmount();
  open("after the screen");
  expect(opened).toEqual(["at once", "back again"]);
});
