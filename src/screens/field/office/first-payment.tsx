import { use } from "react";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import type { OfficeRole } from "../../../money-book/messages/source-messages";
import { AlertText } from "../../../ui/frames/alert-text";
import { DetailScreen } from "../../../ui/frames/detail-screen";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { hasNoRecords, OpeningFirst } from "../billing/opening-first";
import type { MoneyDecisions } from "../drivers-reports/review-rows";
import { OfficeHead } from "./office-page";

/**
 * Whether this report would be the first that the company's book knows of its customer. The book takes it in as soon
 * as it is opened, whatever is decided on it then, and with that ends the time for an opening balance.
 */
export async function isFirstPayment(
  runtime: Pick<FieldRuntime, "billingContext">,
  { claim, download: { customerId } }: FieldInboxRow,
  rows: readonly FieldInboxRow[],
  { statusById }: MoneyDecisions,
): Promise<boolean> {
  const isInBook = (row: FieldInboxRow) =>
    row.claim.kind === "collection" &&
    row.download.customerId === customerId &&
    statusById?.has(row.claim.sourceId) === true;
  if (claim.kind !== "collection" || rows.some(isInBook)) return false;
  const account = { kind: "allocate-receipt", sourceId: customerId } as const;
  // Where the account can't be read, the report itself says why it can't be opened.
  const context = await runtime.billingContext(account).catch(() => null);
  return context !== null && hasNoRecords(context);
}

export interface FirstPaymentProps {
  row: FieldInboxRow;
  role: OfficeRole;
  /** The report is being opened: with that, it is too late for an opening balance. */
  busy: boolean;
  goOn(): void;
  onBack(): void;
}

/** Asks for what the customer owed before, while it can still be entered. */
export function FirstPayment({ row, role, busy, goOn, onBack }: FirstPaymentProps) {
  const { customerId: id, customerName: label } = row.download;
  return (
    <DetailScreen title="First payment" subtitle={label}>
      <AlertText>{use(OfficeHead).failure}</AlertText>
      <OpeningFirst customer={{ id, label }} role={role} disabled={busy} />
      <ReceiptAction primary disabled={busy} onPress={goOn}>
        They owed nothing
      </ReceiptAction>
      <ReceiptAction quiet disabled={busy} onPress={onBack}>
        Back to Review
      </ReceiptAction>
    </DetailScreen>
  );
}
