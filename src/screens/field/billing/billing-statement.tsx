import { useMemo } from "react";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import type { RetainedScope } from "../../../requests/retained-journal";
import { WayBack } from "../../../ui/frames/way-back";
import { type KnownRecords, KnownRecordsContext } from "../../../ui/kit/known-records";
import { useOwned } from "../../../ui/use-owned";
import { FinancialReadWorkspace, type ReadSelection } from "../../money/financial-read-workspace";
import { useDeliveredTrips } from "./delivered-trips";

/** Whose statement is open: a customer's account, or what a trip's margin is made of. */
export interface StatementSelection extends ReadSelection {
  view: "customer" | "trip";
  /** The customer's charges and payments: the rows that settle them have only their ids. */
  known?: KnownRecords | undefined;
}

export interface BillingStatementProps {
  runtime: FieldRuntime;
  scope: RetainedScope;
  selection: StatementSelection;
  back(): void;
}

export function BillingStatement({ runtime, scope, selection, back }: BillingStatementProps) {
  const controller = useOwned(() => runtime.financialRead(scope));
  const trips = useDeliveredTrips(runtime);
  const { known } = selection;
  const records = useMemo(() => new Map([...trips, ...(known ?? [])]), [trips, known]);
  return (
    <KnownRecordsContext value={records}>
      <WayBack label="Back to customer billing" onPress={back}>
        <FinancialReadWorkspace controller={controller} selection={selection} countsOpenedOnly />
      </WayBack>
    </KnownRecordsContext>
  );
}
