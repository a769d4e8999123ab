import type { FoldLetter, FoldStep } from "../book-state";
import { openingStep } from "./openings";

const notYet: FoldStep = () => {};

export const FOLDS: Readonly<Record<FoldLetter, FoldStep>> = Object.freeze({
  O: openingStep,
  S: notYet,
  C: notYet,
  M: notYet,
});
