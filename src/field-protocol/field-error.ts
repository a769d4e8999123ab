import { FinancialError } from "../money-book/financial-error";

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
  constructor(
    readonly reason: FieldErrorReason,
    /** The reason in a sentence for the user, where `reason` alone would mislead them. */
    readonly sentence?: string,
    /** The entry that the sentence is about. */
    readonly entry?: string,
  ) {
    super(reason);
  }
}

/**
 * The company holds another delivery report of the same assignment, which came from another phone. Older phones
 * take this refusal for any other conflict.
 */
export class AlreadyReported extends FieldError {
  constructor() {
    super("conflict");
  }
}

/** This one report has to wait. The others can go on. */
export class HeldBackReport extends FieldError {
  constructor() {
    super("unavailable");
  }
}

/**
 * The company's records can't hold more reports. Older phones keep the report and try again, as after any
 * failure of the server.
 */
export class CompanyFull extends HeldBackReport {}

export function ensure(
  condition: unknown,
  reason: FieldErrorReason = "invalid",
  sentence?: string,
): asserts condition {
  if (!condition) throw new FieldError(reason, sentence);
}

/** Why a service refused, whichever of the two protocols it speaks; undefined for any other failure. */
export function reasonOf(failure: unknown) {
  return failure instanceof FieldError || failure instanceof FinancialError ? failure.reason : undefined;
}

/** The sentence for the user that came with a refusal, if there is one. */
export function sentenceOf(failure: unknown): string | undefined {
  return failure instanceof FieldError || failure instanceof FinancialError ? failure.sentence : undefined;
}

/** The entry that this is about. */
export function entryOf(failure: unknown): string | undefined {
  return failure instanceof FieldError || failure instanceof FinancialError ? failure.entry : undefined;
}
