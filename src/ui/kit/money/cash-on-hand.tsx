import { cashOnHand, type UncountedCash } from "../../../money-book/messages/uncounted-cash";
import { formatPesos, type Centavos } from "../../../money-book/money";
import { Words } from "../../frames/words";
import { AmountLine } from "./amount-line";

export interface CashOnHandProps {
  tracked: Centavos;
  uncounted: UncountedCash | undefined;
}

/** Why a driver has other cash on them than the company's book says. Where they don't, it is empty. */
export function CashOnHand({ tracked, uncounted }: CashOnHandProps) {
  const parts = LABELS.filter(([part]) => uncounted && uncounted[part] > 0);
  if (!uncounted || parts.length === 0) return null;
  const onHand = cashOnHand(tracked, uncounted);
  return (
    <>
      {parts.map(([part, label]) => (
        <AmountLine key={part} label={`${label}: `}>
          {formatPesos(uncounted[part])}
        </AmountLine>
      ))}
      {onHand < 0 ? (
        <Words>More was spent than was given, by the records. An advance may be missing there.</Words>
      ) : (
        <AmountLine weight="strong" label="On hand now: ">
          {formatPesos(onHand)}
        </AmountLine>
      )}
    </>
  );
}

const LABELS = [
  ["spent", "Spent, not recorded yet"],
  ["reportedSpent", "Spent, not approved yet"],
  ["reportedCollected", "Collected, not approved yet"],
] as const satisfies readonly (readonly [keyof UncountedCash, string])[];
