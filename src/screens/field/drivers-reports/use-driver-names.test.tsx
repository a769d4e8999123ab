/*
 * Checks when the hook reads the office's directory, by counting the calls of a fake one. A first
 * screen reads the names, a second gets them through the context, and a new driver makes the first
 * read again.
 */
import { cleanup, renderHook, waitFor } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import type { OfficeDirectory } from "../../../field/services/dispatch-service";
import { DriverNamesContext, useDriverNames } from "./use-driver-names";

afterEach(cleanup);

test("drivers' names are read once for all screens, and again for who has joined since", async () => {
  const drivers = [{ id: "ana", label: "Ana" }];
  const directory = vi.fn(async () => ({ drivers: [...drivers] }) as unknown as OfficeDirectory);
  // One object serves all renders, because the hook's effect runs again when the runtime changes.
  const runtime = { today: { directory } };
  const show = (authors: readonly string[], around?: ReadonlyMap<string, string>) =>
    renderHook(
      (ids: readonly string[]) => useDriverNames(runtime, (names) => ids.some((id) => !names.has(id))),
      {
        initialProps: authors,
        ...(around && {
          wrapper: ({ children }) => <DriverNamesContext value={around}>{children}</DriverNamesContext>,
        }),
      },
    );
  const list = show([]);
  expect(directory).not.toHaveBeenCalled();
  list.rerender(["ana"]);
  await waitFor(() => expect(list.result.current.get("ana")).toBe("Ana"));

  // The second screen starts with the names that the first has read, so nobody is missing and the
  // count stays at one.
  const decision = show(["ana"], list.result.current);
  expect(decision.result.current.get("ana")).toBe("Ana");
  expect(directory).toHaveBeenCalledTimes(1);

  drivers.push({ id: "ben", label: "Ben" });
  // Ben is missing from the names read before, which sets off the second call.
  list.rerender(["ana", "ben"]);
  await waitFor(() => expect(list.result.current.get("ben")).toBe("Ben"));
  expect(directory).toHaveBeenCalledTimes(2);
});
