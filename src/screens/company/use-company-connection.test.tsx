/*
 * Checks what the connection hook opens, shows and disposes when the company changes, the app is
 * left or the role doesn't fit. A small component turns the hook's result into one word, which the
 * tests read from the page. Openings wait until a test answers them by their place, so an answer
 * can be made to come too late.
 */
import { act, cleanup, render } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { deferred, type Deferred } from "../../../test-support/deferred";
import { CODE, COMPANY, createSignInWorld, membership, ROADS } from "../../../test-support/sign-in/sign-in";
import type { Disposable } from "../../ui/use-owned";
import type { CompanyApi } from "./company-api";
import { useCompanyConnection } from "./use-company-connection";

afterEach(cleanup);

/**
 * The hook asks only that there is one; the `open` below makes no use of it.
 */
const api: CompanyApi = { origin: "", fetcher: fetch, uuid: () => "" };
const roles = ["owner", "office"] as const;

/** A screen over something that takes its time to open. */
async function openRecords(role = "office") {
  const world = createSignInWorld();
  const { moveTo, appEvents: app } = world.phone;
  world.service.memberships = [membership(role), membership(role, 1)];
  const account = await ROADS.challenge(world);
  await account.verify(CODE);

  const openings: Deferred<{ name: string } & Disposable>[] = [];
  const disposed: string[] = [];
  function Records() {
    const connection = useCompanyConnection({
      account,
      api,
      roles,
      // Assigning at `length` appends the new opening and yields it too, so each gets the next
      // place.
      open: () => (openings[openings.length] = deferred()).promise,
      app,
    });
    const { company, opened, hasFailed } = connection;
    return company ? (opened?.name ?? (hasFailed ? "failed" : "opening")) : "nobody";
  }
  const { container, unmount } = render(<Records />);
  return {
    moveTo,
    openings,
    disposed,
    unmount,
    shown: () => container.textContent,
    choose: (place = 0) => act(() => account.access.select(COMPANY.replace(/0$/, String(place)))),
    answer: (place: number, name: string) =>
      act(async () => openings[place]!.resolve({ name, dispose: () => void disposed.push(name) })),
  };
}

test("what was opened ends with its company, and is never shown under the next", async () => {
  const records = await openRecords();
  expect(records.shown()).toBe("nobody");
  await records.choose();
  await records.choose(1);
  // The answer for the first company comes after the second was chosen, so it is disposed at once
  // and never shown.
  await records.answer(0, "first");
  expect([records.shown(), records.disposed]).toEqual(["opening", ["first"]]);
  await records.answer(1, "second");
  expect(records.shown()).toBe("second");
  // Going back to the first company opens it anew: what was disposed isn't used again.
  await records.choose();
  expect([records.shown(), records.disposed]).toEqual(["opening", ["first", "second"]]);

  await act(async () => records.openings[2]!.reject(new Error("No database")));
  expect(records.shown()).toBe("failed");
  // The same company chosen again counts as a new choice, which is what tries a failed opening
  // once more.
  await records.choose();
  await records.answer(3, "third");
  expect(records.shown()).toBe("third");
  act(records.unmount);
  expect(records.disposed).toEqual(["first", "second", "third"]);
});

test("who leaves the app leaves the company, and a driver never gets there", async () => {
  const records = await openRecords();
  await records.choose();
  await records.answer(0, "records");
  // Leaving locks the sign-in. The company goes with it, and what was opened is disposed.
  act(() => records.moveTo("background"));
  expect([records.shown(), records.disposed]).toEqual(["nobody", ["records"]]);

  const drivers = await openRecords("driver");
  await drivers.choose();
  // For a role that isn't listed no opening is even begun.
  expect([drivers.shown(), drivers.openings.length]).toEqual(["nobody", 0]);
});
