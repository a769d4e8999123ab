/*
 * Drives `useLeaseRead` inside a real route stack, with the lease, the availability and each
 * answer under the test's control. `openToday` renders the screen and returns the handles for
 * this. The first test follows one screen through lease changes, navigation and failures; the
 * second lists the states in which nothing may be read.
 */
import { act, cleanup, screen } from "@testing-library/react";
import { router, Stack } from "expo-router";
import { Text } from "react-native";
import { afterEach, expect, test } from "vitest";
import { deferred, type Deferred } from "../../test-support/deferred";
import { driverLease } from "../../test-support/records/field";
import { renderRoutes } from "../../test-support/screens/router";
import { createObservable } from "../basics/observable";
import type { CompanySessionLease } from "../session/company-session";
import { createWorkspaceAvailability } from "../session/workspace-availability";
import { useLeaseRead } from "./use-lease-read";

afterEach(cleanup);

/**
 * Makes a new object on each call, so changing to `owner()` is a change of lease even though the
 * fields are equal.
 */
const owner = (): CompanySessionLease => ({ ...driverLease, role: "owner", aal: "aal2" });

function openToday(lease: CompanySessionLease | null) {
  const session = createObservable(lease);
  const availability = createWorkspaceAvailability({ foreground: true, online: true });
  const workspace = { session: { getSnapshot: session.get, subscribe: session.subscribe }, availability };
  // One entry per read, in the order they began: `answer(1, …)` settles the second.
  const reads: Deferred<string>[] = [];
  function Today() {
    const trips = useLeaseRead(workspace, async () => {
      // Pushed before the await, so that `at(-1)` is this read's own promise, even if another read
      // begins meanwhile.
      reads.push(deferred());
      return { kind: "ready" as const, trips: await reads.at(-1)!.promise };
    });
    return <Text testID="today">{trips?.kind === "ready" ? trips.trips : trips?.kind}</Text>;
  }
  renderRoutes({ _layout: () => <Stack />, index: Today, access: () => null });
  return {
    reads,
    shown: () => screen.getByTestId("today").textContent,
    answer: (read: number, trips: string) => act(async () => reads[read]!.resolve(trips)),
    change: (next: CompanySessionLease | null) => act(async () => session.set(next)),
    move: (foreground: boolean, online: boolean) => act(async () => availability.set({ foreground, online })),
  };
}

test("a screen reads when it comes into view and when the lease changes, and drops what was overtaken", async () => {
  const today = openToday(owner());
  expect(today.shown()).toBe("loading");
  await today.change(owner());
  // The lease change has begun read 1, so the late answer to read 0 must not be shown.
  await today.answer(0, "of the old lease");
  expect(today.shown()).toBe("loading");
  await today.answer(1, "3 trips");
  expect(today.shown()).toBe("3 trips");

  await act(async () => router.push("/access"));
  // The lease changes while another screen covers this one. The old trips go at once, but the
  // count stays at 2 until the user comes back, which begins read 2.
  await today.change(owner());
  expect([today.shown(), today.reads.length]).toEqual(["loading", 2]);
  await act(async () => router.back());
  await today.answer(2, "4 trips");
  expect(today.shown()).toBe("4 trips");

  await today.move(true, false);
  expect(today.shown()).toBe("offline");
  await today.move(true, true);
  // Coming online again began read 3. Its failure shows as an error, from which the browser's
  // `online` event below starts read 4.
  await act(async () => today.reads[3]!.reject(new Error("no network")));
  expect(today.shown()).toBe("error");
  await act(async () => window.dispatchEvent(new Event("online")));
  await today.answer(4, "5 trips");
  expect(today.shown()).toBe("5 trips");
  // With trips already shown, the same event starts nothing: the count stays at 5.
  await act(async () => window.dispatchEvent(new Event("online")));
  expect([today.shown(), today.reads.length]).toEqual(["5 trips", 5]);
});

// Being offline is told before a missing lease. An owner's lease in the background, or one marked
// as not online, shows the sign-in state, and a driver's lease has a state of its own.
test.for<[CompanySessionLease | null, foreground: boolean, online: boolean, shown: string]>([
  [null, true, false, "offline"],
  [null, true, true, "signin"],
  [owner(), false, true, "signin"],
  [{ ...owner(), online: false }, true, true, "signin"],
  [driverLease, true, true, "driver"],
])("nobody is asked without a lease of the office: case %#", async ([lease, foreground, online, shown]) => {
  const today = openToday(null);
  // The availability is set before the lease. The other way round, the owner's lease would meet
  // the initial foreground and online state, and a read could begin.
  await today.move(foreground, online);
  await today.change(lease);
  expect([today.shown(), today.reads.length]).toEqual([shown, 0]);
});
