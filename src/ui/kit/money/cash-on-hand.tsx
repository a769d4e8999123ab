/*
 * Turns the tracked balance and the cash not counted in it into lines of explanation. It lists the
 * uncounted parts that have an amount, then the cash on hand, or a sentence in its place if that
 * comes out below zero.
 */
import {
  cashOnHand,
  NOTHING_UNCOUNTED,
  type UncountedCash,
} from "../../../money-book/messages/unrecorded-money";
import { formatPesos, type Centavos } from "../../../money-book/money";
import { Words } from "../../frames/words";
import { AmountLine } from "./amount-line";

export interface CashOnHandProps {
  tracked: Centavos;
  uncounted?: UncountedCash | undefined;
}

/** Explains why a driver holds more or less cash than the company's book says. Shows nothing where the two agree. */
export function CashOnHand({ tracked, uncounted = NOTHING_UNCOUNTED }: CashOnHandProps) {
  const parts = LABELS.filter(([part]) => uncounted[part] > 0);
  const onHand = cashOnHand(tracked, uncounted);
  // Both conditions are needed: a tracked balance below zero has to be explained even when nothing
  // is uncounted.
  if (parts.length === 0 && onHand >= 0) return null;
  return (
    <>
      {parts.map(([part, label]) => (
        <AmountLine key={part} label={`${label}: `}>
          {formatPesos(uncounted[part])}
        </AmountLine>
      ))}
      {onHand < 0 ? (
        <Words>More was paid than given: an advance may not be recorded.</Words>
      ) : (
        <AmountLine weight="strong" label="On hand now: ">
          {formatPesos(onHand)}
        </AmountLine>
      )}
    </>
  );
}

/**
 * The order here is the order on the screen. `as const` keeps the keys exact for reading
 * `uncounted[part]`, and `satisfies` rejects a key that `UncountedCash` doesn't have.
 */
const LABELS = [
  ["spent", "Spent, not recorded yet"],
  ["reportedSpent", "Spent, not approved yet"],
  ["reportedCollected", "Collected, not approved yet"],
] as const satisfies readonly (readonly [keyof UncountedCash, string])[];
