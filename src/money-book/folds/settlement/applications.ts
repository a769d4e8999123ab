import { companyOf, type BookState } from "../../book/book-state";
import { chargeSourceSignature, validateChargeSource } from "../../charges/charged-delivery";
import { expenseText } from "../../checks";
import { requireCost } from "../../cost-error";
import type { AllocateReceipt } from "../../model/commands";
import type { MoneyEvent } from "../../model/events";
import type { ChargeState } from "../../model/records";
import { parsePesos, subtractCentavos } from "../../money";
import { openingSourceOn } from "../../receipts/opening-parts";
import {
  availableIn,
  chargeUseOf,
  dueOn,
  fundUseOf,
  moveApplied,
  requirePosted,
  type SettlementPart,
} from "./balances";

/** Money of a customer that pays one of their charges, up to what the one holds and the other still needs. */
export const applyReceipt: SettlementPart<AllocateReceipt> = (state, event, entry) => {
  requirePosted(state, event, entry);
  const { actor, command, at, receiptCustomer } = event;
  const { requestId, receiptId, chargeId, customerId, note } = command;
  const fund = state.entity("fund", receiptId);
  const charge = state.entity("charge-state", chargeId);
  requireCost(
    fund?.customerId === customerId && charge?.customerId === customerId,
    "Allocation settlement source mismatch",
  );
  requireCost(
    receiptCustomer?.id === customerId &&
      receiptCustomer.companyId === companyOf(state) &&
      receiptCustomer.active === true,
    "Active settlement customer required",
  );
  requireSameCharge(state, event, charge);
  requireCost(command.reviewed === true, "Confirm allocation");
  expenseText(note, "Application note");
  requireCost(command.expectedChargeVersion === charge.version, "Allocation charge version mismatch");

  const targetCentavos = parsePesos(command.totalAppliedPesos);
  const applied = state.entity("pair", `${receiptId}/${chargeId}`) ?? 0;
  const amountCentavos = subtractCentavos(targetCentavos, applied);
  requireCost(
    amountCentavos > 0,
    "Total applied must increase. Read existing applications before continuing.",
  );
  requireCost(
    amountCentavos <= availableIn(fund, fundUseOf(state, receiptId)),
    "Application exceeds receipt availability.",
  );
  requireCost(
    amountCentavos <= dueOn(charge, chargeUseOf(state, chargeId)),
    "Application exceeds charge due.",
  );

  state.put("application", requestId, {
    requestId,
    receiptId,
    chargeId,
    customerId,
    amountCentavos,
    targetCentavos,
    origin: fund.method === "noncash" ? "noncash" : "cash",
    method: fund.method,
    by: actor.userId,
    at,
    note,
  });
  state.put("application-active", requestId, amountCentavos);
  state.link("application", chargeId, requestId);
  moveApplied(state, receiptId, chargeId, amountCentavos);
};

function requireSameCharge(
  state: BookState,
  { command, chargeTrip }: MoneyEvent<AllocateReceipt>,
  charge: ChargeState,
): void {
  if (charge.opening) {
    const opening = openingSourceOn(state, command.chargeId);
    requireCost(!chargeTrip && opening?.part === "debt", "Opening debt source changed");
    return;
  }
  validateChargeSource(chargeTrip, companyOf(state));
  requireCost(chargeSourceSignature(chargeTrip) === charge.sourceSignature, "Invalid allocation source");
}
