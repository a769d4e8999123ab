import { isRecord } from "../../basics/records";
import { isWhole } from "../../basics/whole-numbers";
import { companyOf, notBefore, type BookState } from "../book/book-state";
import { MAX_FUEL_TARGETS, MAX_REVERSAL_EVENTS } from "../book/limits";
import { expenseText } from "../checks";
import { requireCost } from "../cost-error";
import {
  activeFuelAllocations,
  fuelAllocationBalance,
  latestFuelTime,
  withFuelLines,
  withFuelReversal,
} from "../costs/fuel-history";
import { expenseId } from "../identifier";
import type { AllocateFuel, ReverseFuel } from "../model/commands";
import type { ExpenseRecord } from "../model/records";
import { parsePesos, sumCentavos } from "../money";
import { isTripOf } from "../subjects";
import { signatureOf, type CommandRule } from "./command-rule";

export const allocateFuel: CommandRule<AllocateFuel> = {
  capacity: "allocations",

  check(state, { command, allocationTrips }) {
    expenseId(command.expenseId);
    expenseText(command.note, "Allocation note");
    requireVersion(command.expectedVersion);
    const { lines } = command;
    requireCost(
      Array.isArray(lines) && lines.length >= 1 && lines.length <= MAX_FUEL_TARGETS && lines.every(isRecord),
      `Choose 1 to ${MAX_FUEL_TARGETS} fuel allocation trips.`,
    );
    const tripIds = new Set<string>();
    for (const [row, { tripId, amountPesos }] of command.lines.entries()) {
      expenseId(tripId);
      requireCost(!tripIds.has(tripId), "A trip can appear only once in an allocation.", `trip ${row}`);
      tripIds.add(tripId);
      const amount = `amount ${row}` as const;
      requireCost(
        parsePesos(amountPesos, amount) > 0,
        "Every fuel allocation must be greater than zero.",
        amount,
      );
    }

    requireCost(
      Array.isArray(allocationTrips) && allocationTrips.length === tripIds.size,
      "Allocation trips unavailable",
    );
    requireCost(
      new Set(allocationTrips.map((trip) => trip?.id)).size === allocationTrips.length,
      "Duplicate allocation trip context",
    );
    requireCost(
      allocationTrips.every(
        (trip) => tripIds.has(trip?.id) && isTripOf(trip, trip.id, companyOf(state)) && trip.active,
      ),
      "Allocation trip unavailable in this company",
    );
  },

  apply(state, { actor, command, at }) {
    const expense = fuelExpense(state, command.expenseId);
    const { remainingCentavos } = fuelAllocationBalance(expense);
    requireCost(
      expense.version === command.expectedVersion,
      "Fuel source changed. Read local records before allocating.",
    );
    requireCost(
      notBefore(latestFuelTime(expense), at),
      "Allocation cannot precede source approval or earlier allocations",
    );
    const active = activeFuelAllocations(expense);
    // Reversed lines stay in the history, whose length has a limit, too: a longer one could never be read again.
    requireCost(
      active.length + command.lines.length <= MAX_FUEL_TARGETS &&
        (expense.fuelAllocations?.length ?? 0) + command.lines.length <= MAX_REVERSAL_EVENTS,
      "Local fuel target capacity reached.",
    );
    requireCost(
      command.lines.every(({ tripId }) => active.every((line) => line.tripId !== tripId)),
      "This fuel source already has an allocation for that trip.",
    );
    const lines = command.lines.map(({ tripId, amountPesos }) => ({
      tripId,
      amountCentavos: parsePesos(amountPesos),
      requestId: command.requestId,
      by: actor.userId,
      at,
      note: command.note,
    }));
    requireCost(
      sumCentavos(lines.map((line) => line.amountCentavos)) <= remainingCentavos,
      "Allocation exceeds the remaining fuel balance.",
    );

    state.put("expense", expense.id, withFuelLines(expense, lines));
    for (const { tripId } of lines) state.link("expense", tripId, expense.id);
  },

  signature: ({ actor, command }) =>
    signatureOf([
      actor.userId,
      actor.companyId,
      command.kind,
      command.requestId,
      command.expenseId,
      command.expectedVersion,
      command.note,
      command.lines.map((line) => [line.tripId, line.amountPesos]),
    ]),
};

export const reverseFuel: CommandRule<ReverseFuel> = {
  capacity: "reversals",

  check(state, { actor, command, trip }) {
    requireCost(actor.role === "owner", "Owner correction required");
    expenseId(command.expenseId);
    expenseId(command.allocationRequestId);
    expenseId(command.tripId);
    expenseText(command.reason, "Correction reason");
    requireVersion(command.expectedVersion);
    requireCost(
      isTripOf(trip, command.tripId, companyOf(state)),
      "Correction trip unavailable in this company",
    );
  },

  apply(state, { actor, command, at }) {
    const expense = fuelExpense(state, command.expenseId);
    fuelAllocationBalance(expense);
    requireCost(
      expense.version === command.expectedVersion,
      "Fuel source changed. Read local records before correcting.",
    );
    requireCost(notBefore(latestFuelTime(expense), at), "Correction cannot precede earlier fuel history");
    const { allocationRequestId, tripId, reason, requestId } = command;
    requireCost(
      activeFuelAllocations(expense).some(
        (line) => line.requestId === allocationRequestId && line.tripId === tripId,
      ),
      "Original allocation unavailable or already reversed.",
    );

    const reversal = { allocationRequestId, tripId, requestId, by: actor.userId, at, reason };
    state.put("expense", expense.id, withFuelReversal(expense, reversal));
  },

  signature: ({ actor, command }) =>
    signatureOf([
      actor.userId,
      actor.companyId,
      command.kind,
      command.requestId,
      command.expenseId,
      command.expectedVersion,
      command.allocationRequestId,
      command.tripId,
      command.reason,
    ]),
};

function requireVersion(version: unknown): void {
  requireCost(isWhole(version, 1), "Invalid expense version");
}

function fuelExpense(state: BookState, id: string): ExpenseRecord {
  const expense = state.entity("expense", id);
  requireCost(expense && expense.companyId === companyOf(state), "Fuel source unavailable");
  return expense;
}
