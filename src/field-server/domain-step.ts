import { CostError } from "../money-book/cost-error";
import { FinancialError, type FinancialReason } from "../money-book/financial-error";

/**
 * Runs a step of the money book. Whoever is still entering hears what is wrong, and with which entry, in the book's
 * own sentence. Of a request that was confirmed, no more than a reason is told, and where that would not lead on, a
 * sentence. The one that the book refused with goes to the server's log.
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
