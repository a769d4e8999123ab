/**
 * The entry of a form that a rule refuses. Most forms have one each of the first five. "rate" is followed by
 * the id of the delivered line, "trip" and "amount" by the row of a split, from 0.
 */
export type EntryName =
  | ("amount" | "date" | "reference" | "note" | "verified")
  | ("method" | "mode" | "hauling" | "debt" | "deposit" | "credit" | "custody")
  | ("action" | "expense" | "line" | "category" | "state" | "paymentClaim" | "decision" | "photos")
  | `rate ${string}`
  | `trip ${number}`
  | `amount ${number}`;

/** Why what was entered can't go on. */
export interface Refusal {
  /** The sentence the user reads. */
  readonly message: string;
  /** The one entry that is meant, for its form to mark. */
  readonly entry?: EntryName | undefined;
}

/** A refusal of the money book. */
export class CostError extends Error implements Refusal {
  override readonly name = "CostError";

  constructor(
    message: string,
    /** What users of a company's field server read instead, where a general refusal wouldn't tell them what to do. */
    readonly sentence?: string,
    readonly entry?: EntryName,
  ) {
    super(message);
  }
}

export function requireCost(condition: unknown, message: string, entry?: EntryName): asserts condition {
  if (!condition) throw new CostError(message, undefined, entry);
}
