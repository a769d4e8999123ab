/*
 * Says which fold writes which kind of record, child list and key, and turns that around so that
 * the fold can be looked up by kind.
 */
import type { ChildKind, FoldLetter, KeyKind } from "../book/book-state";
import type { EntityKind } from "../model/records";

/** The entities that each fold derives. */
export const ENTITIES_BY_FOLD = {
  O: ["opening", "opening-source"],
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
  ],
  C: ["cash-entry", "driver-cash"],
  M: ["reimbursement", "reimbursed", "reimbursement-total"],
} as const satisfies Record<FoldLetter, readonly EntityKind[]>;

/** The child lists and unique keys that each fold writes. All others are there without a fold. */
const INDEXES_BY_FOLD: Record<FoldLetter, readonly (ChildKind | KeyKind)[]> = {
  O: ["opening-of", "opening-ref", "activity"],
  S: ["application", "refund-ref", "writeoff-ref"],
  C: ["cash-ref", "cash-expense-paid"],
  M: ["reimbursement-ref"],
};

export const FOLD_LETTERS = Object.freeze<FoldLetter[]>(["O", "S", "C", "M"]);

/**
 * A kind may stand in both tables, as "application" does, as long as the letter is the same. Under
 * two letters, the later one in FOLD_LETTERS would win without an error.
 */
const foldsByKind: ReadonlyMap<string, FoldLetter> = new Map(
  FOLD_LETTERS.flatMap((letter) =>
    [...ENTITIES_BY_FOLD[letter], ...INDEXES_BY_FOLD[letter]].map((kind) => [kind, letter] as const),
  ),
);

/**
 * Undefined means that no fold derives this kind.
 */
export function foldOf(kind: string): FoldLetter | undefined {
  return foldsByKind.get(kind);
}
