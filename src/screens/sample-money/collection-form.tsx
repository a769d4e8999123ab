/*
 * Draws the form in which a driver enters a collected payment, and defines the draft behind it.
 * The fields share one entries object, and the two selections also hand their requests to the
 * caller's choose. The draft stays as typed here: the caller's review callback turns it into a
 * command, and the caller decides what is shown next.
 */
import type { PaymentMethod } from "../../money-book/model/commands";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { Words } from "../../ui/frames/words";
import type { ChoiceRequest } from "../../ui/kit/choices/expense-choices";
import { optionsOf } from "../../ui/kit/choices/options";
import type { Entries } from "../../ui/kit/entries";
import { EntrySelection, EntryText } from "../../ui/kit/entry-fields";
import { FormCard } from "../../ui/kit/form-card";
import { AMOUNT, DATE, NOTE, REFERENCE } from "../../ui/kit/money/entry-kinds";
import { useSnapshotPart } from "../../ui/use-snapshot";
import { tripOptions } from "../sample-workspace/trip-options";
import { collectionMethods } from "./collection-summaries";

export interface CollectionDraft {
  /**
   * An empty string means that no trip is chosen yet, which keeps the review button disabled.
   */
  tripId: string;
  /**
   * Null until the driver chooses, so that no payment counts as cash or bank transfer by default.
   */
  method: PaymentMethod | null;
  /**
   * Text as typed: "1500" goes into the command as amountPesos without a conversion on the way.
   */
  amount: string;
  date: string;
  reference: string;
  note: string;
}

export const emptyCollectionDraft = (): CollectionDraft => ({
  tripId: "",
  method: null,
  amount: "",
  date: "",
  reference: "",
  note: "",
});

export interface CollectionFormProps {
  entries: Entries<CollectionDraft>;
  choose(request: ChoiceRequest): void;
  review(): void;
}

/**
 * Built once when the module loads, so each render hands over the same options.
 */
const METHODS = optionsOf(collectionMethods);

/** A driver reports what a customer paid on a trip. */
export function CollectionForm({ entries, choose, review }: CollectionFormProps) {
  // The two choices alone enable the button: "LAB-001" with "cash" is enough while the amount is
  // still blank. A problem such as a reference that is already recorded is answered after the
  // press.
  const canReview = useSnapshotPart(entries, ({ tripId, method }) => tripId !== "" && method !== null);
  return (
    <FormCard>
      <EntrySelection
        entries={entries}
        entry="tripId"
        label="Collection trip"
        placeholder="Choose assigned trip"
        icon="truck-outline"
        title="Choose collection trip"
        options={tripOptions}
        choose={choose}
      />
      <EntrySelection
        entries={entries}
        entry="method"
        label="Payment received as"
        placeholder="Choose cash or bank transfer"
        icon="cash"
        title="Where is the payment?"
        options={METHODS}
        choose={choose}
      />
      <EntryText entries={entries} entry="amount" label="Collection amount (PHP)" {...AMOUNT} />
      <EntryText entries={entries} entry="date" label="Collection date (YYYY-MM-DD)" {...DATE} />
      <EntryText entries={entries} entry="reference" label="Collection reference" {...REFERENCE} />
      <EntryText entries={entries} entry="note" label="Collection details" {...NOTE} />
      <Words>
        Use the original payment reference. Report who paid and what evidence the office can verify. This
        report does not yet post a customer payment or driver cash.
      </Words>
      <ReceiptAction primary disabled={!canReview} onPress={review}>
        Review collection report
      </ReceiptAction>
    </FormCard>
  );
}
