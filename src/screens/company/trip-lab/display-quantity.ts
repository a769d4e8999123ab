let formatter: Intl.NumberFormat | undefined;

/** Thousandths of a unit as people in the Philippines write them, such as "1,250.5". */
export function displayQuantity(quantityMilli: number): string {
  // Made only when the first quantity is shown, and once: a phone takes long to make a formatter.
  formatter ??= new Intl.NumberFormat("en-PH", { maximumFractionDigits: 3 });
  return formatter.format(quantityMilli / 1000);
}
