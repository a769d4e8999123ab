import { CostError } from "../../../money-book/cost-error";
import { formatPesos, parsePesos, type Centavos } from "../../../money-book/money";
import { useSnapshotPart } from "../../use-snapshot";
import type { Entries } from "../entries";
import { EntryText } from "../entry-fields";
import { AmountLine } from "./amount-line";
import { AMOUNT } from "./entry-kinds";

export interface TotalEntryProps {
  entries: Entries<{ readonly total: string }>;
  label: string;
  /** What the total counts already. */
  soFar: Centavos;
  /** What the rest of it is called, with the space before the amount. */
  newLabel: string;
  disabled?: boolean | undefined;
}

/**
 * Takes a total, which is easily entered as if it were the new amount alone. Below it stands what it would add,
 * wherever that is another amount.
 */
export function TotalEntry({ entries, label, soFar, newLabel, disabled }: TotalEntryProps) {
  const added = useSnapshotPart(entries, ({ total }) => Math.max(0, centavosIn(total) - soFar));
  return (
    <>
      <EntryText entries={entries} entry="total" label={label} disabled={disabled} {...AMOUNT} />
      {soFar > 0 && (
        <AmountLine weight="strong" label={newLabel}>
          {formatPesos(added)}
        </AmountLine>
      )}
    </>
  );
}

/** None in what is no amount yet. */
function centavosIn(text: string): Centavos {
  try {
    return parsePesos(text);
  } catch (refusal) {
    if (refusal instanceof CostError) return 0;
    throw refusal;
  }
}
