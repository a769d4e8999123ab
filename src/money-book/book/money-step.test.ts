/*
 * Puts strange values into every place of one event of each command kind and steps each damaged
 * copy against a growing book. The step may refuse with a CostError or take the event, but any
 * other error fails the test. What it takes must give the same changes after a trip through JSON.
 */
import { expect, test } from "vitest";
import { companyEvents } from "../../../test-support/records/big-books";
import { COMPANY } from "../../../test-support/records/money";
import type { UnknownRecord } from "../../basics/records";
import { COMMAND_KINDS } from "../commands/registry";
import { CostError } from "../cost-error";
import type { MoneyEvent } from "../model/events";
import { PILOT_BOOK_LIMITS } from "./limits";
import { MemoryBookState } from "./memory-book";
import { stepBook } from "./money-step";

/** What a broken or hostile sender may put in the place of anything. */
const STRANGE: readonly unknown[] = [
  null,
  undefined,
  [],
  [null],
  {},
  { toString: null },
  "",
  "constructor",
  "__proto__",
  -1,
  1.5,
];

/** Every event that differs from this one in a single member, at any depth. */
function damaged(event: MoneyEvent): MoneyEvent[] {
  // One copy for each pair of path and strange value: with 11 values, an event of 10 paths gives
  // 110 copies.
  return membersOf(event).flatMap((path) =>
    STRANGE.map((strange) => {
      // A fresh clone each time, so that damage never adds up.
      const copy = structuredClone(event);
      let holder = copy as object as UnknownRecord;
      // Stops one name early, at the object whose member is replaced: for `command.requestId` that
      // is the command.
      for (const name of path.slice(0, -1)) holder = holder[name] as UnknownRecord;
      holder[path.at(-1)!] = strange;
      return copy;
    }),
  );
}

/**
 * Lists inner members after their holder: `{ a: { b: 1 } }` gives `["a"]` and `["a", "b"]`. List
 * items go by their index.
 */
function membersOf(value: unknown): string[][] {
  if (typeof value !== "object" || value === null) return [];
  return Object.entries(value).flatMap(([name, member]) => [
    [name],
    ...membersOf(member).map((path) => [name, ...path]),
  ]);
}

test("whatever an event holds, the book refuses it in its own words, or takes it as it can be stored", () => {
  const state = MemoryBookState.empty(COMPANY);
  const step = (event: MoneyEvent) => {
    try {
      return stepBook(state, event, PILOT_BOOK_LIMITS);
    } catch (error) {
      if (error instanceof CostError) return "refused";
      throw error;
    }
  };
  const tried = new Set<string>();
  for (const event of companyEvents(130)) {
    const copies = tried.has(event.command.kind) ? [] : damaged(event);
    tried.add(event.command.kind);
    for (const copy of copies) {
      const taken = step(copy);
      // JSON drops members that are undefined and writes null for undefined list items, so the
      // stored form can differ from the copy.
      if (taken !== "refused") expect(step(JSON.parse(JSON.stringify(copy)))).toEqual(taken);
    }
    // The intact event is committed after its damaged copies were tried, which must have left the
    // state as it was.
    state.commit(stepBook(state, event, PILOT_BOOK_LIMITS)!);
    // A damaged event under an id that the book holds is refused, unless it still means the same request.
    const repeats = copies.filter(({ command }) => command?.requestId === event.command.requestId);
    expect(repeats.map(step).filter((taken) => taken !== null && taken !== "refused")).toEqual([]);
  }
  // Shows that the sample events cover all command kinds.
  expect(tried.size).toBe(COMMAND_KINDS.length);
});
