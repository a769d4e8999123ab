export type FieldErrorReason =
  | "invalid"
  | "unsupported"
  | "forbidden"
  | "conflict"
  | "unavailable"
  | "mfa_required"
  | "signed_out";

/** A refusal of the field protocol or the field server. Callers branch on the reason alone. */
export class FieldError extends Error {
  constructor(readonly reason: FieldErrorReason) {
    super(reason);
  }
}

export function ensure(condition: unknown, reason: FieldErrorReason = "invalid"): asserts condition {
  if (!condition) throw new FieldError(reason);
}
