/*
 * Pins the limits and normal forms that the account forms rely on, without rendering anything.
 */
import { expect, test } from "vitest";
import { emailAddress, newPasswordProblem } from "./account-entries";

test.for<[password: string, isAccepted: boolean]>([
  ["1234567", false],
  ["12345678", true],
  ["x".repeat(72), true],
  ["x".repeat(73), false],
  // Three bytes each.
  ["₱".repeat(24), true],
  ["₱".repeat(25), false],
])("a new password %s is accepted: %s", ([password, isAccepted]) => {
  // Both arguments are the same, so a refusal can only come from the size: 24 × 3 = 72 bytes pass,
  // 25 × 3 = 75 do not.
  const problem = isAccepted ? undefined : "Choose a password of 8 to 72 characters.";
  expect(newPasswordProblem(password, password)).toBe(problem);
});

test("a repeated password must be the same", () => {
  // Both are eight letters long, so the check gets past the size and reaches the comparison.
  expect(newPasswordProblem("12345678", "12345679")).toBe("The passwords don't match.");
});

test.for([
  [" Ana@Office.PH ", "ana@office.ph"],
  ["ana@office", undefined],
  ["ana@mail@office.ph", undefined],
  ["ana maria@office.ph", undefined],
] as const)("%j is the address %s", ([text, address]) => {
  expect(emailAddress(text)).toBe(address);
});
