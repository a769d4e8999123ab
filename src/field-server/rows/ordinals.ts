import { isWhole } from "../../basics/whole-numbers";

const ROWS_PER_EVENT = 65_536;

/**
 * The order of rows that belong together: by event, and within one event as it wrote them. The same
 * events give the same ordinals, whoever writes their rows.
 */
export function ordinalOf(eventIndex: number, place: number): number {
  const ordinal = eventIndex * ROWS_PER_EVENT + place;
  const isOne = isWhole(eventIndex, 0) && isWhole(place, 0, ROWS_PER_EVENT - 1) && isWhole(ordinal);
  if (!isOne) throw new Error("Invalid money book row ordinal");
  return ordinal;
}
