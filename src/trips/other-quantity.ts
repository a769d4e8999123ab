import type { MaterialUnit } from "../money-book/model/materials";
import { quantityLabel } from "./quantity-label";
import type { Trip } from "./trip";

/** No two truckloads measure the same. A difference of up to this part of the plan is normal. */
const USUAL_PART = 0.1;

/** One line of a delivery, in thousandths of its unit. */
export interface DeliveredLine {
  readonly label: string;
  readonly unit: MaterialUnit;
  readonly plannedMilli: number;
  readonly deliveredMilli: number;
}

/**
 * Whether the delivery differs from the plan by so much that somebody has to see to it. For loads and pieces,
 * which are counted, any difference is too much.
 */
export function isOtherQuantity({ unit, plannedMilli, deliveredMilli }: DeliveredLine): boolean {
  const isMeasured = unit === "m3" || unit === "tonne";
  return Math.abs(deliveredMilli - plannedMilli) > (isMeasured ? plannedMilli * USUAL_PART : 0);
}

/**
 * The material that a delivery still owes its customer, such as "4 m3 Gravel". Empty when so little is
 * missing that nobody would drive for it.
 */
export function missingPart(lines: readonly DeliveredLine[]): string {
  const missing = lines.filter(({ plannedMilli, deliveredMilli }) => deliveredMilli < plannedMilli);
  if (!missing.some(isOtherQuantity)) return "";
  return missing
    .map(
      ({ label, unit, plannedMilli, deliveredMilli }) =>
        `${quantityLabel(plannedMilli - deliveredMilli)} ${unit} ${label}`,
    )
    .join(" + ");
}

/**
 * The material that an approved delivery still owes, until a trip is planned for it. To give the rest up, the
 * office cancels that trip.
 */
export function unplannedRest({ state, report, remainderId, lines }: Trip): string {
  if (state !== "confirmed" || !report || remainderId !== null) return "";
  const delivered = new Map(report.actual.map(({ lineId, quantity }) => [lineId, quantity]));
  return missingPart(
    lines.map(({ id, label, unit, quantity }) => ({
      label,
      unit,
      plannedMilli: quantity,
      deliveredMilli: delivered.get(id) ?? 0,
    })),
  );
}
