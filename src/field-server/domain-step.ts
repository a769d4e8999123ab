import { CostError } from "../money-book/cost-error";
import { FinancialError, type FinancialReason } from "../money-book/financial-error";

/**
 * Runs a step of the money book. When the book refuses, the caller gets the reason `answer`, and a sentence only
 * where it helps them; the rule that refused is written to the server's log.
 */
export function domainStep<Result>(answer: FinancialReason, kind: unknown, step: () => Result): Result {
  try {
    return step();
  } catch (refusal) {
    if (!(refusal instanceof CostError)) throw refusal;
    console.warn("money domain refusal", {
      marker: "M8A_DOMAIN_REFUSAL",
      kind: String(kind).slice(0, 40),
      rule: refusal.message.slice(0, 200),
      answer,
    });
    throw new FinancialError(answer, refusal.sentence);
  }
}
