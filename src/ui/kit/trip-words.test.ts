/*
 * Checks the words in which trips, outcomes and decisions are shown, including the fallbacks for
 * values that the tables lack.
 */
import { expect, test } from "vitest";
import type { TripReport, TripState } from "../../trips/trip";
import { decisionWord, outcomeWord, shortIds, stateOnScreen, tripNo, tripWord } from "./trip-words";

const ID = "3f2b8c1e-9d47-4a6b-8e21-5c0d9ab7f3e4";

test("a long id is said by its end, and any other as it is", () => {
  // `ID.slice(1)` is one character too short for a UUID and the last entry one too long, so both
  // stay whole.
  expect([ID, ID.toUpperCase(), "sample-trip-7", ID.slice(1), `${ID}0`].map(tripNo)).toEqual([
    "B7F3E4",
    "B7F3E4",
    "sample-trip-7",
    ID.slice(1),
    `${ID}0`,
  ]);
  // Unlike `tripNo`, `shortIds` finds an id inside other text, even with a letter or digit right
  // against it: the "x" and the "9" stay.
  expect(shortIds(`${ID} · rest of x${ID.toUpperCase()}9`)).toBe("B7F3E4 · rest of xB7F3E49");
  expect(shortIds("Trip sample-trip-7")).toBe("Trip sample-trip-7");
});

test.each<[TripState, driverId: string | null, outcome: TripReport["outcome"] | null, word: string]>([
  ["assigned", "ana", null, "Assigned"],
  ["assigned", null, null, "Planned"],
  ["draft", null, null, "Planned"],
  ["reported", "ana", "delivered", "Delivered"],
  ["reported", "ana", "failed", "Not delivered"],
  ["cancelled", null, null, "Cancelled"],
])("a trip that is %s to %s, and reported as %s, is said to be %s", (state, driverId, outcome, word) => {
  const report = outcome && ({ outcome } as TripReport);
  expect(tripWord(stateOnScreen({ state, driverId, report }))).toBe(word);
});

test("what no table knows is said in its own words", () => {
  // An unknown trip state keeps its underscore, whereas `decisionWord` turns underscores into
  // spaces and raises the first letter.
  expect([tripWord("confirmed"), tripWord("on_hold")]).toEqual(["Approved", "on_hold"]);
  expect([outcomeWord("failed"), outcomeWord("returned")]).toEqual(["Not delivered", "returned"]);
  expect(["voided", "needs_a_review"].map(decisionWord)).toEqual(["Cancelled", "Needs a review"]);
});
