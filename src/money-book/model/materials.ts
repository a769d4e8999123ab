import { isWhole } from "../../basics/whole-numbers";

/** In which materials are counted. */
const UNITS = ["load", "m3", "tonne", "piece"] as const;
export type MaterialUnit = (typeof UNITS)[number];

const LARGEST_QUANTITY_MILLI = 999_999_999;

export function isMaterialUnit(value: unknown): value is MaterialUnit {
  return (UNITS as readonly unknown[]).includes(value);
}

/** A quantity as records carry it, in thousandths of its unit. Pieces are whole. */
export function isQuantityMilli(value: unknown, unit: MaterialUnit, least = 1): value is number {
  return isWhole(value, least, LARGEST_QUANTITY_MILLI) && (unit !== "piece" || value % 1000 === 0);
}
