import { Text, View } from "react-native";
import { fuelAllocationBalance, fuelLineKey } from "../../money-book/costs/fuel-history";
import type { AllocateFuel } from "../../money-book/model/commands";
import type { ExpenseRecord, FuelAllocationLine, FuelReversal } from "../../money-book/model/records";
import { formatPesos } from "../../money-book/money";
import { Heading, Words } from "../../ui/frames/words";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { useRoles } from "../../ui/theme/scheme";
import { type } from "../../ui/theme/tokens";
import { SourceCard, SourceLine, SourceNote } from "../money/source-card";

/** How much of an approved fuel expense was given to trips. Its history must hold together. */
export function FuelSummary({ record }: { record: ExpenseRecord }) {
  const { split, allocatedCentavos, remainingCentavos } = fuelAllocationBalance(record);
  return (
    <SourceCard title={`Fuel source · ${formatPesos(record.amountCentavos)}`}>
      <AmountLine label="Allocated: ">{formatPesos(allocatedCentavos)}</AmountLine>
      <AmountLine label={split ? "Remaining to allocate: " : "Available for first split: "}>
        {formatPesos(remainingCentavos)}
      </AmountLine>
      <SourceLine>
        {split
          ? "Trip totals include only these allocated portions. The remaining amount is not yet attributed to a trip."
          : `Until the first split is saved, the full expense stays attributed to ${record.tripId}. The first split replaces that attribution.`}
      </SourceLine>
      <SourceNote>
        Amounts do not represent litres consumed, payments, reimbursements or complete trip costs.
      </SourceNote>
    </SourceCard>
  );
}

/** Every line that the expense was ever split into, those taken back included. */
export function FuelHistory({ record }: { record: ExpenseRecord }) {
  useRoles();
  const { fuelAllocations: lines = [], fuelReversals: reversals = [] } = record;
  return (
    <>
      <Heading>Saved allocations</Heading>
      {lines.length === 0 && <Words>No split saved for this source yet.</Words>}
      {lines.map((line) => (
        <AllocationCard
          key={fuelLineKey(line.requestId, line.tripId)}
          line={line}
          reversals={reversals.filter(
            ({ allocationRequestId, tripId }) =>
              allocationRequestId === line.requestId && tripId === line.tripId,
          )}
        />
      ))}
    </>
  );
}

function AllocationCard(props: { line: FuelAllocationLine; reversals: readonly FuelReversal[] }) {
  const { due } = useRoles();
  const { tripId, amountCentavos, note, at, by, requestId } = props.line;
  return (
    <SourceCard title={`${tripId} · ${formatPesos(amountCentavos)}`}>
      <SourceLine>{note}</SourceLine>
      {props.reversals.map((reversal) => (
        <View key={reversal.requestId}>
          <Text style={[type.bodyStrong, { color: due }]}>Reversed · Original kept in history</Text>
          <SourceLine>{`Reason: ${reversal.reason}`}</SourceLine>
          <SourceNote>{`Corrected ${reversal.at} · ${reversal.by}`}</SourceNote>
          <SourceNote selectable>{`Correction: ${reversal.requestId}`}</SourceNote>
        </View>
      ))}
      <SourceNote>{`Recorded ${at} · ${by}`}</SourceNote>
      <SourceNote selectable>{`Request: ${requestId}`}</SourceNote>
    </SourceCard>
  );
}

/** One split as it was entered. */
export function FuelCommandSummary({ command }: { command: AllocateFuel }) {
  const { expenseId, expectedVersion, lines, note } = command;
  return (
    <>
      <SourceNote selectable>{`Fuel source: ${expenseId} · Version ${expectedVersion}`}</SourceNote>
      {lines.map(({ tripId, amountPesos }) => (
        <SourceLine key={tripId} strong>{`${tripId} · ${amountPesos} PHP`}</SourceLine>
      ))}
      <SourceLine>{note}</SourceLine>
    </>
  );
}
