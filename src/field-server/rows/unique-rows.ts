import { FieldError } from "../../field-protocol/field-error";
import type { FieldTransactionRunner } from "../ports";

const UNIQUE_VIOLATION = "23505";

/**
 * A row that another writer has stored meanwhile refuses the whole transaction. The log names the key that
 * did it, and nothing of the row.
 */
export function withUniqueRows(transaction: FieldTransactionRunner): FieldTransactionRunner {
  return async (body) => {
    try {
      return await transaction(body);
    } catch (error) {
      const { code, table, table_name, constraint, constraint_name } = Object(error) as Record<
        string,
        unknown
      >;
      if (code !== UNIQUE_VIOLATION) throw error;
      console.error("money book row write refused", {
        marker: "M8A1_ROW_UNIQUE",
        table: table ?? table_name ?? null,
        constraint: constraint ?? constraint_name ?? null,
      });
      throw new FieldError("unavailable");
    }
  };
}
