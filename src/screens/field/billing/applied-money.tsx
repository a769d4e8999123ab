import { use } from "react";
import type { BillingContext } from "../../../field-protocol/billing-context";
import { formatPesos } from "../../../money-book/money";
import { Card } from "../../../ui/frames/card";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Words } from "../../../ui/frames/words";
import { correctTrip } from "../../money/next-steps/next-step";
import { MoneyWaysContext } from "../../money/next-steps/saved-step";

/** Leads from a refund to the charges that the payment was applied to: these must be corrected to 0 first. */
export function AppliedMoney({ receipt, settlement }: Pick<BillingContext, "receipt" | "settlement">) {
  const ways = use(MoneyWaysContext);
  if (!receipt || !settlement || receipt.applied === 0) return null;
  const paid = settlement.charges.filter(({ id, opening }) =>
    settlement.applications.some(
      ({ receiptId, chargeId, activeCentavos }) =>
        !opening && receiptId === receipt.id && chargeId === id && activeCentavos > 0,
    ),
  );
  return (
    <Card title={`${formatPesos(receipt.applied)} of it is applied`}>
      <Words>
        {paid.length > 0
          ? "To refund that, first correct the trip's charge to 0."
          : "It paid the opening balance, which the book can't undo. If that is owed again, keep a note on paper, and don't enter its new payment."}
      </Words>
      {ways &&
        paid.map(({ id, tripId, customerId }) => {
          const { label, to } = correctTrip({ chargeId: id, tripId, customerId });
          return (
            <ReceiptAction key={id} opens onPress={() => ways.open(to, `refund ${receipt.id} ${id}`)}>
              {label}
            </ReceiptAction>
          );
        })}
    </Card>
  );
}
