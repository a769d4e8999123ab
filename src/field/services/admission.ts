import { isRecord } from "../../basics/records";

/**
 * Lets a post go ahead when the phone admits its request, or when the server has committed that very
 * request already: a repeat then only brings back its receipt.
 */
export async function requireAdmittedOrCommitted(
  admit: () => Promise<void>,
  askResult: () => Promise<unknown>,
): Promise<void> {
  try {
    await admit();
  } catch (refusal) {
    const answer = await askResult();
    if (!isRecord(answer) || answer["status"] !== "committed") throw refusal;
  }
}
