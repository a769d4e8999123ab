/*
 * Splits the fuel of an expense over trips, and takes back a single line of such a split. In both
 * forms `related` first names the trip records to read, and `build` then works on the record and
 * facts it is handed. Sums and limits are worked out in centavos, while a split sends its amounts
 * as they were typed.
 */
import { MAX_FUEL_TARGETS } from "../../money-book/book/limits";
import { expenseText } from "../../money-book/checks";
import { parsePesos, subtractCentavos, sumCentavos } from "../../money-book/money";
import {
  actionCheck,
  previewLine,
  requireMatch,
  sourceOf,
  type ActionBundle,
  type ActionForm,
} from "./action-form";

export interface FuelSplitFields {
  lines: readonly { readonly tripId: string; readonly amountPesos: string }[];
  note: string;
}

export interface FuelReversalFields {
  /** Names the line that is taken back, together with `tripId`. */
  allocationRequestId: string;
  tripId: string;
  reason: string;
}

export const fuelSplitAction: ActionForm<"allocate-fuel", FuelSplitFields> = {
  empty: { lines: [{ tripId: "", amountPesos: "" }], note: "" },

  related: ({ lines }, { context }) =>
    lines.map(({ tripId }, row) => {
      // Refusing here stops an unoffered trip before its record is asked for. Rows count from
      // zero, so the first one is reported as "trip 0".
      const isOffered = context.trips.some(({ id }) => id === tripId);
      actionCheck(isOffered, "Choose a current trip for each allocation row.", `trip ${row}`);
      return { view: "trip", sourceId: tripId };
    }),

  build({ lines, note }, facts) {
    const { expense, fuel } = fuelOf(facts);
    expenseText(note, "Allocation note");
    // Lines already on the expense count towards the limit: with 18 there, two more pass and a
    // third is refused.
    actionCheck(
      lines.length + fuel.lines.length <= MAX_FUEL_TARGETS,
      "Choose no more than 20 active target trips for this source.",
    );
    const amounts = lines.map(({ amountPesos }, row) => parsePesos(amountPesos, `amount ${row}`));
    const total = sumCentavos(amounts);
    // No single row is to blame for too large a total, so the last one is marked: "amount 2" when
    // there are three rows.
    actionCheck(
      total <= fuel.remainingCentavos,
      "Allocation exceeds the remaining fuel balance.",
      `amount ${lines.length - 1}`,
    );
    for (const [row, { tripId }] of lines.entries()) {
      // An amount of zero passes the total check above, so each row is checked on its own.
      actionCheck(amounts[row]! > 0, "Each fuel allocation must be greater than zero.", `amount ${row}`);
      actionCheck(
        facts.context.trips.some(({ id }) => id === tripId) &&
          !fuel.lines.some((line) => line.tripId === tripId) &&
          facts.related.some(({ trip }) => trip.id === tripId && trip.active),
        "Choose a current unused allocation trip.",
        `trip ${row}`,
      );
    }
    // With 100000 centavos remaining and rows of 30000 and 20000, the rest is 50000 and both
    // preview lines appear. At a rest of zero the second is left out. The total was checked above,
    // so the rest can't be negative.
    const rest = subtractCentavos(fuel.remainingCentavos, total);
    return {
      command: { expenseId: expense.id, expectedVersion: expense.version, lines, note },
      preview: [
        previewLine("Remaining fuel after this allocation", rest),
        ...(rest > 0 ? [previewLine("Counts for no trip until you split it, too", rest)] : []),
      ],
    };
  },
};

export const fuelReversalAction: ActionForm<"reverse-fuel", FuelReversalFields> = {
  empty: { allocationRequestId: "", tripId: "", reason: "" },

  related(entered, bundle) {
    const line = lineOf(entered, bundle);
    actionCheck(line, "Choose the original allocation line to reverse.", "line");
    return [{ view: "trip", sourceId: line.tripId }];
  },

  build(entered, facts) {
    const { expense, fuel } = fuelOf(facts);
    // Looked up again because the facts may hold a newer record than the one `related` saw, in
    // which the line may be gone.
    const line = lineOf(entered, facts);
    actionCheck(line, "Choose a current allocation line.", "line");
    const { reason } = entered;
    expenseText(reason, "Correction reason");
    return {
      command: {
        expenseId: expense.id,
        expectedVersion: expense.version,
        allocationRequestId: line.requestId,
        tripId: line.tripId,
        reason,
      },
      preview: [
        previewLine("Full allocation being reversed", line.amountCentavos),
        previewLine(
          "Remaining fuel after reversal",
          sumCentavos([fuel.remainingCentavos, line.amountCentavos]),
        ),
      ],
    };
  },
};

function fuelOf(bundle: ActionBundle) {
  const { expense } = sourceOf(bundle, "expense");
  const { fuel } = expense;
  // An expense without fuel details is refused with the same sentence as a record of the wrong
  // view.
  requireMatch(fuel);
  return { expense, fuel };
}

/**
 * Both ids are needed, since one split request can cover several trips and its lines then share a
 * request id. Returns undefined when nothing matches, and each caller turns that into its own
 * refusal.
 */
function lineOf({ allocationRequestId, tripId }: FuelReversalFields, bundle: ActionBundle) {
  const { fuel } = fuelOf(bundle);
  return fuel.lines.find((line) => line.requestId === allocationRequestId && line.tripId === tripId);
}
