import { isCanonicalTime } from "../../basics/dates";
import { deepFreeze } from "../../basics/records";
import { MAX_FUEL_TARGETS, MAX_REVERSAL_EVENTS } from "../book/limits";
import { expenseText } from "../checks";
import { requireCost } from "../cost-error";
import { expenseId } from "../identifier";
import type { ExpenseRecord, FuelAllocationLine, FuelReversal } from "../model/records";
import { centavos, subtractCentavos, sumCentavos, type Centavos } from "../money";

export interface FuelBalance {
  allocatedCentavos: Centavos;
  remainingCentavos: Centavos;
  /** True from the first allocation on, also when every line was reversed since. */
  split: boolean;
}

/** How an approved fuel expense is shared among trips now. */
export function fuelAllocationBalance(expense: ExpenseRecord): FuelBalance {
  requireApprovedFuel(expense);
  centavos(expense.amountCentavos);
  const allocatedCentavos = sumCentavos(activeFuelAllocations(expense).map((line) => line.amountCentavos));
  requireCost(allocatedCentavos <= expense.amountCentavos, "Fuel allocations exceed source amount");
  return {
    allocatedCentavos,
    remainingCentavos: subtractCentavos(expense.amountCentavos, allocatedCentavos),
    split: expense.fuelAllocations !== undefined,
  };
}

/** The active lines of each expense whose history was checked, or made from a checked one. */
const activeByExpense = new WeakMap<ExpenseRecord, readonly FuelAllocationLine[]>();

/** The lines that no reversal took back, oldest first. Refuses a history that does not hold together. */
export function activeFuelAllocations(expense: ExpenseRecord): readonly FuelAllocationLine[] {
  const known = activeByExpense.get(expense);
  if (known) return known;
  const active = checkFuelHistory(expense);
  if (Object.isFrozen(expense)) activeByExpense.set(expense, active);
  return active;
}

/** The expense with more lines, which the caller has checked. */
export function withFuelLines(expense: ExpenseRecord, lines: readonly FuelAllocationLine[]): ExpenseRecord {
  return changedSplit(expense, { fuelAllocations: [...(expense.fuelAllocations ?? []), ...lines] }, [
    ...activeFuelAllocations(expense),
    ...lines,
  ]);
}

/** The expense with one active line taken back. */
export function withFuelReversal(expense: ExpenseRecord, reversal: FuelReversal): ExpenseRecord {
  const { allocationRequestId, tripId } = reversal;
  return changedSplit(
    expense,
    { fuelReversals: [...(expense.fuelReversals ?? []), reversal] },
    activeFuelAllocations(expense).filter(
      (line) => line.requestId !== allocationRequestId || line.tripId !== tripId,
    ),
  );
}

/** Remembers the active lines, so that a long history is not checked from its start at every change. */
function changedSplit(
  expense: ExpenseRecord,
  changes: Partial<ExpenseRecord>,
  active: readonly FuelAllocationLine[],
): ExpenseRecord {
  const changed = deepFreeze({ ...expense, ...changes, version: expense.version + 1 });
  activeByExpense.set(changed, Object.freeze(active));
  return changed;
}

function checkFuelHistory(expense: ExpenseRecord): readonly FuelAllocationLine[] {
  requireApprovedFuel(expense);
  const { fuelAllocations: lines, fuelReversals: reversals } = expense;
  requireCost(
    lines === undefined || (Array.isArray(lines) && lines.length > 0 && lines.length <= MAX_REVERSAL_EVENTS),
    "Invalid fuel allocation history",
  );
  requireCost(
    reversals === undefined || (Array.isArray(reversals) && reversals.length <= (lines?.length ?? 0)),
    "Invalid fuel reversal history",
  );

  const linesByKey = new Map<string, FuelAllocationLine>();
  for (const line of lines ?? []) {
    expenseId(line.tripId);
    expenseId(line.requestId);
    expenseId(line.by);
    expenseText(line.note, "Allocation note");
    centavos(line.amountCentavos);
    requireCost(isCanonicalTime(line.at), "Invalid fuel allocation time");
    const key = fuelLineKey(line.requestId, line.tripId);
    requireCost(line.amountCentavos > 0 && !linesByKey.has(key), "Duplicate or invalid fuel line");
    linesByKey.set(key, line);
  }

  // Each reversal removes its line here, and the active lines remain.
  const reversalIds = new Set<string>();
  for (const reversal of reversals ?? []) {
    expenseId(reversal.allocationRequestId);
    expenseId(reversal.tripId);
    expenseId(reversal.requestId);
    expenseId(reversal.by);
    expenseText(reversal.reason, "Correction reason");
    const key = fuelLineKey(reversal.allocationRequestId, reversal.tripId);
    const line = linesByKey.get(key);
    requireCost(line && !reversalIds.has(reversal.requestId), "Invalid or duplicate fuel reversal");
    requireCost(isCanonicalTime(reversal.at) && line.at <= reversal.at, "Invalid fuel reversal time");
    reversalIds.add(reversal.requestId);
    linesByKey.delete(key);
  }

  const active = [...linesByKey.values()];
  requireCost(
    active.length <= MAX_FUEL_TARGETS && new Set(active.map((line) => line.tripId)).size === active.length,
    "Duplicate or invalid active fuel target",
  );
  return Object.freeze(active);
}

/** Identifies a line by its allocation and its trip. */
export function fuelLineKey(allocationRequestId: string, tripId: string): string {
  return JSON.stringify([allocationRequestId, tripId]);
}

/** The time of the latest approval, split or reversal of an approved expense. A new entry can't be earlier. */
export function latestFuelTime({ decision, fuelAllocations, fuelReversals }: ExpenseRecord): string {
  const split = fuelAllocations?.at(-1)?.at ?? decision?.at ?? "";
  const reversed = fuelReversals?.at(-1)?.at ?? "";
  return split < reversed ? reversed : split;
}

function requireApprovedFuel({ category, status }: ExpenseRecord): void {
  requireCost(category === "fuel" && status === "approved", "Choose an approved fuel expense.");
}
