import { isIdentifier } from "../basics/identifiers";
import { requireCost } from "./cost-error";
import { requireFinancial } from "./financial-error";

/** Refuses an invalid id as the money book does, with a `CostError`. */
export function expenseId(value: unknown): asserts value is string {
  requireCost(isIdentifier(value), "Invalid expense identifier");
}

/** Refuses an invalid id as the money protocol does, with a `FinancialError`. */
export function financialId(value: unknown): asserts value is string {
  requireFinancial(isIdentifier(value), "invalid_request");
}
