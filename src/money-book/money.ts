import { requireCost, type EntryName } from "./cost-error";

/** Every amount is a whole number of centavos; 100 of them are one peso. */
export type Centavos = number;

export const COST_CATEGORIES = [
  "material",
  "fuel",
  "driver",
  "hired_truck",
  "toll",
  "loading",
  "other",
] as const;
export type CostCategory = (typeof COST_CATEGORIES)[number];

/** What drivers pay on the road; other costs are the office's. */
export const DRIVER_CATEGORIES = [
  "toll",
  "fuel",
  "loading",
  "other",
] as const satisfies readonly CostCategory[];
export type DriverCategory = (typeof DRIVER_CATEGORIES)[number];

const PESO_TEXT = /^(0|[1-9][0-9]{0,13})(?:\.([0-9]{1,2}))?$/;

/** Refuses anything but an exact whole number of centavos; a balance or a difference may be negative. */
export function centavos(value: unknown, allowNegative = false): asserts value is Centavos {
  requireCost(
    Number.isSafeInteger(value) && !Object.is(value, -0) && (allowNegative || (value as number) >= 0),
    "Invalid integer centavos",
  );
}

export function sumCentavos(amounts: readonly Centavos[]): Centavos {
  requireCost(Array.isArray(amounts), "Expected amounts");
  let total = 0;
  for (const amount of amounts) {
    centavos(amount);
    total += amount;
  }
  return safeMoney(total);
}

export function sumSignedCentavos(a: Centavos, b: Centavos): Centavos {
  centavos(a, true);
  centavos(b, true);
  return safeMoney(a + b);
}

export function subtractCentavos(a: Centavos, b: Centavos): Centavos {
  centavos(a);
  centavos(b);
  return safeMoney(a - b);
}

/** Quantity times rate, rounded to the nearest centavo, halves upward. */
export function roundedLineCentavos(quantityThousandths: number, rateCentavos: Centavos): Centavos {
  requireCost(
    Number.isSafeInteger(quantityThousandths) && quantityThousandths > 0,
    "Invalid thousandth quantity",
  );
  centavos(rateCentavos);
  return safeMoney(Number((BigInt(quantityThousandths) * BigInt(rateCentavos) + 500n) / 1000n));
}

/** Reads plain peso text such as "2500.75". `entry` is the form's name for this amount, where it has several. */
export function parsePesos(text: unknown, entry: EntryName = "amount"): Centavos {
  const match = typeof text === "string" ? PESO_TEXT.exec(text) : null;
  requireCost(match, "Use plain nonnegative pesos with at most two decimals", entry);
  const [, whole = "0", decimals = ""] = match;
  return safeMoney(Number(whole) * 100 + Number(decimals.padEnd(2, "0")));
}

/** The text that `parsePesos` reads as this amount, with both decimals. */
export function plainPesos(amount: Centavos): string {
  centavos(amount);
  return `${Math.floor(amount / 100)}.${String(amount % 100).padStart(2, "0")}`;
}

/** The text for people, such as "-₱1,234.56". */
export function formatPesos(amount: Centavos): string {
  centavos(amount, true);
  const absolute = Math.abs(amount);
  const pesos = String(Math.floor(absolute / 100)).replace(/\B(?=(\d{3})+$)/g, ",");
  return `${amount < 0 ? "-" : ""}₱${pesos}.${String(absolute % 100).padStart(2, "0")}`;
}

/**
 * Refuses a sum that a JSON number can't hold exactly. An unsafe sum never rounds back into the safe range,
 * so checking the result is enough.
 */
function safeMoney(amount: number): Centavos {
  requireCost(Number.isSafeInteger(amount), "Money range exceeded");
  return amount;
}
