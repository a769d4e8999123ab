/*
 * Collects a refund as the running total for one receipt, not as the new amount alone. The total
 * field works out the difference from what was refunded before and shows it while the user types.
 * Unlike the receipt form, this one passes its entries on unwrapped, so a tick survives an edit
 * unless the caller's entries clear it. The button needs a method and a tick, and then control
 * goes back to the caller through review.
 */
import { emptyBillingEntries, type BillingFields } from "../../../field-protocol/billing-draft";
import type { Centavos } from "../../../money-book/money";
import { ReceiptAction } from "../../frames/receipt-action";
import { Words } from "../../frames/words";
import { useSnapshotPart } from "../../use-snapshot";
import type { ChoiceRequest } from "../choices/expense-choices";
import { optionsOf } from "../choices/options";
import type { Entries } from "../entries";
import { EntryCheck, EntrySelection, EntryText } from "../entry-fields";
import { FormCard } from "../form-card";
import { paymentMethodLabels } from "../money-words";
import { DATE, NOTE, REFERENCE } from "./entry-kinds";
import { TotalEntry } from "./total-entry";

export type RefundDraft = Readonly<BillingFields["record-refund"]>;

export const emptyRefundDraft = (): RefundDraft => emptyBillingEntries("record-refund");

export interface RefundFormProps {
  /**
   * Has to be a store whose changes already treat the tick as the screen wants, since nothing here
   * resets it.
   */
  entries: Entries<RefundDraft>;
  /** Of the same receipt, before. */
  refunded?: Centavos | undefined;
  choose(request: ChoiceRequest): void;
  review(): void;
}

/**
 * Made outside the component, so the options are built once and not on each render.
 */
const METHODS = optionsOf(paymentMethodLabels);

/** Records that the company paid a customer back. The screen decides whether an edit clears the tick. */
export function RefundForm({ entries, refunded, choose, review }: RefundFormProps) {
  // False until a method is chosen and the tick is set; the total and the other texts aren't
  // looked at.
  const canReview = useSnapshotPart(entries, ({ method, verified }) => method !== null && verified);
  // With 50_000 centavos refunded before, a total of 800 pesos is 80_000, and the field shows
  // 30_000 as this refund. Where refunded is 0, the amount so far is still shown, but not the line
  // for this refund, which needs an earlier amount above zero. Where it is undefined, neither is
  // shown.
  return (
    <FormCard title="Record a verified refund">
      <Words>
        Enter the total refunded for this receipt, including earlier refunds. The review shows only the new
        refund being recorded. Use a distinct reference for each actual refund.
      </Words>
      <TotalEntry
        entries={entries}
        label="Total refunded to date (PHP)"
        soFar={refunded}
        newLabel="This refund"
        beside={refunded === undefined ? undefined : { "Refunded so far": refunded }}
      />
      <EntryText entries={entries} entry="date" label="Refund date (YYYY-MM-DD)" {...DATE} />
      <EntrySelection
        entries={entries}
        entry="method"
        label="Refund method"
        placeholder="Choose payment method"
        icon="cash"
        title="Refund method"
        options={METHODS}
        choose={choose}
      />
      <EntryText entries={entries} entry="reference" label="Refund reference" {...REFERENCE} />
      <EntryText entries={entries} entry="note" label="Refund verification reason" {...NOTE} />
      <EntryCheck
        entries={entries}
        entry="verified"
        label="I verified the actual external refund to this customer"
      />
      <ReceiptAction primary disabled={!canReview} onPress={review}>
        Review refund
      </ReceiptAction>
    </FormCard>
  );
}
