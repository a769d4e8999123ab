/*
 * Exercises the small state and timing helpers that controllers can be built on: snapshots,
 * generations, single flights, joined promises and expiry timers. Each test drives one helper
 * through its edge case, using deferred promises or a hand-driven clock in place of real waiting.
 */
import { expect, test } from "vitest";
import { createClock } from "../../test-support/clock";
import { deferred } from "../../test-support/deferred";
import { startExpiryTimer } from "./expiry-timer";
import { createGeneration } from "./generation";
import { createObservable } from "./observable";
import { createSingleFlight } from "./single-flight";
import { together } from "./together";

test("an observable keeps one frozen snapshot and tells its listeners in order", () => {
  const state = createObservable({ phase: "idle" });
  const heard: string[] = [];
  const first = () => heard.push("first");
  const unsubscribe = state.subscribe(first);
  // Listeners are kept in a set, so this second subscription adds nothing and one `unsubscribe`
  // later removes `first` altogether.
  state.subscribe(first);
  state.subscribe(() => heard.push("second"));

  expect(state.get()).toBe(state.get());
  const next = { phase: "busy" };
  state.set(next);
  expect(state.get()).toBe(next);
  expect(Object.isFrozen(next)).toBe(true);
  expect(heard).toEqual(["first", "second"]);

  unsubscribe();
  // Setting the same object again still calls the listeners that are left.
  state.set(next);
  expect(heard).toEqual(["first", "second", "second"]);
});

test("only the newest generation is current", () => {
  const generation = createGeneration();
  const first = generation.next();
  expect(first()).toBe(true);
  const second = generation.next();
  expect([first(), second()]).toEqual([false, true]);
});

test("a single flight refuses what is asked meanwhile, and is free again after a failure", async () => {
  const flight = createSingleFlight();
  const failing = flight.run(() => Promise.reject(new Error("lost")));
  // The flight is marked busy before `run` returns, so the refusal is a plain undefined and not a
  // promise.
  expect(flight.run(async () => "second")).toBeUndefined();
  await expect(failing).rejects.toThrow("lost");
  await expect(flight.run(async () => "third")).resolves.toBe("third");
});

test("of works that were begun together, the first failure is heard when all have ended", async () => {
  const [slow, failing] = [deferred(), deferred()];
  const heard: string[] = [];
  const works = together([slow.promise, failing.promise]).catch((error: Error) => heard.push(error.message));
  failing.reject(new Error("lost"));
  await failing.promise.catch(() => {});
  await Promise.resolve();
  // `slow` is still open, so the failure that already happened must not be heard yet.
  expect(heard).toEqual([]);
  slow.reject(new Error("lost too"));
  await works;
  expect(heard).toEqual(["lost"]);
  expect(await together([1, Promise.resolve("two")])).toEqual([1, "two"]);
});

test("an expiry however far away is met once, and soon after a device wakes that slept over it", () => {
  const clock = createClock();
  // Thirty days are 2,592,000,000 ms, more than the 2,147,483,647 that one `setTimeout` can wait,
  // so the timer has to go in short steps.
  const days30 = clock.now() + 30 * 86_400_000;
  let expired = 0;
  // While a device sleeps, its clock goes on and its timers don't.
  let sleptMs = 0;
  const now = () => clock.now() + sleptMs;
  startExpiryTimer(days30, () => (expired += 1), { ...clock, now });
  clock.advance(3_600_000);
  // From here `now()` reads one millisecond before the expiry, while the pending timer still has
  // up to 2000 ms to run.
  sleptMs = days30 - now() - 1;
  expect(expired).toBe(0);
  clock.advance(2000);
  // Another hour shows that no timer is left to call it a second time.
  clock.advance(3_600_000);
  expect(expired).toBe(1);
});
