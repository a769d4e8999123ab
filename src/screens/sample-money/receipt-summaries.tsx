/*
 * Shows customer receipts as read-only panels that the receipt workspace places around its form.
 * One summary renders a receipt command as it was entered, both before it is saved and inside the
 * card of a saved receipt, so the two read alike. The balance panel takes figures worked out
 * elsewhere, prints the totals and hands the whole balance down to each card, which looks up its
 * own share by receipt id. Nothing here keeps state or changes a record.
 */
import { Text } from "react-native";
import type { RecordCustomerReceipt } from "../../money-book/model/commands";
import type { CustomerReceipt } from "../../money-book/model/records";
import type { CustomerFacts } from "../../money-book/model/snapshots";
import { formatPesos, subtractCentavos } from "../../money-book/money";
import type { CustomerReceiptBalance } from "../../money-book/views/receipts";
import { Card } from "../../ui/frames/card";
import { Heading, Line, Note, Words } from "../../ui/frames/words";
import { latestOf } from "../../ui/kit/latest";
import { MoneyFigure } from "../../ui/kit/money-figure";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { receiptMethodLabels } from "../../ui/kit/money/receipt-form";
import { useRoles } from "../../ui/theme/scheme";
import { type } from "../../ui/theme/tokens";

/**
 * The customer needs just an id and a label, so a command awaiting confirmation and a saved
 * receipt can both supply it.
 */
export interface ReceiptCommandSummaryProps {
  command: RecordCustomerReceipt;
  customer: Pick<CustomerFacts, "id" | "label">;
}

/** One payment of a customer, as it was entered. */
export function ReceiptCommandSummary({ command, customer }: ReceiptCommandSummaryProps) {
  // The amount is the text of the command, not centavos: an entry of 1500 reads PHP 1500 here,
  // while the title of the saved card formats the same money as ₱1,500.00.
  const { amountPesos, method, receivedDate, reference, note } = command;
  return (
    <>
      <Heading small>{customer.label}</Heading>
      <Note>{`Customer ID: ${customer.id}`}</Note>
      <AmountLine label="Amount received: ">{`PHP ${amountPesos}`}</AmountLine>
      <Line>{`${receiptMethodLabels[method]} · ${receivedDate}`}</Line>
      <Line>{`Reference: ${reference}`}</Line>
      <Line>{`Verification: ${note}`}</Line>
      <Note>
        Origin: money received. Recording this receipt adds no revenue. See the current balance for payment
        applications.
      </Note>
    </>
  );
}

/** What a customer has paid since the book began, and what became of it. */
export function ReceiptBalancePanel({ balance }: { balance: CustomerReceiptBalance }) {
  const { liveSoft, ink } = useRoles();
  const { receipts, unappliedCentavos, refundedCentavos, receivedCentavos, appliedCentavos } = balance;
  // Cards are drawn for the latest receipts, while the totals come from the balance and not from
  // adding up those cards. With 12 receipts, 10 cards appear and the closing line says so.
  const { latest, shown } = latestOf(receipts, "receipts. Earlier history is retained.");
  return (
    <>
      <Card style={{ backgroundColor: liveSoft }}>
        <Text role="heading" aria-level={2} style={[type.label, { color: ink }]}>
          UNAPPLIED CUSTOMER MONEY
        </Text>
        <MoneyFigure size={32}>{formatPesos(unappliedCentavos)}</MoneyFigure>
        <AmountLine label="Total refunded: ">{formatPesos(refundedCentavos)}</AmountLine>
        <AmountLine label="Total received: ">{formatPesos(receivedCentavos)}</AmountLine>
        <AmountLine label="Applied to charges: " after=".">
          {formatPesos(appliedCentavos)}
        </AmountLine>
        <Line>Trip revenue and margin are unchanged. This balance is not a refund approval.</Line>
      </Card>
      <Words>
        This view includes new receipts only. Historical deposits, noncash credits and opening debt are
        separate in Customer statements and Payment allocation.
      </Words>
      <Heading>Receipt history</Heading>
      {receipts.length === 0 && <Words>No receipts for this customer yet.</Words>}
      {latest.map((receipt) => (
        <ReceiptCard key={receipt.id} receipt={receipt} balance={balance} />
      ))}
      <Words>{shown}</Words>
    </>
  );
}

function ReceiptCard({ receipt, balance }: { receipt: CustomerReceipt; balance: CustomerReceiptBalance }) {
  const { id, amountCentavos, sourceCollectionId, command, customer, by, at } = receipt;
  // A receipt without an entry in these maps has had nothing applied or refunded, so a missing id
  // counts as zero.
  const applied = balance.appliedByReceipt.get(id) ?? 0;
  const refunded = balance.refundedByReceipt.get(id) ?? 0;
  // What is left is the amount less both uses. A receipt of 100000 centavos with 40000 applied and
  // 10000 refunded leaves 50000, shown as ₱500.00.
  const unapplied = subtractCentavos(subtractCentavos(amountCentavos, applied), refunded);
  return (
    <Card title={`${formatPesos(amountCentavos)} · Received`}>
      <AmountLine label="Unapplied: ">{formatPesos(unapplied)}</AmountLine>
      <AmountLine label="Refunded: ">{formatPesos(refunded)}</AmountLine>
      {sourceCollectionId !== undefined && <Line>{`Verified driver collection: ${sourceCollectionId}`}</Line>}
      <ReceiptCommandSummary command={command} customer={customer} />
      <Note>{`Recorded by ${by} · ${at}`}</Note>
    </Card>
  );
}
