/** How each kind of text is typed in the forms of the company's money, its greatest length, and its name in refusals. */

export const AMOUNT = { keyboardType: "decimal-pad", maxLength: 18, refusedAs: "amount" } as const;
export const DATE = { maxLength: 10, refusedAs: "date" } as const;
export const REFERENCE = { maxLength: 60, refusedAs: "reference" } as const;
export const NOTE = { multiline: true, numberOfLines: 3, maxLength: 240, refusedAs: "note" } as const;
