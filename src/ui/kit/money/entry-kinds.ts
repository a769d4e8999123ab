/** How each kind of text is typed in the forms of the company's money, and how long it may get. */

export const AMOUNT = { keyboardType: "decimal-pad", maxLength: 18 } as const;
export const DATE = { maxLength: 10 } as const;
export const REFERENCE = { maxLength: 60 } as const;
export const NOTE = { multiline: true, numberOfLines: 3, maxLength: 240 } as const;
