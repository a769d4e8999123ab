/*
 * Shows a card that asks about a customer's earlier debt, and tells whether that customer has
 * records yet. The Owner gets a button that opens the form through `MoneyWaysContext`; any other
 * role is told to ask the Owner.
 */
import { use } from "react";
import type { BillingContext } from "../../../field-protocol/billing-context";
import type { OfficeRole } from "../../../money-book/messages/source-messages";
import type { CustomerFacts } from "../../../money-book/model/snapshots";
import { Card } from "../../../ui/frames/card";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Words } from "../../../ui/frames/words";
import { MoneyWaysContext } from "../../money/next-steps/saved-step";

/**
 * False as well when there is no settlement: `undefined` isn't 0, so unknown records don't count
 * as none.
 */
export const hasNoRecords = ({ settlement }: Pick<BillingContext, "settlement">) =>
  settlement?.charges.length === 0 && settlement.receipts.length === 0;

export interface OpeningFirstProps {
  customer: Pick<CustomerFacts, "id" | "label">;
  role: OfficeRole;
  disabled?: boolean;
}

/** Asks for a customer's old debt before their first record: after that, the book takes no opening balance for them. */
export function OpeningFirst({ customer: { id, label }, role, disabled = false }: OpeningFirstProps) {
  // Where no ways are provided, the Owner still reads the advice but gets no button.
  const ways = use(MoneyWaysContext);
  const intent = { kind: "record-opening", target: "customer", sourceId: id } as const;
  const isOwner = role === "owner";
  return (
    <Card title={`Did ${label} owe you before?`}>
      <Words>
        {isOwner ? "Enter it first: you can't later." : "Have the Owner enter it first: they can't later."}
      </Words>
      {isOwner && ways && (
        <ReceiptAction
          opens
          disabled={disabled}
          onPress={() => ways.open({ kind: "billing", customerId: id, intent }, `opening ${id}`)}
        >
          Enter opening balances
        </ReceiptAction>
      )}
    </Card>
  );
}
