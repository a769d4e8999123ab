import { isOtherQuantity, type DeliveredLine } from "../trips/other-quantity";
import type { DeliveryPayload } from "./claim";
import type { FieldDownloadLine } from "./download";

/** A line of which a driver reports more or less than was planned. */
export interface OtherQuantity extends DeliveredLine {
  readonly lineId: string;
  /** So far from the plan that it may be a slip, or that a part is missing. */
  readonly isStriking: boolean;
}

/** The lines that were not delivered as planned. None for a failed delivery: nobody is charged for it. */
export function otherQuantities(
  { outcome, actual }: Pick<DeliveryPayload, "outcome" | "actual">,
  lines: readonly FieldDownloadLine[],
): readonly OtherQuantity[] {
  if (outcome === "failed") return [];
  const reported = new Map(actual.map(({ lineId, quantity }) => [lineId, quantity]));
  return lines.flatMap(({ id, label, unit, quantityMilli: plannedMilli }) => {
    const deliveredMilli = Math.round(Number(reported.get(id) ?? 0) * 1000);
    const line = { lineId: id, label, unit, plannedMilli, deliveredMilli };
    return deliveredMilli === plannedMilli ? [] : [{ ...line, isStriking: isOtherQuantity(line) }];
  });
}
