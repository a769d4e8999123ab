import { CostError } from "../money-book/cost-error";
import { FinancialError, type FinancialReason } from "../money-book/financial-error";

/**
 * Runs a step of the money book. When the book refuses, the caller gets the reason `answer`. For "invalid_request"
 * they are still entering, and also get the rule's own sentence with the entry that it means; for any other reason, a
 * sentence only where it helps them. The rule that refused is written to the server's log.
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
    const { message, sentence, entry } = refusal;
    throw answer === "invalid_request"
      ? new FinancialError(answer, sentence ?? message, entry)
      : new FinancialError(answer, sentence);
  }
}
