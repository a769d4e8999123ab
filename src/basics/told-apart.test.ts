/*
 * Checks the labels `toldApart` gives to a list with one unique name and two groups of namesakes.
 */
import { expect, test } from "vitest";
import { toldApart } from "./told-apart";

test("whoever shares a name is told by how they are reached, as briefly as that tells them apart", () => {
  const people = [
    ["Ana Cruz", "+639170000001"],
    ["Ben Reyes", "+639171234567"],
    ["ben  reyes ", "+639179994567"],
    ["Joy Diaz", "+639170000002"],
    ["Joy Diaz", "joy@hauling.example"],
    ["Joy Diaz", "account 811684a6"],
  ].map(([label = "", contact = ""]) => ({ label, contact }));
  const labels = toldApart(people, ({ contact }) => contact).map(({ label }) => label);
  // Both Ben numbers end in 4567, so a fifth digit is taken: 34567 against 94567. Contacts that
  // aren't plain digits stay whole.
  expect(labels).toEqual([
    "Ana Cruz",
    "Ben Reyes (…34567)",
    "ben  reyes  (…94567)",
    "Joy Diaz (…0002)",
    "Joy Diaz (joy@hauling.example)",
    "Joy Diaz (account 811684a6)",
  ]);
});
