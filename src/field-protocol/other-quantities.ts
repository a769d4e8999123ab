import { isOtherQuantity, type DeliveredLine } from "../trips/other-quantity";
import type { DeliveryPayload } from "./claim";
import type { FieldDownloadLine } from "./download";

/** A line of which a driver reports more or less than was planned. */
export interface OtherQuantity extends DeliveredLine {
  readonly lineId: string;
  /** It may be a slip, or a part is missing. */
  readonly isStriking: boolean;
}

/** None for a failed delivery: nobody is charged for it. */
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
