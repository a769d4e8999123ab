import { ensure } from "../../field-protocol/field-error";
import type { FieldTransactionRunner } from "../ports";

/** Whoever splits fuel has their phone ask for the costs of up to 20 trips at once. */
const MOST_AT_ONCE = 25;

/**
 * Runs so many transactions of one user at a time, and refuses more for now: hundreds at once would keep all
 * connections to the database waiting, and with them every other company.
 */
export function createFairShare(transaction: FieldTransactionRunner) {
  const running = new Map<string, number>();

  return (userId: string): FieldTransactionRunner =>
    async (body) => {
      const others = running.get(userId) ?? 0;
      ensure(others < MOST_AT_ONCE, "unavailable");
      running.set(userId, others + 1);
      try {
        return await transaction(body);
      } finally {
        const left = running.get(userId)! - 1;
        if (left > 0) running.set(userId, left);
        else running.delete(userId);
      }
    };
}
