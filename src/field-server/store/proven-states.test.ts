/*
 * Fills a cache with room for ten characters and checks which companies remain.
 */
import { expect, test } from "vitest";
import { emptyFieldState } from "../../field-protocol/state";
import { createProvenStates } from "./proven-states";

test("the companies that were asked for last are kept, as far as there is room for their texts", () => {
  const proven = createProvenStates(10);
  const keep = (companyId: string, length: number) =>
    proven.keep({ state: emptyFieldState(companyId), sha256: "", length });
  const kept = () => ["north", "south", "east"].filter((companyId) => proven.find(companyId));

  keep("north", 4);
  keep("south", 4);
  keep("south", 5);
  expect(kept()).toEqual(["north", "south"]);
  proven.find("north");
  // With 5, 4 and 6 there are 15 characters, so south, now the oldest, goes and exactly 10 remain.
  keep("east", 6);
  expect(kept()).toEqual(["north", "east"]);
  // Too long even alone, so it is dropped after all others.
  keep("south", 11);
  expect(kept()).toEqual([]);
});
