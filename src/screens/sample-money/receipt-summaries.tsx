import { Text, View } from "react-native";
import type { RecordCustomerReceipt } from "../../money-book/model/commands";
import type { CustomerReceipt } from "../../money-book/model/records";
import type { CustomerFacts } from "../../money-book/model/snapshots";
import { formatPesos, subtractCentavos } from "../../money-book/money";
import type { CustomerReceiptBalance } from "../../money-book/views/receipts";
import { officeStyles } from "../../ui/frames/office-styles";
import { latestOf } from "../../ui/kit/latest";
import { MoneyFigure } from "../../ui/kit/money-figure";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { receiptMethodLabels } from "../../ui/kit/money/receipt-form";
import { useRoles } from "../../ui/theme/scheme";
import { type } from "../../ui/theme/tokens";
import { SourceCard, SourceLine, SourceNote } from "../money/source-card";

export interface ReceiptCommandSummaryProps {
  command: RecordCustomerReceipt;
  customer: Pick<CustomerFacts, "id" | "label">;
}

/** One payment of a customer, as it was entered. */
export function ReceiptCommandSummary({ command, customer }: ReceiptCommandSummaryProps) {
  const { ink } = useRoles();
  const { amountPesos, method, receivedDate, reference, note } = command;
  return (
    <>
      <Text role="heading" style={[type.bodyStrong, { color: ink }]}>
        {customer.label}
      </Text>
      <SourceNote>{`Customer ID: ${customer.id}`}</SourceNote>
      <AmountLine label="Amount received: PHP ">{amountPesos}</AmountLine>
      <SourceLine>{`${receiptMethodLabels[method]} · ${receivedDate}`}</SourceLine>
      <SourceLine>{`Reference: ${reference}`}</SourceLine>
      <SourceLine>{`Verification: ${note}`}</SourceLine>
      <SourceNote>
        Origin: money received. Recording this receipt adds no revenue. See the current balance for payment
        applications.
      </SourceNote>
    </>
  );
}

/** What a customer has paid since the book began, and what became of it. */
export function ReceiptBalancePanel({ balance }: { balance: CustomerReceiptBalance }) {
  const { liveSoft, ink } = useRoles();
  const { receipts, unappliedCentavos, refundedCentavos, receivedCentavos, appliedCentavos } = balance;
  const { latest, shown } = latestOf(receipts, "receipts. Earlier history is retained.");
  return (
    <>
      <View style={[officeStyles.card, { backgroundColor: liveSoft }]}>
        <Text role="heading" style={[type.label, { color: ink }]}>
          UNAPPLIED CUSTOMER MONEY
        </Text>
        <MoneyFigure size={32}>{formatPesos(unappliedCentavos)}</MoneyFigure>
        <AmountLine label="Total refunded: ">{formatPesos(refundedCentavos)}</AmountLine>
        <AmountLine label="Total received: ">{formatPesos(receivedCentavos)}</AmountLine>
        <AmountLine label="Applied to charges: " after=".">
          {formatPesos(appliedCentavos)}
        </AmountLine>
        <SourceLine>Trip revenue and margin are unchanged. This balance is not a refund approval.</SourceLine>
      </View>
      <Text style={officeStyles.body}>
        This view includes new receipts only. Historical deposits, noncash credits and opening debt are
        separate in Customer statements and Payment allocation.
      </Text>
      <Text role="heading" style={officeStyles.section}>
        Receipt history
      </Text>
      {receipts.length === 0 && <Text style={officeStyles.body}>No receipts for this customer yet.</Text>}
      {latest.map((receipt) => (
        <ReceiptCard key={receipt.id} receipt={receipt} balance={balance} />
      ))}
      <Text style={officeStyles.body}>{shown}</Text>
    </>
  );
}

function ReceiptCard({ receipt, balance }: { receipt: CustomerReceipt; balance: CustomerReceiptBalance }) {
  const { id, amountCentavos, sourceCollectionId, command, customer, by, at } = receipt;
  const applied = balance.appliedByReceipt.get(id) ?? 0;
  const refunded = balance.refundedByReceipt.get(id) ?? 0;
  const unapplied = subtractCentavos(subtractCentavos(amountCentavos, applied), refunded);
  return (
    <SourceCard title={`${formatPesos(amountCentavos)} · Received`}>
      <AmountLine label="Unapplied: ">{formatPesos(unapplied)}</AmountLine>
      <AmountLine label="Refunded: ">{formatPesos(refunded)}</AmountLine>
      {sourceCollectionId !== undefined && (
        <SourceLine>{`Verified driver collection: ${sourceCollectionId}`}</SourceLine>
      )}
      <ReceiptCommandSummary command={command} customer={customer} />
      <SourceNote>{`Recorded by ${by} · ${at}`}</SourceNote>
    </SourceCard>
  );
}
