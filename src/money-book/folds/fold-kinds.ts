import type { ChildKind, FoldLetter, KeyKind } from "../book-state";
import type { EntityKind } from "../model/records";

/** Which entities, child lists and unique keys each fold derives. Every other kind is always there. */
const KINDS_BY_FOLD: Record<FoldLetter, readonly (EntityKind | ChildKind | KeyKind)[]> = {
  O: ["opening", "opening-source", "opening-of", "opening-ref", "activity"],
  S: [
    "fund",
    "fund-use",
    "charge-state",
    "charge-use",
    "application",
    "application-active",
    "pair",
    "release",
    "refund",
    "refund-total",
    "writeoff",
    "writeoff-active",
    "writeoff-reversal",
    "writeoff-total",
    "refund-ref",
    "writeoff-ref",
  ],
  C: ["cash-entry", "driver-cash", "cash-ref", "cash-expense-paid"],
  M: ["reimbursement", "reimbursed", "reimbursement-total", "reimbursement-ref"],
};

export const FOLD_LETTERS = Object.freeze<FoldLetter[]>(["O", "S", "C", "M"]);

const foldsByKind: ReadonlyMap<string, FoldLetter> = new Map(
  FOLD_LETTERS.flatMap((letter) => KINDS_BY_FOLD[letter].map((kind) => [kind, letter] as const)),
);

export function foldOf(kind: string): FoldLetter | undefined {
  return foldsByKind.get(kind);
}
