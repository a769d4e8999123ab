import type { BookState } from "../book/book-state";
import type { CustomerOpening } from "../model/commands";
import type { OpeningPart, OpeningSource } from "../model/records";
import { parsePesos, type Centavos } from "../money";

const PARTS: readonly OpeningPart[] = ["debt", "deposit", "credit"];
const SOURCE = "opening-source-";

/** The id of a part of an opening balance, for commands that otherwise name a charge or a receipt. */
export function openingSourceId(requestId: string, part: OpeningPart): string {
  return `${SOURCE}${requestId}-${part}`;
}

/** Ids of this form belong to opening balances, so no request may have one. */
export function isOpeningSourceId(id: string): boolean {
  return id.startsWith(SOURCE);
}

export function openingSourceOn(state: BookState, id: unknown): OpeningSource | null {
  return typeof id === "string" ? state.entity("opening-source", id) : null;
}

/** The parts of a customer's opening balance whose amount isn't zero. */
export function openingParts(
  opening: CustomerOpening,
): { id: string; part: OpeningPart; amount: Centavos }[] {
  const amounts = {
    debt: parsePesos(opening.debtPesos, "debt"),
    deposit: parsePesos(opening.depositPesos, "deposit"),
    credit: parsePesos(opening.creditPesos, "credit"),
  };
  return PARTS.filter((part) => amounts[part] > 0).map((part) => ({
    id: openingSourceId(opening.requestId, part),
    part,
    amount: amounts[part],
  }));
}
