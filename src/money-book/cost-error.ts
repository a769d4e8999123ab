/** A refusal of the money book. Its message is the sentence the user reads. */
export class CostError extends Error {
  override readonly name = "CostError";

  constructor(
    message: string,
    /** What whoever shares the book with others reads, where no reason alone would lead them on. */
    readonly sentence?: string,
  ) {
    super(message);
  }
}

export function requireCost(condition: unknown, message: string): asserts condition {
  if (!condition) throw new CostError(message);
}
