/** A refusal of the money book. Its message is the sentence the user reads. */
export class CostError extends Error {
  override readonly name = "CostError";
}

export function requireCost(condition: unknown, message: string): asserts condition {
  if (!condition) throw new CostError(message);
}
