import { FinancialError } from "../money-book/financial-error";
import { FieldError } from "./field-error";

/**
 * Passes a refusal of the field protocol on as the money protocol knows it. Whoever keeps a money request
 * tells by that error alone whether the server will ever take it.
 */
export function refuseAsMoney(failure: unknown): never {
  if (!(failure instanceof FieldError)) throw failure;
  const { reason, sentence, entry } = failure;
  const isInvalid = reason === "invalid" || reason === "unsupported";
  throw new FinancialError(isInvalid ? "invalid_request" : reason, sentence, entry);
}
