/** A quantity in thousandths of its unit as a plain decimal, without the zeros at its end: the opposite of `quantity`. */
export function quantityLabel(quantityMilli: number): string {
  const whole = Math.trunc(quantityMilli / 1000);
  const decimals = String(quantityMilli % 1000)
    .padStart(3, "0")
    .replace(/0+$/, "");
  return decimals === "" ? String(whole) : `${whole}.${decimals}`;
}
