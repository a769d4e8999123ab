import type { FoldLetter, FoldStep } from "../book/book-state";
import { cashStep } from "./driver-cash";
import { openingStep } from "./openings";
import { reimbursementStep } from "./reimbursements";
import { settlementStep } from "./settlement";

export const FOLDS: Readonly<Record<FoldLetter, FoldStep>> = Object.freeze({
  O: openingStep,
  S: settlementStep,
  C: cashStep,
  M: reimbursementStep,
});
