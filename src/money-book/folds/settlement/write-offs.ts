/*
 * Lowers what is due on a charge by writing a part of it off, and raises it again when a write-off
 * is reversed. `adjustCharge` runs the checks that both commands share, then `writeOff` or
 * `takeBack` stores its own record and returns a positive amount. The sign given to that amount
 * decides whether the charge's written-off sum and the company's total go up or down. The charge's
 * version and total stay as they are.
 */
import { notBefore, type WritableBookState } from "../../book/book-state";
import type { WriteOffCommand } from "../../commands/write-offs";
import { requireCost } from "../../cost-error";
import type { RecordWriteOff, ReverseWriteOff } from "../../model/commands";
import type { ChargeState, WriteOff } from "../../model/records";
import { parsePesos, subtractCentavos, sumSignedCentavos, type Centavos } from "../../money";
import { receiptReferenceKey, requireNewReference } from "../../receipts/references";
import { chargeUseOf, dueOn, type SettlementPart } from "./balances";

/** What a write-off and its reversal both keep of their event. */
type Adjustment = Omit<WriteOff, "amountCentavos" | "targetCentavos">;

export const ADJUSTMENT_RECORDED = "Adjustment reference already recorded";

/** Writes off a part of a charge that the owner doesn't expect to be paid, or reverses that. */
export const adjustCharge: SettlementPart<WriteOffCommand> = (
  state,
  { actor, command, at },
  { index, maxAtBefore },
) => {
  const { requestId: id, customerId, chargeId, reference, reason } = command;
  const charge = state.entity("charge-state", chargeId);
  // The command must have been written for this place in the book and for the charge's current
  // version. A correction posted in between raises that version and makes the command fail.
  requireCost(
    command.expectedRevision === index &&
      charge?.customerId === customerId &&
      command.expectedChargeVersion === charge.version,
    "Write-off source or version changed",
  );
  requireCost(notBefore(maxAtBefore, at), "Adjustment cannot precede existing evidence");
  const referenceKey = receiptReferenceKey(reference);
  // Write-offs and reversals share one set of keys, so a reversal needs a reference of its own and
  // cannot repeat that of the write-off.
  requireNewReference(state.key("writeoff-ref", referenceKey), reference, ADJUSTMENT_RECORDED);

  const adjustment = { id, customerId, chargeId, reference, reason, by: actor.userId, at };
  // A write-off of 10,000 gives 10,000 and its reversal -10,000, so the sums below return to where
  // they were.
  const amount =
    command.kind === "record-writeoff"
      ? writeOff(state, command, adjustment, charge)
      : -takeBack(state, command, adjustment);
  const use = chargeUseOf(state, chargeId);
  const total = state.entity("writeoff-total", "company") ?? 0;
  state.put("charge-use", chargeId, { ...use, writtenOff: sumSignedCentavos(use.writtenOff, amount) });
  state.put("writeoff-total", "company", sumSignedCentavos(total, amount));
  state.setKey("writeoff-ref", referenceKey, { id, index });
};

function writeOff(
  state: WritableBookState,
  command: RecordWriteOff,
  adjustment: Adjustment,
  charge: ChargeState,
): Centavos {
  const use = chargeUseOf(state, command.chargeId);
  const targetCentavos = parsePesos(command.totalWrittenOffPesos);
  const due = dueOn(charge, use);
  // The target is the total written off from the charge. With 10,000 active and a target of ₱150,
  // this adds 5,000, if at least that much is still due.
  const amountCentavos = newlyWrittenOff(targetCentavos, { writtenOff: use.writtenOff, due });
  state.put("writeoff", adjustment.id, { ...adjustment, amountCentavos, targetCentavos });
  // Holds the amount while the write-off stands and 0 once it is reversed. `takeBack` reads it to
  // tell the two apart.
  state.put("writeoff-active", adjustment.id, amountCentavos);
  return amountCentavos;
}

/** How much this write-off adds, when the total written off from this charge is to become `total`. */
export function newlyWrittenOff(
  total: Centavos,
  { writtenOff, due }: Readonly<Record<"writtenOff" | "due", Centavos>>,
): Centavos {
  // Measured against the sum still active, so after a full reversal the same total can be written
  // off again.
  const amount = subtractCentavos(total, writtenOff);
  requireCost(
    amount > 0,
    "Active written-off total must increase. Read original adjustments first.",
    "amount",
  );
  requireCost(amount <= due, "Write-off exceeds outstanding charge", "amount");
  return amount;
}

/** A write-off is reversed whole, and once. */
function takeBack(
  state: WritableBookState,
  { writeOffId, customerId, chargeId }: ReverseWriteOff,
  adjustment: Adjustment,
): Centavos {
  const original = state.entity("writeoff", writeOffId);
  // A write-off is always above zero, so its active amount equals the original only until it is
  // reversed. A second reversal finds 0 there and is refused, as is one that names another charge
  // or customer.
  requireCost(
    original?.chargeId === chargeId &&
      original.customerId === customerId &&
      state.entity("writeoff-active", writeOffId) === original.amountCentavos,
    "Write-off already reversed or original unavailable",
  );
  const { amountCentavos } = original;
  state.put("writeoff-active", writeOffId, 0);
  // The original record stays unchanged. The reversal gets its own, under its own id, and points
  // back to it.
  state.put("writeoff-reversal", adjustment.id, { ...adjustment, writeOffId, amountCentavos });
  return amountCentavos;
}
