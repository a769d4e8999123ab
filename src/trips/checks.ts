import { isIdentifier } from "../basics/identifiers";
import { isTextUpTo } from "../basics/texts";
import { isMaterialUnit } from "../money-book/model/materials";
import type { ActorFacts } from "../money-book/model/snapshots";

/** A refusal of the trip rules. Its message is the sentence the user reads. */
export class TripError extends Error {
  override readonly name = "TripError";
}

const QUANTITY = /^(0|[1-9][0-9]{0,5})(?:\.([0-9]{1,3}))?$/;
/** The length of a quantity's text, such as "999999.999". */
export const LONGEST_QUANTITY = 10;

export function ensure(condition: unknown, message: string): asserts condition {
  if (!condition) throw new TripError(message);
}

export function id(value: unknown): asserts value is string {
  ensure(isIdentifier(value), "Invalid ID");
}

/** The text without the spaces around it, which count for its length all the same. */
export function text(value: unknown, limit = 160): string {
  const trimmed = isTextUpTo(value, limit) ? value.trim() : "";
  ensure(trimmed !== "", "Invalid text");
  return trimmed;
}

/** Checks a quantity's form. `quantity` also checks it against the unit. */
export function isQuantityText(value: unknown): value is string {
  return typeof value === "string" && QUANTITY.test(value);
}

/** Reads a decimal quantity as whole thousandths of its unit. A number of pieces must be whole. */
export function quantity(value: unknown, unit: unknown, allowZero = false): number {
  ensure(isMaterialUnit(unit), "Invalid unit");
  const match = typeof value === "string" ? QUANTITY.exec(value) : null;
  ensure(match, "Use a plain quantity with up to three decimals");
  const [, whole = "0", decimals = ""] = match;
  const thousandths = Number(whole) * 1000 + Number(decimals.padEnd(3, "0"));
  ensure(
    thousandths >= (allowZero ? 0 : 1) && (unit !== "piece" || thousandths % 1000 === 0),
    "Invalid quantity for unit",
  );
  return thousandths;
}

/** Owners always need their authenticator; office staff and drivers may also act without it. */
export function authorize(actor: ActorFacts, companyId: string, officeRequired = false): void {
  id(actor.userId);
  id(companyId);
  const { role, aal } = actor;
  const mayAct = aal === "aal2" ? role === "owner" || isStaff(role) : aal === "aal1" && isStaff(role);
  ensure(actor.companyId === companyId && actor.active === true && mayAct, "Company access denied");
  ensure(!officeRequired || role !== "driver", "Office access required");
}

function isStaff(role: unknown): boolean {
  return role === "office" || role === "driver";
}
