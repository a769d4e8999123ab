/** Shown in place of a trip's costs and margin when they are too large for the book to add up. */
export const SUMMARY_UNAVAILABLE =
  "Expense summary unavailable. Keep the saved claims; no partial total is shown.";
