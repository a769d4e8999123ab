import { requireCost } from "./cost-error";
import { requireFinancial } from "./financial-error";

const IDENTIFIER = /^[A-Za-z0-9_-]{1,100}$/;

/** The one rule for ids of companies, members, trips, requests and records. */
export function isIdentifier(value: unknown): value is string {
  return typeof value === "string" && IDENTIFIER.test(value);
}

/** The rule as the money book refuses it. */
export function expenseId(value: unknown): asserts value is string {
  requireCost(isIdentifier(value), "Invalid expense identifier");
}

/** The rule as the money protocol refuses it. */
export function financialId(value: unknown): asserts value is string {
  requireFinancial(isIdentifier(value), "invalid_request");
}
