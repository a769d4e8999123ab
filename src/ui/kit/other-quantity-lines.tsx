/*
 * Shows one line for each entry that `otherQuantities` finds for a delivery payload and the lines
 * of its download, with the planned quantity before the reported one. The item is named only when
 * the download has more than one line.
 */
import type { DeliveryPayload } from "../../field-protocol/claim";
import type { FieldDownload } from "../../field-protocol/download";
import { otherQuantities } from "../../field-protocol/other-quantities";
import { quantityLabel } from "../../trips/quantity-label";
import { Line } from "../frames/words";
import { useRoles } from "../theme/scheme";

export interface OtherQuantityLinesProps {
  payload: DeliveryPayload;
  download: FieldDownload;
}

/** Planned and reported side by side where they differ, for the last look at a delivery. */
export function OtherQuantityLines({ payload, download: { lines } }: OtherQuantityLinesProps) {
  const { due } = useRoles();
  // `lineId` is the key, so two entries must not share one. Only a striking entry is strong and
  // takes the `due` colour.
  return otherQuantities(payload, lines).map(
    ({ lineId, label, unit, plannedMilli, deliveredMilli, isStriking }) => (
      <Line key={lineId} strong={isStriking} color={isStriking ? due : undefined}>
        {`${lines.length > 1 ? `${label}: ` : ""}${quantityLabel(plannedMilli)} ${unit} planned · ${quantityLabel(deliveredMilli)} ${unit} reported`}
      </Line>
    ),
  );
}
