import type { FoldStep } from "../book/book-state";
import { requireCost } from "../cost-error";
import type { CommandKind, CommandTypes } from "../model/commands";
import { receiptSourceEvent } from "../receipts/posted-receipt";
import { applyReceipt } from "./settlement/applications";
import type { SettlementPart } from "./settlement/balances";
import { chargeDelivery, correctCharge } from "./settlement/charges";
import { openBalances, receiveMoney } from "./settlement/funds";
import { refundMoney } from "./settlement/refunds";
import { adjustCharge } from "./settlement/write-offs";

/** The events that move what customers owe and what the company holds for them. */
const PARTS: { readonly [Kind in CommandKind]?: SettlementPart<CommandTypes[Kind]> } = {
  "record-opening": openBalances,
  "record-writeoff": adjustCharge,
  "reverse-writeoff": adjustCharge,
  "record-customer-receipt": receiveMoney,
  "record-charges": chargeDelivery,
  "record-refund": refundMoney,
  "allocate-receipt": applyReceipt,
  "correct-charges": correctCharge,
};

/** The one place where customers' balances change: each event is checked again against the events before it. */
export const settlementStep: FoldStep = (state, entry) => {
  const event = receiptSourceEvent(state, entry.event) ?? entry.event;
  const { kind, requestId } = event.command;
  requireCost(state.event(requestId)?.index === entry.index, "Duplicate settlement event");
  const part = PARTS[kind] as SettlementPart | undefined;
  part?.(state, event, entry);
};
