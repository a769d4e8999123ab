import { FieldError } from "../../field-protocol/field-error";
import { databaseFault } from "../fault-facts";
import type { FieldTransactionRunner } from "../ports";

const UNIQUE_VIOLATION = "23505";

/**
 * Refuses the whole transaction when another writer has stored one of its rows meanwhile. The log names the unique
 * key, and nothing of the row.
 */
export function withUniqueRows(transaction: FieldTransactionRunner): FieldTransactionRunner {
  return async (body) => {
    try {
      return await transaction(body);
    } catch (error) {
      const { code, table, constraint } = databaseFault(error);
      if (code !== UNIQUE_VIOLATION) throw error;
      console.error("money book row write refused", {
        marker: "M8A1_ROW_UNIQUE",
        table,
        constraint,
      });
      throw new FieldError("unavailable");
    }
  };
}
