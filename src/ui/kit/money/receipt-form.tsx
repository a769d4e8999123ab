/*
 * Collects the details of a payment that a customer made to the office or its bank. Edits go
 * through wrapped entries that take the tick back, and the button to the review opens only with a
 * method and a tick. The form itself neither parses the amount nor saves anything: it hands over
 * by calling review, and the caller answers through the error or the disabled flag. The choice of
 * a method is likewise left to the caller, through choose.
 */
import { emptyBillingEntries, type ReceiptFields } from "../../../field-protocol/billing-draft";
import type { PaymentMethod } from "../../../money-book/model/commands";
import { AlertText } from "../../frames/alert-text";
import { ReceiptAction } from "../../frames/receipt-action";
import { Words } from "../../frames/words";
import { useSnapshotPart } from "../../use-snapshot";
import type { ChoiceRequest } from "../choices/expense-choices";
import { optionsOf } from "../choices/options";
import { resetting, type Entries } from "../entries";
import { EntryCheck, EntrySelection, EntryText } from "../entry-fields";
import { FormCard } from "../form-card";
import { AMOUNT, DATE, NOTE, REFERENCE } from "./entry-kinds";

export type ReceiptDraft = Readonly<ReceiptFields>;

export const emptyReceiptDraft = (): ReceiptDraft => emptyBillingEntries("record-customer-receipt");

/** How money came in from a customer. */
export const receiptMethodLabels: Readonly<Record<PaymentMethod, string>> = {
  cash: "Cash received",
  bank_transfer: "Bank transfer received",
};

/**
 * Built once when the module loads, so that each render passes the same options. The wording is
 * the receipt's own, not the general method labels that refunds use.
 */
const METHODS = optionsOf(receiptMethodLabels);

export interface ReceiptFormProps {
  entries: Entries<ReceiptDraft>;
  disabled?: boolean;
  /** Why the entries were refused; empty for no reason. */
  error?: string;
  choose(request: ChoiceRequest): void;
  review(): void;
}

/** Records money that the office received from a customer. */
export function ReceiptForm(props: ReceiptFormProps) {
  const { disabled = false, error = "", choose, review } = props;
  // A tick covers the customer, amount and evidence as they were when it was set, so an edit has
  // to take it back.
  const entries = resetting(props.entries, { verified: false });
  // Both are needed: a tick with method null gives false, and so does "cash" without a tick.
  // Amount, date, reference and note don't count here, so review can be called while they are
  // blank.
  const canReview = useSnapshotPart(entries, ({ method, verified }) => method !== null && verified);
  // Spread into each field, so that all of them share the wrapped entries and are locked together.
  const field = { entries, disabled };
  return (
    <FormCard title="Payment details">
      <EntryText {...field} entry="amount" label="Received amount (PHP)" {...AMOUNT} />
      <EntryText {...field} entry="date" label="Received date (YYYY-MM-DD)" {...DATE} />
      <EntrySelection
        {...field}
        entry="method"
        label="Payment method"
        placeholder="Choose payment method"
        icon="cash"
        title="How was payment received?"
        options={METHODS}
        choose={choose}
      />
      <EntryText {...field} entry="reference" label="Company receipt reference" {...REFERENCE} />
      <Words>
        Use the same company reference for this payment every time. A used reference cannot create another
        receipt.
      </Words>
      <EntryText {...field} entry="note" label="Payment verification note" {...NOTE} />
      <Words>
        Record money actually received by the office or company bank. Driver collections, opening balances and
        noncash credits have separate workflows.
      </Words>
      <EntryCheck {...field} entry="verified" label="I checked the customer, amount and payment evidence" />
      <AlertText>{error}</AlertText>
      <ReceiptAction primary disabled={disabled || !canReview} onPress={review}>
        Review customer receipt
      </ReceiptAction>
    </FormCard>
  );
}
