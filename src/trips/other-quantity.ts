import type { MaterialUnit } from "../money-book/model/materials";
import { quantityLabel } from "./quantity-label";
import type { Trip } from "./trip";

/** No two truckloads measure the same: up to this part of the plan, a difference is nobody's mistake. */
const USUAL_PART = 0.1;

/** One line of a delivery, in thousandths of its unit. */
export interface DeliveredLine {
  readonly label: string;
  readonly unit: MaterialUnit;
  readonly plannedMilli: number;
  readonly deliveredMilli: number;
}

/** Whether so much more or less was delivered than planned that somebody has to see to it. What is counted is exact. */
export function isOtherQuantity({ unit, plannedMilli, deliveredMilli }: DeliveredLine): boolean {
  const isMeasured = unit === "m3" || unit === "tonne";
  return Math.abs(deliveredMilli - plannedMilli) > (isMeasured ? plannedMilli * USUAL_PART : 0);
}

/** What a delivery still owes its customer, such as "4 m3 Gravel"; empty when nobody would drive for it. */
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
 * What is missing of an approved delivery, until a trip is planned for it. Whoever decides against the rest cancels
 * that trip.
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
