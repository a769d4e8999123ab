import type { FoldLetter, FoldStep } from "../book-state";

const notYet: FoldStep = () => {};

export const FOLDS: Readonly<Record<FoldLetter, FoldStep>> = Object.freeze({
  O: notYet,
  S: notYet,
  C: notYet,
  M: notYet,
});
