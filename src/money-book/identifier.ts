import { isIdentifier } from "../basics/identifiers";
import { requireCost } from "./cost-error";
import { requireFinancial } from "./financial-error";

/** The rule as the money book refuses it. */
export function expenseId(value: unknown): asserts value is string {
  requireCost(isIdentifier(value), "Invalid expense identifier");
}

/** The rule as the money protocol refuses it. */
export function financialId(value: unknown): asserts value is string {
  requireFinancial(isIdentifier(value), "invalid_request");
}
