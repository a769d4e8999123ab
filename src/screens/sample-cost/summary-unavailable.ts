/** In place of a trip's costs, and of what it earned, while they are beyond what the book can add up. */
export const SUMMARY_UNAVAILABLE =
  "Expense summary unavailable. Keep the saved claims; no partial total is shown.";
