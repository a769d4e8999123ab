/*
 * Collects what the company paid back to a driver for one expense, entered as the total to date.
 * The caller supplies the entries and the amount reimbursed earlier; the total field derives the
 * new payment from the two. Choosing a method goes out through choose, and the finished form
 * through review, so nothing is saved here. The entries are used as they come, which leaves any
 * clearing of the tick to the caller.
 */
import type { Centavos } from "../../../money-book/money";
import { reimbursementAction, type ReimbursementFields } from "../../../requests/source-actions/payments";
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

export type ReimbursementDraft = Readonly<ReimbursementFields>;

/**
 * Copies the action's empty fields, so that a new draft is an object of its own and not the shared
 * one.
 */
export const emptyReimbursementDraft = (): ReimbursementDraft => ({ ...reimbursementAction.empty });

export interface ReimbursementFormProps {
  entries: Entries<ReimbursementDraft>;
  /** Of the same expense, before. */
  reimbursed?: Centavos | undefined;
  choose(request: ChoiceRequest): void;
  review(): void;
}

/**
 * Shared by all renders, as the labels don't change while the app runs.
 */
const METHODS = optionsOf(paymentMethodLabels);

/** Records that the company paid back what a driver had spent. The screen decides whether an edit clears the tick. */
export function ReimbursementForm({ entries, reimbursed, choose, review }: ReimbursementFormProps) {
  // The method starts the condition because a tick alone says nothing of how the money went out.
  // The total isn't checked here, so review may be called with a text that is no amount.
  const canReview = useSnapshotPart(entries, ({ method, verified }) => method !== null && verified);
  // Earlier payments of 120_000 centavos and a total of 1500 pesos, or 150_000, show 30_000 as
  // this payment. A total below the earlier one shows 0, not a negative amount. Where reimbursed
  // is 0 or undefined, both lines are left out, as the total and the payment are then the same.
  return (
    <FormCard title="Record a verified reimbursement">
      <Words>
        Enter the total reimbursed for this expense, including earlier payments. The review shows only the new
        payment being recorded. Use a distinct reference for each actual payment.
      </Words>
      <TotalEntry
        entries={entries}
        label="Total reimbursed to date (PHP)"
        soFar={reimbursed}
        newLabel="This payment"
        beside={reimbursed ? { "Reimbursed so far": reimbursed } : undefined}
      />
      <EntryText entries={entries} entry="date" label="Payment date (YYYY-MM-DD)" {...DATE} />
      <EntrySelection
        entries={entries}
        entry="method"
        label="Reimbursement method"
        placeholder="Choose payment method"
        icon="cash"
        title="Reimbursement method"
        options={METHODS}
        choose={choose}
      />
      <EntryText entries={entries} entry="reference" label="Payment reference" {...REFERENCE} />
      <EntryText entries={entries} entry="note" label="Payment verification note" {...NOTE} />
      <EntryCheck entries={entries} entry="verified" label="I verified the actual payment to this driver" />
      <ReceiptAction primary disabled={!canReview} onPress={review}>
        Review reimbursement
      </ReceiptAction>
    </FormCard>
  );
}
