import { isCanonicalTime } from "../../../basics/dates";
import { companyOf, type WritableBookState } from "../../book/book-state";
import { authorizeExpense } from "../../checks";
import { requireCost } from "../../cost-error";
import { expenseId } from "../../identifier";
import type { MoneyCommand } from "../../model/commands";
import type { BookJournalEntry, MoneyEvent } from "../../model/events";
import type { ChargeState, ChargeUse, Fund, FundUse } from "../../model/records";
import { subtractCentavos, sumSignedCentavos, type Centavos } from "../../money";

/**
 * What one kind of event does to customers' balances. When a driver's collection is approved, `event` is the
 * receipt that comes of it, and `entry` the approval.
 */
export type SettlementPart<Command extends MoneyCommand = MoneyCommand> = (
  state: WritableBookState,
  event: MoneyEvent<Command>,
  entry: BookJournalEntry,
) => void;

const UNUSED_FUND: FundUse = Object.freeze({ applied: 0, refunded: 0 });
const UNUSED_CHARGE: ChargeUse = Object.freeze({ applied: 0, writtenOff: 0 });

/** Checks that the office wrote the event, and wrote it for this place in the book. */
export function requirePosted(
  state: WritableBookState,
  { actor, command, at }: MoneyEvent<Extract<MoneyCommand, { expectedRevision: number }>>,
  { index }: BookJournalEntry,
): void {
  authorizeExpense(actor, companyOf(state), true);
  expenseId(command.requestId);
  requireCost(command.expectedRevision === index, "Settlement revision mismatch");
  requireCost(isCanonicalTime(at), "Settlement event time invalid");
}

export function addFund(state: WritableBookState, id: string, fund: Fund): void {
  state.put("fund", id, fund);
  state.put("fund-use", id, UNUSED_FUND);
}

export function addCharge(state: WritableBookState, id: string, charge: ChargeState): void {
  state.put("charge-state", id, charge);
  state.put("charge-use", id, UNUSED_CHARGE);
}

export function fundUseOf(state: WritableBookState, fundId: string): FundUse {
  return state.entity("fund-use", fundId) ?? UNUSED_FUND;
}

export function chargeUseOf(state: WritableBookState, chargeId: string): ChargeUse {
  return state.entity("charge-use", chargeId) ?? UNUSED_CHARGE;
}

/** What a fund still holds, neither applied to a charge nor refunded. */
export function availableIn(fund: Fund, { applied, refunded }: FundUse): Centavos {
  return subtractCentavos(subtractCentavos(fund.amount, applied), refunded);
}

/** What is still to be paid of a charge. */
export function dueOn(charge: ChargeState, { applied, writtenOff }: ChargeUse): Centavos {
  return subtractCentavos(subtractCentavos(charge.total, applied), writtenOff);
}

/** Applies money of a fund to a charge, or with a negative amount gives it back. */
export function moveApplied(
  state: WritableBookState,
  fundId: string,
  chargeId: string,
  amount: Centavos,
): void {
  const fund = fundUseOf(state, fundId);
  const charge = chargeUseOf(state, chargeId);
  const pair = `${fundId}/${chargeId}`;
  state.put("fund-use", fundId, { ...fund, applied: sumSignedCentavos(fund.applied, amount) });
  state.put("charge-use", chargeId, { ...charge, applied: sumSignedCentavos(charge.applied, amount) });
  state.put("pair", pair, sumSignedCentavos(state.entity("pair", pair) ?? 0, amount));
}
