/** Thousandths of a unit as a plain decimal, with no zeros at its end: the opposite of `quantity`. */
export const quantityLabel = (quantityMilli: number): string => String(quantityMilli / 1000);
