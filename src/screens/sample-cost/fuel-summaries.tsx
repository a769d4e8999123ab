/*
 * Draws fuel expenses for the expense, split and correction screens: the balance of an expense,
 * its full history of lines and reversals, and a split command as entered. The components hold no
 * state and change nothing; what they show comes from the record or command in their props. The
 * balance is worked out during render, while the history and the command are shown without any
 * arithmetic.
 */
import { View } from "react-native";
import { fuelAllocationBalance, fuelLineKey } from "../../money-book/costs/fuel-history";
import type { AllocateFuel } from "../../money-book/model/commands";
import type { ExpenseRecord, FuelAllocationLine, FuelReversal } from "../../money-book/model/records";
import { formatPesos } from "../../money-book/money";
import { Card } from "../../ui/frames/card";
import { Heading, Line, Note, Words } from "../../ui/frames/words";
import { KnownLine } from "../../ui/kit/known-records";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { useRoles } from "../../ui/theme/scheme";

/** How much of an approved fuel expense was given to trips. Its history must hold together. */
export function FuelSummary({ record }: { record: ExpenseRecord }) {
  // This isn't wrapped in workedOut, so an inconsistent history would break the render. The split
  // and correction screens therefore draw this card only when useFuelSources gave them a split,
  // which is null in that case.
  const { split, allocatedCentavos, remainingCentavos } = fuelAllocationBalance(record);
  return (
    <Card title={`Fuel source · ${formatPesos(record.amountCentavos)}`}>
      <AmountLine label="Allocated: ">{formatPesos(allocatedCentavos)}</AmountLine>
      <AmountLine label={split ? "Remaining to allocate: " : "Available for first split: "}>
        {formatPesos(remainingCentavos)}
      </AmountLine>
      <Line>
        {split
          ? "Trip totals include only these allocated portions. The remaining amount is not yet attributed to a trip."
          : `Until the first split is saved, the full expense stays attributed to ${record.tripId}. The first split replaces that attribution.`}
      </Line>
      <Note>Amounts do not represent litres consumed, payments, reimbursements or complete trip costs.</Note>
    </Card>
  );
}

/** Every line that the expense was ever split into, those taken back included. */
export function FuelHistory({ record }: { record: ExpenseRecord }) {
  // An expense that was never split has no list of allocations, and one without corrections may
  // have no list of reversals; both count as empty. A reversal doesn't remove its line but is
  // matched to it by request and trip. If one request gave parts to trips A and B, a reversal for
  // A marks only the card of A.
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

/**
 * For a line that is still active the list of reversals is empty, and the card shows only the
 * allocation.
 */
function AllocationCard(props: { line: FuelAllocationLine; reversals: readonly FuelReversal[] }) {
  const { due } = useRoles();
  // This request id is that of the split, shared by the lines saved together. Each reversal in the
  // card shows its own id instead.
  const { tripId, amountCentavos, note, at, by, requestId } = props.line;
  return (
    <Card title={`${tripId} · ${formatPesos(amountCentavos)}`}>
      <Line>{note}</Line>
      {props.reversals.map((reversal) => (
        <View key={reversal.requestId}>
          <Line strong color={due}>
            Reversed · Original kept in history
          </Line>
          <Line>{`Reason: ${reversal.reason}`}</Line>
          <Note>{`Corrected ${reversal.at} · ${reversal.by}`}</Note>
          <Note selectable>{`Correction: ${reversal.requestId}`}</Note>
        </View>
      ))}
      <Note>{`Recorded ${at} · ${by}`}</Note>
      <Note selectable>{`Request: ${requestId}`}</Note>
    </Card>
  );
}

/** One split as it was entered. */
export function FuelCommandSummary({ command }: { command: AllocateFuel }) {
  // Amounts appear in pesos as typed, and the expense is named only by id and version. The summary
  // needs no record, so it also works for a retained request whose expense isn't selected. The
  // trip serves as the key of a row, which counts on a split naming a trip only once.
  const { expenseId, expectedVersion, lines, note } = command;
  return (
    <>
      <Note selectable>{`Fuel source: ${expenseId} · Version ${expectedVersion}`}</Note>
      {lines.map(({ tripId, amountPesos }) => (
        <KnownLine key={tripId} strong>{`${tripId} · ${amountPesos} PHP`}</KnownLine>
      ))}
      <Line>{note}</Line>
    </>
  );
}
