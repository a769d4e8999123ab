import { useState } from "react";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { useLeaseRead } from "../../../ui/use-lease-read";
import { withSeenTo } from "./refused-payments";
import type { MoneyDecisions } from "./review-rows";

interface Decided {
  kind: "decided";
  statusById: ReadonlyMap<string, string>;
}

/** Of reports without money there is nothing to decide. */
const NOTHING: Decided = { kind: "decided", statusById: new Map() };

/**
 * The company's decisions on the money in these reports, read anew with every new list. Meanwhile the last
 * ones are still shown: otherwise the whole list would move twice after each approval.
 */
export function useMoneyDecisions(runtime: FieldRuntime, rows: readonly FieldInboxRow[]): MoneyDecisions {
  const hasMoney = rows.some(({ claim }) => claim.kind !== "delivery");
  const read = async (): Promise<Decided> => {
    if (!hasMoney) return NOTHING;
    const decisions = await runtime.finance.decisions();
    return {
      kind: "decided",
      statusById: withSeenTo(new Map(decisions.map(({ sourceId, status }) => [sourceId, status])), rows),
    };
  };
  const answer = useLeaseRead(runtime, read, rows);
  const [last, setLast] = useState<Decided>();
  const isCurrent = answer?.kind === "decided";
  const hasFailed = answer?.kind === "error";
  // If the list had no money until now, the last answer says nothing of the money in it.
  const isAnyKnown = last !== NOTHING || !hasMoney;
  const before = !hasFailed && isAnyKnown ? last : undefined;
  const shown = isCurrent ? answer : before;
  if (shown !== last) setLast(shown);
  return { isCurrent, hasFailed, statusById: shown?.statusById };
}
