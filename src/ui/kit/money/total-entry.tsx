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
  soFar: Centavos | undefined;
  /** What the rest of it is called. */
  newLabel: string;
  /** The amounts to enter it by, each with its words. */
  beside?: Readonly<Record<string, Centavos>> | undefined;
  disabled?: boolean | undefined;
}

/**
 * Takes a total, which is easily entered as if it were the new amount alone: where the two differ, it says what the
 * total would add.
 */
export function TotalEntry({ soFar = 0, newLabel, beside = {}, ...entry }: TotalEntryProps) {
  const added = useSnapshotPart(entry.entries, ({ total }) => Math.max(0, centavosIn(total) - soFar));
  const facts = (
    <>
      {Object.entries(beside).map(([words, amount]) => (
        <AmountLine key={words} label={`${words}: `}>
          {formatPesos(amount)}
        </AmountLine>
      ))}
      {soFar > 0 && (
        <AmountLine weight="strong" label={`${newLabel}: `}>
          {formatPesos(added)}
        </AmountLine>
      )}
    </>
  );
  return <EntryText entry="total" facts={facts} {...entry} {...AMOUNT} />;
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
