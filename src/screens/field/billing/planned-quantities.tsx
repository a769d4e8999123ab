import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { OtherQuantityLines } from "../../../ui/kit/other-quantity-lines";
import { useSnapshotPart } from "../../../ui/use-snapshot";

export interface PlannedQuantitiesProps {
  runtime: Pick<FieldRuntime, "review">;
  tripId: string | undefined;
}

/** What was planned, where other quantities are billed: a mistyped quantity can only be made up for by the rate. */
export function PlannedQuantities({ runtime, tripId }: PlannedQuantitiesProps) {
  const report = useSnapshotPart(runtime.review, ({ rows }) =>
    rows.find(({ download, receipt }) => download.tripId === tripId && receipt.review === "approved"),
  );
  if (report?.claim.kind !== "delivery") return null;
  return <OtherQuantityLines payload={report.claim.payload} download={report.download} />;
}
